// Script tables. What scripts see of a record is data: a class is a table of members, one row a member, and
// every check, conversion and message follows from the row. A module is a table of classes, groups, functions
// and variables, opened for each new Lua state.
//
//     static const ScriptMember kLightSource[] = {
//         reference("object", &LightSource::object, kReadOnly),
//         view("color", &LightSource::color),
//         number("distance", &LightSource::distance),
//         property("falloff", "FalloffType", &LightSource::falloff, LightSourceSetFalloff),
//         copy("position", &LightSource::position, kReadOnly),
//         method("SetSphericalHarmonics", LightSourceSetSphericalHarmonics),
//     };
//     static const ScriptClass kClasses[] = {script_class<LightSource>("LightSource", kLightSource)};
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_fault.h"
#include "objs/bind/tuvo_pass.h"

#include <span>
#include <tuple>
#include <utility>

enum ScriptAccess : uint8_t { kReadWrite, kReadOnly };

struct ScriptMember;
struct ScriptMethod;

// A member access under way: the record that the member belongs to and where its value lies.
struct ScriptAccessCall {
    lua_State *L;
    const ScriptMember *row;
    ScriptValue *owner;
    void *record;
    uint32_t options; // the class's

    template <class Field> Field &field() const;
};

// A member of a record under way into saved text, which holds the record in the variable.
struct ScriptSaving {
    const ScriptMember *row;
    void *record;
    const std::string &variable;
    LuaText *text;

    template <class Field> const Field &field() const;
};

struct ScriptMember {
    const char *name = nullptr;
    ScriptAccess access = kReadWrite;
    ScriptNumber::Type number_type = ScriptNumber::kNone; // how others than scripts write it
    ptrdiff_t offset = 0;
    void *place = nullptr; // of a member that lies outside the record, for singletons
    void (*getter)() = nullptr;
    void (*setter)() = nullptr;                           // or a method's function
    void (*read)(const ScriptAccessCall &call) = nullptr; // pushes one value
    bool (*write)(const ScriptAccessCall &call,
                  int value_index) = nullptr; // false when the value doesn't fit
    bool (*store)(const ScriptAccessCall &call, int value_index) = nullptr; // write, in front of then()
    int (*call)(lua_State *L, const ScriptMethod *method) = nullptr;        // methods only
    std::span<const ScriptArgument> arguments;                              // a setter's one, a method's all
    const ScriptType *type = nullptr;
    void (*rewrite)(const ScriptMember &row, void *value) = nullptr; // live members: to the setter once more
    void (*refresh)(void *record) = nullptr; // likewise, before a script writes into a part of the value
    const char *expected = nullptr; // replaces the derived type texts in messages; ',' between a method's
    bool (*exists)(const void *record) = nullptr;

    void (*save)(const ScriptSaving &saving) = nullptr;       // null for what isn't saved
    void (*save_value)(const ScriptSaving &saving) = nullptr; // as the kind of row does it
    void (*saver)() = nullptr;                                // the function given to saved()
    uint32_t passing_bits = 0, initial_bits = 0;              // of flags

