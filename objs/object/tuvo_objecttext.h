// Objects as the Lua text that makes them again: in saved scenes and entities, and to copy them.
#pragma once

#include "objs/object/tuvo_object.h"

#include <string_view>

struct Entity;

enum ObjectSaveFlag : uint32_t {
    fRename = 1, // a name that is taken gives way to a free one
    fData = 2,   // the kind's record
    fRoot = 4,   // keeps what hangs on what; without it all copies are on their own, in the same places
    fHandler = 8,
    fAttachments = 16,
    fAnimations = 32,
    fVariables = 64,
    fObjectGroup = 128,
    fSoundGroup = 256,
    fConstraints = 512,
    fSensors = 1024,
    fBoneConstraints = 2048,
    fPhysicsData = 4096,
    fPhysicsConstraints = 8192,
    fStreamed = 16384, // what an object grid brings back, too
};

// The parent that the object still has after the scene's next purge.
const Object *ObjectGetSavedRoot(const Object &object);
// The text expects the scene in "scn".
void ObjectWriteLua(const Object &object, uint32_t save_flags, LuaText *text);
// What ties its bodies to others, for when the text has made them all. With fPhysicsConstraints
// ObjectWriteLua does that itself.
void ObjectWriteTies(const Object &object, LuaText *text);

Object *AppGetListener(); // from which sound is heard
void AppSetListener(Object *object);

void ObjectRunLua(Scene *scene, std::string_view text); // such a text, in the main state
// Runs one as a copy: its records get uids of their own. Gives the first object, which stands where the
// matrix says if there is one; null when there is none.
Object *ObjectCopyLua(Scene *scene, std::string_view text, const mat4 *basis = nullptr);

// Copies the entity's objects into the scene, as above. See objs/scene/tuvo_entity.h.
Object *SceneAddEntity(Scene *scene, const Entity &entity, const mat4 &place);

Object *ObjectDuplicate(const Object &object, uint32_t save_flags); // null when there is nothing to copy
