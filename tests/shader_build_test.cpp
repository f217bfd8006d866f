/*
 * Builds shaders from the texts a script, a material or an include supplies, and judges them by
 * the colour drawn, the log and the lists of uniforms, attributes and variables. Tests keep the
 * shader and the material as Lua globals, so a later run() works on what earlier ones left: set()
 * changes a text, sha:Build() takes it up, draw() returns the colour as six hex digits. The last
 * two tests start older graphics contexts in child processes, where exit() ends only the child.
 */
#include "tests/material.h"

// Each draws 204060.
TEST_F(MaterialTest, BuildsWhatAuthorsWrite) {
    // Without a vertex text the pointer is null, which lua_pushstring() turns into nil, so such a
    // case must draw with no vertex stage of its own.
    const struct {
        const char *what, *fragment, *vertex;
    } cases[] = {
        {"one line", "precision mediump float;precision lowp int;void main(){"
                     "gl_FragColor=vec4(32.0,64.0,96.0,255.0)/255.0;}"},
        {"outputs by number", "void main() { gl_FragData[0]=vec4(.1255,.251,.3765,1); }"},
        {"extensions", "#version 100\n#ifdef GL_OES_standard_derivatives\n"
                       "#extension GL_OES_standard_derivatives : enable\n#endif\n"
                       "#extension GL_EXT_shader_texture_lod : require\n"
                       "#ifdef GL_FRAGMENT_PRECISION_HIGH\nprecision highp float;\n#else\n"
                       "precision mediump float;\n#endif\n"
                       "void main() { gl_FragColor=vec4(.1255,.251,.3765,1.0+dFdx(1.0)); }"},
        {"more extensions",
         "#extension GL_EXT_draw_buffers : require\n"
         "#extension GL_EXT_frag_depth : require\nuniform sampler2D SAMPLER0; void main() {"
         " gl_FragDepthEXT=.5; gl_FragData[1]=vec4(1.0);"
         " gl_FragData[0]=texture2DGradEXT(SAMPLER0,vec2(.5),vec2(0.0),vec2(0.0)); }"},
        {"names like keywords",
         "varying mediump vec3 varyingColor; void main() {"
         " gl_FragColor=vec4(varyingColor,1.0); }",
         "attribute vec3 POSITION; varying mediump vec3 varyingColor; void main() {"
         " varyingColor=vec3(.1255,.251,.3765); gl_Position=vec4(POSITION,1.0); }"},
        {"textures in both stages",
         "uniform sampler2D SAMPLER0; varying vec3 color; void main() {"
         " gl_FragColor=vec4(color.rg,texture2DProj(SAMPLER0,vec3(.5)).b,1.0); }",
         "attribute vec3 POSITION; uniform sampler2D SAMPLER0; varying vec3 color; void main() {"
         " color=texture2DLod(SAMPLER0,vec2(.5),0.0).rgb; gl_Position=vec4(POSITION,1.0); }"},
        {"the later dialect",
         "#version 300 es\r\nprecision mediump float;\r\nuniform sampler2D SAMPLER0; out vec4 color;\r\n"
         "void main() { color=texture(SAMPLER0,vec2(0.5)); }",
         "#version 300 es\nin vec3 POSITION; void main() { gl_Position=vec4(POSITION,1.0); }"},
    };
    // One texel of 32, 64 and 96, or 20, 40 and 60 in hex. Cases that compute the colour agree
    // with it: .1255*255 is 32.0, .251*255 is 64.0 and .3765*255 is 96.0.
    run("tex=new(nil,1,1,1,4,0,'\\32\\64\\96\\255')");
    for (auto [what, fragment, vertex] : cases) {
        lua_pushstring(lvm->state, fragment);
        lua_setglobal(lvm->state, "fragment");
        lua_pushstring(lvm->state, vertex);
        lua_setglobal(lvm->state, "vertex_text");
        run("mtl=material(nil,shader(nil,fragment,vertex_text)) mtl:AddSamplerSlot() mtl:SetTexture(0,tex)");
        EXPECT_EQ(draw(), "204060") << what << "\n" << log();
    }
}

