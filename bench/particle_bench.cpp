// What particles cost beside the least that has to be done: a step beside plain loops over the same arrays, a
// draw beside a program that makes, uploads and draws the same vertices, and the slots that nothing uses.
#include "bench/turns.h"
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/object/tuvo_scene.h"
#include "objs/particle/tuvo_modifiersettings.h"
#include "objs/particle/tuvo_particlesystem.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_world.h"
#include "tests/window.h"
#include "wrap/tuvo_modules.h"

// Fills an emitter of 100,000 sprite slots and times its update or its drawing beside simpler
// work. Each benchmark makes its Effect, adds modifiers to it and then advances it with pass,
// which sets the app's clock by hand. Spawning is switched off once an Effect is built, so the
// timed passes work on a fixed number of live particles. The clock, camera and physics world are
// globals that the benchmarks share, so each sets what it needs.
static constexpr uint32_t kCount = 100000;

static void start() {
    static GLFWwindow *window = nullptr;
    // The window doubles as the mark that everything below has been started.
    if (window) return;
    window = OpenWindow();
    LogInit();
    GfxInit();
    LibInit();
    LvmInit(ScriptModules());
    app_run.state = kPlay;
}

using Type = ParticleModifierType;

// So many particles that never end, each with data that so many modifiers change.
struct Effect {
    // Each member is made from earlier ones, so their order has to stay: the network before its
    // emitter, and the scene before its object and that object's system.
    Scene *scene = SceneNew(nullptr);
    ParticleNetwork *network = ParticleNetworkNew(nullptr);
    ParticleEmitter *emitter = ParticleNetworkAddParticleEmitter(network, "dots");
    Object *object = SceneAddObject(scene, "dots", ObjectType::kParticleSystem, 1);
    ParticleSystem *system = ObjectGetData<ParticleSystem>(object);

    // alive has to be at most kCount, the number of slots the emitter gets.
    explicit Effect(uint32_t alive) {
        emitter->flags = kEmitterVisible | kEmitterVolumetric;
        ParticleEmitterSetParticleType(emitter, ParticleType::kSprite, kCount);
        ParticleEmitterSetEmissionType(emitter, EmissionType::kCubical);
        auto *spawn = static_cast<SpawnModifier *>(add(Type::kSpawn)->data.settings);
        // At this rate per second, the single pass of one second below spawns all the wanted
        // particles.
        spawn->rate.lower.value = float(alive);
        // At 0.01 a pass, no particle reaches this age while a benchmark runs.
        spawn->lifetime.lower.value = 1e9f;
        auto *size = static_cast<InitialData2fModifier *>(add(data_type(2, 0))->data.settings);
        size->value.lower.value = {0.01f, 0.01f};
        ParticleEmitterPlay(emitter);
        ParticleSystemSetParticleNetwork(system, network);
        pass(1);
        // The spawn modifier was added first. With its flags cleared it adds no more particles.
        emitter->modifiers[0]->flags = 0;
    }
    // Of the families, in their order, what happens in the given role.
    static Type data_type(int family, int role) {
        // Relies on the enum listing four roles for each family in a row, starting from
        // kInitialLifetime: family 8 in role 2 is 34 places after it.
        return Type(int(Type::kInitialLifetime) + 4 * family + role);
    }
    ParticleModifier *add(Type type) {
        // Modifiers start out enabled here. The caller casts the settings to the struct that
        // belongs to the type, and nothing checks that cast.
        ParticleModifier *modifier = ParticleEmitterAddParticleModifier(emitter, nullptr, type);
        modifier->flags = kModifierEnabled;
        return modifier;
    }
    template <class Settings> void add_data(int family, int32_t operation, float value) {
        auto *settings = static_cast<Settings *>(add(data_type(family, 2))->data.settings);
        // 1 adds to the value and 0 replaces it, as the plain loops in BM_Step mirror.
        settings->operation = operation;
        // Some settings hold a single number, which has no x. For vectors only x is set and the
        // other components keep what they had.
        if constexpr (std::is_same_v<decltype(settings->value), NumberDistribution>) {
            settings->value.lower.value = value;
        } else {
            settings->value.lower.value.x = value;
        }
    }
    void pass(float seconds) {
        // The update takes its time from app_run and not from an argument, so both clocks are
        // moved before it.
        app_run.stats.delta_time = seconds;
        app_run.stats.app_time += seconds;
        ParticleEmitterUpdate(ParticleSystemGetPlay(*system, 0));
    }
    Particles &particles() { return *system->particles[0]; }
};

