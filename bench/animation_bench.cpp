// What actions cost beside the plain work: characters of 30 parts that turn about three axes, by tracks which
// all characters share.
#include "bench/turns.h"
#include "objs/animation/tuvo_actioncontroller.h"
#include "objs/animation/tuvo_anm.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/object/tuvo_objectplace.h"
#include "wrap/tuvo_modules.h"

#include <cmath>

// Times a frame of animation against hand-written loops that do comparable work. Crowd owns the
// scene, the shared tracks and the characters, and its play() moves the clock on and updates the
// scene. Each benchmark hands Turns that as one function and its plain loop as the other. Director
// puts a controller with its clips on top of a Crowd, so it is made after it and destroyed before
// it. The clock lives in the global app_run, which Crowd resets at its end.
static constexpr int kParts = 30, kAxes = 3, kTracks = kParts * kAxes;

static float now() { return app_run.stats.app_time; }

// Works through the globals lvm and app_run, so one Crowd has to be gone before the next is made.
struct Crowd {
    Crowd(int characters, bool build) {
        LvmInit(ScriptModules());
        ListAdd(&scenes, &scene);
        for (int i = 0; i < kTracks; ++i) {
            tracks.push_back(TrackNew(nullptr));
            for (int key = 0; key < 20; ++key) {
                // Keys lie 0.25 apart, so the 20 of them span 0 to 4.75, with values between -40
                // and 40. Track 0 is flat, since key * 0 gives sin(0) = 0 at each key.
                vec2 place = {float(key) / 4, 40 * std::sin(float(key * i))};
                CurveAddKeyframe(&tracks[size_t(i)]->curve, 1, InterpolationType::kLerp, HandleType::kFree,
                                 {place, place, place}, 0, 0, 0);
            }
        }
        // Needs the finished tracks, for add_action hands tracks[i] to the channels.
        for (int i = 0; i < characters; ++i) add_character(build);
        play(); // follows the paths
    }
    // Objects go from the end of the list until it is empty, which relies on ObjectFree taking
    // them out of scene.objects. Their channels use the tracks, so these follow after, and the
    // scripts go last. The reset of app_run lets the next Crowd start from the same clock.
    ~Crowd() {
        while (scene.objects.count) ObjectFree(scene.objects[scene.objects.count - 1]);
        for (Track *track : tracks) TrackFree(track);
        LvmExit();
        app_run = {};
    }

    // Appends the parts in order, so part p of character c is parts[c * 30 + p]. The plain loop of
    // BoundActions counts on it.
    void add_character(bool build) {
        Object *character = SceneAddObject(&scene, "character", ObjectType::kEmpty, 0);
        for (int i = 0; i < kParts; ++i)
            parts.push_back(ObjectAddAttachment(character, "part", ObjectType::kEmpty, 0));
        ActionPlay(add_action(character, "walk", build));
    }
    // Makes one channel for each axis of each part, 90 in all, and gives it the shared track of
    // the same number. Channels loop because the curves end at 4.75 while the clock runs on. The
    // action itself isn't started here: add_character does that for "walk", and Director makes no
    // such call for "run".
    Action *add_action(Object *character, const char *name, bool build) {
        Action *action = AnimationAddAction(&character->animation, name);
        ActionSetBuild(action, build);
        for (int i = 0; i < kTracks; ++i) {
            Channel *channel = ActionAddChannel(action, "turn", path(i).c_str(), 'f');
            channel->drive->cycle_mode = CycleMode::kLoop;
            ChannelSetTrack(channel, tracks[size_t(i)]);
            ChannelPlay(channel);
        }
        return action;
    }
    // Three tracks in a row belong to one part. Track 31 is part 31 / 3 = 10 and axis 31 % 3 = 1,
    // which gives "this:GetAttachmentAt(10).rotation.y".
    static std::string path(int track) {
        return "this:GetAttachmentAt(" + std::to_string(track / kAxes) + ").rotation." + "xyz"[track % kAxes];
    }

    void play() {
        app_run.stats.app_time += 0.016f;
        AnmUpdate(&scenes, false);
    }
    // Between two frames, for what hasn't turned keeps its axes.
    float evaluate(size_t track) const {
        // 0.008 is half of the step in play(), so the time falls on neither the frame just shown
        // nor the next one.
        return CurveEvaluate(&tracks[track]->curve, now() + 0.008f, CycleMode::kLoop, false);
    }

    Scene scene;
    List<Scene> scenes;
    std::vector<Track *> tracks;
    std::vector<Object *> parts; // of all characters
};

static void BoundActions(benchmark::State &state) {
    Crowd crowd(int(state.range(0)), true);
    Turns(
        state, [&] { crowd.play(); },
        [&] {
            size_t track = 0;
            for (Object *part : crowd.parts) {
                vec4 &rotation = part->transform.rotation;
                rotation.x = crowd.evaluate(track);
                rotation.y = crowd.evaluate(track + 1);
                rotation.z = crowd.evaluate(track + 2);
                TransformCompose(&part->transform, false);
                // Moves on to the three tracks of the next part. After the last part 87 + 3 = 90
                // wraps to 0, so the next character begins with track 0 again.
                track = (track + kAxes) % kTracks;
            }
        });
}
BENCHMARK(BoundActions)->Arg(1000)->UseManualTime();

