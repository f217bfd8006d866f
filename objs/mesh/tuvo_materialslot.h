// Which material draws each primitive of a mesh: a slot for each pair of a level of detail and a render
// layer's key. Every component that shows a mesh has a list of them.
#pragma once

#include "objs/material/tuvo_material.h"

#include <vector>

struct MaterialSlot {
    uint16_t lod = 0;
    uint32_t key = 0; // the render layer's cap
    std::vector<AssetUse<Material>> materials;
};
using MaterialSlots = std::vector<MaterialSlot>;

// Null for a primitive that isn't drawn; the mesh may have got more of them than the slot knows.
inline Material *MaterialSlotGet(const MaterialSlot &slot, size_t primitive) {
    if (primitive >= slot.materials.size()) return nullptr;
    return slot.materials[primitive];
}

const MaterialSlot *MaterialSlotsFind(const MaterialSlots &slots, uint16_t lod, uint32_t key);
// Makes the slot when it's needed. False when the list is full, which the caller says the length of.
bool MaterialSlotsSet(MaterialSlots *slots, uint16_t lod, uint32_t key, uint16_t primitive,
                      Material *material, size_t primitive_count, size_t longest);
bool MaterialSlotsCopy(MaterialSlots *slots, uint16_t lod, uint32_t from, uint32_t to, size_t longest);
// Gives the level all materials of another object's list, whichever level they are for there.
void MaterialSlotsAdd(MaterialSlots *slots, uint16_t lod, const MaterialSlots &others, size_t longest);
void MaterialSlotsWriteLua(const MaterialSlots &slots, uint16_t lod, LuaText *text); // for the mesh in "msh"
// Lets go of materials that were chosen for a mesh with other primitives, or with none.
void MaterialSlotsFit(MaterialSlots *slots, size_t primitive_count);
