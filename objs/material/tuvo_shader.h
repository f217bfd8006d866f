// The shader asset: source texts in GLSL ES, the OpenGL program that they make, and what is known of the
// program's inputs. A build replaces the program, its attributes and its uniforms; the variables, through
// which materials give uniforms their values, follow it and keep theirs.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/base/tuvo_index.h"
#include "objs/material/tuvo_uniform.h"
#include "objs/node/tuvo_nodetree.h"

// Attributes with the names of what geometry has; their numbers are the locations at which it is bound.
inline constexpr uint32_t kBuiltInAttributes = 16;

struct Attribute {
    std::string name;
    int32_t location = -1;
    uint32_t type = 0; // OpenGL's, or the number of a built-in one
    bool builtin = false;
};

struct Compute;

struct Shader {
    Asset *asset = nullptr;
    uint32_t kind = 1; // 1 vertices and fragments, 2 with geometry, 3 compute
    uint32_t program = 0;
    Stream vertex_code, fragment_code;                      // as their author wrote them
    Stream vertex_shader, fragment_shader, geometry_shader; // as they are compiled
    bool optimize = true;
    std::vector<Attribute> attributes; // 255 at most
    std::vector<Uniform> uniforms;     // 255 at most
    Index<Uniform> uniform_index;      // by the hash of the name
    std::vector<Uniform *> builtin_uniforms;
    Compute *compute = nullptr;   // of a compute shader
    List<Variable> variables;     // one an editable uniform
    NodeTree *nodetree = nullptr; // that tools made the texts of
    std::string fault;            // that the latest build has told of
    uint32_t revision = 0;        // raised by every build that succeeds
    uint32_t generation = 0;      // changes with the uniforms and with the revision; materials follow it
};

Shader *ShaderNew(const char *name, int kind);        // a name, or null
Shader *ShaderFree(Shader *shader);                   // null when it was freed
void ShaderSetName(Shader *shader, const char *name); // of its texts, which follow the asset's
void ShaderWriteLua(const Shader *shader, LuaText *text);

// False when it has no program now. What is wrong is reported.
bool ShaderBuild(Shader *shader);
void shader_delete_program(Shader *shader); // with the records of its inputs
void ShaderSetRevision(Shader *shader, uint32_t revision);

// Draws magenta, for whatever has no material of its own. Between ShaderInit and ShaderExit, which need the
// graphics layer.
extern Shader *fallback_shader;
void ShaderInit();
void ShaderExit();