// Beside one function a character that makes its assignments.
static void TextActions(benchmark::State &state) {
    Crowd crowd(int(state.range(0)), false);
    lua_State *L = lvm->state;
    // The outer chunk takes the character as its argument and returns a function that keeps it as
    // an upvalue, so a frame passes nothing but the value.
    std::string code = "local this=... return function(value) ";
    for (int i = 0; i < kTracks; ++i) code += Crowd::path(i) + "=value ";
    code += "end";
    std::vector<int> functions;
    for (Object *object : crowd.scene.objects) {
        // Attachments have a root and characters have none, so this leaves one function for each
        // character.
        if (object->root) continue;
        luaL_loadstring(L, code.c_str());
        ScriptPush(L, object);
        lua_call(L, 1, 1);
        // Takes the inner function off the stack and keeps it in the registry, where the collector
        // can't take it.
        functions.push_back(luaL_ref(L, LUA_REGISTRYINDEX));
    }
    Turns(
        state, [&] { crowd.play(); },
        [&] {
            // Lives to the end of the lambda, so it spans all assignments and the call of
            // AnmProcessQueue.
            TransformPass pass;
            for (int function : functions) {
                lua_rawgeti(L, LUA_REGISTRYINDEX, function);
                lua_pushnumber(L, now());
                lua_call(L, 1, 0);
            }
            AnmProcessQueue();
        });
}
BENCHMARK(TextActions)->Arg(100)->UseManualTime();

// Characters that change from one movement to another, while 20 transitions wait for a variable. The plain
// loop makes the same comparisons, evaluates the same curves and blends the same matrices.
struct Director {
    static constexpr int kWaiting = 20;
    // At 0.016 a frame, 1e5 would take 1e5 / 0.016 = 6.25 million frames, so the fade doesn't end
    // while the benchmark runs.
    static constexpr float kFade = 1e5f;

    explicit Director(Crowd *crowd) {
        Variable *speed = ControllerAddVariable(controller, "speed@1", 'f');
        ActionLayer *layer = ControllerAddActionLayer(controller, "all");
        layer->flags = kActionLayerEnabled;
        layer->weight = 1;
        ActionClip *walk = add_clip(layer, "walk@1"), *run = add_clip(layer, "run@2");
        ActionLayerSetEntry(layer, walk);
        Transition *change = ActionLayerAddTransition(layer, "");
        TransitionSetLink(change, walk, run);
        change->flags = kTransitionEnabled | kTransitionImmediate | kTransitionEquality;
        change->duration = kFade;
        for (int i = 0; i < kWaiting; ++i) {
            Transition *waiting = ActionLayerAddTransition(layer, "");
            TransitionSetLink(waiting, run, add_clip(layer, "other"));
            waiting->flags = kTransitionEnabled;
            TransitionAddCondition(waiting);
            // The limits run from 1 to 20, the same ones that the plain loop in CrossFades
            // compares with.
            TransitionSetCondition(waiting, 0, speed->uid, 4, false, float(i + 1));
        }
        for (Object *object : crowd->scene.objects) {
            // Leaves out the parts, which have a root.
            if (!object->root) add_actioncontroller(crowd, object);
        }
    }
    ~Director() { ControllerFree(controller); }

    static ActionClip *add_clip(ActionLayer *layer, const char *text) {
        ActionClip *clip = ActionLayerAddActionClip(layer, text, kSingle);
        ActionClipSetMotion(clip, clip->name, 1);
        return clip;
    }
    // All characters share the one controller, but each gets an ActionController of its own. They
    // are kept in the order of the characters, so acos[i] goes with the 30 transforms from i * 30
    // on.
    void add_actioncontroller(Crowd *crowd, Object *character) {
        crowd->add_action(character, "run", true);
        ActionController *aco = AnimationAddActionController(&character->animation, "");
        ActionControllerSetController(aco, controller);
        aco->flags = kControllerEnabled;
        aco->speed = 1;
        acos.push_back(aco);
    }

    Controller *controller = ControllerNew(nullptr);
    std::vector<ActionController *> acos;
};

static void CrossFades(benchmark::State &state) {
    Crowd crowd(int(state.range(0)), true);
    Director director(&crowd);
    // These frames run before the measurement, so the work of starting the actions and the change
    // to "run" isn't counted.
    for (int i = 0; i < 3; ++i) crowd.play();
    int held = 0;
    // Matrices of its own, so the plain loop doesn't write into the parts that play() animates.
    std::vector<Transform> transforms(crowd.parts.size());
    auto blend = [&](Transform *transform, size_t track, float weight) {
        // Copied first, because TransformCompose overwrites basis_matrix and the blend needs the
        // old matrix as its start.
        mat4 before = transform->basis_matrix;
        vec4 &rotation = transform->rotation;
        rotation.x = crowd.evaluate(track);
        rotation.y = crowd.evaluate(track + 1);
        rotation.z = crowd.evaluate(track + 2);
        TransformCompose(transform, false);
        transform->basis_matrix = mat4_lerp(before, transform->basis_matrix, weight);
    };
    Turns(
        state, [&] { crowd.play(); },
        [&] {
            for (size_t i = 0; i < director.acos.size(); ++i) {
                float speed = ActionControllerGetVariable(director.acos[i], 1)->_float;
                // Summed up and handed to DoNotOptimize at the end, or the compiler could drop the
                // comparisons.
                for (int limit = 1; limit <= Director::kWaiting; ++limit) held += speed > float(limit);
                // One pass for each of the two movements, the second on top of the first. Of the
                // matrix from the turn before, 0.1 is left after the first pass and 0.1 * 0.9 =
                // 0.09 after the second.
                for (float weight : {0.9f, 0.1f}) {
                    for (size_t part = 0; part < kParts; ++part)
                        blend(&transforms[i * kParts + part], part * kAxes, weight);
                }
            }
        });
    benchmark::DoNotOptimize(held);
}
BENCHMARK(CrossFades)->Arg(1000)->UseManualTime();
