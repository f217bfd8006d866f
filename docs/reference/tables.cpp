/*
 * Describes the script modules by joining three sources: the rows of their tables, the symbol
 * names of the functions that the rows point to, and what the C++ source says of those names.
 * TablesRead first lists the records of all modules, then reads each class and function with
 * read_class, read_function and read_member. These turn C++ types into script types, look for a
 * group of constants that fits each number, and reword comments. Rows that don't agree with the
 * source are noted in a list that the result carries along.
 */
#include "docs/reference/tables.h"

#include "docs/reference/source.h"
#include "docs/reference/symbols.h"
#include "wrap/tuvo_modules.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <regex>

// Filled for all modules before the first row is read, since a function may return a record of a
// later module. A plain record that isn't listed here would come out as "number".
static std::map<std::string, const ScriptType *> types_by_record; // "LightSource" in C++
static std::vector<std::string> faults;

static void note_fault(const ScriptModule *module, const ScriptMember &row, const std::string &fault) {
    faults.push_back("The row \"" + std::string(row.name) + "\" of the module " + module->name + ' ' + fault);
}

// Follows the chain to its end, so that all types that pass as one another share one name and one
// record. The chain must end in a type that passes as nothing.
static const ScriptType *root_of(const ScriptType *type) {
    while (type->passes_as) type = type->passes_as;
    return type;
}

// What a module's variable stands for has the variable's name.
static std::string name_of(const ScriptType *type) {
    // Types are told apart by address, and the first variable that has this one wins over the
    // type's own name.
    for (const ScriptModule *module : ScriptModules()) {
        for (const ScriptVariable &variable : module->variables) {
            if (variable.type == type) return variable.name;
        }
    }
    return type->info && !type->info->members.empty() ? type->name
                                                      : "userdata"; // which scripts can only pass on
}

static Type record_type(const ScriptType *type) { return {name_of(root_of(type)), root_of(type)}; }

// The C++ name is the first template argument in the symbol of the type object itself. It is empty
// if that symbol has no template arguments.
static std::string record_name(const ScriptType *type) {
    std::vector<std::string> arguments = SymbolTemplateArguments(SymbolAt(type).name);
    return arguments.empty() ? "" : arguments[0];
}

static Type type_of(const ScriptArgument &argument) {
    switch (argument.kind) {
    case ScriptArgument::kNumber:
    case ScriptArgument::kUnsigned:
        return {"number"};
    case ScriptArgument::kFlag:
        return {"boolean"};
    case ScriptArgument::kText:
        return {"string"};
    case ScriptArgument::kTable:
        return {"table"};
    default:
        return record_type(argument.type);
    }
}

// Of what the engine gives, which the rows know only as a C++ type.
static Type type_of(std::string text) {
    // "std::vector<Object*> const&" is left as "std::vector<Object>", which comes out below as
    // "table of Object".
    for (const char *part : {"const", "&", "*", "__cxx11::", "static ", "inline "}) {
        for (size_t at; (at = text.find(part)) != text.npos;) text.erase(at, strlen(part));
    }
    while (text.ends_with(' ')) text.pop_back();
    // Asked before the template is taken apart, so that a record which is itself a template isn't
    // taken for a table.
    auto found = types_by_record.find(text);
    if (found != types_by_record.end()) return record_type(found->second);
    if (text == "void") return {};
    if (text == "bool") return {"boolean"};
    if (text == "char" || text.starts_with("std::basic_string")) return {"string"};
    std::vector<std::string> parts = SymbolTemplateArguments(text);
    if (parts.empty()) return {"number"}; // enumerations too
    // Only the first argument counts, and it may be a template again: a vector of vectors of int
    // gives "table of table of number".
    Type part = type_of(parts[0]);
    if (text.starts_with("RefOf<") || text.starts_with("std::optional<")) return part;
    return {"table of " + part.name, part.record};
}

