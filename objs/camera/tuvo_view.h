// What render layers draw through: a camera, the place that it looks from and the target that gets the
// picture.
//
// In a frame, layers that follow each other with one camera share a view. The camera's object hears OnDraw at
// every layer and OnDisplay when the view ends: when another camera follows, a layer with a material, or the
// frame's end. With a target of its own it also hears OnBegin before and OnEnd after, while the picture can
// still be read. A target that has its picture already keeps it, and the layers draw nothing.
//
// Views nest. While a probe takes a picture, layers draw through its camera, whatever theirs are. Such
// captures are neither timed nor tested for occlusion. Whoever opened a view finds everything bound as before
// once it has ended.
#pragma once

#include "objs/camera/tuvo_camera.h"
#include "objs/camera/tuvo_framebuffer.h"

#include <optional>

struct View {
    RefOf<Camera> camera; // null between views
    RefOf<Camera> asked;  // the layer's, which may have given way to it
    RefOf<Object> eye;    // whose place it looks from; null for a capture's
    mat4 place;           // in the world
    int32_t layers = 0;   // a capture's: those that draw share a bit with this
    bool is_capture = false;
    bool has_matrices = false;      // that are in force
    bool is_resting = false;        // its target has its picture
    bool computes = false;          // into textures of its own: its target has no part in that
    std::optional<GfxTarget> outer; // what was bound before the target
};

extern View app_view;

void ViewBegin(Camera *camera, Object *eye, bool computes); // in the place of the one that is open
void ViewEnd();
void ViewLoadMatrices(); // unless they are in force
bool ViewIsLost();       // a script has ended the target: what was meant for it isn't for the window
// Whether a script has asked for one more picture of the layer, in the target that is bound.
bool ViewIsRepeated();
bool ViewTurnsOver(); // likewise, but the picture is finished first, and the next one begins on top of it

// Between a capture's begin and its end, which its caller sees to.
void ViewCapture(Camera *camera, const mat4 &place, int32_t layers);
