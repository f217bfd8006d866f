// What the App loads, updates and draws: an ordered list of objects and the render layers that show them.
//
// Objects leave in two steps. They are marked first, which their scripts hear of, and freed at the start of
// the scene's next update.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/base/tuvo_index.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/object/tuvo_object.h"

#include <span>
#include <vector>

struct AudioPreset;
struct Navigation;
struct ObjectGroup;
struct RenderLayer;
struct SceneTree;
struct SoundGroup;

enum SceneFlag : uint32_t {
    kSceneVisible = 0x1,
    kSceneActive = 0x2,
    kSceneKeep = 0x10000000,              // a region wants it loaded
    kSceneStoreAudioEffects = 0x20000000, // its saved text sets the audio layer's effects too
    kSceneSlowPurge = 0x40000000,         // frees its objects within the frame's budget
    kSceneNeedsPurge = 0x80000000,        // some objects are marked for removal
};

// A scene that is loaded with another one, or while a region wants it. The slot may be empty.
struct SubScene {
    RefOf<Asset> asset;
    uint32_t missing = 0; // see asset_missing
    bool keep_loaded = false;
};

struct Scene {
    Asset *asset = nullptr;
    Handler handler;
    LocalBounds localbounds;        // of what is visible
    List<Object, uint32_t> objects; // in the order in which they are updated
    Index<Object> objects_by_uid;   // for a uid that several have one that stands for a search
    uint32_t renderlayer_mask = 0;  // the layers that draw share a bit with this
    List<RenderLayer> renderlayers; // in the order in which they draw
    List<SubScene> subscenes;
    List<ObjectGroup> objectgroups;
    List<SoundGroup> soundgroups;
    List<AudioPreset> audiopresets;
    List<Variable, uint16_t> variables;
    Animation animation;
    Navigation *navigation = nullptr;
    vec4 cursor_location, cursor_normal; // for tools
    uint32_t flags = 0;
    int32_t debug_shapes = 0, debug_bounds = 0, debug_relations = 0,
            debug_misc = 0;     // for tools: what they show
    SceneTree *tree = nullptr;  // see tuvo_scenetree.h
    bool has_new_order = false; // since the tree last numbered the objects
    uint32_t revision = 0;      // changes with the list of objects
    uint32_t drawings = 0;
    std::vector<RefOf<Object>> hidden; // in its latest update, which left them where they were
    bool has_stale_renderlists = false;
    bool is_unwanted = false; // freed once nothing builds in it
    uint32_t builds = 0;
    bool is_receiving = false; // a file adds to it in the background
    uint32_t arriving = 0;     // objects that it has brought, which wait for the rest
    // What a file has made waits until the App shows it. A scene that comes during a frame has its first
    // whole one after that.
    enum Stage : uint8_t { kWaiting, kNew, kFirstFrame, kPlaying } stage = kPlaying;
    uint8_t first_frames = 0; // to come, of what was added to it while it plays
    enum End : uint8_t { kNone, kPartlyFreed, kFreeing } end = kNone;
};

Scene *SceneNew(const char *name); // a name, or null

// Null when it was freed; the scene itself while it is in use or loading. With kSceneSlowPurge it may take
// several calls, one a frame; meanwhile the scene is kPartlyFreed and nothing to be shown again.
Scene *SceneFree(Scene *scene);

// While a text adds to a scene, the scene stays: its scripts may ask for the end of it meanwhile.
struct SceneBuild {
    explicit SceneBuild(Scene *target) : scene(target) { ++scene->builds; }
    ~SceneBuild() {
        if (--scene->builds == 0 && scene->is_unwanted) SceneFree(scene);
    }
    SceneBuild(const SceneBuild &) = delete;
    SceneBuild &operator=(const SceneBuild &) = delete;

    Scene *scene;
};

// Saved text sets its records one by one: what depends on the others has to wait.
inline bool SceneTextRuns(const Scene &scene) {
    return scene.builds || (scene.asset && scene.asset->flags & kAssetLoading);
}

