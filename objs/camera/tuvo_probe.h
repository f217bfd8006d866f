// A picture of the scene from an object's place, for materials to mirror: all around it, on the faces of a
// cubemap, or in one direction. The probe's type is the object's subkind.
//
// A dynamic probe takes the picture itself, each face at its own rate, into the target of a camera of its
// own. A static one holds a picture that is there already. Materials use neither on their own: scripts hand
// them the picture and the matrices that lead to it.
#pragma once

#include "objs/base/tuvo_run.h"
#include "objs/camera/tuvo_camera.h"
#include "objs/texture/tuvo_cubemap.h"

struct RenderLayer;

enum ProbeType : int32_t { kPlanar, kEnvironment };
enum ProbeFlag : int32_t { kProbeDynamic = 1 };

struct Capture {
    bool enabled = true;
    uint8_t fps = 60;           // 0 for a picture in every frame
    double sync_time = kNoTime; // when it was taken, by the App's clock
    mat4 view_matrix;           // of the latest picture
    mat4 projector_matrix;      // from the world to the picture: 0 to 1 on each axis
};

struct Probe {
    Object *object = nullptr; // owner
    int32_t flags = 0;
    int32_t lens_type = kPerspective;
    Camera *camera = nullptr;     // its own
    int32_t renderlayer_mask = 0; // the layers that its pictures show share a bit with this
    AssetUse<Texture> texture;    // a static one's picture: this for one direction,
    AssetUse<Cubemap> cubemap;    // this for all of them
    Capture captures[kFaceCount]; // a planar probe has the last one only
    uint32_t drawing = 0;         // of its scene: the latest in which it was asked for pictures
};

Probe *ProbeNew(Object *object, int type);
void ProbeDataFree(Probe *probe);
void ProbeUpdateBounds(Probe *probe, Object *object);
void ProbeRewind(Probe *probe); // all pictures are to be taken anew
void ProbeWriteLua(const Probe *probe, LuaText *text);

void ProbeSetProbeType(Probe *probe, int type); // what is no type gives kPlanar; a target loses its textures
void ProbeSetDynamic(Probe *probe, bool dynamic);
// False for a dynamic probe and for one of the other type.
bool ProbeSetTexture(Probe *probe, Texture *texture);
bool ProbeSetCubemap(Probe *probe, Cubemap *cubemap);
bool ProbeSetCapture(Probe *probe, int face, bool enabled, uint8_t fps); // false when it has no such face

// Of a static probe with the matrices that hold now; all zero for a face that it hasn't got.
Capture ProbeGetCapture(Probe *probe, int face);
// Takes the pictures that are due. False when the probe takes none at all.
bool ProbeUpdate(Probe *probe);
// Those of the scene that a layer shows, to a camera as far as it sees.
void ProbesUpdate(const RenderLayer &layer, const Camera *camera);
bool ProbesAreIn(const RenderLayer &layer);
