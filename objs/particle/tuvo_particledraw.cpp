// Particles as the camera sees them: their places in the world, and the vertices that are made from these.
//
// Vertices are packed right away, for everyone in one block of memory, and go to a buffer of the container.
// They have a layer of texture coordinates or colours when the container has data for it or for a later one;
// sprites and trails always have texture coordinates.
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/gfx/tuvo_gfxdraw.h"
#include "objs/gfx/tuvo_gfxstate.h"
#include "objs/material/tuvo_drawpass.h"
#include "objs/particle/tuvo_particleemitter.h"

#include <algorithm>
#include <tuple>

void ParticlesPlace(const ParticlePlay &play) {
    const Particles &particles = *play.particles;
    std::span<mat4> worlds = ParticlesGet<kWorldMatrixData>(particles);
    std::span<const mat4> places = ParticlesGet<kBasisMatrixData>(particles);
    std::span<const vec3> offsets = ParticlesGet<kOffsetData>(particles);
    const mat4 &object = play.object->model_matrix;
    for (uint32_t slot : particles.slots) {
        mat4 place = places[slot];
        if (!offsets.empty())
            place = mat4_translate(place, offsets[slot].x, offsets[slot].y, offsets[slot].z);
        worlds[slot] = play.is_local ? mat4_mul(object, place) : place;
    }
}

void ParticlesTurn(const Particles &particles) {
    std::span<mat4> worlds = ParticlesGet<kWorldMatrixData>(particles);
    std::span<const vec3> rotations = ParticlesGet<kRotationData>(particles);
    std::span<const vec3> scales = ParticlesGet<kScaleData>(particles);
    if (particles.type != ParticleType::kMatter) scales = {}; // the others' vertices are scaled
    if (rotations.empty() && scales.empty()) return;
    for (uint32_t slot : particles.slots) {
        mat4 *world = &worlds[slot];
        if (!rotations.empty())
            *world = mat4_set_mat3(*world, mat3_set_rot(mat4_get_mat3(*world), rotations[slot]));
        if (!scales.empty()) *world = mat4_scale(*world, scales[slot].x, scales[slot].y, scales[slot].z);
    }
}

// How many layers have data: the last one counts.
static int count_layers(const Particles &particles, int first) {
    int count = kParticleLayers;
    while (count && !particles.arrays[first + count - 1]) --count;
    return count;
}

struct ParticleLayout {
    bool has_size;
    int uvs, colors;

    explicit ParticleLayout(const Particles &particles)
        : has_size(particles.type == ParticleType::kPointSprite),
          uvs(has_size ? 0 : std::max(1, count_layers(particles, kTexCoord0Data))),
          colors(std::max(count_layers(particles, kColor0Data), count_layers(particles, kAlpha0Data))) {}

    uint32_t count_floats() const { return uint32_t(3 + has_size + 2 * uvs + 4 * colors); }
    uint32_t key() const { return 1u + uint32_t(has_size) + 2u * uint32_t(uvs) + 16u * uint32_t(colors); }
    std::vector<VertexAttribute> attributes() const {
        std::vector<VertexAttribute> list;
        uint32_t offset = 0;
        auto add = [&](int location, uint8_t components) {
            list.push_back({uint8_t(location), components, offset});
            offset += components * uint32_t(sizeof(float));
        };
        add(kPositionLocation, 3);
        if (has_size) add(kPointSizeLocation, 1);
        for (int i = 0; i < uvs; ++i) add(kTexcoordLocation + 3 * i, 2);
        for (int i = 0; i < colors; ++i) add(kColorLocation + 3 * i, 4);
        return list;
    }
};

// Writes vertices one after the other.
struct VertexWriter {
    const Particles &particles;
    ParticleLayout layout{particles};
    std::span<const vec2> size = ParticlesGet<kSizeData>(particles);
    std::span<const vec3> scale = ParticlesGet<kScaleData>(particles);
    std::span<const mat4> worlds = ParticlesGet<kWorldMatrixData>(particles);
    std::span<const vec3> rgb[kParticleLayers];
    std::span<const float> alpha[kParticleLayers];
    std::span<const rect4> corners[kParticleLayers];
    float *next = nullptr;

    explicit VertexWriter(const Particles &from) : particles(from) {
        for (int i = 0; i < kParticleLayers; ++i) {
            rgb[i] = ParticlesGetLayer<kColor0Data>(particles, i);
            alpha[i] = ParticlesGetLayer<kAlpha0Data>(particles, i);
            corners[i] = ParticlesGetLayer<kTexCoord0Data>(particles, i);
        }
    }

