#include "objs/material/tuvo_material.h"
#include "objs/base/tuvo_slots.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_variableaccess.h"

using Variables = VariableAccess<Material>;

static uint8_t count_slots(const Material *material) { return uint8_t(material->slots.size()); }

static Sampler *get_sampler(const Material *material, uint8_t index) {
    return index < material->slots.size() ? SlotGetSampler(material->slots[index]) : nullptr;
}

static bool move_slot(Material *material, Sampler *sampler, uint8_t index) {
    return SlotsMove(&material->slots, MaterialGetSamplerSlotIndex(material, sampler), index);
}

static bool remove_slot(Material *material, int32_t index) { return SlotsRemove(&material->slots, index); }

static bool swap_slots(Material *material, uint8_t first, uint8_t second) {
    return SlotsSwap(&material->slots, first, second);
}

static const std::vector<ScriptMember> kMaterial = Variables::add_accessors({
    reference("asset", &Material::asset),
    view("handler", &Material::handler, kReadOnly),
    reference("shader", &Material::shader),
    property("slot_count", count_slots),
    count("variable_count", &Material::variables),
    number("redraw", &Material::redraw),

    method("SetShader", MaterialSetShader),
    method("AddSamplerSlot", MaterialAddSamplerSlot),
    method("EnableSamplerSlot", MaterialEnableSamplerSlot).expects(",bool"),
    method("SetTexture", MaterialSetTexture),
    method("SetCubemap", MaterialSetCubemap),
    method("GetSampler", get_sampler),
    method("GetSamplerSlotIndex", MaterialGetSamplerSlotIndex),
    method("SetSamplerSlotIndex", move_slot),
    method("RemoveSamplerSlot", remove_slot),
    method("SwapSamplerSlots", swap_slots),
    method("SyncVariables", MaterialSyncVariables),
    method("GetVariable", Variables::find_or_keep<&Material::shader>),
    method("GetVariableAt", Variables::get),
    method("GetVariableIndex", Variables::index),
});

static const ScriptClass kClasses[] = {script_class<Material>("Material", kMaterial, kConstArguments)};

static const ScriptMember kFunctions[] = {method("New", MaterialNew)};

extern const ScriptModule kMaterialModule = {
    .name = "Material", .classes = kClasses, .functions = kFunctions};
