#include "objs/material/tuvo_shadertext.h"

#include "objs/lib/tuvo_lib.h"
#include "objs/material/tuvo_compute.h"

#include <algorithm>
#include <charconv>
#include <cstring>

using Included = std::vector<const Shader *>;

static const Stream &stage_code(const Shader &shader, ShaderStage stage) {
    return stage == kVertexStage ? shader.vertex_code : shader.fragment_code;
}

static void skip_blanks(std::string_view *text) {
    text->remove_prefix(std::min(text->find_first_not_of(" \t"), text->size()));
}

static size_t line_of(std::string_view text, size_t place) {
    return size_t(std::count(text.begin(), text.begin() + ptrdiff_t(place), '\n')) + 1;
}

// Errors tell the line in the author's text. Up to GLSL ES 1.00 the number is that of the directive itself.
static std::string number_next_line(size_t line) {
    return "\n#line " + std::to_string(line - (gfx->es_code == GfxCode("ES20")));
}

static bool is_commented_out(std::string_view text, size_t place) {
    size_t line = text.rfind('\n', place) + 1;
    return text.substr(line, place - line).find("//") != text.npos;
}

// Takes a copy of the code: loading another shader runs a script, which may change this one.
static void append_code(const std::string &code, ShaderStage stage, Included *included, Stream *out) {
    static constexpr std::string_view kInclude = "#pragma include \"";
    size_t copied = 0;
    for (size_t at = 0; (at = code.find(kInclude, at)) != code.npos;) {
        size_t directive = at;
        at += kInclude.size();
        size_t end = std::min(code.find('"', at), code.size());
        if (is_commented_out(code, directive)) continue;
        const Shader *other = LibGetShader(code.substr(at, end - at).c_str());
        if (!other || std::ranges::find(*included, other) != included->end()) continue;
        included->push_back(other);
        StreamAppend(out, std::string_view(code).substr(copied, directive - copied));
        append_code(std::string(StreamView(stage_code(*other, stage))), stage, included, out);
        StreamAppend(out, number_next_line(line_of(code, directive)) + '\n');
        copied = at = std::min(end + 1, code.size());
    }
    StreamAppend(out, std::string_view(code).substr(copied));
}

static int find_gpu_type() {
    static constexpr const char *kVendors[] = {"INTEL", "ATI", "NVIDIA", "MALI", "POWER"};
    for (int i = 0; i < int(std::size(kVendors)); ++i) {
        if (strcasestr(gfx->config.vendor, kVendors[i])) return i;
    }
    return -1;
}

static void replace_defines(Stream *text) {
    const std::pair<std::string, int> defines[] = {
        {"#define MOBILE ", 0},
        {"#define GPU_TYPE ", find_gpu_type()},
        {"#define BACKBUFFER_WIDTH ", gfx->config.backbuffer.width},
        {"#define BACKBUFFER_HEIGHT ", gfx->config.backbuffer.height},
    };
    for (const auto &[define, value] : defines) {
        StreamReplace(text, define + "-1", define + std::to_string(value), false, false);
    }
}

struct ShaderWord {
    std::string_view old, modern;
};

static constexpr ShaderWord kWords[] = {
    {"attribute", "in"},
    {"gl_FragColor", "gfx_FragColor"},
    {"gl_FragDepthEXT", "gl_FragDepth"},
    {"texture2D", "texture"},
    {"texture2DProj", "textureProj"},
    {"texture2DLod", "textureLod"},
    {"texture2DLodEXT", "textureLod"},
    {"texture2DProjLod", "textureProjLod"},
    {"texture2DProjLodEXT", "textureProjLod"},
    {"texture2DGradEXT", "textureGrad"},
    {"texture2DProjGradEXT", "textureProjGrad"},
    {"texture3D", "texture"},
    {"texture3DProj", "textureProj"},
    {"texture3DLod", "textureLod"},
    {"texture3DProjLod", "textureProjLod"},
    {"textureCube", "texture"},
    {"textureCubeLod", "textureLod"},
    {"textureCubeLodEXT", "textureLod"},
    {"textureCubeGradEXT", "textureGrad"},
    {"texture2DArray", "texture"},
    {"texture2DArrayLod", "textureLod"},
};

// What they offer is a part of GLSL 3, where asking for them can be an error.
static constexpr std::string_view kObsolete[] = {
    "#version 100",
    "#extension GL_EXT_shader_texture_lod",
    "#extension GL_EXT_draw_buffers",
    "#extension GL_EXT_frag_depth",
    "#extension GL_OES_texture_3D",
    "#extension GL_EXT_texture_array",
    "#extension GL_OES_standard_derivatives",
};

static bool is_word(char c) { return isalnum(static_cast<unsigned char>(c)) || c == '_'; }

static std::string_view modern_word(std::string_view word, ShaderStage stage) {
    if (word == "varying") return stage == kVertexStage ? "out" : "in";
    auto row = std::ranges::find(kWords, word, &ShaderWord::old);
    return row == std::end(kWords) ? word : row->modern;
}

