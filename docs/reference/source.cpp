/*
 * Finds declarations and their comments in the text of the C++ sources without parsing them.
 * SourceRead has to run first: it loads the files and notes each word that stands right in front
 * of a '(', and the lookups then search what it left. They judge by layout, such as indentation,
 * line starts and brackets, so they depend on how the sources are formatted. Functions are found
 * through the noted words, the rest by searching the files in order, headers first.
 */
#include "docs/reference/source.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>

struct SourceFile {
    std::string path, text;
};

struct SourcePlace {
    const SourceFile *file = nullptr;
    size_t at = 0;
};

static std::vector<SourceFile> files;                                     // headers first
// The places point into the vector of files, so it must not grow or be sorted once they are noted.
// Equal names keep the order they were put in, which leaves those from headers in front.
// std::less<> allows searching by string_view.
static std::multimap<std::string, SourcePlace, std::less<>> called_names; // all that stand in front of a '('

static bool is_word(char c) { return isalnum(uint8_t(c)) || c == '_'; }

void SourceRead(const std::string &folder) {
    namespace fs = std::filesystem;
    for (const char *part : {"wrap", "objs"}) {
        for (const auto &entry : fs::recursive_directory_iterator(fs::path(folder) / part)) {
            if (!entry.is_regular_file()) continue;
            std::ifstream file(entry.path());
            files.push_back({fs::relative(entry.path(), folder), {std::istreambuf_iterator<char>(file), {}}});
        }
    }
    // Directories are listed in no particular order, so sorting by path also makes the first match
    // the same on every machine.
    std::sort(files.begin(), files.end(), [](const SourceFile &a, const SourceFile &b) {
        bool is_header = a.path.ends_with(".h");
        return is_header != b.path.ends_with(".h") ? is_header : a.path < b.path;
    });
    for (const SourceFile &file : files) {
        const std::string &text = file.text;
        for (size_t at = text.find('('); at != text.npos; at = text.find('(', at + 1)) {
            size_t start = at;
            while (start && is_word(text[start - 1])) --start;
            // A word counts only right up against the bracket: "Dot(" is noted, "if (" is not.
            if (start < at) called_names.insert({text.substr(start, at - start), {&file, start}});
        }
    }
}

// On the first line rfind gives npos, and adding 1 wraps it to 0. The place has to be above 0, or
// the search would begin at the end of the text.
static size_t line_start(const std::string &text, size_t at) { return text.rfind('\n', at - 1) + 1; }
static size_t line_end(const std::string &text, size_t at) {
    return std::min(text.find('\n', at), text.size());
}

static std::string_view trim(std::string_view text) {
    while (!text.empty() && isspace(uint8_t(text.front()))) text.remove_prefix(1);
    while (!text.empty() && isspace(uint8_t(text.back()))) text.remove_suffix(1);
    return text;
}

// Where a line's comment begins, npos for none.
static size_t find_comment(std::string_view line) {
    // The space in front keeps the slashes of a web address from counting. The result is the place
    // of the first slash, not of the space: 7 for "int a; // b".
    size_t at = line.starts_with("//") ? 0 : line.find(" //");
    return at == line.npos ? at : line.find('/', at);
}

// The lines of a comment, from the place on, up to the first empty one.
static std::string read_comment(const std::string &text, size_t at) {
    std::string comment;
    while (at < text.size()) {
        std::string_view line = std::string_view(text).substr(at, line_end(text, at) - at);
        size_t start = find_comment(line);
        std::string_view words = start == line.npos ? "" : trim(line.substr(start + 2));
        if (words.empty()) break;
        comment += (comment.empty() ? "" : " ") + std::string(words);
        at = line_end(text, at) + 1;
        // One behind a declaration goes on in lines of its own, under it.
        size_t next = text.find_first_not_of(' ', at);
        // A comment that begins in column 30 takes in only lines whose slashes stand in column 30
        // too. One that begins in column 0 takes any next line that starts with slashes.
        if (next == text.npos || text.compare(next, 2, "//") || (start && next - at != start)) break;
    }
    return comment;
}