    // Refinements, chained behind a row: number("angle", &Cone::angle).when(is_cone)
    ScriptMember expects(const char *types) const {
        return with([&](ScriptMember &m) { m.expected = types; });
    }
    // Saved text sets the member, in the order of the rows.
    ScriptMember saved() const {
        return with([&](ScriptMember &m) { m.save = m.save_value; });
    }
    // Only of records for which the condition holds.
    template <class Record> ScriptMember saved(bool (*condition)(const Record *record)) const {
        return with([&](ScriptMember &m) {
            m.saver = reinterpret_cast<void (*)()>(condition);
            m.save = [](const ScriptSaving &saving) {
                auto holds = reinterpret_cast<bool (*)(const Record *)>(saving.row->saver);
                if (holds(static_cast<const Record *>(saving.record))) saving.row->save_value(saving);
            };
        });
    }
    // By lines of its own.
    template <class Record> ScriptMember saved(void (*write)(const Record *record, LuaText *text)) const {
        return with([&](ScriptMember &m) {
            m.saver = reinterpret_cast<void (*)()>(write);
            m.save = [](const ScriptSaving &saving) {
                auto function = reinterpret_cast<void (*)(const Record *, LuaText *)>(saving.row->saver);
                function(static_cast<const Record *>(saving.record), saving.text);
            };
        });
    }
    // A word of flags without those that only pass. Records begin with the initial ones set.
    ScriptMember saved_without(uint32_t passing, uint32_t initial = 0) const {
        return with([&](ScriptMember &m) {
            m.save = m.save_value;
            m.passing_bits = passing;
            m.initial_bits = initial;
        });
    }
    // Calls the function after every write.
    template <class Record> ScriptMember then(void (*changed)(Record *record)) const {
        return with([&](ScriptMember &m) {
            if (m.number_type) m.number_type = ScriptNumber::kByRow;
            m.setter = reinterpret_cast<void (*)()>(changed);
            m.store = m.write;
            m.write = [](const ScriptAccessCall &call, int value_index) {
                if (!call.row->store(call, value_index)) return false;
                reinterpret_cast<void (*)(Record *)>(call.row->setter)(static_cast<Record *>(call.record));
                return true;
            };
        });
    }
    // The member reads as nil and ignores writes on records for which the condition doesn't hold.
    ScriptMember when(bool (*condition)(const void *record)) const {
        return with([&](ScriptMember &m) { m.exists = condition; });
    }

private:
    template <class Change> ScriptMember with(Change change) const {
        ScriptMember copy = *this;
        change(copy);
        return copy;
    }
};

enum ScriptClassOptions : uint32_t {
    kSingleton = 1, // methods find the record themselves: the value they are called on isn't passed to them
    kConstArguments = 2, // messages call a method's numbers "float const", not "float"
    kQuiet = 4, // on a freed record members read as nil and ignore writes, instead of raising an error
    kZeroIsFalse =
        kScriptZeroIsFalse, // the number 0 given for a flag is false; elsewhere every number is true
    kHeldOnly = 16,         // no metatable: scripts can hold a value and pass it on
    kConstants = 32,        // of an enumeration or of flags
};

struct ScriptClass {
    const char *name;
    ScriptType *type;
    std::span<const ScriptMember> members;
    uint32_t options = 0;
    const ScriptType *passes_as = nullptr;
    void (*destroy)(void *copy) = nullptr;  // for the script's own copies
    const ScriptMember *live = nullptr;     // the member that it is a view of,
    ptrdiff_t live_offset = 0;              // where in it,
    const ScriptType *live_owner = nullptr; // and whose member
};

template <class T>
ScriptClass script_class(const char *name, std::span<const ScriptMember> members = {}, uint32_t options = 0) {
    return {name, &script_type<T>, members, options};
}

struct ScriptConstant {
    const char *name;
    int32_t value;
};

// The constants of a table whose rows begin with a name and a number.
template <const auto &Rows> inline constexpr auto kScriptConstants = [] {
    std::array<ScriptConstant, std::size(Rows)> constants{};
    for (size_t i = 0; i < constants.size(); ++i) constants[i] = {Rows[i].name, Rows[i].value};
    return constants;
}();

// Flags of which each is the next bit, from the lowest on.
template <class... Names> constexpr std::array<ScriptConstant, sizeof...(Names)> script_bits(Names... names) {
    int32_t bit = 0;
    return {ScriptConstant{names, int32_t(1u << bit++)}...};
}

// An enumeration or a set of flags: a class of constants, "_kState", behind the module variable "State".
struct ScriptGroup {
    const char *name;
    const char *variable;
    std::span<const ScriptConstant> constants;
};

// A read-only name of a module. The record may come and go; it reads as nil while there is none.
struct ScriptVariable {
    const char *name;
    const ScriptType *type;
    const void *(*find)() = nullptr; // null for a class that needs no record: its rows know their places
};

// A class whose one instance carries methods: Vec3 for _Vec3.
template <class T> ScriptVariable companion(const char *name) { return {name, &script_type<T>}; }

// The record that an engine variable points to: App for app.
template <auto &Record> ScriptVariable singleton(const char *name) {
    using Type = std::remove_pointer_t<std::remove_reference_t<decltype(Record)>>;
    return {name, &script_type<Type>, []() -> const void * { return Record; }};
}

// Several tables may add to one module: they share its name.
struct ScriptModule {
    const char *name;
    std::span<const ScriptClass> classes;
    std::span<const ScriptGroup> groups;
    std::span<const ScriptVariable> variables;
    std::span<const ScriptMember> functions;
    std::span<const ScriptConstant> constants;
};

