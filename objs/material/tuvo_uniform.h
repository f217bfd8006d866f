// The uniforms of a shader's program and the values that they hold. Whatever sets one goes through here, so
// that GL hears only of what changes. Most values come from the engine, for uniforms with built-in names, and
// from the variables of materials and objects.
#pragma once

#include "objs/base/tuvo_utils.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lvm/tuvo_variable.h"

#include <cstring>
#include <span>

struct Shader;
struct UniformType;
struct VertexLayout;

// Stand for OpenGL's type in the values of built-in uniforms; scripts see the numbers.
enum BuiltInUniform : uint32_t {
    kUniformSampler2D, // this and the next four: the texture unit that follows the name
    kUniformSampler3D,
    kUniformSamplerCube,
    kUniformSamplerBuffer,
    kUniformSampler2DArray,
    kUniformModelViewMatrix,
    kUniformProjectionMatrix,
    kUniformModelViewProjectionMatrix,
    kUniformViewMatrix,
    kUniformModelMatrix,
    kUniformNormalMatrix,
    kUniformViewMatrixInverseTranspose,
    kUniformViewport,
    kUniformStats,
    kUniformMirror,
    kUniformCameraPosition,
    kUniformCameraDirection,
};

struct UniformValue {
    uint32_t type = 0;                 // OpenGL's, or a BuiltInUniform
    uint32_t index = 0;                // the number behind a built-in name
    alignas(16) uint8_t data[64] = {}; // as it was set last; vectors of integers hold floats
};

struct Uniform {
    std::string name; // array elements have a record each
    int32_t location = -1;
    UniformValue value;
    bool builtin = false;
    bool constant = false;             // scripts can't set it
    bool is_element = false;           // of an array, which may have been set as a whole since
    const UniformType *type = nullptr; // null for those that can't be set
};

// A record for what GL reports of a uniform.
Uniform uniform_describe(std::string name, GLenum type, int32_t location, bool is_element);
// What one that begins like those of the engine was to be called; empty for others.
std::string_view uniform_find_meant(const Uniform &uniform);
VariableType uniform_variable_type(const Uniform &uniform); // kWidget for those that nobody edits

Uniform *ShaderGetUniform(const Shader &shader, uint32_t name_hash);

// These make the program current. False when there is no such uniform or it is constant. Of a value only the
// data counts.
bool ShaderSetUniformValue(Shader *shader, const char *name, const UniformValue &value);
template <class T> bool ShaderSetUniform(Shader *shader, const char *name, T value) {
    UniformValue uniform;
    memcpy(uniform.data, &value, sizeof value);
    return ShaderSetUniformValue(shader, name, uniform);
}
bool ShaderSetUniformArray(Shader *shader, const char *name, uint8_t count, std::vector<float> values);

// The rest is for a program that is current already.

// Does nothing when the types don't match.
void uniform_set_variable(Uniform *uniform, const Variable &variable);

struct DrawView {
    vec3 position, direction; // of the camera, in the world
};

// Without a view the camera's place stays as it was. Normals may be the world's, not the object's.
void ShaderSetBuiltInUniforms(Shader *shader, const DrawView *view = nullptr, bool mirrored = false,
                              bool world_normals = false);
// For vertices drawn without a vertex array of their own.
void ShaderSetBuiltInAttributes(const Shader &shader, const VertexLayout &layout);