static void replace_words(Stream *text, ShaderStage stage) {
    std::string_view old = StreamView(*text);
    std::string modern;
    for (size_t at = 0; at < old.size();) {
        size_t end = at;
        while (end < old.size() && is_word(old[end])) ++end;
        if (end == at) {
            modern += old[at++];
        } else {
            modern += modern_word(old.substr(at, end - at), stage);
            at = end;
        }
    }
    StreamSetData(text, modern);
}

static std::string declare_outputs(Stream *text) {
    if (StreamFind(*text, 0, "gfx_FragColor", false) >= 0) return "\nout mediump vec4 gfx_FragColor;";
    std::string declarations;
    for (int i = 0; i < gfx->config.max_color_attachments; ++i) {
        std::string number = std::to_string(i), name = "gfx_FragData" + number;
        if (!StreamReplace(text, "gl_FragData[" + number + ']', name, true, false)) continue;
        declarations += "\nlayout(location=" + number + ") out mediump vec4 " + name + ';';
    }
    return declarations;
}

// The end of the line behind which code may stand: the version and the extensions come first, and what
// they depend on may not hold.
static size_t find_code(std::string_view text) {
    size_t place = 0;
    int conditions = 0;
    bool passed = false;
    for (size_t start = 0; start < text.size();) {
        size_t end = std::min(text.find('\n', start), text.size());
        std::string_view line = text.substr(start, end - start);
        skip_blanks(&line);
        conditions += line.starts_with("#if");
        conditions -= line.starts_with("#endif");
        passed |= line.starts_with("#version") || line.starts_with("#extension");
        if (passed && conditions <= 0) {
            place = end;
            passed = false;
        }
        start = end + 1;
    }
    return place;
}

static void modernize(Stream *text, ShaderStage stage) {
    for (std::string_view directive : kObsolete) {
        StreamReplace(text, directive, "//" + std::string(directive), true, false);
    }
    replace_words(text, stage);
    std::string declarations = stage == kFragmentStage ? declare_outputs(text) : "";
    StreamInsert(text, "#version 300 es\n", 0);
    size_t place = find_code(StreamView(*text));
    declarations += number_next_line(line_of(StreamView(*text), place));
    StreamInsert(text, declarations, uint32_t(place));
}

static void convert_for_old_desktop(Stream *text) {
    static constexpr ShaderWord kReplacements[] = {
        {"#version 100", "//#version 100"},
        {"GL_EXT_shader_texture_lod", "GL_ARB_shader_texture_lod"},
        {"#extension GL_OES_texture_3D", "//#extension GL_OES_texture_3D"},
        {"texture2DLodEXT", "texture2DLod"},
        {"texture2DProjLodEXT", "texture2DProjLod"},
        {"textureCubeLodEXT", "textureCubeLod"},
    };
    for (auto [old, replacement] : kReplacements) StreamReplace(text, old, replacement, true, false);
    // It knows no precision: what is left of such a statement declares nothing.
    static constexpr char kHeader[] = "#version 120\n#define lowp\n#define mediump\n#define highp\n"
                                      "#define precision\n#line 0\n";
    StreamInsert(text, kHeader, 0);
}

static void convert(Stream *text, ShaderStage stage) {
    static constexpr std::string_view kModern = "#version 300 es";
    if (gfx->es_code == GfxCode("ES20")) {
        if (gfx->profile != gfx->es_code) convert_for_old_desktop(text);
        return;
    }
    if (StreamFind(*text, 0, kModern, false) < 0) modernize(text, stage);
    if (gfx->core) StreamReplace(text, kModern, "#version 330", false, false);
}

// As long as it was, with blanks in the place of comments.
static std::string without_comments(std::string_view text) {
    std::string bare(text);
    for (size_t at = 0; (at = bare.find('/', at)) != bare.npos; ++at) {
        bool is_line = bare.compare(at, 2, "//") == 0, is_block = bare.compare(at, 2, "/*") == 0;
        if (!is_line && !is_block) continue;
        size_t end = is_line ? bare.find('\n', at) : bare.find("*/", at + 2);
        if (end == bare.npos)
            end = bare.size();
        else if (is_block)
            end += 2;
        bare.replace(at, end - at, end - at, ' ');
    }
    return bare;
}

// The place of the brace that ends main; the text's end when there is none.
static size_t find_end_of_main(std::string_view text) {
    std::string bare = without_comments(text);
    size_t at = 0;
    do {
        at = bare.find("main", at + 1);
        if (at == bare.npos) return text.size();
    } while (is_word(bare[at - 1]) || is_word(bare[at + 4]));
    int depth = 0;
    for (at = bare.find('{', at); at < bare.size(); ++at) {
        depth += bare[at] == '{';
        depth -= bare[at] == '}';
        if (!depth) return at;
    }
    return text.size();
}