// Opens the modules in a new Lua state. Each becomes a global table; the variables of the first are globals
// too.
void ScriptOpenModules(lua_State *L, std::span<const ScriptModule *const> modules);

template <class Field> Field &ScriptAccessCall::field() const {
    char *base = static_cast<char *>(row->place ? row->place : record);
    return *reinterpret_cast<Field *>(base + row->offset);
}

template <class Field> const Field &ScriptSaving::field() const {
    char *base = static_cast<char *>(row->place ? row->place : record);
    return *reinterpret_cast<const Field *>(base + row->offset);
}

template <class Value> void script_save(const ScriptSaving &saving, const Value &value) {
    LuaTextMembers(saving.text, saving.variable, {{saving.row->name, value}});
}

template <class Field> void script_save_field(const ScriptSaving &saving) {
    script_save(saving, saving.field<Field>());
}

// Appends the lines that set all members which are marked as saved.
void script_save_record(LuaText *text, const std::string &variable, const ScriptType &type, void *record);
template <class Record> void ScriptSave(LuaText *text, const char *variable, const Record *record) {
    script_save_record(text, variable, script_type<Record>, const_cast<Record *>(record));
}

template <class Field> constexpr ScriptNumber::Type script_number_type() {
    if (std::is_same_v<Field, bool>) return ScriptNumber::kBool;
    if (std::is_same_v<Field, float>) return ScriptNumber::kFloat;
    if (std::is_same_v<Field, double>) return ScriptNumber::kDouble;
    if (sizeof(Field) == 1) return ScriptNumber::kUnsigned8;
    if (sizeof(Field) == 2) return ScriptNumber::kUnsigned16;
    return ScriptNumber::kInt32;
}

template <class Record, class Field> ptrdiff_t script_offset(Field Record::*field) {
    return reinterpret_cast<ptrdiff_t>(&(static_cast<Record *>(nullptr)->*field));
}

// A field of a struct inside the record: number("uv_layer", at(&Geometry::vertexconfig,
// &VertexConfig::uv_layer)).
template <class Field> struct ScriptPath { ptrdiff_t offset; };

template <class Record, class Part, class Field>
ScriptPath<Field> at(Part Record::*part, Field Part::*field) {
    return {script_offset(part) + script_offset(field)};
}

template <class Field> ScriptMember script_row(const char *name, ScriptPath<Field> path) {
    ScriptMember row;
    row.name = name;
    row.offset = path.offset;
    return row;
}

// A base of the record holds the field at the same offset only when it is the first one.
template <class Record, class Field> ScriptMember script_row(const char *name, Field Record::*field) {
    return script_row(name, ScriptPath<Field>{script_offset(field)});
}

template <class Field> ScriptMember script_row(const char *name, Field *place) {
    ScriptMember row;
    row.name = name;
    row.place = place;
    return row;
}

template <class> struct script_field;
template <class Field> struct script_field<ScriptPath<Field>> { using type = Field; };
template <class Record, class Field> struct script_field<Field Record::*> { using type = Field; };
template <class Field> struct script_field<Field *> { using type = Field; };

template <class Value> ScriptMember script_writable(ScriptMember row, ScriptAccess access) {
    row.access = access;
    row.arguments = script_arguments<Value>();
    return row;
}

// A numeric field: a number, or true and false for a bool. Where is a member of the record or, for
// singletons, the address of a variable.
template <class Where> ScriptMember number(const char *name, Where where, ScriptAccess access = kReadWrite) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = script_writable<Field>(script_row(name, where), access);
    row.number_type = script_number_type<Field>();
    row.save_value = script_save_field<Field>;
    row.read = [](const ScriptAccessCall &call) { ScriptPass<Field>::push(call.L, call.field<Field>()); };
    row.write = [](const ScriptAccessCall &call, int value_index) {
        Field value;
        if (!ScriptPass<Field>::take(call.L, value_index, call.options, &value)) return false;
        call.field<Field>() = value;
        return true;
    };
    return row;
}

// How many records a list holds.
template <class Record, class Owned> ScriptMember count(const char *name, Owned Record::*list) {
    using Count = decltype(Owned::count);
    ScriptMember row = number(name, static_cast<Count *>(nullptr), kReadOnly);
    row.offset = script_offset(list) + ptrdiff_t(offsetof(Owned, count));
    return row;
}

