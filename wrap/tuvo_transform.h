// The location, rotation and scale of records that have a Transform in a field "transform". Update is called
// after every change, also of a single number.
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_transform.h"

template <auto Part, class Owner, void (*Update)(Owner *)>
ScriptMember transform_part(const char *name, const char *view_name) {
    using Vector = std::remove_reference_t<decltype(std::declval<Transform &>().*Part)>;
    auto set = [](Owner *owner, Vector value) {
        owner->transform.*Part = value;
        Update(owner);
    };
    return live(name, view_name, at(&Owner::transform, Part), +set);
}
