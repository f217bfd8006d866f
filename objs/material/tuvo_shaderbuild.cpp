// From source texts to an OpenGL program, and from the program to the records of its inputs.
#include "objs/base/tuvo_log.h"
#include "objs/material/tuvo_shadertext.h"

#include <algorithm>

static constexpr size_t kMostInputs = 255; // of each sort, as scripts count them

// What geometry has, by the location at which it is bound.
static constexpr struct {
    const char *name;
    GLenum type;
} kAttributes[kBuiltInAttributes] = {
    {"POSITION", GL_FLOAT_VEC3}, {"WEIGHT", GL_FLOAT_VEC2},    {"POINTSIZE", GL_FLOAT},
    {"NORMAL", GL_FLOAT_VEC3},   {"TEXCOORD0", GL_FLOAT_VEC2}, {"TANGENT0", GL_FLOAT_VEC4},
    {"COLOR0", GL_FLOAT_VEC4},   {"TEXCOORD1", GL_FLOAT_VEC2}, {"TANGENT1", GL_FLOAT_VEC4},
    {"COLOR1", GL_FLOAT_VEC4},   {"TEXCOORD2", GL_FLOAT_VEC2}, {"TANGENT2", GL_FLOAT_VEC4},
    {"COLOR2", GL_FLOAT_VEC4},   {"TEXCOORD3", GL_FLOAT_VEC2}, {"TANGENT3", GL_FLOAT_VEC4},
    {"COLOR3", GL_FLOAT_VEC4},
};

struct ActiveInput {
    std::string name;
    int32_t size = 0; // of an array
    GLenum type = 0;
};

static int32_t read_program(uint32_t program, GLenum what) {
    int32_t value = 0;
    ProfilerCall("GfxGetProgramiv", glGetProgramiv, program, what, &value);
    return value;
}

static ActiveInput read_input(ProfilerZoneName call, PFNGLGETACTIVEUNIFORMPROC read, uint32_t program,
                              size_t index, int32_t longest_name) {
    ActiveInput input;
    std::string name(size_t(longest_name), '\0');
    ProfilerCall(call, read, program, GLuint(index), longest_name, static_cast<GLsizei *>(nullptr),
                 &input.size, &input.type, name.data());
    input.name = name.c_str();
    return input;
}

static void reflect_attributes(Shader *shader) {
    int32_t longest_name = read_program(shader->program, GL_ACTIVE_ATTRIBUTE_MAX_LENGTH);
    size_t count = size_t(read_program(shader->program, GL_ACTIVE_ATTRIBUTES));
    for (size_t i = 0; i < std::min(count, kMostInputs); ++i) {
        ActiveInput input =
            read_input("GfxGetActiveAttrib", glGetActiveAttrib, shader->program, i, longest_name);
        Attribute attribute = {.name = input.name, .type = input.type};
        attribute.location =
            ProfilerCall("GfxGetAttribLocation", glGetAttribLocation, shader->program, input.name.c_str());
        for (uint32_t number = 0; number < kBuiltInAttributes; ++number) {
            if (kAttributes[number].type != input.type || kAttributes[number].name != input.name) continue;
            attribute.type = number;
            attribute.builtin = true;
        }
        shader->attributes.push_back(attribute);
    }
}

// In OpenGL's order from the last one on. Every uniform gets a record before long arrays use them up.
static void reflect_uniforms(Shader *shader) {
    int32_t longest_name = read_program(shader->program, GL_ACTIVE_UNIFORM_MAX_LENGTH);
    size_t count = std::min(size_t(read_program(shader->program, GL_ACTIVE_UNIFORMS)), kMostInputs);
    size_t spare = kMostInputs - count;
    auto add = [&](const std::string &name, const ActiveInput &input) {
        int32_t location =
            ProfilerCall("GfxGetUniformLocation", glGetUniformLocation, shader->program, name.c_str());
        shader->uniforms.push_back(uniform_describe(name, input.type, location, input.size > 1));
    };
    for (size_t i = count; i-- > 0;) {
        ActiveInput input =
            read_input("GfxGetActiveUniform", glGetActiveUniform, shader->program, i, longest_name);
        add(input.name, input);
        // Its own bracket is the last one: "lamps[0].strength[0]".
        size_t bracket = input.name.ends_with("]") ? input.name.rfind("[") : input.name.npos;
        std::string array = input.name.substr(0, bracket);
        for (int32_t element = 1; element < input.size && spare; ++element, --spare) {
            add(array + '[' + std::to_string(element) + ']', input);
        }
    }
}

