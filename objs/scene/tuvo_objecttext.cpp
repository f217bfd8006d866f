#include "objs/object/tuvo_objecttext.h"

#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/bind/tuvo_refuse.h"
#include "objs/constraint/tuvo_constraint.h"
#include "objs/lvm/tuvo_chunk.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/object/tuvo_bone.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_presence.h"
#include "objs/physics/tuvo_physicobject.h"
#include "objs/scene/tuvo_objectgrid.h"
#include "objs/sensor/tuvo_sensor.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"
#include "objs/sound/tuvo_soundsource.h"

static void write_creation(const Object &object, bool rename, LuaText *text) {
    Named shown = utils_text_name(object);
    if (rename) *shown.name = '\0';
    LuaTextLocal(text, "obj", "scn:AddObject(%q,%d,%d)", &shown, object.data.type, object.data.subkind);
    if (rename || *object.name != *shown.name) LuaTextPrint(text, "obj.name=%q\n", object.name);
}

// What sequences make and hold isn't written, and texts wouldn't find it.
static bool is_unwritten(const Object &object) { return object.flags & (kObjectSpawned | kObjectHeld); }

const Object *ObjectGetSavedRoot(const Object &object) {
    static constexpr uint32_t kLeavesAlone = kObjectRemoved | kObjectDetachFirst;
    bool stays = object.root && (object.root->flags & kLeavesAlone) != kLeavesAlone;
    return stays ? object.root : nullptr;
}

static void write_attachment(const Object &root, const Bone *bone, LuaText *text) {
    if (bone) {
        LuaTextPrint(text,
                     "obj:Attach(scn:GetObject(%u),scn:GetObject(%u).data.skeletalmesh:GetBoneAt(%d))\n",
                     root.uid, root.uid, bone->index);
    } else {
        LuaTextPrint(text, "obj:Attach(scn:GetObject(%u),nil)\n", root.uid);
    }
}

static void write_group(const Object &object, LuaText *text) {
    if (!object.group) return;
    LuaTextLocal(text, "grp", "scn:GetObjectGroup(%u)", object.group->uid);
    LuaTextPrint(text, "if grp then grp:AddObject(obj) end\n");
}

static void write_soundgroup(const Object &object, LuaText *text) {
    const SoundSource *source = ObjectGetData<SoundSource>(&object);
    if (!source || !source->group) return;
    LuaTextLocal(text, "grp", "scn:GetSoundGroup(%q)", source->group->name);
    LuaTextPrint(text, "if grp then grp:AddSoundSource(obj.data.soundsource) end\n");
}

// Those that the text makes: they come with the data, if that can name their skeleton.
static const List<Bone, uint16_t> &get_bones(const Object &object, uint32_t save_flags) {
    static const List<Bone, uint16_t> none;
    const SkeletalMesh *mesh = save_flags & fData ? ObjectGetData<SkeletalMesh>(&object) : nullptr;
    return mesh && mesh->skeleton.uid() ? mesh->bones : none;
}

// The bodies stand where the bones are in the world, so the object has to be there first.
static void write_physics(const Object &object, uint32_t save_flags, LuaText *text) {
    if (object.physicobject) PhysicObjectWriteLua(object.physicobject, "obj", text);
    bool has_any = false;
    for (const Bone *bone : get_bones(object, save_flags)) {
        if (!bone->physicobject) continue;
        if (!std::exchange(has_any, true)) {
            LuaTextLocal(text, "msh", "obj.data.skeletalmesh");
            LuaTextPrint(text, "msh:UpdatePose(false)\n");
        }
        LuaTextLocal(text, "bon", "msh:GetBoneAt(%d)", bone->index);
        PhysicObjectWriteLua(bone->physicobject, "bon", text);
    }
}

static void write_bone_constraints(const Object &object, uint32_t save_flags, LuaText *text) {
    for (const Bone *bone : get_bones(object, save_flags)) {
        if (!bone->constraints.count) continue;
        LuaTextLocal(text, "msh", "obj.data.skeletalmesh");
        LuaTextLocal(text, "bon", "msh:GetBoneAt(%d)", bone->index);
        ConstraintsWriteLua(bone->constraints, "bon", text);
    }
}

static void write_sensors(const Object &object, LuaText *text) {
    for (const Sensor *sensor : object.sensors) {
        LuaTextAdd(text, "sen", "obj:AddSensor", *sensor);
        ScriptSave(text, "sen", sensor);
    }
}

static void write_one(const Object &object, uint32_t save_flags, LuaText *text) {
    write_creation(object, save_flags & fRename, text);
    ScriptSave(text, "obj", &object);
    if (save_flags & fData && object.kind->write) {
        LuaTextLocal(text, object.kind->local, "obj.data.%s", object.kind->member);
        object.kind->write(object.data.record, text);
    }
    if (save_flags & fData && save_flags & fSoundGroup) write_soundgroup(object, text);
    if (save_flags & fHandler) HandlerWriteLuaOf(object.handler, "obj", text);
    const Object *root = save_flags & fRoot ? ObjectGetSavedRoot(object) : nullptr;
    if (root && is_unwritten(*root)) root = nullptr;
    if (root) write_attachment(*root, object.root_bone, text);
    mat4 place = root == object.root         ? object.transform.basis_matrix
                 : save_flags & fConstraints ? ObjectFindOwnPlace(object)
                                             : ObjectFindPlace(object);
    // A mirrored matrix doesn't tell which axes are turned over.
    vec3 scale = object.transform.scale;
    if (scale.x * scale.y * scale.z < 0) LuaTextMembers(text, "obj", {{"scale", scale}});
    LuaTextMembers(text, "obj", {{"basis_matrix", place}});
    LuaTextPrint(text, "obj:Update(false,false)\n");
    if (save_flags & fPhysicsData) write_physics(object, save_flags, text);
    if (save_flags & fVariables) VariablesWriteLua(object.variables, "obj", text);
    if (save_flags & fAnimations) AnimationWriteLua(object.animation, "obj", text);
    if (save_flags & fObjectGroup) write_group(object, text);
    if (save_flags & fConstraints) ConstraintsWriteLua(object.constraints, "obj", text);
    if (save_flags & fBoneConstraints) write_bone_constraints(object, save_flags, text);
    if (save_flags & fSensors) write_sensors(object, text);
    if (AppGetListener() == &object) LuaTextPrint(text, "App.listener.object=obj\n");
}

