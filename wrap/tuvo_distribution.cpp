#include "wrap/tuvo_distribution.h"

#include <deque>

// What scripts see of a distribution while it has the type.
template <int Axes, DistributionType Type> struct Part : Distribution<Axes> {};

// Names of rows that are made here.
static const char *keep(std::string name) {
    static std::deque<std::string> names;
    return names.emplace_back(std::move(name)).c_str();
}

// Where in a distribution.
template <int Axes, class Field>
static ScriptPath<Field> in(DistributionEnd<Axes> Distribution<Axes>::*end, ptrdiff_t offset) {
    return {script_offset(end) + offset};
}

// A curve's colour is for editors, who find it between the two marks.
static void save_color(const ScriptSaving &saving, bool is_first, bool is_last) {
    if (is_first) LuaTextPrint(saving.text, "--{{\n");
    saving.row->save_value(saving);
    if (is_last) LuaTextPrint(saving.text, "--}}\n");
}

struct CurveEnd {
    const char *name; // "_min"
    bool is_upper;
};

// The rows of a type with curves: one for each end and axis.
template <int Axes> static std::vector<ScriptMember> curve_rows(std::vector<CurveEnd> ends) {
    using End = DistributionEnd<Axes>;
    static constexpr const char *kAxes[] = {"_x", "_y", "_z"};
    std::vector<ScriptMember> modes, colors, curves;
    for (auto [end_name, is_upper] : ends) {
        auto end = is_upper ? &Distribution<Axes>::upper : &Distribution<Axes>::lower;
        for (int i = 0; i < Axes; ++i) {
            std::string suffix = std::string(end_name) + (Axes > 1 ? kAxes[i] : "");
            auto place = [&]<class Field>(Field(End::*fields)[Axes]) {
                return in<Axes, Field>(end, script_offset(fields) + i * ptrdiff_t(sizeof(Field)));
            };
            ScriptMember mode = number(keep("cycle_mode" + suffix), place(&End::cycle_modes));
            modes.push_back(mode.expects("CycleMode").saved());
            colors.push_back(copy(keep("color" + suffix), place(&End::colors)));
            curves.push_back(curve(keep("curve" + suffix), place(&End::curves)));
        }
    }
    for (ScriptMember &row : colors)
        row.save = [](const ScriptSaving &saving) { save_color(saving, false, false); };
    colors.front().save = [](const ScriptSaving &saving) { save_color(saving, true, false); };
    colors.back().save = [](const ScriptSaving &saving) { save_color(saving, false, true); };
    if (colors.size() == 1)
        colors[0].save = [](const ScriptSaving &saving) { save_color(saving, true, true); };
    modes.insert(modes.end(), colors.begin(), colors.end());
    modes.insert(modes.end(), curves.begin(), curves.end());
    return modes;
}

template <int Axes>
static ScriptMember value(const char *name, DistributionEnd<Axes> Distribution<Axes>::*end) {
    auto place = at(end, &DistributionEnd<Axes>::value);
    if constexpr (Axes == 1) {
        return number(name, place).saved();
    } else {
        return copy(name, place).saved();
    }
}

template <int Axes, DistributionType Type> static ScriptMember part(const char *name) {
    auto has_type = [](const void *distribution) {
        return static_cast<const Distribution<Axes> *>(distribution)->type == Type;
    };
    ScriptMember row = view(name, ScriptPath<Part<Axes, Type>>{0}, kReadOnly).when(has_type);
    row.save = [](const ScriptSaving &saving) {
        if (saving.row->exists(saving.record)) saving.row->save_value(saving);
    };
    return row;
}

template <int Axes> static std::vector<ScriptClass> classes(std::array<const char *, 6> names) {
    using D = Distribution<Axes>;
    using enum DistributionType;
    static std::vector<ScriptMember> distribution = {
        property("type", "DistributionType", &D::type, DistributionSetType<Axes>).saved()};
    if (Axes > 1) distribution.push_back(number("proportional", &D::proportional).saved());
    distribution.insert(distribution.end(),
                        {part<Axes, kImmutable>("immutable"), part<Axes, kRandom>("random"),
                         part<Axes, kUniform>("uniform"), part<Axes, kInterpolate>("interpolate"),
                         part<Axes, kDriver>("driver")});
    static const ScriptMember kConstant[] = {value<Axes>("constant", &D::lower)};
    static const ScriptMember kRange[] = {value<Axes>("min", &D::lower), value<Axes>("max", &D::upper)};
    static const std::vector<ScriptMember> kCurves = curve_rows<Axes>({{"_min", false}, {"_max", true}});
    static const ScriptMember kEnds[] = {value<Axes>("from", &D::lower), value<Axes>("to", &D::upper)};
    static const std::vector<ScriptMember> kCurve = curve_rows<Axes>({{"", false}});
    return {
        script_class<D>(names[0], distribution),
        script_class<Part<Axes, kImmutable>>(names[1], kConstant),
        script_class<Part<Axes, kRandom>>(names[2], kRange),
        script_class<Part<Axes, kUniform>>(names[3], kCurves),
        script_class<Part<Axes, kInterpolate>>(names[4], kEnds),
        script_class<Part<Axes, kDriver>>(names[5], kCurve),
    };
}

// Two of the names have always been misspelt.
static const std::vector<ScriptClass> kClasses = [] {
    std::vector<ScriptClass> all = classes<1>({"NumberDistribution", "NumberImmutable", "NumberRandom",
                                               "NumberUniform", "NumberInterpolate", "NumberDriver"});
    for (const ScriptClass &point : classes<2>({"PointDistribution", "PointImmutable", "PointRandom",
                                                "PointUnifom", "PointInterpolate", "PointDriver"}))
        all.push_back(point);
    for (const ScriptClass &vector : classes<3>({"VectorDistribution", "VectorImmutable", "VectorRandom",
                                                 "VectorUnifom", "VectorInterpolate", "VectorDriver"}))
        all.push_back(vector);
    return all;
}();

static const ScriptConstant kDistributionType[] = {
    {"kImmutable", 0}, {"kRandom", 1}, {"kUniform", 2}, {"kInterpolate", 3}, {"kDriver", 4}};
static const ScriptGroup kGroups[] = {{"_kDistributionType", "DistributionType", kDistributionType}};

extern const ScriptModule kDistributionModule = {
    .name = "Distribution", .classes = kClasses, .groups = kGroups};
