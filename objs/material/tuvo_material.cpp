#include "objs/material/tuvo_material.h"

#include "objs/base/tuvo_slots.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/material/tuvo_compute.h"
#include "objs/material/tuvo_drawpass.h"

#include <algorithm>
#include <charconv>

Material *MaterialNew(const char *name) {
    Material *material = new Material;
    material->asset = LibBindAsset(name, material);
    material->handler.type = uint32_t(AssetType::kMaterial);
    return material;
}

Material *MaterialFree(Material *material) {
    if (!AssetRelease(material)) return material;
    HandlerClear(&material->handler);
    MaterialSetShader(material, nullptr);
    material->slots.clear();
    RefRetire(material);
    return nullptr;
}

void MaterialSetShader(Material *material, Shader *shader) {
    material->shader = shader;
    VariableFreeAll(&material->variables);
    material->uniforms.clear();
    material->shader_generation = 0;
    if (!shader) return;
    if (!shader->program) ShaderBuild(shader);
    MaterialSyncVariables(material);
}

void MaterialSyncVariables(Material *material) {
    const Shader *shader = material->shader;
    if (!shader || shader->generation == material->shader_generation) return;
    ProfilerZone zone("MaterialSyncVariables");
    material->shader_generation = shader->generation;
    VariablesFollow(&material->variables, shader->variables);
    material->uniforms.clear();
    for (const Variable *variable : material->variables) {
        material->uniforms.push_back(ShaderGetUniform(*shader, UtilsHash(variable->name)));
    }
}

static SamplerSlot *get_slot(Material *material, size_t index) {
    return index < material->slots.size() ? &material->slots[index] : nullptr;
}

// What is drawn with has to be in OpenGL.
static void update_slot(const SamplerSlot &slot) {
    if (!slot.enabled) return;
    if (Texture *texture = slot.texture; texture && !texture->sampler.texture_id)
        TextureUpdate(texture, false);
    if (slot.cubemap) CubemapUpdate(slot.cubemap, false);
}

int32_t MaterialAddSamplerSlot(Material *material) {
    size_t index = material->slots.size();
    if (gfx && index >= gfx->state.units.size()) return -1;
    material->slots.emplace_back();
    return int32_t(index);
}

bool MaterialEnableSamplerSlot(Material *material, uint8_t index, bool enabled) {
    SamplerSlot *slot = get_slot(material, index);
    if (!slot) return false;
    slot->enabled = enabled;
    update_slot(*slot);
    return true;
}

bool MaterialSetTexture(Material *material, uint8_t index, Texture *texture) {
    static constexpr GLenum kTargets[] = {GL_TEXTURE_2D, GL_TEXTURE_3D, GL_TEXTURE_BUFFER,
                                          GL_TEXTURE_2D_ARRAY};
    SamplerSlot *slot = get_slot(material, index);
    if (!slot || (texture && !std::ranges::count(kTargets, texture->sampler.target))) return false;
    slot->cubemap = AssetUse<Cubemap>(); // also what is missing
    slot->texture = texture;
    update_slot(*slot);
    return true;
}

bool MaterialSetCubemap(Material *material, uint8_t index, Cubemap *cubemap) {
    SamplerSlot *slot = get_slot(material, index);
    if (!slot) return false;
    slot->texture = AssetUse<Texture>();
    slot->cubemap = cubemap;
    update_slot(*slot);
    return true;
}

int32_t MaterialGetSamplerSlotIndex(const Material *material, const Sampler *sampler) {
    return SlotsFindLast(material->slots,
                         [&](const SamplerSlot &slot) { return SlotGetSampler(slot) == sampler; });
}

static void bind_textures(const Material &material) {
    for (size_t unit = 0; unit < material.slots.size(); ++unit) {
        const SamplerSlot &slot = material.slots[unit];
        const Sampler *held = slot.enabled ? SlotGetSampler(slot) : nullptr;
        if (!held) continue;
        const Sampler &sampler = *held;
        // Most units hold their texture already. Binding it again would select the unit.
        if (gfx->state.units[unit].texture != sampler.texture_id) {
            GfxBindTexture(uint8_t(unit), sampler.target, sampler.texture_id);
        }
        if (slot.texture && TextureIsBuffer(*slot.texture)) TextureUpdateBuffer(slot.texture);
    }
}