// As makers say it. Sentences that name files or types of C++ are for developers only.
static std::string in_makers_words(const std::string &comment) {
    // Each sentence but the last loses its full stop in the split. "Is null at first. See
    // tuvo_gfx.h." keeps only "Is null at first", gets its stop back below, and ends as "Is nil at
    // first."
    std::string text;
    for (size_t start = 0; start < comment.size();) {
        size_t end = std::min(comment.find(". ", start), comment.size());
        std::string sentence = comment.substr(start, end - start);
        start = end + 2;
        bool is_for_makers = true;
        for (const char *word : {"tuvo_", "objs/", "::", "Bullet", "pointer", "RunState"})
            is_for_makers &= sentence.find(word) == sentence.npos;
        if (is_for_makers) text += (text.empty() ? "" : ". ") + sentence;
    }
    if (comment.ends_with('.') && !text.empty() && !text.ends_with('.')) text += '.';
    static const std::regex kNull("\\b([Nn])ull\\b");
    return std::regex_replace(text, kNull, "$1il");
}

// A group of the home module wins over one of the same name elsewhere; failing that, the first one
// found is taken. The result is false when no module has the name.
static Group find_group(const ScriptModule *home, std::string_view name) {
    Group found = {};
    for (const ScriptModule *module : ScriptModules()) {
        for (const ScriptGroup &group : module->groups) {
            if (name == group.variable && (!found || module == home)) found = {module, &group};
        }
    }
    return found;
}

// The first name that fits a group decides, and later calls change nothing. Callers therefore try
// the surest names first. What isn't a number never gets a group.
static void set_group(Type *type, const ScriptModule *home, std::string_view name) {
    if (type->name == "number" && !type->group) type->group = find_group(home, name);
}

// "lens_type" is one of LensType, and "inclusion_mask" of another module's InclusionMask. A single word says
// too little for that.
static void guess_group(Type *type, const ScriptModule *home, const std::string &words) {
    Group group = find_group(home, words);
    bool is_one_word =
        std::none_of(words.begin() + 1, words.end(), [](char c) { return isupper(uint8_t(c)); });
    if (group.module == home || !is_one_word) set_group(type, home, words);
}

// "lens_type" gives "LensType": a letter is raised at the start and after each underscore, and the
// underscores are dropped.
static std::string group_name(std::string_view name) {
    std::string words;
    bool begins = true;
    for (char c : name) {
        if (c != '_') words += begins ? char(toupper(c)) : c;
        begins = c == '_';
    }
    return words;
}

// The other way round.
static std::string member_name(std::string_view words) {
    // "EmissionType" gives "emission_type". Each capital after the first letter gets an
    // underscore, so capitals in a row are parted too.
    std::string name;
    for (char c : words) {
        if (isupper(uint8_t(c)) && !name.empty()) name += '_';
        name += char(tolower(c));
    }
    return name;
}

// What messages expect, one for each argument: ",LightType const"
static std::vector<std::string> expected_types(const ScriptMember &row) {
    // The example gives "" and "LightType", as all behind a space is cut off. There is at least
    // one entry even if the row expects nothing, so callers may take the first.
    std::vector<std::string> types(1);
    for (const char *c = row.expected ? row.expected : ""; *c; ++c) {
        if (*c == ',') {
            types.emplace_back();
        } else {
            types.back() += *c;
        }
    }
    for (std::string &type : types) type = type.substr(0, type.find(' '));
    return types;
}

// Declared ahead because find_wrapped and find_function call each other.
static SourceFunction find_function(const ScriptMember &row, const Symbol &symbol, size_t parameters);

// Of the function in a template's arguments that is called in the end.
static SourceFunction find_wrapped(const ScriptMember &row, const Symbol &symbol, size_t parameters) {
    // "&(Scene::Add(int))" is stripped to "Scene::Add(int)" and looked up like any symbol. Only
    // the first such argument is tried.
    for (const std::string &argument : SymbolTemplateArguments(symbol.name)) {
        if (!argument.starts_with("&(")) continue;
        return find_function(row, {argument.substr(2, argument.size() - 3), symbol.file}, parameters);
    }
    return {};
}

// Splits the path at its first "::" into scope and name; a path without one has an empty scope. A
// lambda has no name of its own, so it is looked up by its table and the row's name.
static SourceFunction find_function(const ScriptMember &row, const Symbol &symbol, size_t parameters) {
    std::string path = SymbolPath(symbol.name);
    size_t colon = path.find("::");
    bool is_lambda = path.find("::::") != path.npos;
    SourceFunction function =
        is_lambda ? SourceFindLambda(path.substr(0, colon), row.name, symbol.file, parameters)
        : colon == path.npos
            ? SourceFindFunction("", path, symbol.file, parameters)
            : SourceFindFunction(path.substr(0, colon), path.substr(colon + 2), symbol.file, parameters);
    // A pack at the end marks a wrapper, whose own parameters say little. The function it wraps is
    // preferred, and the wrapper's entry stays as the answer if that one isn't found.
    if (function.parameters.empty() || !function.parameters.back().ends_with("...")) return function;
    SourceFunction wrapped = find_wrapped(row, symbol, parameters);
    return wrapped.is_found ? wrapped : function;
}

