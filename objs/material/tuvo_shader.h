// The shader asset: source texts, the OpenGL program that they make, and what is known of its inputs.
#pragma once

#include "objs/gfx/tuvo_gfx.h"
#include "objs/lib/tuvo_asset.h"
#include "objs/lvm/tuvo_variable.h"

struct Attribute {
    std::string name;
    uint32_t hash = 0;
    int32_t location = -1;
    uint32_t type = 0; // OpenGL's, or the number of a built-in one
    bool builtin = false;
};

struct UniformValue {
    uint32_t type = 0;                 // OpenGL's, or the number of a built-in one
    uint32_t index = 0;                // of a built-in sampler
    alignas(16) uint8_t data[64] = {}; // as it was uploaded last
};

struct Uniform {
    std::string name; // array elements have a record each
    uint32_t hash = 0;
    int32_t location = -1;
    UniformValue value;
    bool builtin = false;
    bool constant = false; // set once
};

struct Shader {
    Asset *asset = nullptr;
    uint32_t kind = 1; // 1 vertices and fragments, 2 with geometry, 3 compute
    uint32_t program = 0;
    Stream vertex_code, fragment_code;                      // as their author wrote them
    Stream vertex_shader, fragment_shader, geometry_shader; // as they are compiled
    bool optimize = true;
    std::vector<Attribute> attributes; // 255 at most
    std::vector<Uniform> uniforms;     // 255 at most
    List<Variable> variables;          // one an editable uniform; materials have values of their own for them
    std::string error;                 // of the last build
    uint32_t revision = 0;             // raised by every build that succeeds
};

Shader *ShaderNew(const char *name, int kind); // a name, or null
Shader *ShaderFree(Shader *shader);            // null when it was freed
bool ShaderBuild(Shader *shader);
