// Member access is the hot road: a class's fields are found by the address of the key, which Lua keeps once
// for each text, and read or written without another Lua call. Errors take the slow road: script_refuse walks
// the arguments again in the order in which they are checked.
//
// A class metatable holds ".type", ".get", ".set" and ".fn" for scripts that list members, beside the
// metamethods.
#include "objs/bind/tuvo_bind.h"

#include "objs/bind/tuvo_refuse.h"

#include <cassert>
#include <cmath>
#include <cstring>
#include <deque>
#include <new>
#include <stdexcept>
#include <utility>

int script_error = LUA_NOREF;

void script_push_part(const ScriptAccessCall &call, void *part) {
    auto holder = call.row->place ? ScriptValue::kStatic : call.owner->holder;
    script_push_view(call.L, call.row->type, holder, part, call.owner);
}

void script_save_record(LuaText *text, const std::string &variable, const ScriptType &type, void *record) {
    assert(type.info && "the record has no table in wrap/");
    for (const ScriptMember &row : type.info->members) {
        if (row.save) row.save({&row, record, variable, text});
    }
}

void ScriptRaise(const char *message) { throw std::runtime_error(message); }

// Only here is it known which Lua state called.
template <lua_CFunction function> static int raising(lua_State *L) {
    try {
        int results = function(L);
        if (script_error == LUA_NOREF) return results;
    } catch (const std::exception &error) {
        if (script_error == LUA_NOREF) script_raise_at(L, true, error.what());
    }
    int reference = std::exchange(script_error, LUA_NOREF);
    lua_rawgeti(L, LUA_REGISTRYINDEX, reference);
    luaL_unref(L, LUA_REGISTRYINDEX, reference);
    return lua_error(L);
}

bool script_receiver_fits(lua_State *L, const ScriptMethod *method) {
    if (!method->owner) return true;
    if (!method->skipped) return !lua_isnil(L, 1); // a method works on its record
    const ScriptValue *value = ScriptGetValue(L, 1);
    return value ? ScriptAddress(value) && ScriptTypeIs(value->type, method->owner->type) : lua_isnil(L, 1);
}

// Tries the variants in their order. A number is a text only to those that are left.
static int call_overloaded(lua_State *L, const ScriptMethod *variants) {
    for (bool numbers_are_texts : {false, true}) {
        for (const ScriptMethod *method = variants; method < variants + variants->variants; ++method) {
            if (script_fits(L, method, numbers_are_texts)) return method->row->call(L, method);
        }
    }
    script_refuse_overloads(L, variants);
}

static int call_method(lua_State *L) {
    auto *method = static_cast<const ScriptMethod *>(lua_touserdata(L, lua_upvalueindex(1)));
    return method->variants == 1 ? method->row->call(L, method) : call_overloaded(L, method);
}

// The fields of a class by the address of their names' text.
struct ScriptFields {
    struct Entry {
        const char *key;
        const ScriptMember *row;
    };
    std::vector<Entry> entries; // a power of two, at most half full
    size_t mask;

    static size_t place(const char *key) { return (uintptr_t(key) >> 3) ^ (uintptr_t(key) >> 9); }

    const ScriptMember *find(const char *key) const {
        for (size_t i = place(key);; ++i) {
            const Entry &entry = entries[i & mask];
            if (entry.key == key || !entry.key) return entry.row;
        }
    }
    void add(const char *key, const ScriptMember *row) {
        size_t i = place(key);
        while (entries[i & mask].key) ++i;
        entries[i & mask] = {key, row};
    }
};

static const ScriptType *type_of_upvalue(lua_State *L) {
    return static_cast<const ScriptType *>(lua_touserdata(L, lua_upvalueindex(1)));
}

static ScriptMethod field_method(ScriptMethod::Use use, const ScriptClass *owner, const ScriptMember *row) {
    return {use, row, owner, owner->name, 0, 1};
}

