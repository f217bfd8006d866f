// What scripts do with the records of a list that their owner keeps:
//     using Layers = Listed<&Scene::renderlayers>;
//     method("GetRenderLayerAt", Layers::get),
//     method("RemoveRenderLayerAt", Layers::remove<SceneRemoveRenderLayer>),
#pragma once

#include "objs/base/tuvo_list.h"

#include <utility>

template <auto Items> struct Listed;
template <class Owner, class Item, class Count, List<Item, Count> Owner::*Items> struct Listed<Items> {
    static Item *find(Owner *owner, const char *key) { return ListFind(owner->*Items, key); }
    static Item *get(Owner *owner, Count index) {
        const List<Item, Count> &list = owner->*Items;
        return index < list.count ? list[index] : nullptr;
    }
    static int64_t index(Owner *owner, const Item *item) { return ListIndex(owner->*Items, item); }
    static bool set_index(Owner *owner, Item *item, Count index) {
        return ListMove(&(owner->*Items), item, index);
    }
    static bool swap(Owner *owner, Count a, Count b) {
        const List<Item, Count> &list = owner->*Items;
        if (a >= list.count || b >= list.count) return false;
        std::swap(list.items[a], list.items[b]);
        return true;
    }
    // A negative index removes all.
    template <bool (*Remove)(Owner *, Item *)> static bool remove(Owner *owner, int index) {
        const List<Item, Count> &list = owner->*Items;
        return index < int64_t(list.count) && Remove(owner, index < 0 ? nullptr : list[size_t(index)]);
    }
};
