#include "objs/object/tuvo_scene.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/navigation/tuvo_navigation.h"
#include "objs/object/tuvo_objectgroup.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/scene/tuvo_entity.h"
#include "objs/sensor/tuvo_sceneray.h"
#include "objs/sound/tuvo_audiopreset.h"
#include "objs/sound/tuvo_soundgroup.h"
#include "wrap/tuvo_adders.h"
#include "wrap/tuvo_subsceneaccess.h"

using AudioPresets = Listed<&Scene::audiopresets>;
using Layers = Listed<&Scene::renderlayers>;
using ObjectGroups = Listed<&Scene::objectgroups>;
using SoundGroups = Listed<&Scene::soundgroups>;
using SubScenes = SubSceneAccess<&Scene::subscenes>;
using Variables = Listed<&Scene::variables>;

static Object *add_entity(Scene *scene, const Entity *entity, const mat4 &place) {
    return entity && entity->object.data ? SceneAddEntity(scene, *entity, place) : nullptr;
}

static bool remove_object_at(Scene *scene, int index, bool detach) {
    return index < int64_t(scene->objects.count) &&
           SceneRemoveObject(scene, index < 0 ? nullptr : scene->objects[size_t(index)], detach);
}

static bool remove_subscene(Scene *scene, int index, bool force) {
    return SubSceneRemove(&scene->subscenes, index, force);
}

static const std::vector<ScriptMember> kScene = ObjectAdders<SceneAddObject>::add_methods({
    reference("asset", &Scene::asset),
    view("localbounds", &Scene::localbounds, kReadOnly),
    count("object_count", &Scene::objects),
    count("renderlayer_count", &Scene::renderlayers),
    count("subscene_count", &Scene::subscenes),
    count("objectgroup_count", &Scene::objectgroups),
    count("soundgroup_count", &Scene::soundgroups),
    count("audiopreset_count", &Scene::audiopresets),
    count("variable_count", &Scene::variables),
    view("handler", &Scene::handler, kReadOnly),
    view("animation", &Scene::animation, kReadOnly),
    reference("navigation", &Scene::navigation),
    flags("renderlayer_mask", &Scene::renderlayer_mask),
    bit<kSceneActive>("active", &Scene::flags).saved(),
    bit<kSceneVisible>("visible", &Scene::flags).saved(),
    bit<kSceneStoreAudioEffects>("store_audioeffects", &Scene::flags).saved(),
    flags("debug_shapes", &Scene::debug_shapes).expects("DebugShapes").saved(),
    flags("debug_bounds", &Scene::debug_bounds).expects("DebugBounds").saved(),
    flags("debug_relations", &Scene::debug_relations).expects("DebugRelations").saved(),
    flags("debug_misc", &Scene::debug_misc).expects("DebugMisc").saved(),
    view("cursor_location", &Scene::cursor_location).saved(SceneWriteCursor),
    view("cursor_normal", &Scene::cursor_normal),

    method("AddRenderLayer", SceneAddRenderLayer),
    method("GetRenderLayer", Layers::find),
    method("GetRenderLayerAt", Layers::get),
    method("GetRenderLayerIndex", Layers::index),
    method("SetRenderLayerIndex", Layers::set_index).expects(",unsigned char const"),
    method("RemoveRenderLayer", SceneRemoveRenderLayer),
    method("RemoveRenderLayerAt", Layers::remove<SceneRemoveRenderLayer>),
    method("SwapRenderLayers", Layers::swap),
    method("AddSubScene", SubScenes::add),
    method("GetSubScene", SubScenes::get).expects("unsigned char const"),
    method("SetSubScene", SceneSetSubScene).expects("unsigned char const,,"),
    method("GetSubSceneIndex", SubScenes::index),
    method("SetSubSceneIndex", SubScenes::set_index).expects(",unsigned char const"),
    method("RemoveSubScene", remove_subscene).expects("int const,"),
    method("SwapSubScenes", SubScenes::swap),
    method("AddObjectGroup", SceneAddObjectGroup),
    method("GetObjectGroup", ObjectGroups::find),
    method("GetObjectGroupAt", ObjectGroups::get),
    method("GetObjectGroupIndex", ObjectGroups::index),
    method("RemoveObjectGroup", SceneRemoveObjectGroup),
    method("RemoveObjectGroupAt", ObjectGroups::remove<SceneRemoveObjectGroup>),
    method("AddSoundGroup", SceneAddSoundGroup),
    method("GetSoundGroup", SoundGroups::find),
    method("GetSoundGroupAt", SoundGroups::get),
    method("GetSoundGroupIndex", SoundGroups::index),
    method("RemoveSoundGroup", SceneRemoveSoundGroup),
    method("RemoveSoundGroupAt", SoundGroups::remove<SceneRemoveSoundGroup>),
    method("AddAudioPreset", SceneAddAudioPreset).expects(",AudioPresetType const"),
    method("GetAudioPreset", AudioPresets::find),
    method("GetAudioPresetAt", AudioPresets::get),
    method("GetAudioPresetIndex", AudioPresets::index),
    method("RemoveAudioPreset", SceneRemoveAudioPreset),
    method("RemoveAudioPresetAt", AudioPresets::remove<SceneRemoveAudioPreset>),
    method("AddVariable", SceneAddVariable).expects(",VariableType const"),
    method("GetVariable", Variables::find),
    method("GetVariableIndex", Variables::index),
    method("GetVariableAt", Variables::get),
    method("RemoveVariable", SceneRemoveVariable),
    method("RemoveVariableAt", Variables::remove<SceneRemoveVariable>),

    method("AddObject", SceneAddObject).expects(",ObjectType const,int const"),
    method("AddEntity", add_entity),
    method("GetObject", SceneGetObject),
    method("GetObjectAt", Listed<&Scene::objects>::get),
    method("GetObjectIndex", SceneGetObjectIndex),
    method("SetObjectIndex", SceneSetObjectIndex).expects(",unsigned int const"),
    method("RemoveObject", SceneRemoveObject),
    method("RemoveObjectAt", remove_object_at),

    method("AddNavigation", SceneAddNavigation),
    method("RemoveNavigation", SceneRemoveNavigation),

    method("Pick", ScenePick).expects(",,,,int const,bool const"),
    method("Raycast", SceneRaycast).expects("int const,,,int const"),
    method("Raycast", SceneRaycast2).expects("int const,,,int const,Precision const"),
    method("Raycast", SceneRaycast3).expects("int const,,,int const,Precision const,bool const,"),
    method("UpdateBounds", SceneUpdateBounds),
});

