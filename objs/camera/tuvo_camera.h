// What render layers look through: the lens of an object of the kind camera, whose subkind is the lens type.
// Probes have a camera too, and keep its lens type themselves.
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/object/tuvo_object.h"

struct FrameBuffer;

enum LensType : int32_t {
    kPerspective,
    kOrthographic,
    kProjection, // its matrix is given from outside
};

enum OrthoPreset : int32_t {
    kScreenRatio,  // as high as the zoom says and as wide as the screen's ratio makes it
    kFullscreen2d, // one unit a pixel while the zoom is 0
    kManualQuad,
};

struct Ortho {
    float left = 0, right = 0, top = 0, bottom = 0;
};

struct Camera {
    Object *object = nullptr; // owner
    float fov = 65;           // vertical, in degrees
    float zoom = 10;          // world units that an orthographic view is high; 0 doesn't scale
    int32_t ortho_preset = kScreenRatio;
    Ortho ortho; // follows the screen, except with kManualQuad
    float clip_start = 0.1f;
    float clip_end = 1000;
    mat4 view_matrix;
    mat4 projection_matrix;
    clip frustum;
    vec3 position, direction;           // in the world, as of the last draw through the camera
    FrameBuffer *framebuffer = nullptr; // gets the picture in the place of the window; owned
};

Camera *CameraNew(Object *object, int lens_type);
void CameraDataFree(Camera *camera);
int CameraGetLensType(const Camera *camera);
void CameraSetLensType(Camera *camera, int type);      // what is no lens type gives kPerspective
void CameraSetOrthoPreset(Camera *camera, int preset); // what is no preset gives kScreenRatio
void CameraUpdateProjection(Camera *camera, quad viewport);
void CameraUpdateBounds(Camera *camera, Object *object); // and the view matrix
void CameraUpdateFrustum(Camera *camera);
FrameBuffer *CameraAddFrameBuffer(Camera *camera); // the one that it has, or a new one
bool CameraRemoveFrameBuffer(Camera *camera);
void CameraWriteFrameBuffer(const Camera *camera, LuaText *text); // of "cam"

// From a place to who sees it.
vec3 CameraGetWay(const Camera &camera, vec3 place);
