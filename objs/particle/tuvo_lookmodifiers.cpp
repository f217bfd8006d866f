// Modifiers that change what particles look like: their part of a picture, and how they face the camera.
#include "objs/base/tuvo_profiler.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/particle/tuvo_modifiers.h"
#include "objs/particle/tuvo_particleemitter.h"

#include <algorithm>

// The cells of a sheet; there are none when a cell is larger than it.
struct Sheet {
    const SheetSettings &settings;
    int32_t columns = count(settings.width, settings.cell_width);
    int32_t cells = NumberToInt(double(columns) * count(settings.height, settings.cell_height));

    static int32_t count(int32_t length, int32_t cell) { return length > 0 && cell > 0 ? length / cell : 0; }

    rect4 get(int32_t cell) const {
        float width = float(settings.cell_width) / float(settings.width);
        float height = float(settings.cell_height) / float(settings.height);
        float left = float(cell % columns) * width, top = float(cell / columns) * height;
        float right = float(cell % columns + 1) * width, bottom = float(cell / columns + 1) * height;
        return {{right, top}, {left, top}, {right, bottom}, {left, bottom}};
    }
};

void ParticleModifierAtlas(ParticlePass *pass, const AtlasModifier *settings) {
    ProfilerZone zone("ParticleModifierAtlas");
    Sheet sheet{settings->sheet};
    if (sheet.cells <= 0) return;
    std::span<rect4> corners =
        ParticlesGetLayer<kTexCoord0Data>(*pass->particles, ParticleModifierGetLayer(*pass->modifier));
    for (uint32_t slot : pass->slots()) {
        float cell = settings->randomize ? MathRandomf() * float(sheet.cells)
                                         : DistributionEvaluate(settings->cell_index, pass->time);
        corners[slot] = sheet.get(MathClamp(NumberToInt(cell), 0, sheet.cells - 1));
    }
}

// Past the end the texture repeats.
void ParticleModifierAnimation(ParticlePass *pass, const AnimationModifier *settings) {
    ProfilerZone zone("ParticleModifierAnimation");
    Sheet sheet{settings->sheet};
    if (sheet.cells <= 0) return;
    std::span<rect4> corners =
        ParticlesGetLayer<kTexCoord0Data>(*pass->particles, ParticleModifierGetLayer(*pass->modifier));
    std::span<const float> duration = ParticlesGet<kDurationData>(*pass->particles);
    std::span<const float> lifetime = ParticlesGet<kLifetimeData>(*pass->particles);
    for (uint32_t slot : pass->slots()) {
        float part = settings->relative ? duration[slot] / lifetime[slot] : pass->time;
        corners[slot] = sheet.get(NumberToInt(float(sheet.cells) * part));
    }
}

void ParticleModifierSourceUV(ParticlePass *pass, const SourceUVModifier *settings) {
    ProfilerZone zone("ParticleModifierSourceUV");
    auto get = [](const Particles &particles, int32_t layer) {
        return ParticlesGetLayer<kTexCoord0Data>(particles, MathClamp(layer, 0, kParticleLayers - 1));
    };
    std::span<const rect4> from = get(*pass->source, settings->from_layer);
    std::span<rect4> to = get(*pass->particles, settings->to_layer);
    std::span<const ParticleBirth> births = ParticlesGet<kBirthData>(*pass->particles);
    if (to.empty()) return;
    for (uint32_t slot : pass->slots()) {
        if (births[slot].source_slot < from.size()) to[slot] = from[births[slot].source_slot];
    }
}

static void set_layers(Object *object, uint32_t mask) {
    object->renderlayer_mask = mask;
    for (Object *child : object->attachments) set_layers(child, mask);
}

