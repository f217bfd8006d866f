#include "objs/bind/tuvo_bind.h"
#include "objs/material/tuvo_compute.h"
#include "objs/math/tuvo_matrix.h"
#include "wrap/tuvo_variableaccess.h"

#include <algorithm>

// Whoever asks a uniform for a type of value gets it only from those that hold it.
template <class T> static constexpr uint32_t kHolders[1] = {};
template <> constexpr uint32_t kHolders<int32_t>[] = {GL_INT, GL_BOOL};
template <> constexpr uint32_t kHolders<float>[] = {GL_FLOAT, kUniformMirror};
template <> constexpr uint32_t kHolders<vec2>[] = {GL_FLOAT_VEC2, GL_INT_VEC2, GL_BOOL_VEC2};
template <> constexpr uint32_t kHolders<vec3>[] = {GL_FLOAT_VEC3, GL_INT_VEC3, GL_BOOL_VEC3};
template <> constexpr uint32_t kHolders<vec4>[] = {GL_FLOAT_VEC4, GL_INT_VEC4, GL_BOOL_VEC4, kUniformViewport,
                                                   kUniformStats};
template <> constexpr uint32_t kHolders<mat2>[] = {GL_FLOAT_MAT2};
template <> constexpr uint32_t kHolders<mat3>[] = {GL_FLOAT_MAT3, kUniformNormalMatrix,
                                                   kUniformViewMatrixInverseTranspose};
template <> constexpr uint32_t kHolders<mat4>[] = {
    GL_FLOAT_MAT4,      kUniformModelViewMatrix, kUniformProjectionMatrix,
    kUniformViewMatrix, kUniformModelMatrix,     kUniformModelViewProjectionMatrix};

template <class T> static T read_value(const UniformValue &value, T otherwise = {}) {
    if (!std::ranges::count(kHolders<T>, value.type)) return otherwise;
    return reinterpret_cast<const T &>(value.data);
}

template <class T> static T get_value(UniformValue *value) { return read_value<T>(*value); }

static const ScriptMember kUniformValue[] = {
    number("type", &UniformValue::type, kReadOnly),
    number("index", &UniformValue::index, kReadOnly),
    property("_int", get_value<int32_t>),
    property("_float", get_value<float>),
    property("_vec2", get_value<vec2>),
    property("_vec3", get_value<vec3>),
    property("_vec4", get_value<vec4>),
    property(
        "_mat2", +[](UniformValue *value) { return read_value(*value, mat2_identity()); }),
    property(
        "_mat3", +[](UniformValue *value) { return read_value(*value, mat3_identity()); }),
    property(
        "_mat4", +[](UniformValue *value) { return read_value(*value, mat4_identity()); }),
};

static const Uniform *find_uniform(const Shader *shader, const char *name) {
    return name ? ShaderGetUniform(*shader, UtilsHash(name)) : nullptr;
}

template <class T> static T get_uniform(const Shader *shader, const char *name) {
    const Uniform *uniform = find_uniform(shader, name);
    return uniform ? read_value<T>(uniform->value) : T{};
}

// Also the texture units of samplers.
static int32_t get_uniform_int(const Shader *shader, const char *name) {
    static constexpr uint32_t kSamplers[] = {GL_SAMPLER_2D,        GL_SAMPLER_3D,     GL_SAMPLER_CUBE,
                                             kUniformSampler2D,    kUniformSampler3D, kUniformSamplerCube,
                                             kUniformSamplerBuffer};
    const Uniform *uniform = find_uniform(shader, name);
    if (!uniform || !std::ranges::count(kSamplers, uniform->value.type))
        return get_uniform<int32_t>(shader, name);
    return reinterpret_cast<const int32_t &>(uniform->value.data);
}

// The name is that of the first one, "lights[0]". All their numbers stand in one row.
static bool set_uniform_array(Shader *shader, const char *name, uint8_t count, uint8_t size,
                              std::vector<float> values) {
    if (values.size() != size_t(count) * size) ScriptRaise("Source and destination count mismatch.");
    return ShaderSetUniformArray(shader, name, count, std::move(values));
}

static vec2 get_size(const Compute *compute) { return compute->size; }
static vec2 get_workgroup(const Compute *compute) { return compute->workgroup; }
static void set_workgroup(Compute *compute, vec2 workgroup) { compute->workgroup = workgroup; }

