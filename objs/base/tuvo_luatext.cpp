#include "objs/base/tuvo_luatext.h"

#include "objs/base/tuvo_utils.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

static void append_number(std::string *line, double number, int decimals) {
    if (std::isnan(number)) {
        *line += "(0/0)";
    } else if (std::isinf(number)) {
        *line += number > 0 ? "(1/0)" : "(-1/0)";
    } else {
        char digits[336]; // the largest double has 309 before its point
        char *end = std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, decimals).ptr;
        line->append(digits, end);
    }
}

static void append_escaped(std::string *line, std::string_view text) {
    static constexpr std::string_view kSpecial("\"\\\n\r\0", 5);
    static constexpr const char *kEscapes[] = {"\\\"", "\\\\", "\\n", "\\r", "\\000"};
    for (char c : text) {
        size_t which = kSpecial.find(c);
        if (which == kSpecial.npos) {
            *line += c;
        } else {
            *line += kEscapes[which];
        }
    }
}

// The uid stands behind the first '@', so a name with one of its own would cost the record its identity.
static std::string name_and_uid(const LuaValue &record) {
    std::string text(record.text);
    std::replace(text.begin(), text.end(), '@', '_');
    return text + '@' + std::to_string(record.integer);
}

static void append_quoted(std::string *line, const LuaValue &value) {
    *line += '"';
    append_escaped(line, value.kind == kLuaRecord ? name_and_uid(value) : value.text);
    *line += '"';
}

static void append_vector(std::string *line, const LuaValue &vector) {
    line->append(vector.text) += ":Set(";
    for (int64_t i = 0; i < vector.integer; ++i) {
        if (i) *line += ',';
        append_number(line, double(vector.floats[i]), 6);
    }
    *line += ')';
}

static void append_value(std::string *line, const LuaValue &value) {
    switch (value.kind) {
    case kLuaSigned:
        *line += std::to_string(value.integer);
        break;
    case kLuaUnsigned:
        *line += std::to_string(uint64_t(value.integer));
        break;
    case kLuaFlag:
        *line += value.integer ? "true" : "false";
        break;
    case kLuaNumber:
        append_number(line, value.number, 6);
        break;
    case kLuaVector:
        append_vector(line, value);
        break;
    case kLuaText:
    case kLuaRecord:
        append_quoted(line, value);
    }
}

void luatext_print(LuaText *text, std::string_view format, const LuaValue *values) {
    std::string line;
    for (size_t place; (place = format.find('%')) != format.npos; ++values) {
        line += format.substr(0, place++);
        if (format[place] == '.') {
            append_number(&line, values->number, format[place + 1] - '0');
            place += 2;
        } else if (format[place] == 's') {
            line += values->text;
        } else {
            append_value(&line, *values);
        }
        format.remove_prefix(place + 1);
    }
    line += format;
    text->complete &= StreamAppend(text->out, line);
}

void LuaTextMembers(LuaText *text, std::string_view record, std::initializer_list<LuaMember> members) {
    std::string lines;
    for (const LuaMember &member : members) {
        lines.append(record).append(".").append(member.name) += '=';
        append_value(&lines, member.value);
        lines += '\n';
    }
    text->complete &= StreamAppend(text->out, lines);
}

void LuaTextCall(LuaText *text, std::string_view record, std::string_view method,
                 std::initializer_list<LuaValue> arguments) {
    std::string line;
    line.append(record).append(":").append(method);
    char separator = '(';
    for (const LuaValue &argument : arguments) {
        line += std::exchange(separator, ',');
        append_value(&line, argument);
    }
    text->complete &= StreamAppend(text->out, line + ")\n");
}

void luatext_local(LuaText *text, std::string_view variable) {
    if (std::find(text->locals.begin(), text->locals.end(), variable) == text->locals.end()) {
        text->locals.emplace_back(variable);
        LuaTextPrint(text, "local ");
    }
    LuaTextPrint(text, "%s=", variable);
}

// Less text can't hold too many values, for each takes a letter or digit and something behind it.
static constexpr uint32_t kLongestFunction = 512 * 1024;

static void end_function(LuaTextList *list) {
    if (!list->is_inside) return;
    LuaTextPrint(list->text, "end part() end\n");
    list->text->locals.resize(list->outer_locals);
    list->is_inside = false;
}

LuaTextList::LuaTextList(LuaText *text)
    : text(text), outer(text->list), start(text->out->size), outer_locals(text->locals.size()) {
    text->list = this;
}

LuaTextList::~LuaTextList() {
    end_function(this);
    text->list = outer;
}

void LuaTextItem(LuaText *text) {
    LuaTextList *list = text->list;
    if (!list || text->out->size - list->start < kLongestFunction) return;
    end_function(list);
    LuaTextPrint(text, "do local part=function()\n");
    list->start = text->out->size;
    list->outer_locals = text->locals.size();
    list->is_inside = true;
}

void LuaTextAdd(LuaText *text, std::string_view variable, std::string_view method, const Named &record,
                std::string_view more) {
    Named shown = utils_text_name(record);
    LuaTextLocal(text, variable, "%s(%q%s)", method, &shown, more);
    if (*record.name != *shown.name) LuaTextPrint(text, "%s.name=%q\n", variable, record.name);
}
