/*
 * Finds which function or variable of the running program begins at an address, and takes its name
 * apart as text. SymbolAt looks in a map that is built once from the symbol table in the program's
 * own ELF file, with the load address added so that its keys equal pointers. The other two
 * functions count brackets in the demangled name to tell what is nested.
 */
#include "docs/reference/symbols.h"

#include <algorithm>
#include <cstdlib>
#include <cxxabi.h>
#include <elf.h>
#include <fstream>
#include <iterator>
#include <link.h>
#include <map>
#include <memory>

static uintptr_t find_load_address() {
    uintptr_t address = 0;
    dl_iterate_phdr(
        [](dl_phdr_info *info, size_t, void *address) {
            *static_cast<uintptr_t *>(address) = info->dlpi_addr;
            return 1; // the program comes first
        },
        &address);
    return address;
}

static std::map<uintptr_t, Symbol> read_symbols() {
    std::ifstream file("/proc/self/exe", std::ios::binary);
    std::string image{std::istreambuf_iterator<char>(file), {}};
    auto *header = reinterpret_cast<const Elf64_Ehdr *>(image.data());
    auto *sections = reinterpret_cast<const Elf64_Shdr *>(image.data() + header->e_shoff);
    auto *table = std::find_if(sections, sections + header->e_shnum,
                               [](const Elf64_Shdr &section) { return section.sh_type == SHT_SYMTAB; });
    std::map<uintptr_t, Symbol> symbols;
    // Without a symbol table the map stays empty, and SymbolAt finds nothing.
    if (table == sections + header->e_shnum) return symbols;
    const char *names = image.data() + sections[table->sh_link].sh_offset;
    auto *entries = reinterpret_cast<const Elf64_Sym *>(image.data() + table->sh_offset);
    uintptr_t start = find_load_address();
    std::string source;
    for (auto *entry = entries; entry < entries + table->sh_size / sizeof *entry; ++entry) {
        const char *name = names + entry->st_name;
        int type = ELF64_ST_TYPE(entry->st_info);
        bool is_local = ELF64_ST_BIND(entry->st_info) == STB_LOCAL;
        // A file's entry stands before the local symbols of that file, so the last one seen names
        // their source.
        if (type == STT_FILE) source = name;
        if (type != STT_FUNC && type != STT_OBJECT) continue;
        symbols[start + entry->st_value] = {name, is_local ? source : ""};
    }
    return symbols;
}

Symbol SymbolAt(const void *address) {
    static const std::map<uintptr_t, Symbol> symbols = read_symbols();
    auto found = symbols.find(reinterpret_cast<uintptr_t>(address));
    if (found == symbols.end()) return {};
    // The demangler allocates with malloc, hence free. It gives null for a name that isn't
    // mangled, which is then kept as it is.
    std::unique_ptr<char, void (*)(void *)> plain(
        abi::__cxa_demangle(found->second.name.c_str(), nullptr, nullptr, nullptr), free);
    std::string name = plain ? plain.get() : found->second.name;
    size_t tag = name.find("[abi:cxx11]");
    return {tag == name.npos ? name : name.erase(tag, 11), found->second.file};
}

// A lambda's braces vanish too: "kTable::{lambda(int)#1}::operator()(int) const" becomes
// "kTable::::operator", and by the "::::" find_function knows it.
std::string SymbolPath(std::string_view name) {
    std::string path;
    int depth = 0;
    for (char c : name) {
        if (c == ')' || c == '>' || c == '}') --depth;
        if (!depth && c != ')' && c != '>' && c != '}' && c != '(' && c != '<' && c != '{') path += c;
        if (c == '(' || c == '<' || c == '{') ++depth;
    }
    // This has to go before the cut at the last space, or only "const" would be left.
    if (path.ends_with(" const")) path.resize(path.size() - 6);
    return path.substr(path.rfind(' ') + 1); // templates begin with what they return
}

// Only commas outside inner brackets part the arguments: "f<std::map<int, X>, 2>" gives
// "std::map<int, X>" and "2". "f<>" gives one empty string, and a name without "<" gives none.
std::vector<std::string> SymbolTemplateArguments(std::string_view name) {
    size_t start = name.find('<');
    if (start == name.npos) return {};
    std::vector<std::string> arguments(1);
    int depth = 1;
    for (char c : name.substr(start + 1)) {
        if (c == ')' || c == '>' || c == '}') --depth;
        if (!depth) break;
        if (c == '(' || c == '<' || c == '{') ++depth;
        if (depth == 1 && c == ',') {
            arguments.emplace_back();
        } else if (c != ' ' || !arguments.back().empty()) {
            arguments.back() += c;
        }
    }
    for (std::string &argument : arguments) {
        while (argument.ends_with(' ')) argument.pop_back();
    }
    return arguments;
}
