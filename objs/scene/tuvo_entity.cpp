#include "objs/scene/tuvo_entity.h"

#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/object/tuvo_objecttext.h"

Entity *EntityNew(const char *name) {
    Entity *entity = new Entity;
    entity->object.growth = kStreamSmallSteps;
    entity->asset = LibBindAsset(name, entity);
    return entity;
}

Entity *EntityFree(Entity *entity) {
    if (!AssetRelease(entity)) return entity;
    StreamFree(&entity->object);
    if (entity->thumbnail) TextureFree(entity->thumbnail);
    RefRetire(entity);
    return nullptr;
}

void EntitySetThumbnail(Entity *entity, std::string_view pixels, uint16_t width, uint16_t height,
                        uint16_t channels) {
    size_t size = size_t(width) * height * channels;
    if (!size) {
        if (entity->thumbnail) entity->thumbnail = TextureFree(entity->thumbnail);
        return;
    }
    if (channels > 4) {
        LogPrint("An entity keeps the thumbnail that it has: a new one has 1 to 4 channels, not %d.\n",
                 channels);
        return;
    }
    if (!entity->thumbnail) entity->thumbnail = TextureNew(nullptr, TextureType::kImage);
    Sampler *sampler = &entity->thumbnail->sampler;
    sampler->filter_min = sampler->filter_mag = 1; // linear
    Texmap *texmap = &entity->thumbnail->texmap;
    texmap->width = width;
    texmap->height = height;
    texmap->byte = uint8_t(channels);
    texmap->options = fNoClear;
    TexmapSetData(texmap, pixels.substr(0, size));
}

void EntityWriteLua(const Entity *entity, LuaText *text) {
    LuaTextLocal(text, "ent", "Entity.New(%q)", entity->asset->name);
    LuaTextLocal(text, "str", "ent.object");
    StreamWriteLuaText(entity->object, "str", text->out);
    if (!entity->thumbnail) return;
    const Texmap &texmap = entity->thumbnail->texmap;
    std::span<const uint8_t> texels = TexmapGetTexels(texmap);
    if (texels.empty()) return;
    std::string_view bytes(reinterpret_cast<const char *>(texels.data()), texels.size());
    LuaTextPrint(text, "--{{\nent:SetThumbnail(\"%s\",%d,%d,%d)\n--}}\n", utils_escape_bytes(bytes),
                 texmap.width, texmap.height, texmap.byte);
}

Object *SceneAddEntity(Scene *scene, const Entity &entity, const mat4 &place) {
    return ObjectCopyLua(scene, StreamView(entity.object), &place);
}