// All that is in the scene begins to play, however long it took to load. For what arrives in a scene that is
// shown already, see SceneWelcome.
void SceneBegin(Scene *scene);
void SceneWelcome(Scene *scene);
void SceneHalt(Scene *scene);               // nobody hears it or runs into it any more, until it begins anew
void ObjectJoinWorld(const Object &object); // all that is a body of it, if there is a World

// Whether its file still runs, maybe for some frames: what that plays neither moves, sounds nor collides
// before the rest is there.
inline bool ObjectWaits(const Object &object) {
    const Scene *scene = object.scene;
    return object.is_arriving || (scene && scene->stage == Scene::kWaiting && SceneTextRuns(*scene));
}

// What a scene that is loaded additively becomes a part of: the next SceneNew gives it and clears it.
extern RefOf<Scene> scene_additive_target;

// In whose place a scene stands that an object's file looks up first, whatever uid it has for that.
extern RefOf<Scene> scene_object_target;

// Fresh uids for what the text of the other scene makes, if the target has some of it already: so each of
// several copies refers to itself.
UidPairs SceneFreshUids(const Scene &target, const Asset *added);

// While the text of the other scene runs, paths that lead to that one lead to the target.
struct SceneAddition : SceneBuild {
    SceneAddition(Scene *target, const Asset *added, const UidPairs &fresh) : SceneBuild(target), uids("") {
        if (target->asset && added) uids.assets[added->uid] = target->asset->uid;
        uids.fresh = fresh;
    }
    UidMap uids;
};

// Null when a script that heard of the object has freed it.
Object *SceneAddObject(Scene *scene, const char *name, ObjectType type, int subkind);
bool SceneRemoveObject(Scene *scene, Object *object, bool detach_attachments); // null marks all
void SceneFlush(Scene *scene);                                                 // frees those that are marked

Object *SceneGetObject(const Scene &scene, const char *key); // by uid or name
Object *SceneFindObject(const Scene &scene, uint32_t uid);
int64_t SceneGetObjectIndex(const Scene *scene, const Object *object); // -1 when absent or marked
bool SceneSetObjectIndex(Scene *scene, Object *object, uint32_t index);

void scene_take_object(Scene *scene, Object *object); // at the end of its list
void scene_release_object(Object *object);            // out of everything that its scene keeps of it
void scene_clean_renderlists(Scene *scene);           // of the layers, after objects left the scene

Variable *SceneAddVariable(Scene *scene, const char *name, VariableType type); // null when there is no room
bool SceneRemoveVariable(Scene *scene, Variable *variable);                    // null removes all

bool SceneSetSubScene(Scene *scene, uint8_t index, Asset *asset, bool keep_loaded);

// Of any such list. What takes a scene out of its slot unloads it.
int SubSceneAdd(List<SubScene> *slots); // an empty slot's index; -1 when there is no room
SubScene *SubSceneSet(List<SubScene> *slots, uint8_t index, Asset *asset); // null when there is no such slot
int64_t SubSceneGetIndex(const List<SubScene> &slots, const Asset *asset); // null finds an empty slot
bool SubSceneRemove(List<SubScene> *slots, int index, bool force); // below 0 all; not what is to stay loaded

// Among the scenes that play. Without an App they do nothing.
void AppLoadSubScene(Asset *asset, bool asynchronous = false);
void AppUnloadSubScene(Scene *scene);
std::span<Scene *const> AppGetScenes();

void SceneRaise(Scene *scene, int event, Object *object = nullptr); // on its Handler

void SceneUpdate(Scene *scene);
void SceneUpdateBounds(Scene *scene);
void SceneDraw(Scene *scene);

void SceneWriteLua(const Scene *scene, LuaText *text); // as "scn"
void SceneWriteCursor(const Scene *scene, LuaText *text);
