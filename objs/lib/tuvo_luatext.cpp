#include "objs/lib/tuvo_luatext.h"

#include <algorithm>
#include <charconv>
#include <cmath>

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

void luatext_print(LuaText *text, std::string_view format, const LuaValue *values) {
    std::string line;
    for (size_t place; (place = format.find('%')) != format.npos; ++values) {
        line += format.substr(0, place++);
        int decimals = 6;
        if (format[place] == '.') {
            decimals = format[place + 1] - '0';
            place += 2;
        }
        switch (format[place]) {
        case 'f':
            append_number(&line, values->number, decimals);
            break;
        case 'b':
            line += values->integer ? "true" : "false";
            break;
        case 's':
            line += values->text;
            break;
        case 'q':
            append_quoted(&line, *values);
            break;
        default:
            line += values->kind == kLuaSigned ? std::to_string(values->integer)
                                               : std::to_string(uint64_t(values->integer));
        }
        format.remove_prefix(place + 1);
    }
    line += format;
    text->complete &= StreamAppend(text->out, line);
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