// "x" and "y", or "l.x" to "r.y" when there are more places than members.
static std::vector<std::string> names_of_parts(const ScriptType *type, size_t parameters) {
    // With members l and r, each made of x and y, two parameters give "l" and "r", while four give
    // "l.x", "l.y", "r.x" and "r.y". The 0 passed down matches no list that has members, so nested
    // records are opened down to their plain members.
    std::vector<std::string> names;
    for (const ScriptMember &row : type->info->members) {
        if (type->info->members.size() == parameters || !row.type) {
            names.push_back(row.name);
            continue;
        }
        for (const std::string &part : names_of_parts(row.type, 0)) names.push_back(row.name + ('.' + part));
    }
    return names;
}

// What takes several values at once says how they are called elsewhere: in the fields that it sets, or in the
// value that it makes of them.
static std::vector<std::string> names_of_pack(const Symbol &symbol, const ScriptType *result,
                                              size_t parameters) {
    std::vector<std::string> names;
    for (const std::string &argument : SymbolTemplateArguments(symbol.name)) {
        // "&Camera::fov" points to a field and gives "fov". An argument with a bracket is a
        // function and is passed over.
        if (argument.starts_with('&') && argument.find('(') == argument.npos)
            names.push_back(argument.substr(argument.rfind(':') + 1));
    }
    if (names.empty() && result) return names_of_parts(result, parameters);
    // Inserts one name or none: with fewer fields than parameters, the first parameter is the
    // record they are set in. Three parameters and the fields x and y give "record", "x", "y".
    names.insert(names.begin(), names.size() < parameters, "record");
    return names;
}

// Arguments before first are left out of the description: read_class passes 1 for methods, whose
// first argument is the object, and 0 for singletons. The source is still asked with the full
// number, as it declares that one too.
static Function read_function(const ScriptModule *module, const ScriptMember &row, size_t first) {
    Symbol symbol = SymbolAt(reinterpret_cast<void *>(row.setter));
    SourceFunction source = find_function(row, symbol, row.arguments.size());
    // The first template argument of the calling function is the result's type. What the source
    // says of the result serves only if there are no template arguments.
    std::vector<std::string> called =
        SymbolTemplateArguments(SymbolAt(reinterpret_cast<void *>(row.call)).name);
    Function function = {
        &row, {}, type_of(called.empty() ? source.result : called[0]), in_makers_words(source.comment)};
    if (row.arguments.size() && (!source.is_found || source.parameters.back().ends_with("...")))
        source.parameters = names_of_pack(symbol, function.result.record, row.arguments.size());
    if (source.parameters.size() != row.arguments.size())
        note_fault(module, row, "calls what the source doesn't declare as expected: " + symbol.name);
    // After a mismatch is noted the row is still read, so the names must be as many as the
    // arguments.
    source.parameters.resize(row.arguments.size());

    std::vector<std::string> expected = expected_types(row);
    if (row.expected && expected.size() > row.arguments.size() - first)
        note_fault(module, row, "expects more arguments than it takes");
    // Pads with empty names, so that there is an entry for each argument when the row expects
    // fewer or nothing.
    expected.resize(row.arguments.size() + 1);
    for (size_t i = first; i < row.arguments.size(); ++i) {
        std::string name = source.parameters[i];
        if (name == "text" && function.result.record) name = "name"; // or "name@uid", of what is made
        Type type = type_of(row.arguments[i]);
        // What the row expects goes before the guess from the parameter's name. Both must come
        // before the renaming of "subkind", which takes its name from the group: "EmissionType"
        // gives "emission_type".
        set_group(&type, module, expected[i - first]);
        guess_group(&type, module, group_name(name));
        if (name == "subkind" && type.group) name = member_name(type.group.group->variable);
        function.parameters.push_back({name, type});
    }
    return function;
}