// Fills in whose member is accessed; false when the value at index 1 isn't a living one of the class.
static bool take_owner(lua_State *L, const ScriptClass *owner, const ScriptMember *row,
                       ScriptAccessCall *call) {
    ScriptValue *value = ScriptGetValue(L, 1);
    if (!value || !ScriptTypeIs(value->type, owner->type)) return false;
    *call = {L, row, value, ScriptAddress(value), owner->options};
    return call->record;
}

static bool is_quiet(lua_State *L, const ScriptClass *owner) {
    const ScriptValue *value = ScriptGetValue(L, 1);
    return owner->options & kQuiet && value && !ScriptAddress(value);
}

static int get_field(lua_State *L, const ScriptClass *owner, const ScriptMember *row) {
    ScriptAccessCall call;
    if (!take_owner(L, owner, row, &call)) {
        if (is_quiet(L, owner)) return 0;
        lua_settop(L, 1);
        ScriptMethod method = field_method(ScriptMethod::kGet, owner, row);
        script_refuse(L, &method);
    }
    if (row->exists && !row->exists(call.record)) return 0;
    row->read(call);
    return 1;
}

// False when the value doesn't fit.
static bool write_field(const ScriptClass *owner, const ScriptAccessCall &call, int value_index) {
    const ScriptMember *live = owner->live;
    char *value = static_cast<char *>(call.record) - owner->live_offset;
    if (live && live->refresh) live->refresh(value - live->offset);
    if (!call.row->write(call, value_index)) return false;
    if (live) live->rewrite(*live, value);
    return true;
}

// The value stands at value_index.
static int set_field(lua_State *L, const ScriptClass *owner, const ScriptMember *row, int value_index) {
    bool by_metamethod = value_index == 3;
    if (row->access == kReadOnly) script_refuse_write(L, by_metamethod);
    ScriptAccessCall call;
    if (take_owner(L, owner, row, &call)) {
        if (row->exists && !row->exists(call.record)) return 0;
        if (write_field(owner, call, value_index)) return 0;
    } else if (is_quiet(L, owner)) {
        return 0;
    }
    if (by_metamethod) lua_remove(L, 2);
    ScriptMethod method = field_method(ScriptMethod::kSet, owner, row);
    script_refuse(L, &method);
}

ScriptNumber ScriptFindNumber(lua_State *L, int index, const char *name) {
    const ScriptValue *value = ScriptGetValue(L, index);
    bool in_engine =
        value && (value->holder == ScriptValue::kEngine || value->holder == ScriptValue::kStatic);
    void *record = in_engine ? ScriptAddress(value) : nullptr;
    if (!record || !value->type->fields) return {};
    lua_pushstring(L, name);
    const ScriptMember *row = value->type->fields->find(lua_tostring(L, -1));
    lua_pop(L, 1);
    if (!row || row->access == kReadOnly || !row->number_type) return {};
    char *place = static_cast<char *>(row->place ? row->place : record) + row->offset;
    return {row->exists ? ScriptNumber::kByRow : row->number_type, value->type->info, row, record, place};
}

static int change_number(lua_State *L) {
    auto [number, kept, added] = *static_cast<ScriptNumberChange *>(lua_touserdata(L, 1));
    void *record = number.record;
    if (!record || (number.row->exists && !number.row->exists(record))) return 0;
    ScriptValue owner = {.holder = ScriptValue::kStatic};
    ScriptAccessCall call = {L, number.row, &owner, record, number.owner->options};
    number.row->read(call);
    bool is_flag = lua_isboolean(L, -1);
    double before = is_flag ? lua_toboolean(L, -1) : lua_tonumber(L, -1);
    double value = kept * before + added;
    if (is_flag) value = value != 0;
    if (number.row->arguments[0].is_whole) value = std::trunc(value);
    if (value == before) return 0;
    if (is_flag) {
        lua_pushboolean(L, value != 0);
    } else {
        lua_pushnumber(L, value);
    }
    write_field(number.owner, call, lua_gettop(L));
    return 0;
}

