// Scenes as the Lua text that makes them again.
#include "objs/object/tuvo_objecttext.h"
#include "objs/scene/tuvo_renderlayer.h"
#include "objs/scene/tuvo_scene.h"

// What a sequence made or holds isn't saved, nor what is marked for removal, nor what hangs below either.
static bool is_saved(const Object *object) {
    static constexpr uint32_t kLeftOut = kObjectSpawned | kObjectHeld | kObjectRemoved;
    while (object && !(object->flags & kLeftOut)) object = ObjectGetSavedRoot(*object);
    return !object;
}

static void write_settings(const Scene &scene, LuaText *text) {
    LuaTextPrint(text, "scn.active=%b\n", scene.flags & kSceneActive);
    LuaTextPrint(text, "scn.visible=%b\n", scene.flags & kSceneVisible);
    LuaTextPrint(text, "scn.store_audioeffects=%b\n", scene.flags & kSceneStoreAudioEffects);
    LuaTextPrint(text, "scn.debug_shapes=%d\n", scene.debug_shapes);
    LuaTextPrint(text, "scn.debug_bounds=%d\n", scene.debug_bounds);
    LuaTextPrint(text, "scn.debug_relations=%d\n", scene.debug_relations);
    LuaTextPrint(text, "scn.debug_misc=%d\n", scene.debug_misc);
    const vec4 &at = scene.cursor_location, &normal = scene.cursor_normal;
    LuaTextPrint(text, "--{{\n");
    LuaTextPrint(text, "scn.cursor_location=Vec4:Set(%f,%f,%f,%f)\n", at.x, at.y, at.z, at.w);
    LuaTextPrint(text, "scn.cursor_normal=Vec4:Set(%f,%f,%f,%f)\n", normal.x, normal.y, normal.z, normal.w);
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

void RenderLayerWriteLua(const RenderLayer &layer, LuaText *text) {
    const Object *eye = layer.camera ? layer.camera->object : nullptr;
    LuaTextPrint(text, "rdl.occlusion_mask=%d\n", int32_t(layer.occlusion_mask));
    if (eye && eye->scene == layer.scene && is_saved(eye)) {
        LuaTextPrint(text, "rdl:SetCamera(scn:GetObject(%u).data.camera)\n", eye->uid);
    }
    if (layer.material && layer.material->asset) {
        LuaTextPrint(text, "rdl:SetMaterial(Lib:GetMaterial(%u))\n", layer.material->asset->uid);
    }
    LuaTextPrint(text, "rdl.sorting_method=%d\n", layer.sorting_method);
}

static void write_renderlayers(const Scene &scene, LuaText *text) {
    for (const RenderLayer *layer : scene.renderlayers) {
        Named shown = utils_text_name(*layer);
        LuaTextLocal(text, "rdl", "scn:AddRenderLayer(%q,%d)", &shown, layer->cap);
        if (*layer->name != *shown.name) LuaTextPrint(text, "rdl.name=%q\n", layer->name);
        if (layer->cap == -1) LuaTextPrint(text, "rdl.cap=-1\n"); // to AddRenderLayer that is a free bit
        RenderLayerWriteLua(*layer, text);
    }
    LuaTextPrint(text, "scn.renderlayer_mask=%d\n", int32_t(scene.renderlayer_mask));
}

static void write_subscenes(const Scene &scene, LuaText *text) {
    for (size_t i = 0; i < scene.subscenes.count; ++i) {
        const Asset *asset = scene.subscenes[i]->asset;
        LuaTextPrint(text, "scn:AddSubScene()\n");
        if (!asset) continue;
        LuaTextPrint(text, "scn:SetSubScene(%u,Lib:GetAsset(%u,-1),%b)\n", i, asset->uid,
                     asset->flags & kAssetKeepLoaded);
    }
}

void SceneWriteLua(const Scene *scene, LuaText *text) {
    LuaTextLocal(text, "scn", "Scene.New(%q)", scene->asset->name);
    write_settings(*scene, text);
    HandlerWriteLua(scene->handler, "scn", text);
    write_objects(*scene, text);
    write_renderlayers(*scene, text);
    write_subscenes(*scene, text);
    VariablesWriteLua(scene->variables, "scn", text);
}

static const bool kind = AssetFillKind<Scene, SceneFree, SceneWriteLua>();