static const ScriptMember kCompute[] = {
    property("size", get_size),
    number("absolute", &Compute::absolute, kReadOnly),
    number("width", &Compute::width, kReadOnly),
    number("height", &Compute::height, kReadOnly),
    property("workgroup", "vec2", get_workgroup, set_workgroup),
};

static const ScriptMember kAttribute[] = {
    number("location", &Attribute::location, kReadOnly),
    number("type", &Attribute::type, kReadOnly),
    property(
        "index", +[](Attribute *) { return 0u; }),
    number("builtin", &Attribute::builtin, kReadOnly),
    property(
        "name", +[](Attribute *attribute) { return attribute->name; }),
};

static const ScriptMember kUniform[] = {
    number("location", &Uniform::location, kReadOnly),
    number("builtin", &Uniform::builtin, kReadOnly),
    number("constant", &Uniform::constant, kReadOnly),
    view("value", &Uniform::value, kReadOnly),
    property(
        "name", +[](Uniform *uniform) { return uniform->name; }),
};

template <auto Records> static auto *get_record(Shader *shader, uint8_t index) {
    auto &records = shader->*Records;
    return index < records.size() ? &records[index] : nullptr;
}

static const ScriptMember kShader[] = {
    reference("asset", &Shader::asset),
    reference("nodetree", &Shader::nodetree),
    view("vertex_code", &Shader::vertex_code, kReadOnly),
    view("fragment_code", &Shader::fragment_code, kReadOnly),
    view("vertex_shader", &Shader::vertex_shader, kReadOnly),
    view("fragment_shader", &Shader::fragment_shader, kReadOnly),
    count("attribute_count", &Shader::attributes),
    count("uniform_count", &Shader::uniforms),
    reference("compute", &Shader::compute),
    number("optimize", &Shader::optimize),
    property("revision", "unsigned int", &Shader::revision, ShaderSetRevision),

    method("SetUniformInt", ShaderSetUniform<int32_t>),
    method("SetUniformFloat", ShaderSetUniform<float>),
    method("SetUniformVec2", ShaderSetUniform<vec2>),
    method("SetUniformVec3", ShaderSetUniform<vec3>),
    method("SetUniformVec4", ShaderSetUniform<vec4>),
    method("SetUniformMat2", ShaderSetUniform<mat2>),
    method("SetUniformMat3", ShaderSetUniform<mat3>),
    method("SetUniformMat4", ShaderSetUniform<mat4>),
    method("SetUniformArray", set_uniform_array),
    method("GetUniformInt", get_uniform_int),
    method("GetUniformFloat", get_uniform<float>),
    method("GetUniformVec2", get_uniform<vec2>),
    method("GetUniformVec3", get_uniform<vec3>),
    method("GetUniformVec4", get_uniform<vec4>),
    method("GetUniformMat2", get_uniform<mat2>),
    method("GetUniformMat3", get_uniform<mat3>),
    method("GetUniformMat4", get_uniform<mat4>),
    method("Build", ShaderBuild),
    method("UseNodes", NodeTreeUse<Shader>),
    method("IsUsingNodes", NodeTreeIsUsed<Shader>),
    method("GetUniformAt", get_record<&Shader::uniforms>),
    method("GetAttributeAt", get_record<&Shader::attributes>),
    method("SetStorageSize", ShaderSetStorageSize),
    method("SetStorage", ShaderSetStorage).expects("unsigned char const,,"),
    method("GetStorage", ShaderGetStorage).expects("unsigned char const"),
};

static const ScriptClass kClasses[] = {
    script_class<Attribute>("Attribute", kAttribute),
    script_class<Compute>("Compute", kCompute),
    script_class<Shader>("Shader", kShader),
    script_class<Uniform>("Uniform", kUniform),
    script_class<UniformValue>("UniformValue", kUniformValue),
};

static const ScriptConstant kShaderType[] = {{"kVertex", 0}, {"kFragment", 1}, {"kCompute", 3}};
static const ScriptGroup kGroups[] = {{"_kShaderType", "ShaderType", kShaderType}};

static const std::vector<ScriptMember> kFunctions =
    VariableFunctions<Shader>::add_functions({method("New", ShaderNew).expects(",ShaderType const")});

extern const ScriptModule kShaderModule = {
    .name = "Shader", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