// How GLSL names the format of a storage texture, and how exactly it has to count.
static std::pair<std::string, const char *> describe_storage(const Texmap &texmap) {
    static constexpr const char *kChannels[] = {"rgba", "r", "rg", "rgba", "rgba"}; // there is no "rgb"
    std::string channels = kChannels[texmap.byte];
    if (!(texmap.options & fFloat)) return {channels + '8', "lowp"};
    if (texmap.options & f16bits) return {channels + "16f", "mediump"};
    return {channels + "32f", "highp"};
}

// What its author wrote as a fragment shader stores its colours itself, at the end: who returns earlier
// leaves the pixel as it is.
static void convert_compute(Stream *text, const Compute &compute) {
    std::string declarations, stores;
    for (size_t i = 0; i < ComputeCountSlots(); ++i) {
        const Texture *texture = compute.storage[i];
        if (!texture) continue;
        auto [format, precision] = describe_storage(texture->texmap);
        std::string number = std::to_string(i);
        declarations += "layout(" + format + ",binding=" + number + ")writeonly uniform " + precision +
                        " image2D STORAGE" + number + ";\n";
        stores += "\nimageStore(STORAGE" + number + ",ivec2(gl_GlobalInvocationID.xy),gfx_FragData[" +
                  number + "]);\n";
    }
    size_t end = find_end_of_main(StreamView(*text));
    if (end < text->size) StreamInsert(text, stores, uint32_t(end));
    for (auto [old, modern] :
         {ShaderWord{"gl_FragData", "gfx_FragData"}, {"texture2D", "texture"}, {"textureBuffer", "texture"}})
        StreamReplace(text, old, modern, true, false);

    auto side = [](float size) { return std::to_string(std::max(NumberToInt(size), 1)); };
    bool is_desktop = gfx->profile != gfx->es_code;
    std::string head = is_desktop ? "#version 330\n" : "#version 310 es\n";
    head += "#extension GL_ARB_compute_shader : enable\n"
            "#extension GL_ARB_shader_image_load_store : enable\n"
            "#extension GL_ARB_shading_language_420pack : enable\n"
            "#define gl_FragCoord vec3(gl_GlobalInvocationID)\n";
    if (is_desktop) head += "#define lowp\n#define mediump\n#define highp\n";
    head += "mediump vec4 gfx_FragData[" + std::to_string(ComputeCountSlots()) + "];\n";
    head += "layout(local_size_x=" + side(compute.workgroup.x) +
            ",local_size_y=" + side(compute.workgroup.y) + ")in;\n";
    StreamInsert(text, head + declarations + "#line 1\n", 0);
}

const Stream &shader_source(const Shader &shader, ShaderStage stage) {
    return stage == kVertexStage     ? shader.vertex_shader
           : stage == kGeometryStage ? shader.geometry_shader
                                     : shader.fragment_shader;
}

std::string shader_prepare(const Shader &shader, ShaderStage stage) {
    std::string source(StreamView(shader_source(shader, stage)));
    if (source.empty() || (stage == kComputeStage && !(shader.compute && ComputeIsPossible()))) return "";
    ScratchStream text;
    if (stage == kComputeStage) {
        StreamSetData(&text, source);
        convert_compute(&text, *shader.compute);
    } else if (stage == kGeometryStage) {
        StreamSetData(&text, source);
    } else {
        Included included = {&shader};
        append_code(source, stage, &included, &text);
    }
    replace_defines(&text);
    if (stage == kVertexStage || stage == kFragmentStage) convert(&text, stage);
    StreamReplace(&text, "#pragma parameter", "// #pragma parameter", true, false);
    return std::string(StreamView(text));
}

static bool read_number(std::string_view *text, float *number) {
    skip_blanks(text);
    const char *end = text->data() + text->size();
    const char *rest = std::from_chars(text->data(), end, *number).ptr;
    bool read = rest != text->data();
    *text = {rest, end};
    return read;
}

// What follows the uniform's name: a quoted comment and four numbers.
static std::optional<ShaderParameter> read_parameter(std::string_view text) {
    skip_blanks(&text);
    size_t end = text.find('"', 1);
    if (!text.starts_with('"') || end == text.npos) return {};
    ShaderParameter parameter;
    parameter.comment = text.substr(1, end - 1);
    text.remove_prefix(end + 1);
    for (float *number : {&parameter.range.x, &parameter.range.y, &parameter.step, &parameter.value}) {
        if (!read_number(&text, number)) return {};
    }
    return parameter;
}

std::optional<ShaderParameter> shader_find_parameter(const Shader &shader, const char *uniform_name) {
    std::string directive = std::string("#pragma parameter ") + uniform_name;
    for (const Stream *code : {&shader.vertex_code, &shader.fragment_code}) {
        int64_t at = -1;
        while ((at = StreamFind(*code, uint32_t(at + 1), directive, true)) >= 0) {
            std::string_view rest = StreamView(*code).substr(size_t(at) + directive.size());
            // The name may be the beginning of another one.
            if (rest.starts_with(' ') || rest.starts_with('\t')) return read_parameter(rest);
        }
    }
    return {};
}