template <class Record, class Item> ScriptMember count(const char *name, std::vector<Item> Record::*items) {
    ScriptMember row = script_row(name, items);
    row.access = kReadOnly;
    row.read = [](const ScriptAccessCall &call) {
        lua_pushnumber(call.L, lua_Number(call.field<std::vector<Item>>().size()));
    };
    return row;
}

// The uid of another record. A text that copies records refers to the copies.
template <class Where> ScriptMember uid(const char *name, Where where) {
    ScriptMember row = number(name, where);
    row.write = [](const ScriptAccessCall &call, int value_index) {
        uint32_t value;
        if (!ScriptPass<uint32_t>::take(call.L, value_index, call.options, &value)) return false;
        call.field<uint32_t>() = UidMapGet(value);
        return true;
    };
    return row;
}

template <class Field> Field script_change_flags(Field field, int32_t value) {
    return value > 0   ? Field(field | Field(value))
           : value < 0 ? Field(field & Field(int64_t(value) - 1))
                       : Field(0);
}

// A word of flag bits: writing 0 clears all, a positive number sets its bits, a negative one clears those of
// its magnitude.
template <class Where> ScriptMember flags(const char *name, Where where, ScriptAccess access = kReadWrite) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = number(name, where, access);
    row.number_type = ScriptNumber::kNone;
    row.save_value = [](const ScriptSaving &saving) {
        uint32_t bits = uint32_t(saving.field<Field>()) & ~saving.row->passing_bits;
        bool lacks_some = saving.row->initial_bits & ~bits;
        if (lacks_some) script_save(saving, 0); // a positive number only sets its bits
        if (bits || !lacks_some) script_save(saving, int32_t(bits));
    };
    row.arguments = script_arguments<int32_t>();
    row.write = [](const ScriptAccessCall &call, int value_index) {
        int32_t value;
        if (!ScriptPass<int32_t>::take(call.L, value_index, call.options, &value)) return false;
        Field &field = call.field<Field>();
        field = script_change_flags(field, value);
        return true;
    };
    return row;
}

// One whose changes go through a function.
template <class Where, class Record, class Written, class Result>
ScriptMember flags(const char *name, Where where, Result (*setter)(Record *, Written)) {
    ScriptMember row = flags(name, where);
    row.setter = reinterpret_cast<void (*)()>(setter);
    row.write = [](const ScriptAccessCall &call, int value_index) {
        int32_t value;
        if (!ScriptPass<int32_t>::take(call.L, value_index, call.options, &value)) return false;
        reinterpret_cast<Result (*)(Record *, Written)>(call.row->setter)(
            static_cast<Record *>(call.record),
            script_change_flags(call.field<typename script_field<Where>::type>(), value));
        return true;
    };
    return row;
}

// One bit of a flags word, as true or false.
template <auto Bit, class Where>
ScriptMember bit(const char *name, Where where, ScriptAccess access = kReadWrite) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = script_writable<bool>(script_row(name, where), access);
    row.number_type = ScriptNumber::kByRow;
    row.read = [](const ScriptAccessCall &call) {
        lua_pushboolean(call.L, (call.field<Field>() & Field(Bit)) != 0);
    };
    row.save_value = [](const ScriptSaving &saving) {
        script_save(saving, (saving.field<Field>() & Field(Bit)) != 0);
    };
    row.write = [](const ScriptAccessCall &call, int value_index) {
        bool value;
        if (!ScriptPass<bool>::take(call.L, value_index, call.options, &value)) return false;
        Field &field = call.field<Field>();
        field = value ? Field(field | Field(Bit)) : Field(field & Field(~Field(Bit)));
        return true;
    };
    return row;
}

// A text field. What is too long for it is cut.
template <class Where> ScriptMember text(const char *name, Where where, ScriptAccess access = kReadOnly) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = script_writable<const char *>(script_row(name, where), access);
    row.read = [](const ScriptAccessCall &call) { lua_pushstring(call.L, call.field<Field>()); };
    row.save_value = [](const ScriptSaving &saving) {
        const char *text = saving.field<Field>();
        script_save(saving, text);
    };
    if constexpr (std::is_array_v<Field>) { // others are for kReadOnly
        row.write = [](const ScriptAccessCall &call, int value_index) {
            std::string_view value;
            if (!ScriptPass<std::string_view>::take(call.L, value_index, call.options, &value)) return false;
            utils_copy_text(call.field<Field>(), value);
            return true;
        };
    }
    return row;
}