static void set_variables(const Material &material) {
    for (size_t i = 0; i < material.uniforms.size(); ++i) {
        if (material.uniforms[i]) uniform_set_variable(material.uniforms[i], *material.variables[i]);
    }
}

static bool reads_as(std::string_view text, uint32_t number) {
    uint32_t value = 0;
    const char *end = std::from_chars(text.data(), text.data() + text.size(), value).ptr;
    return end != text.data() && value == number;
}

// An object's variable "tint" is for the uniform of that name, "tint.2" only while the primitive 2 draws.
static void set_object_variables(const Shader &shader, const MaterialDrawInput &input) {
    const List<Variable, uint16_t> &variables = input.object->variables;
    for (size_t i = variables.count; i-- > 0;) {
        const Variable &variable = *variables[i];
        if (!(variable.flags & kVariableUniform) || variable.name[0] == '_') continue;
        std::string_view name = variable.name;
        size_t dot = name.find('.');
        if (dot != name.npos && !reads_as(name.substr(dot + 1), input.primitive)) continue;
        Uniform *uniform = ShaderGetUniform(shader, UtilsHash(name.substr(0, dot)));
        if (uniform) uniform_set_variable(uniform, variable);
    }
}

void material_raise(Material *material, int event, Object *object, int pass) {
    EventRaise(&material->handler, event, kThisMaterial, [&] {
        app_event.object = object && object->freed ? nullptr : object; // by the event before
        app_event.material = material;
        app_event.material_pass = uint8_t(pass);
    });
}

// The shader's viewport is what it paints.
static void compute(Shader *shader, const MaterialDrawInput &input) {
    GfxTarget outer = GfxGetTarget();
    const Compute &compute = *shader->compute;
    GfxViewport(0, 0, compute.width, compute.height);
    GfxScissor(0, 0, compute.width, compute.height);
    ShaderSetBuiltInUniforms(shader, input.view);
    ComputeRun(shader->compute, shader->program);
    GfxSetTarget(outer);
}

bool MaterialDraw(Material *material, const MaterialDrawInput &input) {
    ProfilerZone zone("MaterialDraw");
    Shader *shader = material->shader;
    bool computes = shader && shader->compute && ComputePrepare(shader->compute);
    bind_textures(*material);
    if (!shader) return false;
    GfxUseProgram(shader->program);
    if (input.layout.stride && gfx->state.active.now().vertex_array == gfx->default_vertex_array) {
        ShaderSetBuiltInAttributes(*shader, input.layout);
    }
    bool is_mirrored = input.object && input.object->flags & kObjectMirror;
    ShaderSetBuiltInUniforms(shader, input.view, is_mirrored, input.world_normals);
    MaterialSyncVariables(material);
    set_variables(*material);
    if (input.object) set_object_variables(*shader, input);
    if (computes) compute(shader, input);
    return !shader->compute;
}

void MaterialWriteLua(Material *material, LuaText *text) {
    LuaTextLocal(text, "mtl", "Material.New(%q)", material->asset->name);
    if (uint32_t uid = material->shader.uid()) {
        LuaTextPrint(text, "mtl:SetShader(Lib:GetShader(%u))\n", uid);
        MaterialSyncVariables(material);
        for (const Variable *variable : material->variables) {
            LuaTextLocal(text, "var", "mtl:GetVariable(%u)", variable->uid);
            variable_write_value(*variable, text);
        }
    }
    for (size_t i = 0; i < material->slots.size(); ++i) {
        const SamplerSlot &slot = material->slots[i];
        LuaTextPrint(text, "mtl:AddSamplerSlot()\nmtl:EnableSamplerSlot(%u,%b)\n", i, slot.enabled);
        if (uint32_t uid = slot.texture.uid())
            LuaTextPrint(text, "mtl:SetTexture(%u,Lib:GetTexture(%u))\n", i, uid);
        if (uint32_t uid = slot.cubemap.uid())
            LuaTextPrint(text, "mtl:SetCubemap(%u,Lib:GetCubemap(%u))\n", i, uid);
    }
    HandlerWriteLuaOf(material->handler, "mtl", text);
}
