// Records that are members of one group at the most, which refers to them and doesn't own them:
//     using ClipGroupMembers = Membership<&ClipGroup::actionclips, &ActionClip::group>;
// Whoever frees a member, or a group, takes the members out first.
#pragma once

#include "objs/base/tuvo_list.h"

template <auto Items, auto GroupOf> struct Membership;
template <class Group, class Item, class Count, List<Item, Count> Group::*Items, Group *Item::*GroupOf>
struct Membership<Items, GroupOf> {
    // Out of the group that it was in before. False when it is a member already, or the group is full.
    static bool add(Group *group, Item *item) {
        Group *before = item->*GroupOf;
        if (before == group || !ListAdd(&(group->*Items), item)) return false;
        if (before) ListSwapRemove(&(before->*Items), item);
        item->*GroupOf = group;
        return true;
    }
    // The last member takes the free place. Null removes all.
    static bool remove(Group *group, Item *item) {
        List<Item, Count> *items = &(group->*Items);
        while (!item && items->count) remove(group, items->items[items->count - 1]);
        if (!item) return true;
        if (!ListSwapRemove(items, item)) return false;
        item->*GroupOf = nullptr;
        return true;
    }
    static Item *find(Group *group, const char *name) { return ListFindName(group->*Items, name); }
};