    template <class T> void add(T value) {
        memcpy(next, &value, sizeof value);
        next += sizeof value / sizeof(float);
    }
    // All vertices of a particle have its colours.
    void add_colors(uint32_t slot) {
        for (int i = 0; i < layout.colors; ++i) {
            vec3 color = rgb[i].empty() ? vec3{1, 1, 1} : rgb[i][slot];
            add(Vec3ToVec4(color, alpha[i].empty() ? 1 : alpha[i][slot]));
        }
    }
    vec2 get_size(uint32_t slot) const {
        vec2 extent = size.empty() ? vec2{1, 1} : size[slot];
        return scale.empty() ? extent : extent * vec2{scale[slot].x, scale[slot].y};
    }
};

static void write_sprites(VertexWriter *writer) {
    static constexpr rect4 kWhole = {{1, -1}, {0, -1}, {1, 0}, {0, 0}};
    static constexpr int kCorners[] = {0, 1, 2, 1, 3, 2};
    for (const LiveParticle &live : ParticlesGetLive(writer->particles)) {
        uint32_t slot = live.slot;
        const mat4 &world = writer->worlds[slot];
        vec2 half = writer->get_size(slot) * 0.5f;
        vec3 center = mat4_get_loc(world), right = Vec4ToVec3(world.r0) * half.x,
             up = Vec4ToVec3(world.r1) * half.y;
        const vec3 places[] = {center + right + up, center - right + up, center + right - up,
                               center - right - up};
        for (int corner : kCorners) {
            writer->add(places[corner]);
            for (int i = 0; i < writer->layout.uvs; ++i) {
                const rect4 &uvs = writer->corners[i].empty() ? kWhole : writer->corners[i][slot];
                writer->add((&uvs.uv0)[corner]);
            }
            writer->add_colors(slot);
        }
    }
}

static void write_points(VertexWriter *writer) {
    for (const LiveParticle &live : ParticlesGetLive(writer->particles)) {
        writer->add(mat4_get_loc(writer->worlds[live.slot]));
        writer->add(writer->get_size(live.slot).x);
        writer->add_colors(live.slot);
    }
}

// Particles that come from one source particle make a band, in the order in which they were born.
static bool are_joined(const ParticleBirth &a, const ParticleBirth &b) {
    return a.source_slot == b.source_slot && a.source_serial == b.source_serial;
}

template <class SideOf>
static void write_band(VertexWriter *writer, std::span<const LiveParticle> band, SideOf side_of) {
    float segments = float(band.size() - 1);
    auto place = [&](size_t i) { return mat4_get_loc(writer->worlds[band[i].slot]); };
    auto add = [&](size_t i, vec3 side, float u) {
        writer->add(place(i) + side);
        for (int layer = 0; layer < writer->layout.uvs; ++layer) writer->add(vec2{u, float(i) / segments});
        writer->add_colors(band[i].slot);
    };
    // Those that were born at once lie in one place, where the band goes on as it came.
    vec3 way;
    auto follow = [&](size_t i) {
        vec3 next = place(i + 1) - place(i);
        if (next != vec3()) way = next;
    };
    for (size_t i = 0; i + 1 < band.size() && way == vec3(); ++i) follow(i);
    vec3 start = side_of(band[0].slot, place(0), way);
    for (size_t i = 0; i + 1 < band.size(); ++i) {
        follow(i);
        vec3 end = side_of(band[i + 1].slot, place(i + 1), way);
        add(i, start, 1);
        add(i, -start, 0);
        add(i + 1, end, 1);
        add(i, -start, 0);
        add(i + 1, -end, 0);
        add(i + 1, end, 1);
        start = end;
    }
}

template <class SideOf> static void write_trails(VertexWriter *writer, SideOf side_of) {
    std::span<LiveParticle> live = ParticlesGetLive(writer->particles);
    std::span<const ParticleBirth> births = ParticlesGet<kBirthData>(writer->particles);
    std::ranges::sort(live, {}, [&](const LiveParticle &particle) {
        const ParticleBirth &birth = births[particle.slot];
        return std::tuple(birth.source_slot, birth.source_serial, birth.serial);
    });
    for (size_t start = 0, end; start < live.size(); start = end) {
        end = start + 1;
        while (end < live.size() && are_joined(births[live[start].slot], births[live[end].slot])) ++end;
        if (end - start > 1) write_band(writer, live.subspan(start, end - start), side_of);
    }
}