int ScriptChangeNumber(lua_State *L) { return raising<change_number>(L); }

// Asking for members is how scripts find out what there is. Nobody asks for half a constant.
static void tell_misspelt_constant(lua_State *L, const ScriptClass &group, const char *key) {
    std::vector<std::string_view> names;
    for (const ScriptMember &row : group.members) names.push_back(row.name);
    if (utils_find_meant(key, names).empty()) return;
    static constexpr int kPrefix = 2; // "_kLensType"
    script_tell_slip(L, std::string(group.name + kPrefix) + " has no \"" + key + '"' +
                            utils_ask_for_meant(key, names));
}

static int class_index(lua_State *L) {
    const ScriptType *type = type_of_upvalue(L);
    const char *key = lua_tostring(L, 2);
    if (const ScriptMember *row = key ? type->fields->find(key) : nullptr)
        return get_field(L, type->info, row);
    lua_settop(L, 2);
    lua_rawget(L, lua_upvalueindex(2));
    if (key && type->info->options & kConstants && lua_isnil(L, -1))
        tell_misspelt_constant(L, *type->info, key);
    return 1;
}

static void tell_lost_write(lua_State *L, const ScriptType *type, const std::string &key) {
    std::vector<std::string_view> names;
    for (const ScriptMember &row : type->info->members) {
        if (!row.call && row.access == kReadWrite) names.push_back(row.name);
    }
    while (type->passes_as) type = type->passes_as;
    script_tell_slip(L, std::string(type->name) + " has no member \"" + key + "\" to set" +
                            utils_ask_for_meant(key, names));
}

static int class_newindex(lua_State *L) {
    const ScriptType *type = type_of_upvalue(L);
    const char *key = lua_tostring(L, 2);
    if (const ScriptMember *row = key ? type->fields->find(key) : nullptr)
        return set_field(L, type->info, row, 3);
    tell_lost_write(L, type, key ? key : luaL_typename(L, 2));
    return 0;
}

static int class_tostring(lua_State *L) {
    char text[256];
    snprintf(text, sizeof text, "<%s userdata: %lX>", type_of_upvalue(L)->name,
             (unsigned long)uint32_t(uintptr_t(lua_touserdata(L, 1))));
    lua_pushstring(L, text);
    return 1;
}

// Lua asks for two different values. A script gets a new one each time that it asks for a record.
static int class_eq(lua_State *L) {
    const ScriptValue *a = ScriptGetValue(L, 1), *b = ScriptGetValue(L, 2);
    const void *record = a && b ? ScriptAddress(a) : nullptr;
    if (record && record == ScriptAddress(b))
        script_tell_slip(L, "\"==\" never holds between things. Use userdata_equals(a, b)");
    lua_pushboolean(L, false);
    return 1;
}

static int class_gc(lua_State *L) {
    ScriptValue *value = ScriptGetValue(L, 1);
    if (value && value->holder == ScriptValue::kCopy && value->address) {
        value->type->info->destroy(value->address);
        value->address = nullptr;
    }
    return 0;
}

// Copies live inside their value, so there is nothing to give away.
static int class_disown(lua_State *) { return 0; }

static int call_getter(lua_State *L) {
    auto *method = static_cast<const ScriptMethod *>(lua_touserdata(L, lua_upvalueindex(1)));
    if (lua_gettop(L) != 1) script_refuse(L, method);
    lua_pushstring(L, method->row->name);
    return get_field(L, method->owner, method->row);
}

static int call_setter(lua_State *L) {
    auto *method = static_cast<const ScriptMethod *>(lua_touserdata(L, lua_upvalueindex(1)));
    if (lua_gettop(L) != 2) script_refuse(L, method);
    return set_field(L, method->owner, method->row, 2);
}

// What the closures and metatables of the current Lua state point at.
static std::deque<ScriptFields> open_fields;
static std::deque<std::vector<ScriptMethod>> open_methods;
static std::deque<std::vector<ScriptMember>> open_rows; // of classes that no table lists
static std::deque<ScriptClass> open_classes;
static std::deque<ScriptType> open_types;