static void BM_Step(benchmark::State &state) {
    start();
    Effect effect(kCount);
    // Each of these ten modifiers has its counterpart among the plain loops below, in the same
    // order. A change to one list has to be made in the other.
    effect.add_data<Data3fModifier>(8, 1, 0.001f);   // velocity
    effect.add_data<Data3fModifier>(9, 0, 1);        // force
    effect.add_data<Data3fModifier>(3, 1, 2);        // rotation
    effect.add_data<Data3fModifier>(4, 0, 1);        // scale
    effect.add_data<Data2fModifier>(2, 1, 0.001f);   // size
    effect.add_data<Data3f1iModifier>(5, 0, 1);      // colour
    effect.add_data<Data1f1iModifier>(7, 1, 0.001f); // alpha
    effect.add_data<Data3fModifier>(10, 1, 0.001f);  // offset
    effect.add_data<Data3fModifier>(8, 1, 0.002f);
    effect.add_data<Data3fModifier>(3, 1, 3);
    effect.pass(0.01f);

    std::vector<float> age(kCount), life(kCount, 1e9f), alpha(kCount);
    std::vector<vec2> size(kCount);
    std::vector<vec3> velocity(kCount), force(kCount), rotation(kCount), scale(kCount), color(kCount),
        offset(kCount);
    std::vector<mat4> place(kCount);
    auto each = [&](auto change) {
        for (size_t i = 0; i < kCount; ++i) {
            // A lifetime of 0 marks a free slot.
            if (life[i] != 0) change(i);
        }
    };
    vec3 step = {0.001f, 0, 0};
    // Hides the value from the compiler, which could otherwise fold the constants, zeros included,
    // into the loops.
    benchmark::DoNotOptimize(step);
    Turns(
        state, [&] { effect.pass(0.01f); },
        [&] {
            // Each change gets a loop of its own over all slots, as separate modifiers do. Merging
            // them would read memory in another pattern and make the comparison unlike.
            each([&](size_t i) {
                age[i] += 0.01f;
                if (age[i] >= life[i]) life[i] = 0;
            });
            each([&](size_t i) { velocity[i] += step; });
            each([&](size_t i) { force[i] = step; });
            each([&](size_t i) { rotation[i] += step; });
            each([&](size_t i) { scale[i] = step; });
            each([&](size_t i) { size[i] += vec2{step.x, step.y}; });
            each([&](size_t i) { color[i] = step; });
            each([&](size_t i) { alpha[i] += step.x; });
            each([&](size_t i) { offset[i] += step; });
            each([&](size_t i) { velocity[i] += step; });
            each([&](size_t i) { rotation[i] += step; });
            each([&](size_t i) {
                // The force goes into the velocity before the velocity moves the particle. The 0
                // in the fourth component leaves the last element of the matrix as it was.
                velocity[i] += force[i] * 0.01f;
                place[i].r3 += Vec3ToVec4(velocity[i] * 0.01f, 0);
            });
            benchmark::ClobberMemory();
        });
}
BENCHMARK(BM_Step)->UseManualTime()->Unit(benchmark::kMillisecond);

// Of 100,000 slots only 100 are used.
static void BM_FreeSlots(benchmark::State &state) {
    start();
    Effect effect(100);
    effect.add_data<Data3fModifier>(8, 1, 0.001f);
    effect.pass(0.01f);
    Turns(
        state, [&] { effect.pass(0.01f); },
        [&] {
            std::span<const float> lifetime = ParticlesGet<kLifetimeData>(effect.particles());
            uint32_t alive = 0;
            // The least that finding live particles takes without a list of them: one look at the
            // lifetime of every slot.
            for (float life : lifetime) alive += life != 0;
            benchmark::DoNotOptimize(alive);
        });
}
BENCHMARK(BM_FreeSlots)->UseManualTime()->Unit(benchmark::kMicrosecond);

// Ten times as many raindrops that bounce on a floor.
static void BM_Collide(benchmark::State &state) {
    start();
    WorldNew();
    // Both effects collide with the same floor in app_world, though its object belongs to few's
    // scene.
    Effect many(10000), few(1000);
    PhysicObject *floor = ObjectAddPhysics(SceneAddObject(few.scene, "floor", ObjectType::kEmpty, 0));
    floor->collisionlayer_mask = floor->collisionlayer_filter = 1;
    PhysicObjectAddCollider(floor, "box", kBox)->data.box.size = {5, 5, 0.5f};
    PhysicObjectBuild(floor);
    WorldAddPhysicObject(app_world, floor);
    for (Effect *effect : {&many, &few}) {
        auto *force = static_cast<Data3fModifier *>(effect->add(Effect::data_type(9, 2))->data.settings);
        // Set by hand because add_data would reach only x, and the pull has to go down along z.
        force->value.lower.value = {0, 0, -9.8f};
        auto *collision = static_cast<CollisionModifier *>(effect->add(Type::kCollision)->data.settings);
        // A restitution of 1 gives back the full speed, so the drops keep bouncing and colliding
        // instead of coming to rest.
        collision->restitution.lower.value = 1;
        effect->pass(0.01f);
    }
    Turns(
        state, [&] { many.pass(0.01f); }, [&] { few.pass(0.01f); });
    WorldFree();
}
BENCHMARK(BM_Collide)->UseManualTime()->Unit(benchmark::kMillisecond);