// What is gone since then doesn't count.
static bool has_hit(SceneRay *ray) { return ray->hit && ray->object; }

static const ScriptMember kSceneRay[] = {
    property("hit", has_hit),
    copy("hit_point", &SceneRay::hit_point, kReadOnly),
    copy("hit_normal", &SceneRay::hit_normal, kReadOnly),
    reference("geometry", &SceneRay::geometry),
    number("primitive_index", &SceneRay::primitive_index, kReadOnly),
    number("lod_index", &SceneRay::lod_index, kReadOnly),
    number("part_index", &SceneRay::part_index, kReadOnly),
    reference("object", &SceneRay::object),
    number("collider_index", &SceneRay::collider_index, kReadOnly),
    reference("physicmaterial", &SceneRay::physicmaterial),
};

static const ScriptClass kClasses[] = {
    script_class<Scene>("Scene", kScene, kZeroIsFalse),
    script_class<SceneRay>("SceneRay", kSceneRay),
};

// Scripts may know the message, which names the constructor of another class too.
static int new_scene(lua_State *L, const ScriptMethod *) {
    if (lua_gettop(L) != 1 || !(lua_isnil(L, 1) || lua_isstring(L, 1))) {
        ScriptRaise("Wrong arguments for overloaded function 'New'\n"
                    "  Possible C/C++ prototypes are:\n"
                    "    CubemapNew(char const *,UsageType const)\n"
                    "    SceneNew(char const *)\n");
    }
    ScriptPush(L, SceneNew(lua_tostring(L, 1)));
    return 1;
}

static ScriptMember new_row() {
    ScriptMember row = method("New", SceneNew);
    row.call = new_scene;
    return row;
}

static const ScriptMember kFunctions[] = {new_row()};

static constexpr auto kDebugShapes = script_bits(
    "fDrawShapes", "fDrawEmpties", "fDrawCameras", "fDrawSoundSources", "fDrawLightSources",
    "fDrawParticleSystems", "fDrawEnergyFields", "fDrawRoutes", "fDrawRays", "fDrawProbes", "fDrawRegions");
static constexpr auto kDebugBounds =
    script_bits("fDrawObjectBounds", "fDrawAABB", "fDrawBBox", "fDrawBSphere", "fDrawClipBounds",
                "fDrawSensors", "fDrawBoundsSelected");
static constexpr auto kDebugRelations = script_bits("fDrawRelationships", "fDrawObjectRelations",
                                                    "fDrawConstraintRelations", "fDrawRelationshipsSelected");
static constexpr auto kDebugMisc =
    script_bits("fDrawMisc", "fDrawPivot", "fDrawCenter", "fDrawAxis", "fDrawOccluded", "fDrawObjectNames",
                "fDrawJointNames", "fDrawChunkNames", "fDrawActionPaths", "fDrawObjectGrids",
                "fDrawObjectGridsViewer", "fDrawMiscSelected");
static const ScriptGroup kGroups[] = {
    {"_fDebugShapes", "DebugShapes", kDebugShapes},
    {"_fDebugBounds", "DebugBounds", kDebugBounds},
    {"_fDebugRelations", "DebugRelations", kDebugRelations},
    {"_fDebugMisc", "DebugMisc", kDebugMisc},
};

extern const ScriptModule kSceneModule = {
    .name = "Scene", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
