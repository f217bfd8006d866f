// What scripts do with all members of a group, whether it holds objects or records of theirs:
//     using Members = Grouped<&SoundGroup::soundsources>;
//     method("SelectAll", Members::mark<kObjectSelected, true>),
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/object/tuvo_object.h"
#include "wrap/tuvo_listed.h"

inline Object *object_of(Object *member) { return member; }
template <class Member> Object *object_of(Member *member) { return member->object; }

template <auto Items> struct Grouped;
template <class Group, class Item, class Count, List<Item, Count> Group::*Items> struct Grouped<Items>
    : Listed<Items> {
    // By its object's name, even if that is a number.
    static Item *find(Group *group, const char *name) {
        const List<Item, Count> &items = group->*Items;
        for (size_t i = name ? items.count : 0; i-- > 0;) {
            if (object_of(items[i])->name_hash == UtilsHash(name)) return items[i];
        }
        return nullptr;
    }
    template <uint32_t Flag, bool On> static void mark(Group *group) {
        for (Item *item : group->*Items) {
            uint32_t *flags = &object_of(item)->flags;
            *flags = On ? *flags | Flag : *flags & ~Flag;
        }
    }
    // Whether each of them has one of the flags.
    template <uint32_t Flags> static bool all_have(Group *group) {
        for (Item *item : group->*Items) {
            if (!(object_of(item)->flags & Flags)) return false;
        }
        return true;
    }
    static void write_color(const Group *group, LuaText *text) {
        LuaTextPrint(text, "--{{\n");
        LuaTextMembers(text, "grp", {{"color", group->color}});
        LuaTextPrint(text, "--}}\n");
    }
};