// A setter is looked up with two parameters and a getter with one. The setter's comment wins; the
// getter is asked when there is no setter or it has no comment.
static std::string comment_of_functions(const ScriptMember &row) {
    for (auto [function, parameters] : {std::pair(row.setter, 2), std::pair(row.getter, 1)}) {
        if (!function) continue;
        Symbol symbol = SymbolAt(reinterpret_cast<void *>(function));
        std::string comment = find_function(row, symbol, size_t(parameters)).comment;
        if (!comment.empty()) return comment;
    }
    return "";
}

static Member read_member(const Class &owner, const ScriptMember &row) {
    std::string reader = SymbolAt(reinterpret_cast<void *>(row.read)).name;
    std::string writer = SymbolAt(reinterpret_cast<void *>(row.store ? row.store : row.write)).name;
    std::vector<std::string> parts = SymbolTemplateArguments(reader);
    Member member = {&row, {}, row.access == kReadWrite, SymbolPath(writer).starts_with("flags"), ""};
    SourceField field = SourceFindField(owner.record, row.name);
    member.comment = field.comment;
    // The type in the row is the most exact. After it comes what the getter returns, its second
    // template argument, and then the row's first argument.
    if (row.type) {
        member.type = record_type(row.type);
    } else if (reader.starts_with("script_with_getter<")) {
        member.type = type_of(parts[1]);
    } else if (!row.arguments.empty()) {
        member.type = type_of(row.arguments[0]);
    } else {
        member.type = {"number"};
    }
    // Here the closing bracket is at 11, so characters 1 to 10 give "ObjectFlag" and the rest
    // gives 2. The flag's comment replaces the field's, even with an empty one.
    if (reader.starts_with("bit<")) { // "(ObjectFlag)2"
        size_t end = parts[0].find(')');
        if (end != parts[0].npos)
            member.comment =
                SourceFlagComment(parts[0].substr(1, end - 1), atoll(parts[0].c_str() + end + 1));
    }
    // Comes before the rewording, so a comment with developers' sentences only ends up empty and
    // isn't replaced by a function's.
    if (member.comment.empty()) member.comment = comment_of_functions(row);
    member.comment = in_makers_words(member.comment);
    // From the surest name to the vaguest, as the first hit stays: what the row expects, the
    // field's C++ type, then class and member together, as in "CameraLensType". The member's name
    // alone comes last.
    set_group(&member.type, owner.module, expected_types(row)[0]);
    set_group(&member.type, owner.module, field.type);
    set_group(&member.type, owner.module, owner.name + group_name(row.name));
    if (member.adds) set_group(&member.type, owner.module, owner.name + "Options");
    guess_group(&member.type, owner.module, group_name(row.name));
    return member;
}

static Class read_class(const ScriptModule *module, const ScriptClass &info) {
    std::string name = name_of(info.type), record = record_name(info.type);
    // The source is asked for the struct without template arguments. A record without "<" is kept
    // whole.
    std::string plain = record.substr(0, record.find('<')), table = SymbolAt(module).name;
    Class read = {module,
                  &info,
                  name,
                  record,
                  SourceRecordFolder(plain, table),
                  in_makers_words(SourceRecordComment(plain, table)),
                  name != info.name,
                  {},
                  {}};
    // Module, name and record must be set by now, because read_member takes them from the
    // half-filled class.
    for (const ScriptMember &row : info.members) {
        if (row.call) {
            read.methods.push_back(read_function(module, row, info.options & kSingleton ? 0 : 1));
        } else {
            read.members.push_back(read_member(read, row));
        }
    }
    return read;
}

Tables TablesRead() {
    for (const ScriptModule *module : ScriptModules()) {
        for (const ScriptClass &info : module->classes) types_by_record[record_name(info.type)] = info.type;
    }
    Tables tables;
    for (const ScriptModule *module : ScriptModules()) {
        for (const ScriptClass &info : module->classes) {
            if (!info.members.empty()) tables.classes.push_back(read_class(module, info));
        }
        if (module->functions.empty()) continue;
        // The reference holds only until the next module's entry is added, so the list is filled
        // right here.
        auto &functions = tables.functions.emplace_back(module, std::vector<Function>()).second;
        for (const ScriptMember &row : module->functions) functions.push_back(read_function(module, row, 0));
    }
    // Copied last, since reading the functions above is what adds to it.
    tables.faults = faults;
    return tables;
}