static Material *make_material() {
    Shader *shader = ShaderNew(nullptr, 1);
    StreamSetData(
        &shader->vertex_shader,
        "uniform mat4 gfx_ModelViewProjectionMatrix; attribute vec3 POSITION; attribute vec2 TEXCOORD0;"
        "varying vec2 uv; void main() { uv = TEXCOORD0;"
        " gl_Position = gfx_ModelViewProjectionMatrix * vec4(POSITION, 1.0); }");
    StreamSetData(&shader->fragment_shader,
                  "varying vec2 uv; void main() { gl_FragColor = vec4(uv, 1.0, 1.0); }");
    Material *material = MaterialNew(nullptr);
    MaterialSetShader(material, shader);
    return material;
}

static void BM_Draw(benchmark::State &state) {
    start();
    Effect effect(kCount);
    // Turns the sprites to the camera on the engine's side; the plain loop works out the same
    // facing by itself.
    effect.add(Type::kLookAt);
    Material *material = make_material();
    Camera *camera = ObjectGetData<Camera>(SceneAddObject(effect.scene, "eye", ObjectType::kCamera, 0));
    app_event.camera = camera;
    ParticlePlay play = ParticleSystemGetPlay(*effect.system, 0);
    struct Corner {
        vec3 place;
        vec2 uv;
    };
    std::vector<Corner> corners(6 * kCount);
    uint32_t buffer = GfxGenBuffer(), array = GfxGenVertexArray();
    GfxBindVertexArray(array);
    GfxBindBuffer(GL_ARRAY_BUFFER, buffer);
    // Mirrors Corner: three floats for the place, then two for the uv right after them.
    const VertexAttribute attributes[] = {{0, 3, 0}, {kTexcoordLocation, 2, sizeof(vec3)}};
    GfxApplyVertexLayout(sizeof(Corner), attributes);
    auto ours = [&] {
        // Without this, a further turn for the same camera could find its vertices already
        // prepared and skip the work being measured.
        play.particles->drawn_for = nullptr;
        ParticleEmitterPrepareDraw(play, *camera);
        ParticleEmitterDraw(play, material, {});
        glFinish();
    };
    auto plain = [&] {
        static constexpr vec2 kUVs[] = {{1, -1}, {0, -1}, {1, 0}, {0, -1}, {0, 0}, {1, 0}};
        std::span<const mat4> places = ParticlesGet<kBasisMatrixData>(*play.particles);
        std::span<const vec2> size = ParticlesGet<kSizeData>(*play.particles);
        Corner *next = corners.data();
        for (uint32_t i = 0; i < kCount; ++i) {
            vec3 place = mat4_get_loc(places[i]), view = VecNormalizeFast(camera->position - place);
            // right is level and at a right angle to view, and up follows from both: a view of (0,
            // -1, 0) gives right (1, 0, 0) and up (0, 0, 1).
            vec3 right = VecNormalizeFast(vec3{-view.y, view.x, 0}), up = Vec3Cross(view, right);
            right *= size[i].x * 0.5f;
            up *= size[i].y * 0.5f;
            vec3 a = place + right + up, b = place - right + up, c = place + right - up,
                 d = place - right - up;
            // Two triangles that share the edge from b to c. kUVs lists its values in this same
            // order, so the two arrays have to change together.
            const vec3 all[] = {a, b, c, b, d, c};
            for (int k = 0; k < 6; ++k) *next++ = {all[k], kUVs[k]};
        }
        GfxBindVertexArray(array);
        GfxBindBuffer(GL_ARRAY_BUFFER, buffer);
        // Replaces the whole store each time, so the driver needn't wait for a draw that still
        // reads the old one.
        GfxBufferData(GL_ARRAY_BUFFER, uint32_t(corners.size() * sizeof(Corner)), corners.data(),
                      GL_STREAM_DRAW);
        MaterialDraw(material, {});
        GfxDrawArrays(GL_TRIANGLES, 0, uint32_t(corners.size()));
        glFinish();
    };
    ours(), plain(); // the shaders are compiled for the first draw
    Turns(state, ours, plain);
}
BENCHMARK(BM_Draw)->UseManualTime()->Unit(benchmark::kMillisecond);
