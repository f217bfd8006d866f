// The modelview and the projection stack. The matrix mode chooses the one that the operations change; with
// any other number as the mode they do nothing. What is applied acts before what was there.
#pragma once

#include "objs/math/tuvo_matrix.h"

struct GfxMatrixStack {
    mat4 matrices[32] = {mat4_identity()};
    uint8_t last = 31; // the highest level there is
    uint8_t level = 0; // of the matrix in force
    uint8_t frame_level = 0;

    mat4 &top() { return matrices[level]; }
};

void GfxLoadIdentity();
void GfxLoadMatrix(const mat4 &matrix);
void GfxMultiplyMatrix(const mat4 &matrix);
void GfxTranslate(float x, float y, float z);
void GfxRotate(float angle, float x, float y, float z); // degrees, about an axis that is used as it is given
void GfxScale(float x, float y, float z);
bool GfxPushMatrix(); // false when the stack is full
void GfxPopMatrix();

// For a block everything is drawn in the space of this place in the world. Scripts that run meanwhile may
// select another stack.
struct GfxPlaceScope {
    explicit GfxPlaceScope(const mat4 &place);
    ~GfxPlaceScope();
    GfxPlaceScope(const GfxPlaceScope &) = delete;
    GfxPlaceScope &operator=(const GfxPlaceScope &) = delete;
};

mat4 GfxGetModelViewProjectionMatrix();
mat3 gfx_normal_matrix(const mat4 &modelview); // what normals are multiplied by where it moves points
mat3 GfxGetNormalMatrix();                     // for the modelview matrix
clip GfxGetFrustum();
