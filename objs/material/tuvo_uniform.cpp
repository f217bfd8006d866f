#include "objs/material/tuvo_uniform.h"

#include "objs/base/tuvo_run.h"
#include "objs/material/tuvo_shader.h"
#include "objs/math/tuvo_number.h"

#include <algorithm>
#include <charconv>
#include <cstring>

using enum VariableType;

struct UniformType {
    GLenum type;
    uint8_t parts;         // floats, or integers
    bool is_integer;       // the value that is stored
    VariableType variable; // by which it is edited
    ProfilerZoneName call; // one of the three functions
    PFNGLUNIFORM1FVPROC *send_floats;
    PFNGLUNIFORM1IVPROC *send_integers;
    PFNGLUNIFORMMATRIX2FVPROC *send_matrices;
};

static constexpr UniformType kTypes[] = {
    {GL_FLOAT, 1, false, kFloat, "GfxUniform1fv", &glUniform1fv},
    {GL_FLOAT_VEC2, 2, false, kVec2, "GfxUniform2fv", &glUniform2fv},
    {GL_FLOAT_VEC3, 3, false, kVec3, "GfxUniform3fv", &glUniform3fv},
    {GL_FLOAT_VEC4, 4, false, kVec4, "GfxUniform4fv", &glUniform4fv},
    {GL_BOOL_VEC2, 2, false, kWidget, "GfxUniform2fv", &glUniform2fv},
    {GL_BOOL_VEC3, 3, false, kWidget, "GfxUniform3fv", &glUniform3fv},
    {GL_BOOL_VEC4, 4, false, kWidget, "GfxUniform4fv", &glUniform4fv},
    {GL_INT, 1, true, kInt, "GfxUniform1iv", nullptr, &glUniform1iv},
    {GL_BOOL, 1, true, kBool, "GfxUniform1iv", nullptr, &glUniform1iv},
    {GL_SAMPLER_2D, 1, true, kWidget, "GfxUniform1iv", nullptr, &glUniform1iv},
    {GL_SAMPLER_3D, 1, true, kWidget, "GfxUniform1iv", nullptr, &glUniform1iv},
    {GL_SAMPLER_CUBE, 1, true, kWidget, "GfxUniform1iv", nullptr, &glUniform1iv},
    {GL_SAMPLER_BUFFER, 1, true, kWidget, "GfxUniform1iv", nullptr, &glUniform1iv},
    {GL_SAMPLER_2D_ARRAY, 1, true, kWidget, "GfxUniform1iv", nullptr, &glUniform1iv},
    {GL_INT_VEC2, 2, false, kWidget, "GfxUniform2iv", nullptr, &glUniform2iv},
    {GL_INT_VEC3, 3, false, kWidget, "GfxUniform3iv", nullptr, &glUniform3iv},
    {GL_INT_VEC4, 4, false, kWidget, "GfxUniform4iv", nullptr, &glUniform4iv},
    {GL_FLOAT_MAT2, 4, false, kWidget, "GfxUniformMatrix2fv", nullptr, nullptr, &glUniformMatrix2fv},
    {GL_FLOAT_MAT3, 9, false, kWidget, "GfxUniformMatrix3fv", nullptr, nullptr, &glUniformMatrix3fv},
    {GL_FLOAT_MAT4, 16, false, kWidget, "GfxUniformMatrix4fv", nullptr, nullptr, &glUniformMatrix4fv},
};

// By BuiltInUniform. A number may follow the name.
static constexpr struct {
    std::string_view name;
    GLenum type;
} kBuiltIns[] = {
    {"SAMPLER", GL_SAMPLER_2D},
    {"SAMPLER", GL_SAMPLER_3D},
    {"SAMPLER", GL_SAMPLER_CUBE},
    {"SAMPLER", GL_SAMPLER_BUFFER},
    {"SAMPLER", GL_SAMPLER_2D_ARRAY},
    {"gfx_ModelViewMatrix", GL_FLOAT_MAT4},
    {"gfx_ProjectionMatrix", GL_FLOAT_MAT4},
    {"gfx_ModelViewProjectionMatrix", GL_FLOAT_MAT4},
    {"gfx_ViewMatrix", GL_FLOAT_MAT4},
    {"gfx_ModelMatrix", GL_FLOAT_MAT4},
    {"gfx_NormalMatrix", GL_FLOAT_MAT3},
    {"gfx_ViewMatrixInverseTranspose", GL_FLOAT_MAT3},
    {"gfx_Viewport", GL_FLOAT_VEC4},
    {"gfx_Stats", GL_FLOAT_VEC4},
    {"gfx_Mirror", GL_FLOAT},
    {"gfx_CameraPosition", GL_FLOAT_VEC3},
    {"gfx_CameraDirection", GL_FLOAT_VEC3},
};

