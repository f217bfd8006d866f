// Scenes as the Lua text that makes them again.
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/navigation/tuvo_navigation.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_objectgrid.h"
#include "objs/sensor/tuvo_sensor.h"
#include "objs/sound/tuvo_audiopreset.h"
#include "objs/sound/tuvo_sfx.h"
#include "objs/sound/tuvo_soundsource.h"

// What a sequence made or holds isn't saved, nor what is marked for removal or streamed, nor what hangs below
// them.
static bool is_saved(const Object *object) {
    static constexpr uint32_t kLeftOut = kObjectSpawned | kObjectHeld | kObjectRemoved;
    while (object && !(object->flags & kLeftOut) && !ObjectIsStreamed(*object)) {
        object = ObjectGetSavedRoot(*object);
    }
    return !object;
}

void SceneWriteCursor(const Scene *scene, LuaText *text) {
    LuaTextPrint(text, "--{{\n");
    LuaTextMembers(text, "scn",
                   {{"cursor_location", scene->cursor_location}, {"cursor_normal", scene->cursor_normal}});
    LuaTextPrint(text, "--}}\n");
}

// Parents make their children, so the order of the list comes afterwards.
static void write_objects(const Scene &scene, LuaText *text) {
    static constexpr uint32_t kSaved = fData | fRoot | fHandler | fAttachments | fAnimations | fVariables |
                                       fConstraints | fSensors | fBoneConstraints | fPhysicsData;
    LuaTextList list(text);
    for (const Object *object : scene.objects) {
        if (!ObjectGetSavedRoot(*object) && is_saved(object)) ObjectWriteLua(*object, kSaved, text);
    }
    uint32_t index = 0;
    for (const Object *object : scene.objects) {
        if (!is_saved(object)) continue;
        LuaTextItem(text);
        LuaTextPrint(text, "scn:SetObjectIndex(scn:GetObject(%u),%u)\n", object->uid, index++);
    }
}

void RenderLayerWriteCamera(const RenderLayer *layer, LuaText *text) {
    const Object *eye = layer->camera ? layer->camera->object : nullptr;
    if (eye && eye->scene == layer->scene && is_saved(eye)) {
        LuaTextPrint(text, "rdl:SetCamera(scn:GetObject(%u).data.camera)\n", eye->uid);
        if (const Sensor *sensor = layer->sensor)
            LuaTextPrint(text, "rdl:SetSensor(scn:GetObject(%u):GetSensor(%u))\n", eye->uid, sensor->uid);
    }
}

static void write_renderlayers(const Scene &scene, LuaText *text) {
    for (const RenderLayer *layer : scene.renderlayers) {
        Named shown = utils_text_name(*layer);
        LuaTextLocal(text, "rdl", "scn:AddRenderLayer(%q,%d)", &shown, layer->cap);
        if (*layer->name != *shown.name) LuaTextPrint(text, "rdl.name=%q\n", layer->name);
        if (layer->cap == -1) LuaTextPrint(text, "rdl.cap=-1\n"); // to AddRenderLayer that is a free bit
        ScriptSave(text, "rdl", layer);
    }
    LuaTextMembers(text, "scn", {{"renderlayer_mask", int32_t(scene.renderlayer_mask)}});
}

static void write_objectgroups(const Scene &scene, LuaText *text) {
    LuaTextList list(text);
    for (const ObjectGroup *group : scene.objectgroups) {
        LuaTextItem(text);
        LuaTextAdd(text, "grp", "scn:AddObjectGroup", *group);
        ScriptSave(text, "grp", group);
        for (size_t i = group->objects.count; i-- > 0;) {
            const Object *object = group->objects[i];
            if (is_saved(object)) LuaTextPrint(text, "grp:AddObject(scn:GetObject(%u))\n", object->uid);
        }
        if (!group->grid) continue;
        LuaTextLocal(text, "grd", "grp:AddGrid()");
        ObjectGridWriteLua(group->grid, text);
    }
}

static void write_soundgroups(const Scene &scene, LuaText *text) {
    for (const SoundGroup *group : scene.soundgroups) {
        Named shown = utils_text_name(*group);
        LuaTextLocal(text, "grp", "scn:AddSoundGroup(%q)", &shown);
        if (*group->name != *shown.name) LuaTextPrint(text, "grp.name=%q\n", group->name);
        ScriptSave(text, "grp", group);
        for (size_t i = group->soundsources.count; i-- > 0;) {
            const Object *object = group->soundsources[i]->object;
            if (!is_saved(object)) continue;
            LuaTextPrint(text, "grp:AddSoundSource(scn:GetObject(%u).data.soundsource)\n", object->uid);
        }
    }
}

static void write_audiopresets(const Scene &scene, LuaText *text) {
    for (const AudioPreset *preset : scene.audiopresets) {
        Named shown = utils_text_name(*preset);
        LuaTextLocal(text, "set", "scn:AddAudioPreset(%q,%d)", &shown, preset->type);
        if (*preset->name != *shown.name) LuaTextPrint(text, "set.name=%q\n", preset->name);
        AudioPresetWriteLua(preset, text);
    }
}

static void write_subscenes(const Scene &scene, LuaText *text) {
    for (size_t i = 0; i < scene.subscenes.count; ++i) {
        const SubScene &slot = *scene.subscenes[i];
        const Asset *asset = slot.asset;
        LuaTextPrint(text, "scn:AddSubScene()\n");
        uint32_t uid = asset ? asset->uid : slot.missing;
        bool is_kept = asset ? asset->flags & kAssetKeepLoaded : slot.keep_loaded;
        if (uid) LuaTextPrint(text, "scn:SetSubScene(%u,Lib:GetAsset(%u,-1),%b)\n", i, uid, is_kept);
    }
}

static void write_ties(const Scene &scene, LuaText *text) {
    LuaTextList list(text);
    bool has_bodies = false;
    for (const Object *object : scene.objects) {
        if (!is_saved(object)) continue;
        has_bodies |= object->physicobject != nullptr;
        ObjectWriteTies(*object, text);
    }
    if (has_bodies) LuaTextPrint(text, "if App.world then App.world:Optimize() end\n");
}

void SceneWriteLua(const Scene *scene, LuaText *text) {
    LuaTextLocal(text, "scn", "Scene.New(%q)", scene->asset->name);
    ScriptSave(text, "scn", scene);
    HandlerWriteLuaOf(scene->handler, "scn", text);
    write_objects(*scene, text);
    write_ties(*scene, text);
    if (scene->navigation) {
        LuaTextLocal(text, "nav", "scn:AddNavigation()");
        NavigationWriteLua(scene->navigation, text);
    }
    write_renderlayers(*scene, text);
    write_subscenes(*scene, text);
    write_objectgroups(*scene, text);
    write_soundgroups(*scene, text);
    write_audiopresets(*scene, text);
    VariablesWriteLua(scene->variables, "scn", text);
    AnimationWriteLua(scene->animation, "scn", text);
    if (scene->flags & kSceneStoreAudioEffects) SfxWriteEffects(text);
}