// The comment of the declaration that begins in the line at the start and is over at the end.
static std::string comment_of(const std::string &text, size_t start, size_t end) {
    // Walks up over comment and template lines, but moves the beginning only for comments, so a
    // template line without a comment above it adds nothing.
    size_t first = line_start(text, start);
    for (size_t line = first; line;) {
        line = line_start(text, line - 1);
        std::string_view before = trim(std::string_view(text).substr(line, line_end(text, line) - line));
        if (before.starts_with("//"))
            first = line;
        else if (!before.starts_with("template "))
            break;
    }
    std::string above = first < line_start(text, start) ? read_comment(text, first) : "";
    size_t line = line_start(text, end);
    // 0 means that the whole line is a comment, which doesn't count as one behind a declaration.
    // npos passes the test too, but read_comment then returns an empty text.
    std::string behind = find_comment(std::string_view(text).substr(line, line_end(text, line) - line))
                             ? read_comment(text, line)
                             : "";
    // The comment behind wins over the one above.
    return behind.empty() ? above : behind;
}

// The place behind the bracket that closes the one at the place.
static size_t skip_brackets(const std::string &text, size_t at) {
    // Kinds of brackets aren't told apart, only counted: "(a[1])" goes 1, 2, 1, 0 and gives 6. The
    // place has to be at an opening bracket; one that is never closed gives the size of the text.
    int depth = 0;
    for (; at < text.size(); ++at) {
        if (strchr("([{", text[at])) ++depth;
        if (strchr(")]}", text[at]) && !--depth) return at + 1;
    }
    return at;
}

static std::vector<std::string> parameter_names(std::string_view list) {
    // Commas split only outside of brackets, so those in template arguments and default values
    // don't count. "const vec3 &at, float = 1, T... rest" gives "at", "_" and "rest...", where "_"
    // stands for a parameter without a name. An empty list gives no names.
    std::vector<std::string> names;
    int depth = 0;
    std::string parameter;
    auto finish = [&] {
        std::string_view declared = trim(std::string_view(parameter).substr(0, parameter.find(" = ")));
        bool is_pack = declared.find("...") != declared.npos;
        size_t start = declared.size();
        while (start && is_word(declared[start - 1])) --start;
        std::string name(declared.substr(start));
        bool is_named = !name.empty() && start && trim(declared.substr(0, start)) != "const";
        if (!declared.empty()) names.push_back((is_named ? name : "_") + (is_pack ? "..." : ""));
        parameter.clear();
    };
    for (char c : list) {
        if (strchr("(<[{", c)) ++depth;
        if (strchr(")>]}", c)) --depth;
        if (c == ',' && !depth) {
            finish();
        } else {
            parameter += c;
        }
    }
    finish();
    return names;
}

static bool is_declaration(const SourcePlace &place) {
    const std::string &text = place.file->text;
    std::string_view before = trim(
        std::string_view(text).substr(line_start(text, place.at), place.at - line_start(text, place.at)));
    // What stands before the name has to end like a type. This turns away calls behind a '.',
    // definitions with "::" in front of the name, and constructors, which have nothing before
    // them.
    if (before.empty() || !(is_word(before.back()) || strchr("*&>", before.back()))) return false;
    for (const char *other : {"return", "else", "//", "delete", "case", "new"}) {
        if (before.starts_with(other)) return false;
    }
    // A '=', '(' or '"' earlier in the line speaks for a call inside an expression. Template heads
    // may have them, as in default arguments.
    return before.find_first_of("(=\"") == before.npos || before.starts_with("template");
}

// Whether the place lies in a struct of the name, or outside of all for none.
static bool is_in_scope(const SourcePlace &place, std::string_view scope) {
    const std::string &text = place.file->text;
    // Indentation decides: a line that starts without a space is outside of all structs. For a
    // named one, the first unindented "};" behind the nearest struct line above has to come after
    // the place.
    bool is_outside = !isspace(uint8_t(text[line_start(text, place.at)]));
    if (scope.empty()) return is_outside;
    size_t start = text.rfind("struct " + std::string(scope), place.at);
    return !is_outside && start != text.npos && text.find("\n};", start) > place.at;
}

