// The text of a shader stage on its way to the compiler. Authors write GLSL ES, 1.00 or 3.00, and directives
// of the engine's own:
//
//     #pragma include "name"
//     #define MOBILE -1
//     #pragma parameter speed "How fast it flows" 0 10 0.1 1
//
// The first brings in another shader's code for the same stage, once. The second gets the value that holds
// here; so do GPU_TYPE, BACKBUFFER_WIDTH and BACKBUFFER_HEIGHT. The third tells editors a uniform's comment,
// range and step, and what it begins with.
#pragma once

#include "objs/material/tuvo_shader.h"

enum ShaderStage { kVertexStage, kFragmentStage, kGeometryStage, kComputeStage };

const Stream &shader_source(const Shader &shader, ShaderStage stage);
std::string shader_prepare(const Shader &shader, ShaderStage stage); // the source for the context's compiler

struct ShaderParameter {
    std::string comment;
    vec2 range;
    float step = 1, value = 0;
};

std::optional<ShaderParameter> shader_find_parameter(const Shader &shader, const char *uniform_name);
