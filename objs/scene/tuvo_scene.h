// What the App loads, updates and draws: an ordered list of objects and the render layers that show them.
#pragma once

#include "objs/lib/tuvo_asset.h"
#include "objs/object/tuvo_object.h"

struct RenderLayer;

enum SceneFlag : uint32_t {
    kSceneVisible = 0x1,
    kSceneActive = 0x2,
    kSceneKeep = 0x10000000,       // a region wants it loaded
    kSceneSlowPurge = 0x40000000,  // frees its objects within the frame's budget
    kSceneNeedsPurge = 0x80000000, // some objects are marked for removal
};

struct Scene {
    Asset *asset = nullptr;
    Handler handler;
    LocalBounds localbounds;        // of what is visible
    List<Object, uint32_t> objects; // in the order in which they are updated
    uint32_t renderlayer_mask = 0;
    List<RenderLayer> renderlayers; // in the order in which they draw
    List<Variable, uint16_t> variables;
    vec4 cursor_location, cursor_normal; // an editor's
    uint32_t flags = 0;
    uint32_t revision = 0; // changes with the list of objects
};

Scene *SceneNew(const char *name);
Scene *SceneFree(Scene *scene); // null when it was freed
Object *SceneAddObject(Scene *scene, const char *name, ObjectType type, int subkind);
bool SceneRemoveObject(Scene *scene, Object *object,
                       bool detach_attachments);             // at the next update; null removes all
Object *SceneGetObject(const Scene &scene, const char *key); // by uid or name

void scene_take_object(Scene *scene, Object *object); // at the end of its list
void scene_release_object(Object *object);            // out of everything that its scene keeps of it

void SceneUpdate(Scene *scene);
void SceneUpdateBounds(Scene *scene);
void SceneDraw(Scene *scene);