TEST_F(MaterialTest, ErrorsNameTheSourceAndItsLine) {
    run("shader('noise','\\nfloat noise() { return .5; }\\n')");
    const struct {
        const char *fragment, *message;
    } cases[] = {
        {"\nvoid main() { oops; }", "[string \"water.fsh\"]:0:2("},
        {"\n#extension GL_OES_texture_3D : enable\n\nvoid main() { gl_FragColor=oops; }",
         "[string \"water.fsh\"]:0:4("},
        {"#pragma include \"noise\"\nvoid main() { oops; }", "[string \"water.fsh\"]:0:2("},
        {"uniform vec4 gfx_ModelViewProjectionMatrix;"
         "void main() { gl_FragColor=gfx_ModelViewProjectionMatrix; }",
         "[string \"water\"]:"},
    };
    run("sha=shader('water','void main() { gl_FragColor=vec4(1); }') result=sha:Build()");
    for (auto [fragment, message] : cases) {
        StreamClear(&log_stream);
        lua_pushstring(lvm->state, fragment);
        lua_setglobal(lvm->state, "fragment");
        EXPECT_EQ(run("set(sha.fragment_shader,fragment) result=sha:Build()"), "false");
        EXPECT_NE(log().find(message), std::string::npos) << log();
        // Revision 1, no uniforms, no attributes: a failed build empties the lists but doesn't
        // count as a new revision.
        EXPECT_EQ(run("result=sha.revision..sha.uniform_count..sha.attribute_count"), "100");
        EXPECT_EQ(global<Shader>("sha")->program, 0u);
    }
    // Without any text there is nothing to report.
    StreamClear(&log_stream);
    EXPECT_EQ(run("result=Shader.New(nil,1):Build()"), "false");
    EXPECT_EQ(log(), "");
}

TEST_F(MaterialTest, IncludesEachShaderOnce) {
    // The two include each other, and the program asks for both, for itself and for one that isn't there.
    run("shader('red','#pragma include \"both\"\\nfloat red() { return 1.0; }')\n"
        "shader('both','#pragma include \"red\"\\nvec3 both() { return vec3(red(),.2,0.0); }')\n"
        "shader('old','float red() { return 0.0; }')\n"
        "sha=shader('main',[[\n#pragma include \"main\"\n// #pragma include \"old\"\n#pragma include \"gone\"\n"
        "#pragma include \"both\"#pragma include \"red\"\nvoid main() { gl_FragColor=vec4(both(),1.0); }]])\n"
        "mtl=material(nil,sha)");
    // The parts 1.0, .2 and 0 give ff, 33 and 00. GLSL wants red() ahead of both(), which calls
    // it, and each defined once. Following the commented-out include of old would define red()
    // twice; the missing gone is passed over.
    EXPECT_EQ(draw(), "ff3300") << log();
}

// Loading one runs its file, and that may ask for anything.
TEST_F(MaterialTest, AnIncludedShaderCanUseTheOneThatIncludesIt) {
    // Runs in the middle of building sha, when the include loads one. It builds the same sha from
    // plain and keeps a uniform of that inner build, while the outer build has yet to finish.
    write("one@7.sha",
          "set(Shader.New('one',1).fragment_code,'float one() { return 1.0; }') "
          "mtl:SyncVariables() set(sha.fragment_shader,plain) sha:Build() kept=sha:GetUniformAt(0)");
    reopen();
    run("plain='uniform vec4 tint; void main() { gl_FragColor=tint; }' sha=shader(nil,plain)\n"
        "mtl=material(nil,sha) mtl:SetVariableVec4('tint',Vec4:Set(.2,.4,.6,1))\n"
        "set(sha.fragment_shader,'#pragma include \"one\"\\nuniform vec4 tint; void main() {"
        " gl_FragColor=tint*one(); }') sha:Build()");
    EXPECT_EQ(draw(), "336699") << log();
    // A count of 2 shows that the lists of the two builds don't pile up. The false is from kept,
    // whose build has been replaced, so reading its name raises an error.
    EXPECT_EQ(run("result=sha.uniform_count..tostring(pcall(function() return kept.name end))"), "2false");
}

TEST_F(MaterialTest, TellsShadersWhereTheyRun) {
    // The text defines the names as -1 itself and must still see the real values: a width of 64 is
    // 40 in hex, half a height of 64 is 20, and MOBILE is one more than GPU_TYPE.
    run("mtl=material(nil,shader(nil,[[#define BACKBUFFER_WIDTH -1\n#define BACKBUFFER_HEIGHT -1\n"
        "#define MOBILE -1\n#define GPU_TYPE -1\nvoid main() {"
        " gl_FragColor=vec4(BACKBUFFER_WIDTH,BACKBUFFER_HEIGHT/2,MOBILE-GPU_TYPE,255.0)/255.0; }]]))");
    EXPECT_EQ(draw(), "402001") << log();
}