void ParticleModifierRenderLayer(ParticlePass *pass, const RenderLayerModifier *settings) {
    ProfilerZone zone("ParticleModifierRenderLayer");
    std::span<const RefOf<Object>> objects = ParticlesGet<kObjectData>(*pass->particles);
    if (objects.empty()) return;
    for (uint32_t slot : pass->slots()) {
        if (objects[slot]) set_layers(objects[slot], uint32_t(settings->mask));
    }
}

// Gives each particle the axes that follow from the direction to the camera.
template <class AxesOf> static void turn(const ParticlePass &pass, AxesOf axes_of) {
    std::span<mat4> worlds = ParticlesGet<kWorldMatrixData>(*pass.particles);
    for (uint32_t slot : pass.slots()) {
        vec3 way = CameraGetWay(*pass.camera, mat4_get_loc(worlds[slot]));
        worlds[slot] = mat4_set_mat3(worlds[slot], axes_of(slot, way));
    }
}

// Faces who looks. Where the view leaves it no right side, it has the picture's.
static mat3 face(const ParticlePass &pass, vec3 view, vec3 right) {
    static constexpr float kNone = 1e-8f; // its square
    if (VecSquaredLength(right) < kNone) {
        const mat4 &eye = pass.camera->view_matrix;
        right = {eye.r0.x, eye.r1.x, eye.r2.x};
        right -= view * VecDot(right, view);
    }
    right = VecNormalizeFast(right);
    return {right, Vec3Cross(view, right), view};
}

void ParticleModifierLookAt(ParticlePass *pass) {
    ProfilerZone zone("ParticleModifierLookAt");
    pass->faces_camera = true;
    turn(*pass, [&](uint32_t, vec3 way) {
        vec3 view = VecNormalizeFast(way);
        return face(*pass, view, {-view.y, view.x, 0});
    });
}

void ParticleModifierAlign(ParticlePass *pass, const AlignModifier *settings) {
    ProfilerZone zone("ParticleModifierAlign");
    AgeOrTime at{*pass->particles};
    turn(*pass, [&](uint32_t slot, vec3 way) {
        vec3 view = VecNormalizeFast(way),
             up = VecNormalizeFast(at.get(settings->direction, settings->relative, slot));
        return mat3{VecNormalizeFast(Vec3Cross(up, view)), up, view};
    });
}

void ParticleModifierAlignToVelocity(ParticlePass *pass) {
    ProfilerZone zone("ParticleModifierAlignToVelocity");
    std::span<const vec3> velocity = ParticlesGet<kVelocityData>(*pass->particles);
    if (velocity.empty()) return;
    turn(*pass, [&](uint32_t slot, vec3 way) {
        vec3 view = VecNormalizeFast(way);
        if (velocity[slot] == vec3()) return mat3{{}, {}, view};
        return face(*pass, view, Vec3Cross(VecNormalizeFast(velocity[slot]), view));
    });
}

void ParticleModifierBillboard(ParticlePass *pass, const BillboardModifier *settings) {
    ProfilerZone zone("ParticleModifierBillboard");
    uint8_t axis = uint8_t(settings->axis);
    vec3 up;
    if (axis < 3) (&up.x)[axis] = 1;
    turn(*pass, [&](uint32_t, vec3 way) {
        vec3 view = VecNormalizeFast(way * (vec3{1, 1, 1} - up));
        return mat3{VecNormalizeFast(Vec3Cross(up, view)), up, view};
    });
}

void ParticleModifierSort(ParticlePass *pass) {
    ProfilerZone zone("ParticleModifierSort");
    std::span<const mat4> worlds = ParticlesGet<kWorldMatrixData>(*pass->particles);
    std::span<LiveParticle> live = ParticlesGetLive(*pass->particles);
    for (LiveParticle &particle : live) {
        float distance = VecMagnitude(CameraGetWay(*pass->camera, mat4_get_loc(worlds[particle.slot])));
        particle.distance = distance >= 0 ? distance : 0; // what is nowhere
    }
    std::ranges::sort(live, std::greater(), &LiveParticle::distance);
}
