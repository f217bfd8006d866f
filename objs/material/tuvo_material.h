// The material asset: a shader, the textures that it samples, and values for its variables.
#pragma once

#include "objs/lvm/tuvo_handler.h"
#include "objs/material/tuvo_shader.h"
#include "objs/object/tuvo_object.h"
#include "objs/texture/tuvo_cubemap.h"

struct SamplerSlot {
    AssetUse<Texture> texture; // or
    AssetUse<Cubemap> cubemap;
    bool enabled = true;
};

inline Sampler *SlotGetSampler(const SamplerSlot &slot) {
    return slot.texture ? &slot.texture->sampler : slot.cubemap ? &slot.cubemap->sampler : nullptr;
}

struct Material {
    Asset *asset = nullptr;
    bool redraw = false; // set by a script while the material draws: once more
    Handler handler;
    std::vector<SamplerSlot> slots; // slot i is bound to texture unit i
    AssetUse<Shader> shader;
    List<Variable> variables;        // follow the shader's
    std::vector<Uniform *> uniforms; // that they set; null for none
    uint32_t shader_generation = 0;  // that both follow
};

Material *MaterialNew(const char *name);    // a name, or null
Material *MaterialFree(Material *material); // null when it was freed
void MaterialWriteLua(Material *material, LuaText *text);

void MaterialSetShader(Material *material, Shader *shader); // null for none; builds one that has no program
void MaterialSyncVariables(Material *material);             // follows a rebuilt shader, values stay

// Slots. False, or -1, where there is no such slot.
int32_t MaterialAddSamplerSlot(Material *material); // -1 when the context has no more texture units
bool MaterialEnableSamplerSlot(Material *material, uint8_t index, bool enabled);
bool MaterialSetTexture(Material *material, uint8_t index, Texture *texture); // null empties the slot
bool MaterialSetCubemap(Material *material, uint8_t index, Cubemap *cubemap); // likewise
int32_t MaterialGetSamplerSlotIndex(const Material *material, const Sampler *sampler); // null: an empty slot

// What a draw brings along besides its geometry.
struct MaterialDrawInput {
    const Object *object = nullptr; // it may be mirrored, and has values of its own for uniforms
    const DrawView *view = nullptr;
    bool world_normals = false;  // the vertices' normals aren't the object's
    VertexLayout layout;         // of vertices drawn without a vertex array of their own
    uint16_t primitive = 0xFFFF; // the geometry's, or none
};

// Sets up OpenGL; the caller draws. False when there is nothing to be drawn: a compute shader has run.
bool MaterialDraw(Material *material, const MaterialDrawInput &input);