// Name, type and, as far as they are set, the value's first two parts, the range, the step and the comment.
static std::string describe(const List<Variable> &variables) {
    std::vector<std::string> lines;
    for (const Variable *variable : variables) {
        std::ostringstream line;
        line << variable->name << ':' << char(variable->type);
        if (variable->type == VariableType::kInt || variable->type == VariableType::kBool) {
            line << '=' << variable->_int;
        } else {
            line << '=' << variable->_vec2.x << ',' << variable->_vec2.y;
        }
        if (variable->range != vec2{}) line << '[' << variable->range.x << ',' << variable->range.y << ']';
        if (variable->step != 0) line << '/' << variable->step;
        line << variable->comment;
        lines.push_back(line.str());
    }
    // Sorted so that the order in which a driver reports uniforms doesn't matter.
    std::sort(lines.begin(), lines.end());
    std::string text;
    for (const std::string &line : lines) text += line + '\n';
    return text;
}

TEST_F(MaterialTest, VariablesFollowTheUniforms) {
    // After name and comment come the range, the step and the starting value: steps runs from 1 to
    // 9 by 1 and starts at 3. tintScale comes first, since a name that merely begins with tint
    // must not be taken for it.
    run("parameters=[[\n#pragma parameter tintScale \"Not tint's\" 5 6 7 8\n"
        "#pragma parameter tint \"\" 0 1 .1 .5\n#pragma parameter steps \"How many\" 1 9 1 3\n]]\n"
        "sha=shader(nil,parameters..[[uniform vec4 tint,baseColor; uniform float _own,weights[2]; uniform int "
        "steps; uniform bool on; uniform mat2 m; uniform vec2 a_name_that_is_longer_than_variables_have;"
        "void main() { gl_FragColor=(tint+baseColor)*weights[0]*weights[1]*float(steps)*float(on)*_own"
        "+vec4(m[0],a_name_that_is_longer_than_variables_have); }]])\n"
        "mtl=material(nil,sha)");
    const List<Variable> &variables = global<Material>("mtl")->variables;
    // _own and the mat2 get no variable, an array gets one for each element, and the long name is
    // cut to 31 characters. Of the two vec4s baseColor starts at 1, while tint takes .5 from its
    // parameter.
    EXPECT_EQ(describe(variables), "a_name_that_is_longer_than_vari:p=0,0\nbaseColor:c=1,1\non:b=0\n"
                                   "steps:i=3[1,9]/1How many\ntint:h=0.5,0.5[0,1]/0.1\n"
                                   "weights[0]:f=0,0\nweights[1]:f=0,0\n");

    // Values stay as long as name and type do, whatever the parameter says now.
    run("mtl:SetVariableVec4('tint',Vec4:Set(.2,.4,.6,1)) mtl:SetVariableInt('steps',7)\n"
        "set(sha.fragment_code,'#pragma parameter tint \"Shade\" 0 2 1 .9')\n"
        "set(sha.fragment_shader,[[uniform vec4 tint; uniform float steps;"
        "void main() { gl_FragColor=tint+steps; }]])\n"
        "sha:Build()");
    // steps went from int to float, so its 7 gives way to 0 and adds nothing to the colour. tint
    // keeps its value and takes on the new range, step and comment, but not the new starting value
    // .9.
    EXPECT_EQ(draw(), "336699");
    EXPECT_EQ(describe(variables), "steps:f=0,0\ntint:h=0.2,0.4[0,2]/1Shade\n");
    // A program without uniforms leaves them alone.
    run("set(sha.fragment_shader,'void main() { gl_FragColor=vec4(1); }')\n"
        "set(sha.vertex_shader,'attribute vec3 POSITION; void main() { gl_Position=vec4(POSITION,1); }')\n"
        "sha:Build()");
    EXPECT_EQ(draw(), "ffffff");
    EXPECT_EQ(variables.count, 2);
}

