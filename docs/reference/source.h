// What only the C++ source says of the names in the script tables: what a function's parameters are called,
// and the comments that stand above a declaration or behind it. What a developer should know of a field is
// what a maker should know of the member, so nobody writes it twice. Of a record it is the first paragraph
// above its struct, or at the top of the header that is named after it.
//
// The source is taken as .clang-format leaves it: a declaration at the top of a file or a struct begins its
// line, and a line with nothing but "};" ends it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

void SourceRead(const std::string &folder);

struct SourceFunction {
    std::vector<std::string> parameters; // their names, "_" for one without; of a pack with "..." behind it
    std::string result;                  // its type in C++
    std::string comment;
    bool is_found = false;
};
// The scope is a struct, or empty. Of a function that only one file knows the file is asked first.
SourceFunction SourceFindFunction(std::string_view scope, std::string_view name, std::string_view file,
                                  size_t parameters);
// The one that stands in a table's row: method("GetKey", [](int32_t code) { ... }).
SourceFunction SourceFindLambda(std::string_view table, std::string_view row, std::string_view file,
                                size_t parameters);

struct SourceField {
    std::string type, comment;
};
SourceField SourceFindField(std::string_view record, std::string_view field);

// The module is the table's name. What a record lacks is taken from the file that the table stands in.
std::string SourceRecordComment(std::string_view record, std::string_view module);
std::string SourceRecordFolder(std::string_view record, std::string_view module); // of objs/: "camera"
std::string SourceFlagComment(std::string_view enumeration, int64_t value);
std::string SourceEnumeratorComment(std::string_view enumerator);
