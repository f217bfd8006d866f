// The material asset: a shader, the textures that it samples, and values for its variables.
#pragma once

#include "objs/lvm/tuvo_handler.h"
#include "objs/material/tuvo_shader.h"
#include "objs/texture/tuvo_sampler.h"

struct VertexConfig;

struct SamplerSlot {
    Sampler *sampler = nullptr; // a part of a texture or cubemap, whose entry counts this use
    bool enabled = true;
};

struct Material {
    Asset *asset = nullptr;
    bool redraw = false; // set by a script while the material draws: once more
    Handler handler;
    std::vector<SamplerSlot> slots; // slot i is bound to texture unit i
    AssetUse<Shader> shader;
    List<Variable> variables;     // follow the shader's
    uint32_t shader_revision = 0; // that they follow
};

// What a draw brings along besides its geometry.
struct MaterialDrawInput {
    const List<Variable, uint16_t> *variables = nullptr; // the object's own values for uniforms
    const VertexConfig *layout = nullptr; // of vertices drawn without a vertex array of their own
    uint16_t primitive = 0xFFFF;          // the geometry's, or none
};

Material *MaterialNew(const char *name); // a name, or null
Material *MaterialFree(Material *material);
void MaterialDraw(Material *material, const MaterialDrawInput &input); // sets up OpenGL; the caller draws
