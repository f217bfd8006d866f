#include "objs/material/tuvo_compute.h"

#include "objs/lib/tuvo_lib.h"

static void name_sources(Shader *shader, const std::string &name, const char *fragment_suffix) {
    for (Stream *vertex : {&shader->vertex_code, &shader->vertex_shader}) {
        utils_copy_text(vertex->name, name + ".vsh");
    }
    for (Stream *fragment : {&shader->fragment_code, &shader->fragment_shader}) {
        utils_copy_text(fragment->name, name + fragment_suffix);
    }
    utils_copy_text(shader->geometry_shader.name, name + ".gsh");
}

Shader *ShaderNew(const char *name, int kind) {
    Shader *shader = new Shader;
    if (kind == 2 || kind == 3) shader->kind = uint32_t(kind);
    if (kind == 3) shader->compute = new Compute;
    const char *suffix = kind == 0 || kind == 1 ? ".fsh" : shader->compute ? ".csh" : "";
    name_sources(shader, name ? name : "", suffix);
    shader->asset = LibBindAsset(name, shader);
    return shader;
}

Shader *ShaderFree(Shader *shader) {
    if (!AssetRelease(shader)) return shader;
    NodeTreeUse(shader, false);
    VariableFreeAll(&shader->variables);
    for (Stream *source : {&shader->vertex_code, &shader->fragment_code, &shader->vertex_shader,
                           &shader->fragment_shader, &shader->geometry_shader}) {
        StreamFree(source);
    }
    shader_delete_program(shader);
    if (shader->compute) RefFree(shader->compute);
    RefRetire(shader);
    return nullptr;
}

void ShaderSetRevision(Shader *shader, uint32_t revision) {
    shader->revision = revision;
    ++shader->generation;
}

static void write_source(LuaText *text, const char *member, const Stream &source, bool is_code) {
    LuaTextPrint(text, "str=sha.%s\n", member);
    (is_code ? StreamWriteLuaText : StreamWriteLuaData)(source, "str", text->out);
}

void ShaderWriteLua(const Shader *shader, LuaText *text) {
    // What only editors need stands between marks, so that it can be left out.
    bool has_marks = shader->vertex_shader.size && shader->fragment_shader.size;
    LuaTextLocal(text, "sha", "Shader.New(%q,%u)", shader->asset->name, shader->kind);
    LuaTextMembers(text, "sha", {{"revision", shader->revision}});
    LuaTextLocal(text, "str", "nil");
    if (has_marks) LuaTextPrint(text, "--{{\n");
    LuaTextMembers(text, "sha", {{"optimize", shader->optimize}});
    write_source(text, "vertex_code", shader->vertex_code, true);
    write_source(text, "fragment_code", shader->fragment_code, true);
    if (has_marks) LuaTextPrint(text, "--}}\n");
    write_source(text, "vertex_shader", shader->vertex_shader, false);
    write_source(text, "fragment_shader", shader->fragment_shader, false);
    for (const Variable *variable : shader->variables) {
        LuaTextLocal(text, "var", "Shader.AddVariable(sha,%q,%d)", variable, variable->type);
        VariableWriteLua(*variable, text);
    }
    if (shader->nodetree) {
        LuaTextPrint(text, "--{{\n");
        NodeTreeWriteLua(*shader->nodetree, "sha", text);
        LuaTextPrint(text, "--}}\n");
    }
    if (shader->compute) ComputeWriteLua(shader->compute, text);
}

void ShaderSetName(Shader *shader, const char *name) { name_sources(shader, name, ".fsh"); }

Shader *fallback_shader;

void ShaderInit() {
    fallback_shader = ShaderNew(nullptr, 1);
    StreamSetData(&fallback_shader->vertex_shader,
                  "uniform mediump mat4 gfx_ModelViewProjectionMatrix;attribute mediump vec3 POSITION;"
                  "attribute mediump float POINTSIZE;void main(){gl_PointSize=POINTSIZE;"
                  "gl_Position=gfx_ModelViewProjectionMatrix*vec4(POSITION,1.0);}");
    StreamSetData(&fallback_shader->fragment_shader, "void main(){gl_FragColor=vec4(1.0,0.0,1.0,1.0);}");
    ShaderBuild(fallback_shader);
}

void ShaderExit() { fallback_shader = ShaderFree(fallback_shader); }
