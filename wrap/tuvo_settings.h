// Fields that scripts read one by one and set several at a time. The script names are those in C++:
//     static const std::vector<ScriptMember> kHinge = script_rows({
//         {property(...), method(...)},
//         settings<HingeConstraint, Apply, &HingeConstraint::softness, &HingeConstraint::bias>("SetLimits"),
//     });
// gives hinge.softness, hinge.bias and hinge:SetLimits(softness,bias), which calls Apply. Saved text calls it
// too.
#pragma once

#include "objs/bind/tuvo_bind.h"

#include <algorithm>

// "softness" of &HingeConstraint::softness, as the compiler spells it.
template <auto Field> constexpr auto script_field_name() {
    constexpr std::string_view kText = __PRETTY_FUNCTION__;
    constexpr size_t kStart = kText.find("::", kText.find("Field = &")) + 2;
    constexpr size_t kLength = kText.find_first_of(";]", kStart) - kStart;
    std::array<char, kLength + 1> name{};
    std::copy_n(kText.data() + kStart, kLength, name.data());
    return name;
}
template <auto Field> inline constexpr auto kScriptFieldName = script_field_name<Field>();

template <auto Field> ScriptMember script_setting() {
    using Type = typename script_field<decltype(Field)>::type;
    const char *name = kScriptFieldName<Field>.data();
    if constexpr (std::is_class_v<Type>) {
        return copy(name, Field, kReadOnly);
    } else {
        return number(name, Field, kReadOnly);
    }
}

template <class Field> using ScriptGiven = std::conditional_t<std::is_class_v<Field>, const Field &, Field>;

// Only the method, for fields that are read elsewhere.
template <class Record, auto Changed, auto... Fields> ScriptMember setter(const char *name) {
    ScriptMember row = method(
        name, +[](Record *record, ScriptGiven<typename script_field<decltype(Fields)>::type>... values) {
            ((record->*Fields = values), ...);
            Changed(record);
        });
    row.save_value = [](const ScriptSaving &saving) {
        const auto *record = static_cast<const Record *>(saving.record);
        LuaTextCall(saving.text, saving.variable, saving.row->name, {record->*Fields...});
    };
    return row.saved();
}

template <class Record, auto Changed, auto... Fields>
std::vector<ScriptMember> settings(const char *name, const char *expected = nullptr) {
    return {script_setting<Fields>()..., setter<Record, Changed, Fields...>(name).expects(expected)};
}

inline std::vector<ScriptMember> script_rows(std::initializer_list<std::vector<ScriptMember>> parts) {
    std::vector<ScriptMember> rows;
    for (const auto &part : parts) rows.insert(rows.end(), part.begin(), part.end());
    return rows;
}
