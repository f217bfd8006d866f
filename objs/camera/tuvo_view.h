// What render layers draw through: a camera and the place that it looks from.
//
// In a frame, layers that follow each other with one camera share a view. The camera's object hears OnDraw at
// every layer and OnDisplay when the view ends: when another camera follows, a layer with a material, or the
// frame's end.
//
// Views nest. A capture, which takes a picture while a layer is about to draw, holds one of its own for so
// long: whatever cameras the layers have, they draw through that one. Captures are neither timed nor tested
// for occlusion.
//     Holding captured(&app_view, View{.camera = camera, .place = place, .layers = mask, .is_capture = true});
#pragma once

#include "objs/camera/tuvo_camera.h"

struct View {
    RefOf<Camera> camera; // null between views
    RefOf<Object> eye;    // whose place it looks from; null for a capture's
    mat4 place;           // in the world
    int32_t layers = 0;   // a capture's: those that draw share a bit with this
    bool is_capture = false;
    bool has_matrices = false; // that are in force
};

extern View app_view;

void ViewBegin(Camera *camera, Object *eye); // in the place of the one that is open
void ViewEnd();
void ViewLoadMatrices(); // unless they are in force
