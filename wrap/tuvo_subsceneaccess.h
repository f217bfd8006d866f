// What scripts do with a list of slots for scenes:
//     using SubScenes = SubSceneAccess<&Scene::subscenes>;
//     method("GetSubScene", SubScenes::get).expects("unsigned char const"),
#pragma once

#include "objs/object/tuvo_scene.h"
#include "wrap/tuvo_listed.h"

template <auto Slots> struct SubSceneAccess;
template <class Owner, List<SubScene> Owner::*Slots> struct SubSceneAccess<Slots> {
    static int add(Owner *owner) { return SubSceneAdd(&(owner->*Slots)); }
    static Asset *get(Owner *owner, uint8_t index) {
        const SubScene *slot = Listed<Slots>::get(owner, index);
        return slot ? slot->asset : RefOf<Asset>();
    }
    static int64_t index(Owner *owner, const Asset *asset) { return SubSceneGetIndex(owner->*Slots, asset); }
    static bool set_index(Owner *owner, Asset *asset, uint8_t index) {
        int64_t from = SubSceneGetIndex(owner->*Slots, asset);
        return from >= 0 && ListMove(&(owner->*Slots), (owner->*Slots)[size_t(from)], index);
    }
    static bool swap(Owner *owner, uint8_t a, uint8_t b) { return Listed<Slots>::swap(owner, a, b); }
};