// Takes the place of the opening bracket as the list. The end is behind the closing one, so the
// text between them is two shorter than end - list. For lambdas the start is the row's quoted
// name, so the comment found is that of the row.
static SourceFunction function_at(const SourceFile &file, size_t start, size_t list) {
    size_t end = skip_brackets(file.text, list), line = line_start(file.text, start);
    return {parameter_names(std::string_view(file.text).substr(list + 1, end - list - 2)),
            std::string(trim(std::string_view(file.text).substr(line, start - line))),
            comment_of(file.text, start, end), true};
}

static bool fits(const SourceFunction &function, size_t parameters) {
    const auto &names = function.parameters;
    // A pack may be empty, so a function with "a" and "rest..." fits one parameter or more.
    // Without a pack the number has to match exactly, and parameters with default values count as
    // well.
    if (!names.empty() && names.back().ends_with("...")) return names.size() <= parameters + 1;
    return names.size() == parameters;
}

static bool is_named(const SourceFile &file, std::string_view name) {
    return !name.empty() && file.path.ends_with('/' + std::string(name));
}

SourceFunction SourceFindFunction(std::string_view scope, std::string_view name, std::string_view file,
                                  size_t parameters) {
    auto [first, last] = called_names.equal_range(name);
    SourceFunction best;
    for (auto i = first; i != last; ++i) {
        const SourcePlace &place = i->second;
        if (!is_declaration(place) || !is_in_scope(place, scope)) continue;
        SourceFunction function = function_at(*place.file, place.at, place.at + name.size());
        if (!fits(function, parameters)) continue;
        if (is_named(*place.file, file)) return function;
        // Kept only in case the wanted file has no match; the first one found stays, so headers go
        // before other files.
        if (!best.is_found) best = function;
    }
    return best;
}

SourceFunction SourceFindLambda(std::string_view table, std::string_view row, std::string_view file,
                                size_t parameters) {
    for (const SourceFile &source : files) {
        if (!file.empty() && !is_named(source, file)) continue;
        size_t start = source.text.find(' ' + std::string(table));
        for (size_t at = start; at != source.text.npos; ++at) {
            at = source.text.find('"' + std::string(row) + '"', at);
            if (at == source.text.npos) break;
            size_t list = source.text.find("[](", at);
            // A ';' or a quote before the "[](" means that this row has no lambda of its own and
            // the one found belongs to something later. The search for the character starts behind
            // the name's closing quote.
            if (list == source.text.npos || source.text.find_first_of(";\"", at + row.size() + 2) < list)
                continue;
            SourceFunction function = function_at(source, at, list + 2);
            if (fits(function, parameters)) return function;
        }
    }
    return {};
}

// Where a definition's body begins, behind its '{'.
static SourcePlace find_definition(std::string_view keyword, std::string_view name) {
    if (name.empty()) return {};
    std::string start = std::string(keyword) + ' ' + std::string(name);
    for (const SourceFile &file : files) {
        for (size_t at = file.text.find(start); at != file.text.npos; at = file.text.find(start, at + 1)) {
            size_t next = at + start.size();
            // The name must not go on, so "Box" doesn't match "BoxShape", and the keyword has to
            // begin a word.
            if (is_word(file.text[next]) || (at && file.text[at - 1] != '\n' && file.text[at - 1] != ' '))
                continue;
            // A ';' or '(' before any '{' means a forward declaration or a use, which is passed
            // over.
            size_t body = file.text.find_first_of("{;(", next);
            if (body != file.text.npos && file.text[body] == '{') return {&file, body + 1};
        }
    }
    return {};
}