static void set_closure(lua_State *L, int table, const char *name, lua_CFunction function,
                        const void *upvalue) {
    lua_pushstring(L, name);
    lua_pushlightuserdata(L, const_cast<void *>(upvalue));
    lua_pushcclosure(L, function, 1);
    lua_rawset(L, table);
}

static int set_table(lua_State *L, int table, const char *name) {
    lua_newtable(L);
    lua_pushvalue(L, -1);
    lua_setfield(L, table, name);
    return lua_gettop(L);
}

// One entry a row, so that overloads lie side by side.
static std::vector<ScriptMethod> &make_methods(const ScriptClass *owner, const char *scope,
                                               std::span<const ScriptMember> rows) {
    std::vector<ScriptMethod> &methods = open_methods.emplace_back();
    int skipped = owner && owner->options & kSingleton;
    for (const ScriptMember &row : rows)
        methods.push_back({ScriptMethod::kCall, &row, owner, scope, skipped, 1});
    for (size_t i = methods.size(); i-- > 1;) {
        if (rows[i].call && strcmp(rows[i - 1].name, rows[i].name) == 0)
            methods[i - 1].variants += methods[i].variants;
    }
    return methods;
}

static void set_methods(lua_State *L, int table, std::vector<ScriptMethod> &methods) {
    for (size_t i = 0; i < methods.size(); i += size_t(methods[i].variants)) {
        if (methods[i].row->call)
            set_closure(L, table, methods[i].row->name, raising<call_method>, &methods[i]);
    }
}

static void add_fields(lua_State *L, const ScriptClass *info, int getters, int setters) {
    ScriptFields &fields = open_fields.emplace_back();
    size_t size = 2;
    while (size < info->members.size() * 2 + 2) size *= 2;
    fields.entries.resize(size);
    fields.mask = size - 1;
    std::vector<ScriptMethod> &methods = open_methods.emplace_back();
    methods.reserve(info->members.size() * 2);
    for (const ScriptMember &row : info->members) {
        if (row.call) continue;
        methods.push_back(field_method(ScriptMethod::kGet, info, &row));
        set_closure(L, getters, row.name, raising<call_getter>, &methods.back());
        methods.push_back(field_method(ScriptMethod::kSet, info, &row));
        set_closure(L, setters, row.name, raising<call_setter>, &methods.back());
        lua_pushstring(L, row.name); // the same text that the tables keep alive
        fields.add(lua_tostring(L, -1), &row);
        lua_pop(L, 1);
    }
    info->type->fields = &fields;
}

static void register_class(lua_State *L, const ScriptClass *info) {
    ScriptType *type = info->type;
    type->name = info->name;
    type->info = info;
    type->passes_as = info->passes_as;
    if (info->options & kHeldOnly) return;

    int top = lua_gettop(L);
    lua_newtable(L);
    int metatable = lua_gettop(L);
    lua_pushstring(L, info->name);
    lua_setfield(L, metatable, ".type");
    int getters = set_table(L, metatable, ".get");
    int setters = set_table(L, metatable, ".set");
    int functions = set_table(L, metatable, ".fn");
    set_closure(L, functions, "__disown", class_disown, nullptr);
    add_fields(L, info, getters, setters);
    std::vector<ScriptMethod> &methods = make_methods(info, info->name, info->members);
    set_methods(L, functions, methods);

    bool has_fields = false;
    for (const ScriptMember &row : info->members) has_fields = has_fields || !row.call;
    lua_pushliteral(L, "__index");
    if (has_fields) {
        lua_pushlightuserdata(L, type);
        lua_pushvalue(L, functions);
        lua_pushcclosure(L, raising<class_index>, 2);
    } else {
        lua_pushvalue(L, functions); // Lua looks methods up by itself
    }
    lua_rawset(L, metatable);
    set_closure(L, metatable, "__newindex", raising<class_newindex>, type);
    set_closure(L, metatable, "__tostring", class_tostring, type);
    set_closure(L, metatable, "__eq", class_eq, type);
    if (info->destroy) set_closure(L, metatable, "__gc", class_gc, type);
    lua_pushvalue(L, metatable);
    type->metatable = luaL_ref(L, LUA_REGISTRYINDEX);
    lua_settop(L, top);
}

