/*
 * Changes the top matrix of the stack that gfx->matrix_mode selects, and derives what drawing
 * needs from the modelview and the projection stack. The operations hand gfx_change_top a function
 * that makes the new top from the old one; pushing and popping just move the level. GfxPlaceScope
 * selects the modelview stack itself, and the getters at the end read stacks 0 and 1 directly,
 * whatever the mode.
 */
#include "objs/gfx/tuvo_gfxmatrix.h"

#include "objs/gfx/tuvo_gfx.h"
#include "objs/math/tuvo_bounds.h"

static GfxMatrixStack *gfx_stack() {
    bool is_stack = gfx->matrix_mode >= 0 && gfx->matrix_mode < int32_t(std::size(gfx->matrices));
    return is_stack ? &gfx->matrices[gfx->matrix_mode] : nullptr;
}

template <class Change> static void gfx_change_top(ProfilerZoneName name, Change change) {
    ProfilerZone zone(name);
    if (GfxMatrixStack *stack = gfx_stack()) stack->top() = change(stack->top());
}

void GfxLoadIdentity() {
    gfx_change_top("GfxLoadIdentity", [](mat4) { return mat4_identity(); });
}
void GfxLoadMatrix(const mat4 &matrix) {
    gfx_change_top("GfxLoadMatrix", [&](mat4) { return matrix; });
}
void GfxMultiplyMatrix(const mat4 &matrix) {
    gfx_change_top("GfxMultiplyMatrix", [&](mat4 top) { return mat4_mul(top, matrix); });
}
void GfxTranslate(float x, float y, float z) {
    gfx_change_top("GfxTranslate", [=](mat4 top) { return mat4_translate(top, x, y, z); });
}
void GfxRotate(float angle, float x, float y, float z) {
    gfx_change_top("GfxRotate", [=](mat4 top) { return mat4_rotate(top, angle, x, y, z); });
}
void GfxScale(float x, float y, float z) {
    gfx_change_top("GfxScale", [=](mat4 top) { return mat4_scale(top, x, y, z); });
}

bool GfxPushMatrix() {
    ProfilerZone zone("GfxPushMatrix");
    GfxMatrixStack *stack = gfx_stack();
    // Having no stack counts as success, so that false means a full stack and nothing else.
    if (!stack) return true;
    if (stack->level == stack->last) return false;
    stack->matrices[stack->level + 1] = stack->top();
    ++stack->level;
    return true;
}

void GfxPopMatrix() {
    ProfilerZone zone("GfxPopMatrix");
    GfxMatrixStack *stack = gfx_stack();
    if (stack && stack->level > 0) --stack->level;
}

static void select_modelview() { gfx->matrix_mode = MatrixMode("kModelViewMatrix").value; }

GfxPlaceScope::GfxPlaceScope(const mat4 &place) {
    select_modelview();
    GfxPushMatrix();
    GfxMultiplyMatrix(place);
    gfx->model_matrix = place;
}

GfxPlaceScope::~GfxPlaceScope() {
    // Selected anew, because popping would otherwise lower whichever stack the mode has come to
    // mean.
    select_modelview();
    GfxPopMatrix();
}

mat4 GfxGetModelViewProjectionMatrix() { return mat4_mul(gfx->matrices[1].top(), gfx->matrices[0].top()); }
mat3 gfx_normal_matrix(const mat4 &modelview) {
    // The inverse transpose keeps normals at right angles to a stretched surface: where points are
    // scaled by 2 along x, a normal's x is halved.
    return mat3_transpose(mat4_get_mat3(mat4_inverse(modelview)));
}
mat3 GfxGetNormalMatrix() { return gfx_normal_matrix(gfx->matrices[0].top()); }
clip GfxGetFrustum() { return clip_build(GfxGetModelViewProjectionMatrix()); }
