-- What all scripts know.
function greet(thing)
    print(thing.name)
end