// A field that points to another record: a T * that its owner clears, or a RefOf<T>. Reads as nil when empty.
template <class Where>
ScriptMember reference(const char *name, Where where, ScriptAccess access = kReadOnly) {
    using Field = typename script_field<Where>::type;
    using Target = std::remove_pointer_t<decltype(+std::declval<Field>())>;
    ScriptMember row = script_writable<Target *>(script_row(name, where), access);
    row.type = &script_type<std::remove_const_t<Target>>;
    row.read = [](const ScriptAccessCall &call) {
        script_push_record(call.L, call.row->type, static_cast<Target *>(call.field<Field>()));
    };
    row.write = [](const ScriptAccessCall &call, int value_index) {
        Target *value;
        if (!ScriptPass<Target *>::take(call.L, value_index, call.options, &value)) return false;
        call.field<Field>() = value;
        return true;
    };
    return row;
}

void script_push_part(const ScriptAccessCall &call, void *part);

// A struct inside the record, handed out in place: writing a member of the view changes the record. Assigning
// copies the value in.
template <class Where> ScriptMember view(const char *name, Where where, ScriptAccess access = kReadWrite) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = script_writable<Field *>(script_row(name, where), access);
    row.type = &script_type<Field>;
    row.read = [](const ScriptAccessCall &call) { script_push_part(call, &call.field<Field>()); };
    row.save_value = [](const ScriptSaving &saving) {
        const Field &field = saving.field<Field>();
        if constexpr (luatext_vector<Field> != nullptr) {
            script_save(saving, field);
        } else {
            ScriptSave(saving.text, (saving.variable + '.' + saving.row->name).c_str(), &field);
        }
    };
    if constexpr (std::is_copy_constructible_v<Field>) { // others are for kReadOnly
        row.write = [](const ScriptAccessCall &call, int value_index) {
            Field *value;
            if (!ScriptPass<Field *>::take(call.L, value_index, call.options, &value) || !value) return false;
            call.field<Field>() = Field(*value);
            return true;
        };
    }
    return row;
}

// A struct inside the record of which scripts get copies.
template <class Where> ScriptMember copy(const char *name, Where where, ScriptAccess access = kReadWrite) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = script_writable<Field>(script_row(name, where), access);
    row.read = [](const ScriptAccessCall &call) { ScriptPass<Field>::push(call.L, call.field<Field>()); };
    if constexpr (luatext_vector<Field> != nullptr) row.save_value = script_save_field<Field>;
    row.write = [](const ScriptAccessCall &call, int value_index) {
        Field value;
        if (!ScriptPass<Field>::take(call.L, value_index, call.options, &value)) return false;
        call.field<Field>() = value;
        return true;
    };
    return row;
}

template <class Record, class Value>
ScriptMember script_with_getter(ScriptMember row, Value (*getter)(Record *)) {
    using Plain = std::remove_cvref_t<Value>;
    row.getter = reinterpret_cast<void (*)()>(getter);
    row.read = [](const ScriptAccessCall &call) {
        auto function = reinterpret_cast<Value (*)(Record *)>(call.row->getter);
        ScriptPass<Plain>::push(call.L, function(static_cast<Record *>(call.record)));
    };
    if constexpr (std::is_arithmetic_v<Plain> || luatext_vector<Plain> != nullptr) {
        row.save_value = [](const ScriptSaving &saving) {
            auto function = reinterpret_cast<Value (*)(Record *)>(saving.row->getter);
            script_save(saving, Plain(function(static_cast<Record *>(saving.record))));
        };
    }
    return row;
}

template <class Record, class Value, class Result>
ScriptMember script_with_setter(ScriptMember row, Result (*setter)(Record *, Value)) {
    using Plain = std::remove_cvref_t<Value>;
    row = script_writable<Plain>(row, kReadWrite);
    row.number_type =
        std::is_arithmetic_v<Plain> || std::is_enum_v<Plain> ? ScriptNumber::kByRow : ScriptNumber::kNone;
    row.setter = reinterpret_cast<void (*)()>(setter);
    row.write = [](const ScriptAccessCall &call, int value_index) {
        Plain value;
        if (!ScriptPass<Plain>::take(call.L, value_index, call.options, &value)) return false;
        reinterpret_cast<Result (*)(Record *, Value)>(call.row->setter)(static_cast<Record *>(call.record),
                                                                        value);
        return true;
    };
    return row;
}

