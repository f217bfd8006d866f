// A variable that has another value for the rest of a block, whichever way the block is left:
//     Holding unloading(&app->is_unloading, true);
#pragma once

#include <utility>

template <class T> struct Holding {
    template <class Value> Holding(T *held, Value value)
        : variable(held), outer(std::exchange(*held, value)) {}
    ~Holding() { *variable = outer; }
    Holding(const Holding &) = delete;
    Holding &operator=(const Holding &) = delete;

    T *variable;
    T outer;
};
