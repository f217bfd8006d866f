// Numbered places of which some may be empty: mipmaps of a texture, textures of a material. What changes
// which place is which gives false where there is no such place.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

// The last place that holds what is wanted; -1 when none does.
template <class Slot, class Holds> int32_t SlotsFindLast(const std::vector<Slot> &slots, Holds holds) {
    int32_t index = int32_t(slots.size()) - 1;
    while (index >= 0 && !holds(slots[size_t(index)])) --index;
    return index;
}

// Those between make room. False as well when nothing would move; from is below 0 for a place that wasn't
// found.
template <class Slot> bool SlotsMove(std::vector<Slot> *slots, int32_t from, size_t to) {
    if (from < 0 || size_t(from) == to || to >= slots->size()) return false;
    auto slot = slots->begin() + from, place = slots->begin() + ptrdiff_t(to);
    if (slot < place) {
        std::rotate(slot, slot + 1, place + 1);
    } else {
        std::rotate(place, slot, slot + 1);
    }
    return true;
}

template <class Slot> bool SlotsSwap(std::vector<Slot> *slots, size_t first, size_t second) {
    if (std::max(first, second) >= slots->size()) return false;
    std::swap((*slots)[first], (*slots)[second]);
    return true;
}

template <class Slot> bool SlotsRemove(std::vector<Slot> *slots, int32_t index) { // below 0 all
    if (index >= int32_t(slots->size())) return false;
    if (index < 0) {
        slots->clear();
    } else {
        slots->erase(slots->begin() + index);
    }
    return true;
}