SourceField SourceFindField(std::string_view record, std::string_view field) {
    SourcePlace place = find_definition("struct", record);
    if (!place.file) return {};
    const std::string &text = place.file->text;
    size_t end = skip_brackets(text, place.at - 1);
    for (size_t at = text.find(field, place.at); at < end; at = text.find(field, at + 1)) {
        size_t next = at + field.size();
        // The name has to be a whole word, followed by something that can follow a field's name.
        if (is_word(text[at - 1]) || is_word(text[next]) || !strchr(" ;,[{=", text[next])) continue;
        size_t start = line_start(text, at);
        std::string_view before = trim(std::string_view(text).substr(start, at - start));
        // Nothing in front means there is no type, a slash means that the name stands in a
        // comment, and a '=' that it is part of another field's value.
        if (before.empty() || before.find('/') != before.npos || before.find('=') != before.npos) continue;
        size_t over = at;
        // Braces are skipped whole, so a ';' inside them doesn't end the declaration.
        while (over < end && text[over] != ';')
            over = text[over] == '{' ? skip_brackets(text, over) : over + 1;
        return {std::string(before.substr(0, before.find_first_of(" <"))), comment_of(text, at, over)};
    }
    std::string_view head =
        std::string_view(text).substr(line_start(text, place.at), place.at - line_start(text, place.at));
    // Not among its own fields, so the base is searched the same way: "struct Box : Shape {" leads
    // to "Shape". Without a base the result is empty.
    size_t base = head.find(" : ");
    return base == head.npos
               ? SourceField()
               : SourceFindField(head.substr(base + 3, head.find(' ', base + 3) - base - 3), field);
}

static const SourceFile *find_module(std::string_view module) {
    for (const SourceFile &file : files) {
        if (file.text.find("const ScriptModule " + std::string(module) + " =") != file.text.npos)
            return &file;
    }
    return nullptr;
}

std::string SourceRecordComment(std::string_view record, std::string_view module) {
    // "Rigid_Body" becomes "/tuvo_rigidbody". A file of that name is about the record, so the
    // comment at its top is preferred, first from the struct's file and then from the module's.
    // Otherwise the struct's own comment is used.
    std::string name = "/tuvo_";
    for (char c : record) {
        if (c != '_') name += char(tolower(c));
    }
    SourcePlace place = find_definition("struct", record);
    for (const SourceFile *file : {place.file, find_module(module)}) {
        if (!file || file->path.find(name + '.') == file->path.npos) continue;
        std::string comment = read_comment(file->text, 0);
        if (!comment.empty()) return comment;
    }
    return place.file ? comment_of(place.file->text, place.at, place.at) : "";
}

std::string SourceRecordFolder(std::string_view record, std::string_view module) {
    SourcePlace place = find_definition("struct", record);
    // "objs/math/tuvo_a.h" gives "math"; 5 is the length of "objs/".
    if (place.file && place.file->path.starts_with("objs/"))
        return place.file->path.substr(5, place.file->path.find('/', 5) - 5);
    std::string folder;
    // The module has to exist here, since its text is used at once.
    const std::string &text = find_module(module)->text;
    for (size_t at = text.find("\"objs/"); at != text.npos; at = text.find("\"objs/", at + 1)) {
        std::string next = text.substr(at + 6, text.find('/', at + 6) - at - 6);
        // The first included folder counts, except that "bind" is passed over and "base" gives way
        // to the next other one.
        if (next != "bind" && (folder.empty() || folder == "base")) folder = next;
    }
    return folder;
}

// Enumerators with a comment stand in lines of their own.
std::string SourceFlagComment(std::string_view enumeration, int64_t value) {
    SourcePlace place = find_definition("enum", enumeration);
    if (!place.file) return "";
    const std::string &text = place.file->text;
    for (size_t at = place.at; text[at] != '}'; at = text.find_first_not_of(" \n", line_end(text, at))) {
        size_t equals = text.find(" = ", at);
        // The " = " has to be in the same line, so enumerators without a written value never
        // match. Base 0 lets strtoll read 0x10 as 16.
        if (equals < line_end(text, at) && strtoll(text.data() + equals + 3, nullptr, 0) == value)
            return comment_of(text, at, at);
    }
    return "";
}

std::string SourceEnumeratorComment(std::string_view enumerator) {
    // Matches by the four spaces of indentation alone, in whatever file, so the search goes on
    // until a match has a comment.
    std::string start = "\n    " + std::string(enumerator);
    for (const SourceFile &file : files) {
        for (size_t at = file.text.find(start); at != file.text.npos; at = file.text.find(start, at + 1)) {
            if (is_word(file.text[at + start.size()])) continue;
            std::string comment = comment_of(file.text, at + 1, at + 1);
            if (!comment.empty()) return comment;
        }
    }
    return "";
}
