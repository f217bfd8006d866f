// What the program's own symbol table calls the functions and variables of the script tables.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct Symbol {
    std::string name; // "Listed<&Scene::renderlayers>::get(Scene*, unsigned char)"; empty when there is none
    std::string file; // "tuvo_scene.cpp" when only that file knows it
};

Symbol SymbolAt(const void *address);

// Without what stands in brackets of any kind: "Listed::get".
std::string SymbolPath(std::string_view name);
// "&Scene::renderlayers"
std::vector<std::string> SymbolTemplateArguments(std::string_view name);