static std::string_view find_meant(const Attribute &attribute) {
    std::vector<std::string_view> names;
    for (const auto &row : kAttributes) names.push_back(row.name);
    bool is_known = std::ranges::count(names, attribute.name);
    return is_known || attribute.name.starts_with("gl_") ? "" : utils_find_meant(attribute.name, names);
}

// What the engine hands over has its names and types. Others are the maker's own, and stay 0 until he sets
// them.
static std::string list_misspelt(const Shader &shader) {
    std::string slips;
    auto add = [&](const std::string &name, std::string_view meant) {
        if (meant.empty()) return;
        slips +=
            std::string("The shader \"") + (shader.asset ? shader.asset->name : "") + "\" gets no \"" + name;
        slips += meant == name ? "\" of that type.\n" : "\". Is it \"" + std::string(meant) + "\"?\n";
    };
    for (const Uniform &uniform : shader.uniforms) add(uniform.name, uniform_find_meant(uniform));
    for (const Attribute &attribute : shader.attributes) add(attribute.name, find_meant(attribute));
    return slips;
}

static void index_uniforms(Shader *shader) {
    for (Uniform &uniform : shader->uniforms) {
        *IndexPlace(&shader->uniform_index, UtilsHash(uniform.name)) = &uniform;
        if (uniform.builtin) shader->builtin_uniforms.push_back(&uniform);
    }
    // Variables have shorter names.
    for (Uniform &uniform : shader->uniforms) {
        Uniform **place = IndexPlace(&shader->uniform_index, UtilsHash(uniform.name.substr(0, kNameLength)));
        if (!*place) *place = &uniform;
    }
}

static void set_all_parts(Variable *variable, float value) {
    if (variable->type == VariableType::kBool) {
        variable->_bool = value != 0;
    } else if (variable->type == VariableType::kInt) {
        variable->_int = NumberToInt(value);
    } else {
        variable->_vec4 = {value, value, value, value};
    }
}

static Variable *make_variable(const Shader &shader, const Uniform &uniform, List<Variable> *previous) {
    VariableType type = uniform_variable_type(uniform);
    std::optional<ShaderParameter> parameter = shader_find_parameter(shader, uniform.name.c_str());
    Variable *variable = VariableTake(previous, uniform.name.substr(0, kNameLength).c_str(), type);
    if (!variable) {
        variable = VariableNewNamed(uniform.name, type);
        if (parameter) set_all_parts(variable, parameter->value);
    }
    if (parameter) {
        utils_copy_text(variable->comment, parameter->comment);
        variable->range = parameter->range;
        variable->step = parameter->step;
    }
    return variable;
}

static void reflect_variables(Shader *shader) {
    List<Variable> previous = std::exchange(shader->variables, {});
    for (const Uniform &uniform : shader->uniforms) {
        if (uniform_variable_type(uniform) == VariableType::kWidget) continue;
        ListAdd(&shader->variables, make_variable(*shader, uniform, &previous));
    }
    VariableFreeAll(&previous);
}

template <class Record> static void clear_records(std::vector<Record> *records) {
    LvmInvalidatePointer(records->data(), records->size() * sizeof(Record));
    records->clear();
}

void shader_delete_program(Shader *shader) {
    clear_records(&shader->attributes);
    clear_records(&shader->uniforms);
    shader->builtin_uniforms.clear();
    IndexFree(&shader->uniform_index);
    ++shader->generation;
    if (shader->program) GfxDeleteProgram(shader->program);
    shader->program = 0;
}

// Once: each material that gets a shader without a program tries to build it.
static void tell(Shader *shader, const std::string &fault) {
    if (std::exchange(shader->fault, fault) != fault) LogPrint("%s", fault.c_str());
}

