// The location, rotation and scale of records that have a Transform. A script reads each as a view, which
// passes as a vector; writing a component brings the matrix of the record that the view points into up to
// date.
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_transform.h"

// Owner has the Transform in a field "transform". Update is called after every change.
template <class Owner, class Vector, Vector Transform::*Part, void (*Update)(Owner *)> struct TransformView
    : Vector {
    static ScriptPath<Vector> path() { return at(&Owner::transform, Part); }

    template <auto Component> static void set_component(TransformView *view, float value) {
        float &component = view->*Component;
        lvm_last_member = {&component, ScriptLastMember::kFloat, true};
        component = value;
        Update(reinterpret_cast<Owner *>(reinterpret_cast<char *>(view) - path().offset));
    }

    template <auto Component> static ScriptMember component(const char *name) {
        return property(name, "float", Component, set_component<Component>).records(ScriptMember::kNever);
    }

    static std::span<const ScriptMember> components() {
        static const std::vector<ScriptMember> members = [] {
            std::vector<ScriptMember> list = {component<&Vector::x>("x"), component<&Vector::y>("y"),
                                              component<&Vector::z>("z")};
            if constexpr (std::is_same_v<Vector, vec4>) list.push_back(component<&Vector::w>("w"));
            return list;
        }();
        return members;
    }

    static ScriptClass info(const char *name) {
        ScriptClass info = script_class<TransformView>(name, components());
        info.passes_as = &script_type<Vector>;
        return info;
    }

    static void set(Owner *owner, Vector value) {
        owner->transform.*Part = value;
        Update(owner);
    }

    static ScriptMember member(const char *name) {
        return script_with_setter(view(name, path()).template as<TransformView>(), set)
            .expects(std::is_same_v<Vector, vec4> ? "vec4 *" : "vec3 *");
    }
};