static void write_trails(VertexWriter *writer, const ParticlePass &pass) {
    auto width = [&](uint32_t slot) { return writer->get_size(slot).x * 0.5f; };
    if (pass.emitter->emission.type == EmissionType::kMotion) {
        write_trails(writer,
                     [&](uint32_t slot, vec3, vec3) { return ParticlesGetBeam(writer->particles, slot); });
    } else if (pass.faces_camera) {
        write_trails(writer, [&](uint32_t slot, vec3 place, vec3 way) {
            vec3 view = VecNormalizeFast(CameraGetWay(*pass.camera, place));
            return VecNormalizeFast(Vec3Cross(view, VecNormalizeFast(way))) * width(slot);
        });
    } else {
        write_trails(writer, [&](uint32_t slot, vec3, vec3 way) {
            way = VecNormalizeFast(way);
            return vec3{way.y, -way.x, 0} * width(slot);
        });
    }
}

static void upload(Particles *particles, const ParticleLayout &layout, std::span<const float> vertices) {
    if (particles->vertex_layout != layout.key()) ParticlesFreeBuffers(particles);
    particles->vertex_layout = layout.key();
    bool is_new = !particles->vertex_buffer;
    if (is_new) {
        particles->vertex_array = GfxGenVertexArray();
        particles->vertex_buffer = GfxGenBuffer();
    }
    GfxBindVertexArray(particles->vertex_array);
    GfxBindBuffer(GL_ARRAY_BUFFER, particles->vertex_buffer);
    GfxBufferData(GL_ARRAY_BUFFER, uint32_t(vertices.size_bytes()), vertices.data(), GL_STREAM_DRAW);
    uint32_t stride = layout.count_floats() * uint32_t(sizeof(float));
    if (is_new && particles->vertex_array) GfxApplyVertexLayout(stride, layout.attributes());
    particles->vertex_count = uint32_t(vertices.size()) / layout.count_floats();
}

static void make_vertices(const ParticlePass &pass) {
    static std::vector<float> vertices; // of the latest container
    VertexWriter writer(*pass.particles);
    size_t most =
        size_t(pass.particles->active) * (writer.layout.has_size ? 1 : 6) * writer.layout.count_floats();
    if (vertices.size() < most) vertices.resize(most);
    writer.next = vertices.data();
    if (pass.particles->type == ParticleType::kSprite) write_sprites(&writer);
    if (pass.particles->type == ParticleType::kPointSprite) write_points(&writer);
    if (pass.particles->type == ParticleType::kTrail) write_trails(&writer, pass);
    upload(pass.particles, writer.layout, {vertices.data(), writer.next});
}

void ParticleEmitterPrepareDraw(const ParticlePlay &play, const Camera &camera) {
    ProfilerZone zone("renderlayer_update_particles_data");
    ParticlePass pass = {play};
    pass.camera = &camera;
    if (!ParticlePassBegin(&pass, kDrawPhase)) return;
    play.particles->drawn_for = play.object;
    ParticlesPlace(play);
    ParticlePassRun(&pass);
    ParticlesTurn(*play.particles);
    if (play.particles->type == ParticleType::kMatter) {
        ParticlesMoveObjects(play);
        ParticlesPublish(play);
    } else {
        make_vertices(pass);
    }
}

static void draw(const ParticlePlay &play, Material *material, const DrawView &view) {
    if (!play.particles->vertex_buffer) return;
    ParticleLayout layout(*play.particles);
    if (layout.key() != play.particles->vertex_layout) return;
    std::vector<VertexAttribute> attributes = layout.attributes();
    GfxBindVertexArray(play.particles->vertex_array);
    GfxBindBuffer(GL_ARRAY_BUFFER, play.particles->vertex_buffer);
    MaterialDrawInput input = {.object = play.object, .view = &view};
    input.layout = {layout.count_floats() * uint32_t(sizeof(float)), attributes};
    if (MaterialDraw(material, input))
        GfxDrawArrays(layout.has_size ? GL_POINTS : GL_TRIANGLES, 0, play.particles->vertex_count);
}

void ParticleEmitterDraw(const ParticlePlay &play, Material *material, const DrawView &view) {
    bool is_shown = play.emitter->flags & kEmitterVisible && play.particles->type != ParticleType::kMatter;
    if (!is_shown || !play.particles->active || !MaterialIsUsable(material)) return;
    if (play.particles->drawn_for != play.object && app_event.camera)
        ParticleEmitterPrepareDraw(play, *app_event.camera);
    if (!play.particles->vertex_count) return;
    // Scripts may change or remove anything meanwhile.
    RefOf<ParticleEmitter> emitter = play.emitter;
    MaterialDrawPasses(material, play.object, [&] {
        if (emitter) draw(play, material, view);
    });
}