ScriptType *script_add_live_type(const char *name, const ScriptType *value) {
    static std::deque<ScriptType> types;
    return &types.emplace_back(ScriptType{.name = name, .passes_as = value});
}

// The class of a live view, and of the views of its parts. The offset is its place in the live member. The
// value's own class is there already: the main module opens first.
static const ScriptClass *make_live_class(lua_State *L, const ScriptType *owner, const ScriptMember &live,
                                          ScriptType *type, ptrdiff_t offset) {
    std::vector<ScriptMember> &rows = open_rows.emplace_back();
    for (ScriptMember part : type->passes_as->info->members) {
        if (part.type) {
            ScriptType *part_type = &open_types.emplace_back(*part.type);
            part_type->passes_as = part.type;
            register_class(L, make_live_class(L, owner, live, part_type, offset + part.offset));
            part.type = part_type;
        }
        rows.push_back(part);
    }
    return &open_classes.emplace_back(ScriptClass{.name = type->name,
                                                  .type = type,
                                                  .members = rows,
                                                  .passes_as = type->passes_as,
                                                  .live = &live,
                                                  .live_offset = offset,
                                                  .live_owner = owner});
}

static const ScriptClass *make_group_class(const ScriptGroup &group) {
    std::vector<ScriptMember> &rows = open_rows.emplace_back();
    for (const ScriptConstant &constant : group.constants) {
        rows.push_back(number(constant.name, const_cast<int32_t *>(&constant.value), kReadOnly));
    }
    return &open_classes.emplace_back(ScriptClass{group.name, &open_types.emplace_back(), rows, kConstants});
}

static int userdata_type(lua_State *L) {
    if (lua_gettop(L) == 0) {
        lua_pushliteral(L, "no value");
    } else {
        script_push_type_name(L, 1);
    }
    return 1;
}

static int userdata_equals(lua_State *L) {
    const ScriptValue *a = ScriptGetValue(L, 1), *b = ScriptGetValue(L, 2);
    if (!a || !b) return 0;
    lua_pushboolean(L, ScriptAddress(a) == ScriptAddress(b));
    return 1;
}

static int get_variable(lua_State *L) {
    auto *variable = static_cast<const ScriptVariable *>(lua_touserdata(L, lua_upvalueindex(1)));
    if (lua_gettop(L)) script_refuse_count(L, variable->name, 0);
    if (variable->find) {
        script_push_record(L, variable->type, variable->find());
    } else {
        script_push_static(L, variable->type, variable->type);
    }
    return 1;
}

static int get_group(lua_State *L) {
    auto *group = static_cast<const ScriptClass *>(lua_touserdata(L, lua_upvalueindex(1)));
    script_push_static(L, group->type, group->members.data());
    return 1;
}

// Upvalue 1 holds the getters of the module's variables.
static int module_index(lua_State *L) {
    lua_settop(L, 2);
    lua_rawget(L, lua_upvalueindex(1));
    if (lua_isfunction(L, -1)) lua_call(L, 0, 1);
    return 1;
}

static int module_newindex(lua_State *L) {
    lua_pushvalue(L, 2);
    lua_rawget(L, lua_upvalueindex(1));
    if (!lua_isnil(L, -1)) script_refuse_write(L, true);
    lua_settop(L, 3);
    lua_rawset(L, 1);
    return 0;
}

static int set_immutable(lua_State *L) { script_refuse_write(L, false); }

static int ignore(lua_State *) { return 0; }

