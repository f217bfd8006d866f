// What the App loads, updates and draws: an ordered list of objects and the render layers that show them.
//
// Objects leave in two steps. They are marked first, which their scripts hear of, and freed at the start of
// the scene's next update.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/base/tuvo_index.h"
#include "objs/base/tuvo_run.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/object/tuvo_object.h"

#include <span>
#include <vector>

struct AudioPreset;
struct Navigation;
struct ObjectGroup;
struct RenderLayer;
struct SceneBuild;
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
    std::vector<RefOf<Object>> unplaced; // hidden in its latest update, or new: see ScenePlaceShown
    bool has_stale_renderlists = false;
    // See tuvo_presence.h.
    SceneBuild *build = nullptr; // whose text runs at the moment
    bool is_unwanted = false;    // freed once none does
    bool is_waiting = false;     // until the App shows what a file has made
    uint32_t arrival = kNoFrame; // the frame in which it came
    enum End : uint8_t { kNone, kPartlyFreed, kFreeing } end = kNone;
};

Scene *SceneNew(const char *name); // a name, or null

// Null when it was freed; the scene itself while it is in use or loading. With kSceneSlowPurge it may take
// several calls, one a frame; meanwhile the scene is kPartlyFreed and nothing to be shown again.
Scene *SceneFree(Scene *scene);

// What a scene that is loaded additively becomes a part of: the next SceneNew gives it and clears it.
extern RefOf<Scene> scene_additive_target;

// In whose place a scene stands that an object's file looks up first, whatever uid it has for that.
extern RefOf<Scene> scene_object_target;

// Fresh uids for what the text of the other scene makes, if the target has some of it already: so each of
// several copies refers to itself.
UidPairs SceneFreshUids(const Scene &target, const Asset *added);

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
