// The location, rotation and scale of records that have a Transform in a field "transform". Update is called
// after every change, also of a single number.
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_transform.h"

template <class Owner> void transform_is_current(Owner *) {}

template <auto Part, class Owner, void (*Update)(Owner *), void (*CatchUp)(Owner *) = transform_is_current>
ScriptMember transform_part(const char *name, const char *view_name) {
    using Vector = std::remove_reference_t<decltype(std::declval<Transform &>().*Part)>;
    auto set = [](Owner *owner, Vector value) {
        void *part = &(owner->transform.*Part);
        if (part != &owner->transform.location) CatchUp(owner); // who is put somewhere stays turned as seen
        owner->transform.*Part = value;
        Update(owner);
    };
    ScriptMember row = live(name, view_name, at(&Owner::transform, Part), +set);
    row.refresh = [](void *owner) { CatchUp(static_cast<Owner *>(owner)); };
    return row;
}