template <class Visit> static void visit_written(const Object &object, uint32_t save_flags, Visit visit) {
    if (is_unwritten(object)) return;
    if (!(save_flags & fStreamed) && ObjectIsStreamed(object)) return;
    visit(object);
    if (!(save_flags & fAttachments)) return;
    for (const Object *child : object.attachments) {
        if (!(child->flags & kObjectRemoved)) visit_written(*child, save_flags, visit);
    }
}

static void write_ties(const Object &object, uint32_t save_flags, LuaText *text) {
    PhysicObjectWriteTies(object.physicobject, text);
    for (const Bone *bone : get_bones(object, save_flags)) PhysicObjectWriteTies(bone->physicobject, text);
}

void ObjectWriteTies(const Object &object, LuaText *text) { write_ties(object, fData, text); }

void ObjectWriteLua(const Object &object, uint32_t save_flags, LuaText *text) {
    visit_written(object, save_flags, [&](const Object &each) {
        LuaTextItem(text);
        write_one(each, save_flags, text);
    });
    if (!(save_flags & fPhysicsConstraints) || !(save_flags & fPhysicsData)) return;
    visit_written(object, save_flags, [&](const Object &each) { write_ties(each, save_flags, text); });
}

// The chunk's own environment adds "scn" to the globals.
void ObjectRunLua(Scene *scene, std::string_view text) {
    lua_State *L = lvm->state;
    if (ChunkLoad(L, text, "main") != 0) {
        lua_pop(L, 1);
        LvmRun(nullptr, text, "main"); // reports what is wrong with it
        return;
    }
    lua_newtable(L);
    ScriptPush(L, scene);
    lua_setfield(L, -2, "scn");
    lua_createtable(L, 0, 1);
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, -2);
    lua_setfenv(L, -2);
    LvmCall(nullptr, "main");
}

// Some texts look their scene up in the library. They find the one that they run for, if it is there. Another
// scene, in which a channel moves something that isn't copied, stays.
static bool map_scene(const Scene &scene, std::string_view text, UidMap *uids) {
    static constexpr std::string_view kLookUp = "GetScene(", kObject = "):GetObject(";
    for (size_t at; (at = text.find(kLookUp)) != text.npos;) {
        text.remove_prefix(at + kLookUp.size());
        uint32_t uid = utils_asset_uid(text.data());
        std::string_view rest = text.substr(std::min(text.find(')'), text.size()));
        if (rest.starts_with(kObject)) {
            rest.remove_prefix(kObject.size());
            if (!uids->fresh.contains(uint32_t(atoll(rest.data())))) continue;
        }
        if (!scene.asset) return false;
        if (uid) uids->assets[uid] = scene.asset->uid;
    }
    return true;
}

Object *ObjectCopyLua(Scene *scene, std::string_view text, const mat4 *basis) {
    RefHold hold;
    std::optional<SceneBuildNow> build(std::in_place, scene);
    std::optional<UidMap> uids(std::in_place, text);
    if (!map_scene(*scene, text, &*uids)) {
        LogPrint("Nothing is added to a scene that has no asset: the text looks for it in the library. Make "
                 "the scene with an asset's name.\n");
        return nullptr;
    }
    uint32_t first = uids->first, count = scene->objects.count;
    ObjectPlacement placement(basis ? first : 0, basis ? *basis : mat4());
    ObjectRunLua(scene, text);
    uids.reset();
    // Texts that people wrote may leave the uids out, and the matrix.
    Object *object = first                          ? SceneFindObject(*scene, first)
                     : count < scene->objects.count ? scene->objects[count]
                                                    : nullptr;
    if (object && basis && (placement.uid || !first)) ObjectSetBasis(object, *basis);
    RefOf<Object> copy = object;
    build.reset(); // which frees a scene that a script has unloaded
    return copy;
}

static std::string write_copy(const Object &object, uint32_t save_flags) {
    ScratchStream stream;
    stream.growth = kStreamSmallSteps;
    LuaText text = {&stream, {}};
    Holding left_out(&asset_left_out, false);
    {
        LuaTextList list(&text);
        ObjectWriteLua(object, save_flags, &text);
    }
    if (asset_left_out)
        script_tell_slip(fault_state,
                         "Duplicate leaves out meshes, skeletons, materials and the like that no "
                         "file makes. Give each a file, or give them to the copy, too.");
    return std::string(StreamView(stream));
}

Object *ObjectDuplicate(const Object &object, uint32_t save_flags) {
    ProfilerZone zone("ObjectDuplicate");
    RefHold hold;
    Object *copy = ObjectCopyLua(object.scene, write_copy(object, save_flags));
    if (copy && save_flags & fRoot && object.root && is_unwritten(*object.root))
        ObjectAttach(copy, object.root, object.root_bone);
    return copy;
}