// A member with functions of its own. Without a setter it is read-only.
template <class Record, class Value> ScriptMember property(const char *name, Value (*getter)(Record *)) {
    ScriptMember row;
    row.name = name;
    row.access = kReadOnly;
    return script_with_getter(row, getter);
}

template <class Read, class Record, class Value, class Written, class Result>
ScriptMember property(const char *name, const char *expected, Value (*getter)(Read *),
                      Result (*setter)(Record *, Written)) {
    return script_with_setter(property(name, getter), setter).expects(expected);
}

// A numeric field that is read in place and written through a function.
template <class Where, class Record, class Written, class Result> ScriptMember
property(const char *name, const char *expected, Where where, Result (*setter)(Record *, Written)) {
    return script_with_setter(number(name, where), setter).expects(expected);
}

ScriptType *script_add_live_type(const char *name, const ScriptType *value);

// A vector or a matrix inside the record with a setter of its own. Scripts get a view of it, as a class of
// the given name that passes as the value: what they write into a part of the view goes to the setter too, as
// the whole value.
template <class Where, class Record, class Value, class Result>
ScriptMember live(const char *name, const char *view_name, Where where, Result (*setter)(Record *, Value)) {
    using Field = typename script_field<Where>::type;
    ScriptMember row = script_with_setter(view(name, where), setter);
    row.arguments = script_arguments<Field *>();
    row.type = script_add_live_type(view_name, &script_type<Field>);
    row.rewrite = [](const ScriptMember &row, void *value) {
        void *record = static_cast<char *>(value) - row.offset;
        reinterpret_cast<Result (*)(Record *, Value)>(row.setter)(static_cast<Record *>(record),
                                                                  *static_cast<Field *>(value));
    };
    return row;
}

// What the closure of a method, a getter or a setter carries.
struct ScriptMethod {
    enum Use : uint8_t { kCall, kGet, kSet } use;
    const ScriptMember *row;
    const ScriptClass *owner; // null for a function of a module
    const char *scope;        // the class's or module's name
    int skipped;  // arguments that aren't passed to the function: the value a singleton is called on
    int variants; // overloads: the methods of the same name from this one on
};

bool script_receiver_fits(lua_State *L, const ScriptMethod *method);
// Finds the first thing wrong with the arguments, in the fixed order of the checks, and raises its error.
[[noreturn]] void script_refuse(lua_State *L, const ScriptMethod *method);

template <class Result, class... Arguments, size_t... I>
int script_call(lua_State *L, const ScriptMethod *method, std::index_sequence<I...>) {
    int skipped = method->skipped;
    [[maybe_unused]] uint32_t options = method->owner ? method->owner->options : 0;
    std::tuple<ScriptSlot<Arguments>...> values;
    bool fits =
        lua_gettop(L) == int(sizeof...(Arguments)) + skipped &&
        (ScriptPass<ScriptSlot<Arguments>>::take(L, int(I) + 1 + skipped, options, &std::get<I>(values)) &&
         ...) &&
        script_receiver_fits(L, method);
    if (!fits) script_refuse(L, method);
    auto function = reinterpret_cast<Result (*)(Arguments...)>(method->row->setter);
    if constexpr (std::is_void_v<Result>) {
        function(std::get<I>(values)...);
        return 0;
    } else {
        ScriptPass<std::remove_cvref_t<Result>>::push(L, function(std::get<I>(values)...));
        return 1;
    }
}

// A method whose first parameter is the record, or any parameters for a singleton's; a function of a module.
// Rows that follow each other under one name are overloads.
template <class Result, class... Arguments>
ScriptMember method(const char *name, Result (*function)(Arguments...)) {
    ScriptMember row;
    row.name = name;
    row.setter = reinterpret_cast<void (*)()>(function);
    row.arguments = script_arguments<Arguments...>();
    row.call = [](lua_State *L, const ScriptMethod *method) {
        return script_call<Result, Arguments...>(L, method, std::index_sequence_for<Arguments...>());
    };
    return row;
}

template <class Lambda>
requires std::is_class_v<Lambda> ScriptMember method(const char *name, Lambda function) {
    return method(name, +function);
}