static void report(Shader *shader, const char *name, const std::string &log) {
    tell(shader, std::string("[string \"") + name + "\"]:" + log);
}

// For stages and programs alike.
static std::string read_log(ProfilerZoneName call, PFNGLGETSHADERIVPROC read_number,
                            PFNGLGETSHADERINFOLOGPROC read, uint32_t object) {
    int32_t size = 0;
    read_number(object, GL_INFO_LOG_LENGTH, &size);
    std::string log(size_t(size) + 1, '\0');
    ProfilerCall(call, read, object, size, static_cast<GLsizei *>(nullptr), log.data());
    return log.c_str();
}

// 0 when that fails.
static uint32_t shader_compile(Shader *shader, ShaderStage stage) {
    static constexpr GLenum kTypes[] = {GL_VERTEX_SHADER, GL_FRAGMENT_SHADER, GL_GEOMETRY_SHADER,
                                        GL_COMPUTE_SHADER};
    ProfilerZone zone("shader_compile");
    std::string text = shader_prepare(*shader, stage);
    if (text.empty()) return 0;
    const GLchar *code = text.c_str();
    uint32_t object = ProfilerCall("GfxCreateShader", glCreateShader, kTypes[stage]);
    ProfilerCall("GfxShaderSource", glShaderSource, object, 1, &code, static_cast<const GLint *>(nullptr));
    ProfilerCall("GfxCompileShader", glCompileShader, object);
    int32_t compiled = 0;
    ProfilerCall("GfxGetShaderiv", glGetShaderiv, object, GL_COMPILE_STATUS, &compiled);
    if (compiled) return object;
    report(shader, shader_source(*shader, stage).name,
           read_log("GfxGetShaderInfoLog", glGetShaderiv, glGetShaderInfoLog, object));
    ProfilerCall("GfxDeleteShader", glDeleteShader, object);
    return 0;
}

static bool shader_link(Shader *shader, std::span<const uint32_t> stages) {
    shader->program = ProfilerCall("GfxCreateProgram", glCreateProgram);
    for (uint32_t stage : stages) ProfilerCall("GfxAttachShader", glAttachShader, shader->program, stage);
    for (uint32_t i = 0; i < kBuiltInAttributes; ++i) {
        ProfilerCall("GfxBindAttribLocation", glBindAttribLocation, shader->program, i, kAttributes[i].name);
    }
    ProfilerCall("GfxLinkProgram", glLinkProgram, shader->program);
    if (read_program(shader->program, GL_LINK_STATUS)) return true;
    report(shader, shader->asset ? shader->asset->name : "",
           read_log("GfxGetProgramInfoLog", glGetProgramiv, glGetProgramInfoLog, shader->program));
    shader_delete_program(shader);
    return false;
}

bool ShaderBuild(Shader *shader) {
    if (!gfx) return false;
    ProfilerZone zone("ShaderBuild");
    static constexpr ShaderStage kDrawn[] = {kVertexStage, kFragmentStage, kGeometryStage};
    static constexpr ShaderStage kComputed[] = {kComputeStage};
    std::span<const ShaderStage> needed = kComputed;
    if (shader->kind != 3) needed = std::span(kDrawn).first(shader->kind == 2 ? 3 : 2);
    std::vector<uint32_t> stages;
    while (stages.size() < needed.size()) {
        uint32_t stage = shader_compile(shader, needed[stages.size()]);
        if (!stage) break;
        stages.push_back(stage);
    }
    // Only now: loading what the texts include runs scripts, which may use this shader and build it.
    shader_delete_program(shader);
    bool linked = stages.size() == needed.size() && shader_link(shader, stages);
    for (uint32_t stage : stages) ProfilerCall("GfxDeleteShader", glDeleteShader, stage);
    if (!linked) return false;

    reflect_attributes(shader);
    reflect_uniforms(shader);
    tell(shader, list_misspelt(*shader));
    index_uniforms(shader);
    if (!shader->uniforms.empty()) reflect_variables(shader);
    ++shader->revision;
    return true;
}