std::string_view uniform_find_meant(const Uniform &uniform) {
    std::vector<std::string_view> names;
    for (const auto &row : kBuiltIns) names.push_back(row.name);
    return uniform.builtin || !uniform.name.starts_with("gfx_") ? "" : utils_find_meant(uniform.name, names);
}

static void find_builtin(Uniform *uniform) {
    for (uint32_t code = 0; code < std::size(kBuiltIns); ++code) {
        auto [name, type] = kBuiltIns[code];
        if (uniform->value.type != type || !uniform->name.starts_with(name)) continue;
        const char *number = uniform->name.data() + name.size();
        const char *end = uniform->name.data() + uniform->name.size();
        if (number != end && std::from_chars(number, end, uniform->value.index).ptr == number) continue;
        uniform->value.type = code;
        uniform->builtin = true;
        return;
    }
}

Uniform uniform_describe(std::string name, GLenum type, int32_t location, bool is_element) {
    Uniform uniform = {.name = std::move(name), .location = location, .is_element = is_element};
    uniform.value.type = type;
    for (const UniformType &row : kTypes) {
        if (row.type == type) uniform.type = &row;
    }
    if (!is_element) find_builtin(&uniform);
    return uniform;
}

VariableType uniform_variable_type(const Uniform &uniform) {
    if (uniform.builtin || !uniform.type || uniform.name[0] == '_') return kWidget;
    bool is_color = uniform.type->variable == kVec4 && strcasestr(uniform.name.c_str(), "color");
    return is_color ? kColor : uniform.type->variable;
}

static void uniform_send(const Uniform &uniform, int32_t count, const void *data) {
    const UniformType &type = *uniform.type;
    auto *floats = static_cast<const float *>(data);
    if (type.send_floats) {
        ProfilerCall(type.call, *type.send_floats, uniform.location, count, floats);
    } else if (type.send_matrices) {
        ProfilerCall(type.call, *type.send_matrices, uniform.location, count, GLboolean(GL_FALSE), floats);
    } else {
        ProfilerCall(type.call, *type.send_integers, uniform.location, count,
                     static_cast<const int32_t *>(data));
    }
    ProfilerCount(kCountUniformData, uint32_t(count) * type.parts * 4);
}

static void uniform_send_numbers(const Uniform &uniform, int32_t count, const float *values) {
    if (!uniform.type->send_integers) return uniform_send(uniform, count, values);
    std::vector<int32_t> integers(size_t(count) * uniform.type->parts);
    std::transform(values, values + integers.size(), integers.begin(), NumberToInt);
    uniform_send(uniform, count, integers.data());
}

static void uniform_set(Uniform *uniform, const void *data, bool always = false) {
    size_t size = uniform->type->parts * 4u;
    if (!always && memcmp(uniform->value.data, data, size) == 0) return;
    memcpy(uniform->value.data, data, size);
    if (uniform->type->is_integer) {
        uniform_send(*uniform, 1, data);
    } else {
        uniform_send_numbers(*uniform, 1, static_cast<const float *>(data));
    }
}

void uniform_set_variable(Uniform *uniform, const Variable &variable) {
    auto set = [&](uint8_t parts, bool is_integer, const void *data) {
        const UniformType *type = uniform->type;
        if (type && type->parts == parts && type->is_integer == is_integer) uniform_set(uniform, data);
    };
    switch (variable.type) {
    case kBool: {
        int32_t flag = variable._bool;
        return set(1, true, &flag);
    }
    case kInt:
        return set(1, true, &variable._int);
    case kFloat:
        return set(1, false, &variable._float);
    case kVec2:
        return set(2, false, &variable._vec2);
    case kVec3:
        return set(3, false, &variable._vec3);
    case kVec4:
    case kColor:
        return set(4, false, &variable._vec4);
    default:
        return;
    }
}

