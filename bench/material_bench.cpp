// What materials add to a frame of many draws: beside a loop that makes the same calls to OpenGL, the changes
// of state and uniforms included, and knows beforehand which they are.
#include "bench/turns.h"
#include "objs/material/tuvo_material.h"
#include "objs/mesh/tuvo_geometry.h"
#include "tests/gfx.h"

// Draws 10,000 triangles a frame through MaterialDraw and the Gfx wrappers, then the same
// triangles through bare OpenGL calls that set only what differs between draws. World creates the
// window, one shader, ten materials and ten vertex arrays, and both benchmark arguments share it.
// The argument is the number of draws in a row that keep one material.
static constexpr int kDraws = 10000, kMaterials = 10, kMeshes = 10;

// The meshes carry positions only, so the position also serves as the normal.
static constexpr char kVertex[] =
    "uniform mat4 gfx_ModelViewProjectionMatrix; uniform mat3 gfx_NormalMatrix; attribute vec3 POSITION;"
    "varying vec3 normal; void main() { normal = gfx_NormalMatrix*POSITION;"
    "gl_Position = gfx_ModelViewProjectionMatrix*vec4(POSITION, 1.0); }";
// A GLSL compiler may drop uniforms that can't affect the output. rim, gloss and bump enter the
// colour, so they stay active beside tint.
static constexpr char kFragment[] =
    "uniform sampler2D SAMPLER0; uniform vec4 tint, rim; uniform float gloss, bump; varying vec3 normal;"
    "void main() { gl_FragColor = texture2D(SAMPLER0, normal.xy)*tint+rim*gloss*bump; }";

struct World {
    World() {
        // Everything below creates OpenGL objects and needs a current context, so the window comes
        // first.
        OpenWindow();
        GfxInit();
        Shader *shader = ShaderNew(nullptr, 1);
        StreamSetData(&shader->vertex_shader, kVertex);
        StreamSetData(&shader->fragment_shader, kFragment);
        for (Material *&material : materials) {
            material = MaterialNew(nullptr);
            MaterialSetShader(material, shader);
            MaterialAddSamplerSlot(material);
            Texture *texture = TextureNew(nullptr, TextureType::kImage);
            texture->texmap.width = texture->texmap.height = 4;
            texture->texmap.byte = 4;
            TexmapGenerate(&texture->texmap, true);
            MaterialSetTexture(material, 0, texture);
            // The pointer difference is the material's index, 0 to 9, so the third material gets
            // {2, 1, 1, 1} and no two tints are equal.
            ListFind(material->variables, "tint")->_vec4 = {float(&material - materials), 1, 1, 1};
        }
        static constexpr vec3 kCorners[] = {{-1, -1, 0}, {1, -1, 0}, {0, 1, 0}};
        static constexpr uint16_t kElements[] = {0, 1, 2};
        static constexpr VertexAttribute kLayout[] = {{0, 3, 0}};
        for (uint32_t &mesh : meshes) {
            mesh = GfxGenVertexArray();
            // A vertex array records the element buffer and the attribute layout while it is
            // bound, so it has to be bound before both are set.
            GfxBindVertexArray(mesh);
            GfxBindBuffer(GL_ARRAY_BUFFER, GfxGenBuffer());
            GfxBufferData(GL_ARRAY_BUFFER, sizeof kCorners, kCorners, GL_STATIC_DRAW);
            GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, GfxGenBuffer());
            GfxBufferData(GL_ELEMENT_ARRAY_BUFFER, sizeof kElements, kElements, GL_STATIC_DRAW);
            GfxApplyVertexLayout(sizeof(vec3), kLayout);
        }
        // With a single pixel to fill, the time goes into the calls and not into shading.
        GfxViewport(0, 0, 1, 1);
    }
    Material *materials[kMaterials];
    uint32_t meshes[kMeshes];
};

// Materials change with every draw, or with every thousandth.
static void Draws(benchmark::State &state) {
    static World world;
    int run = int(state.range(0));
    // Division comes before the remainder. With run 1, draw 12 uses material 2; with run 1000,
    // draw 2500 uses material 2 and the frame goes through the ten materials once.
    auto material_of = [&](int i) { return world.materials[i / run % kMaterials]; };
    auto placement = [](int i) {
        mat4 matrix = mat4_identity();
        matrix.r3.x = float(i);
        return matrix;
    };
    auto ours = [&] {
        for (int i = 0; i < kDraws; ++i) {
            // Overwriting the top instead of pushing keeps the stack at the same depth through all
            // draws.
            gfx->matrices[0].top() = placement(i);
            GfxBindVertexArray(world.meshes[i % kMeshes]);
            MaterialDraw(material_of(i), {});
            GfxDrawElements(GL_TRIANGLES, 3, 2, nullptr);
        }
        // Waits for the GPU, so that this side's work isn't paid for in the other side's turn.
        glFinish();
    };

    // One shader serves all ten materials, so locations looked up through the first hold for the
    // others.
    const Shader &shader = *world.materials[0]->shader.record;
    auto location = [&](const char *name) { return ShaderGetUniform(shader, UtilsHash(name))->location; };
    int32_t matrix_place = location("gfx_ModelViewProjectionMatrix"), tint_place = location("tint");
    auto plain = [&] {
        const Material *last = nullptr;
        for (int i = 0; i < kDraws; ++i) {
            const Material *material = material_of(i);
            mat4 matrix = placement(i);
            // last starts as null, so the first draw of a frame sets texture and tint even if the
            // previous frame ended on the same material.
            if (material != last) {
                glBindTexture(GL_TEXTURE_2D, material->slots[0].texture->sampler.texture_id);
                glUniform4fv(tint_place, 1, &ListFind(material->variables, "tint")->_vec4.x);
            }
            last = material;
            glUniformMatrix4fv(matrix_place, 1, false, &matrix.r0.x);
            glBindVertexArray(world.meshes[i % kMeshes]);
            glDrawElements(GL_TRIANGLES, 3, GL_UNSIGNED_SHORT, nullptr);
        }
        glFinish();
    };
    // plain never selects a program itself; it draws with the one this call leaves in use.
    ours();
    Turns(state, ours, plain);
}
BENCHMARK(Draws)->Arg(1)->Arg(1000)->UseManualTime()->Unit(benchmark::kMillisecond);