TEST_F(MaterialTest, ListsWhatAProgramTakes) {
    // cell.x isn't known at compile time, so all 400 elements of bones stay in use. With the two
    // samplers, cell and the matrix that makes 404 uniforms, more than the list takes.
    run("sha=shader(nil,[[#version 300 es\nprecision highp float; uniform float bones[400]; uniform sampler2D "
        "SAMPLER3,SAMPLERX; uniform ivec2 cell; in vec4 c; out vec4 color; void main() {"
        "color=c+vec4(bones[cell.x],texture(SAMPLER3,vec2(0.0)).xy,texture(SAMPLERX,vec2(0.0)).x); }]],"
        "[[#version 300 es\nuniform mat4 gfx_ModelViewProjectionMatrix; in vec3 POSITION,COLOR0; in vec4 own;"
        "out vec4 c; void main() { c=own+vec4(COLOR0,1.0);"
        "gl_Position=gfx_ModelViewProjectionMatrix*vec4(POSITION,1.0); }]])\n"
        "sha:Build() inputs={}\n"
        "function add(input,type,index) inputs[input.name]=tostring(input.builtin)..type..'/'..index end\n"
        "for i=0,sha.attribute_count-1 do local a=sha:GetAttributeAt(i) add(a,a.type,a.index) end\n"
        "for i=0,sha.uniform_count-1 do local u=sha:GetUniformAt(i) add(u,u.value.type,u.value.index) end");
    // A description is whether the input is built in, its type, a slash and its index. SAMPLER3 is
    // built in with index 3, SAMPLERX without a number isn't, and neither is COLOR0 when declared
    // as a vec3.
    const struct {
        const char *name, *description;
    } cases[] = {
        {"POSITION", "true0/0"},     {"COLOR0", "false35665/0"},
        {"own", "false35666/0"},     {"gfx_ModelViewProjectionMatrix", "true7/0"},
        {"SAMPLER3", "true0/3"},     {"SAMPLERX", "false35678/0"},
        {"cell", "false35667/0"},    {"bones[0]", "false5126/0"},
        {"bones[9]", "false5126/0"}, {"bones[399]", "nil"},
    };
    for (auto [name, description] : cases) {
        EXPECT_EQ(run(std::string("result=inputs['") + name + "']"), description) << name;
    }
    // The list ends at 255 entries, hence the nil for bones[399]. The array must not crowd out the
    // other uniforms, which are looked up by name above.
    EXPECT_EQ(run("result=sha.uniform_count"), "255");
    // What a script keeps of them ends with the next build.
    EXPECT_EQ(run("uniform=sha:GetUniformAt(0) value=uniform.value sha:Build()"
                  "result=tostring(pcall(function() return uniform.location end))"
                  "..tostring(pcall(function() return value.type end))"),
              "falsefalse");
}

TEST(ShaderDeathTest, OlderContextsBuildTheSameText) {
    // Starts the test program anew for the child instead of just forking it, so that the child
    // inherits no graphics state from this process.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    struct {
        const char *version;
        int api;
    } cases[] = {
        {"2.1", GLFW_OPENGL_API},
        {"4.1", GLFW_OPENGL_API},
        {"3.2", GLFW_OPENGL_ES_API},
    };
    for (auto [version, api] : cases) {
        auto use = [&] {
            StartOldGfx(version, api);
            ShaderInit();
            Triangle triangle;
            std::string color = triangle.draw([&] {
                GfxUseProgram(fallback_shader->program);
                ShaderSetBuiltInAttributes(*fallback_shader, triangle.layout);
                ShaderSetBuiltInUniforms(fallback_shader);
            });
            // The exit status carries the result to the parent: 0 if the fallback shader drew its
            // ff00ff, 1 for any other colour.
            exit(color == "ff00ff" ? 0 : 1);
        };
        EXPECT_EXIT(use(), testing::ExitedWithCode(0), "") << version;
    }
}

struct OldShaderDeathTest : LibTest {};

TEST_F(OldShaderDeathTest, ErrorsBehindAnIncludeNameTheirLine) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // The child runs the test body from its start, so it writes this file and opens the project
    // itself before it gets to use().
    write("noise@7.sha",
          "Stream.SetData(Shader.New('noise',1).fragment_code,'float noise() { return .5; }',0)");
    open_project();
    auto use = [] {
        StartOldGfx("2.1");
        run("sha=Shader.New('water',1) Stream.SetData(sha.vertex_shader,'void main() {}',0)"
            "Stream.SetData(sha.fragment_shader,'\\n#pragma include \"noise\"\\nvoid main() { oops; }',0) "
            "sha:Build()");
        exit(0);
    };
    EXPECT_EXIT(use(), testing::ExitedWithCode(0), "water.fsh\"\\]:0:3\\(");
}
