#include "objs/mesh/tuvo_materialslot.h"

#include <algorithm>

const MaterialSlot *MaterialSlotsFind(const MaterialSlots &slots, uint16_t lod, uint32_t key) {
    for (const MaterialSlot &slot : slots) {
        if (slot.lod == lod && slot.key == key) return &slot;
    }
    return nullptr;
}

static MaterialSlot *find_or_add(MaterialSlots *slots, uint16_t lod, uint32_t key, size_t longest) {
    if (const MaterialSlot *slot = MaterialSlotsFind(*slots, lod, key))
        return const_cast<MaterialSlot *>(slot);
    return slots->size() < longest ? &slots->emplace_back(MaterialSlot{lod, key, {}}) : nullptr;
}

bool MaterialSlotsSet(MaterialSlots *slots, uint16_t lod, uint32_t key, uint16_t primitive,
                      Material *material, size_t primitive_count, size_t longest) {
    MaterialSlot *slot = find_or_add(slots, lod, key, longest);
    if (!slot) return false;
    slot->materials.resize(std::max(slot->materials.size(), primitive_count));
    slot->materials[primitive] = material;
    return true;
}

bool MaterialSlotsCopy(MaterialSlots *slots, uint16_t lod, uint32_t from, uint32_t to, size_t longest) {
    const MaterialSlot *source = MaterialSlotsFind(*slots, lod, from);
    if (from == to || !source) return false;
    std::vector<AssetUse<Material>> materials = source->materials; // adding a slot moves the others
    MaterialSlot *slot = find_or_add(slots, lod, to, longest);
    if (!slot) return false;
    slot->materials.resize(std::max(slot->materials.size(), materials.size()));
    std::ranges::copy(materials, slot->materials.begin());
    return true;
}

void MaterialSlotsAdd(MaterialSlots *slots, uint16_t lod, const MaterialSlots &others, size_t longest) {
    for (const MaterialSlot &other : others) {
        MaterialSlot *slot = find_or_add(slots, lod, other.key, longest);
        if (!slot) return;
        slot->materials.resize(std::max(slot->materials.size(), other.materials.size()));
        for (size_t i = 0; i < other.materials.size(); ++i) {
            const AssetUse<Material> &material = other.materials[i];
            if (material || material.missing) slot->materials[i] = material;
        }
    }
}

void MaterialSlotsFit(MaterialSlots *slots, size_t primitive_count) {
    if (!slots->empty() && slots->front().materials.size() != primitive_count) slots->clear();
}

void MaterialSlotsWriteLua(const MaterialSlots &slots, uint16_t lod, LuaText *text) {
    for (const MaterialSlot &slot : slots) {
        if (slot.lod != lod) continue;
        for (size_t i = 0; i < slot.materials.size(); ++i) {
            uint32_t uid = slot.materials[i].uid();
            if (!uid) continue;
            LuaTextPrint(text, "msh:SetMaterial(%d,%d,%d,Lib:GetMaterial(%u))\n", lod, int32_t(slot.key), i,
                         uid);
        }
    }
}