// The table that stands for each class in its module: empty, since scripts make their values through
// functions.
static void push_class_table_metatable(lua_State *L) {
    lua_newtable(L);
    int metatable = lua_gettop(L);
    for (const char *name : {".get", ".set", ".fn"}) set_table(L, metatable, name);
    set_closure(L, metatable, "__index", ignore, nullptr);
    set_closure(L, metatable, "__newindex", ignore, nullptr);
    lua_settop(L, metatable);
}

// Pushes the module's table and its metatable.
static void push_module(lua_State *L, const char *name) {
    lua_getglobal(L, name);
    if (lua_istable(L, -1) && lua_getmetatable(L, -1)) return;
    lua_pop(L, 1);
    lua_newtable(L);
    lua_pushvalue(L, -1);
    lua_setglobal(L, name);

    lua_newtable(L);
    int metatable = lua_gettop(L);
    int getters = set_table(L, metatable, ".get");
    set_table(L, metatable, ".set");
    lua_pushvalue(L, getters);
    lua_pushcclosure(L, module_index, 1);
    lua_setfield(L, metatable, "__index");
    lua_pushvalue(L, getters);
    lua_pushcclosure(L, module_newindex, 1);
    lua_setfield(L, metatable, "__newindex");
    lua_settop(L, metatable);
    lua_pushvalue(L, metatable);
    lua_setmetatable(L, -3);
}

static void open_module(lua_State *L, const ScriptModule &module) {
    push_module(L, module.name);
    int metatable = lua_gettop(L), table = metatable - 1;
    lua_getfield(L, metatable, ".get");
    lua_getfield(L, metatable, ".set");
    push_class_table_metatable(L);
    int getters = metatable + 1, setters = metatable + 2, class_metatable = metatable + 3;

    auto add_variable = [&](const char *name, lua_CFunction getter, const void *upvalue) {
        set_closure(L, getters, name, getter, upvalue);
        set_closure(L, setters, name, set_immutable, nullptr);
    };

    auto add_class = [&](const ScriptClass *info) {
        register_class(L, info);
        if (info->options & kHeldOnly) return;
        lua_newtable(L);
        lua_pushvalue(L, class_metatable);
        lua_setmetatable(L, -2);
        lua_pushstring(L, info->name);
        lua_insert(L, -2);
        lua_rawset(L, table);
    };
    for (const ScriptClass &info : module.classes) {
        add_class(&info);
        for (const ScriptMember &row : info.members) {
            if (row.rewrite)
                add_class(make_live_class(L, info.type, row, const_cast<ScriptType *>(row.type), 0));
        }
    }
    for (const ScriptGroup &group : module.groups) {
        const ScriptClass *info = make_group_class(group);
        add_class(info);
        add_variable(group.variable, get_group, info);
    }
    for (const ScriptVariable &variable : module.variables) {
        add_variable(variable.name, get_variable, &variable);
    }
    set_methods(L, table, make_methods(nullptr, module.name, module.functions));
    for (const ScriptConstant &constant : module.constants) {
        lua_pushstring(L, constant.name);
        lua_pushnumber(L, constant.value);
        lua_rawset(L, table);
    }
    lua_settop(L, table - 1);
}

// Copies what each variable of the module yields now into a global of its name.
static void alias_variables(lua_State *L, const ScriptModule &module) {
    lua_getglobal(L, module.name);
    for (const ScriptVariable &variable : module.variables) {
        lua_getfield(L, -1, variable.name);
        lua_setglobal(L, variable.name);
    }
    lua_pop(L, 1);
}

void ScriptOpenModules(lua_State *L, std::span<const ScriptModule *const> modules) {
    open_fields.clear();
    open_methods.clear();
    open_rows.clear();
    open_classes.clear();
    open_types.clear();
    lua_register(L, "userdata_type", userdata_type);
    lua_register(L, "userdata_equals", userdata_equals);
    for (const ScriptModule *module : modules) open_module(L, *module);
    for (const ScriptModule *module : modules) {
        if (strcmp(module->name, modules[0]->name) == 0) alias_variables(L, *module);
    }
}
