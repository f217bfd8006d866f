// The entity asset: objects as saved text, to be put into any scene as often as needed.
#pragma once

#include "objs/object/tuvo_scene.h"
#include "objs/texture/tuvo_texture.h"

struct Entity {
    Asset *asset = nullptr;
    Stream object; // the text, which finds its scene in "scn"
    Texture *thumbnail = nullptr;
};

Entity *EntityNew(const char *name); // a name, or null
Entity *EntityFree(Entity *entity);  // null when it was freed
// Pixels of one to four bytes, row by row; none take the image away.
void EntitySetThumbnail(Entity *entity, std::string_view pixels, uint16_t width, uint16_t height,
                        uint16_t channels);
void EntityWriteLua(const Entity *entity, LuaText *text);