Uniform *ShaderGetUniform(const Shader &shader, uint32_t name_hash) {
    return IndexFind(shader.uniform_index, name_hash);
}

static Uniform *use_uniform(Shader *shader, const char *name) {
    Uniform *uniform = name ? ShaderGetUniform(*shader, UtilsHash(name)) : nullptr;
    if (!uniform || uniform->constant) return nullptr;
    GfxUseProgram(shader->program);
    return uniform;
}

bool ShaderSetUniformValue(Shader *shader, const char *name, const UniformValue &value) {
    ProfilerZone zone("ShaderSetUniformValue");
    Uniform *uniform = use_uniform(shader, name);
    if (!uniform) return false;
    if (uniform->type && !uniform->builtin) uniform_set(uniform, value.data, uniform->is_element);
    return true;
}

bool ShaderSetUniformArray(Shader *shader, const char *name, uint8_t count, std::vector<float> values) {
    ProfilerZone zone("ShaderSetUniformArray");
    Uniform *uniform = use_uniform(shader, name);
    if (!uniform) return false;
    if (uniform->type && !uniform->builtin) {
        values.resize(size_t(count) * uniform->type->parts);
        uniform_send_numbers(*uniform, count, values.data());
    }
    return true;
}

static void set_builtin(Uniform *uniform, const DrawView *view, bool mirrored, bool world_normals) {
    auto set = [&](const auto &value) { uniform_set(uniform, &value); };
    switch (BuiltInUniform(uniform->value.type)) {
    case kUniformSampler2D:
    case kUniformSampler3D:
    case kUniformSamplerCube:
    case kUniformSamplerBuffer:
    case kUniformSampler2DArray:
        uniform->constant = true; // for scripts
        return set(uniform->value.index);
    case kUniformModelViewMatrix:
        return set(gfx->matrices[0].top());
    case kUniformProjectionMatrix:
        return set(gfx->matrices[1].top());
    case kUniformModelViewProjectionMatrix:
        return set(GfxGetModelViewProjectionMatrix());
    case kUniformViewMatrix:
        return set(gfx->view_matrix);
    case kUniformModelMatrix:
        return set(gfx->model_matrix);
    case kUniformNormalMatrix:
        return set(world_normals ? gfx_normal_matrix(gfx->view_matrix) : GfxGetNormalMatrix());
    case kUniformViewMatrixInverseTranspose: // turns directions from view space into the world's
        return set(mat3_transpose(mat4_get_mat3(gfx->view_matrix)));
    case kUniformViewport: {
        quad q = GfxGetViewport();
        return set(vec4{float(q.x), float(q.y), float(q.width), float(q.height)});
    }
    case kUniformStats: {
        const AppStats &stats = app_run.stats;
        return set(vec4{stats.delta_time, float(stats.app_time), float(stats.frame), stats.fps});
    }
    case kUniformMirror:
        return set(mirrored ? -1.0f : 1.0f);
    case kUniformCameraPosition:
        if (view) set(view->position);
        break;
    case kUniformCameraDirection:
        if (view) set(view->direction);
        break;
    }
}

void ShaderSetBuiltInUniforms(Shader *shader, const DrawView *view, bool mirrored, bool world_normals) {
    ProfilerZone zone("ShaderSetBuiltInUniforms");
    for (Uniform *uniform : shader->builtin_uniforms) set_builtin(uniform, view, mirrored, world_normals);
}

void ShaderSetBuiltInAttributes(const Shader &shader, const VertexLayout &layout) {
    ProfilerZone zone("ShaderSetBuiltInAttributes");
    std::array<VertexAttribute, kBuiltInAttributes> places;
    size_t count = 0;
    for (const Attribute &attribute : shader.attributes) {
        auto place = std::ranges::find(layout.attributes, attribute.type, &VertexAttribute::location);
        if (!attribute.builtin || place == layout.attributes.end()) continue;
        places[count] = *place;
        places[count++].location = uint8_t(attribute.location);
    }
    GfxApplyVertexLayout(layout.stride, {places.data(), count});
}
