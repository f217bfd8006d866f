// The plain value types that records embed and scripts compute with. Every field is packed behind the one
// before it, so a vec3 is three consecutive floats wherever it lies. == compares numbers: -0 equals 0, NaN
// equals nothing.
//
// Matrices hold rows and transform row vectors: p' = p.x*r0 + p.y*r1 + p.z*r2 + r3. Their bytes are what an
// OpenGL matrix uniform expects, without a transpose.
#pragma once

#include <cstdint>

struct vec2 {
    float x = 0, y = 0;
    bool operator==(const vec2 &) const = default;
};

struct vec3 {
    float x = 0, y = 0, z = 0;
    bool operator==(const vec3 &) const = default;
};

struct vec4 {
    float x = 0, y = 0, z = 0, w = 0; // also a colour r, g, b, a, or a plane with its offset in w
    bool operator==(const vec4 &) const = default;
};

struct ivec2 {
    int32_t x = 0, y = 0;
    bool operator==(const ivec2 &) const = default;
};

struct ivec3 {
    int32_t x = 0, y = 0, z = 0;
    bool operator==(const ivec3 &) const = default;
};

struct quat {
    float x = 0, y = 0, z = 0, w = 1;
    bool operator==(const quat &) const = default;
};

struct hsv {
    float h = 0, s = 0, v = 0; // the hue is a fraction of a full turn, not degrees
    bool operator==(const hsv &) const = default;
};

struct bez3 {
    vec2 l, v, r; // left handle, value, right handle
    bool operator==(const bez3 &) const = default;
};

struct mat2 {
    vec2 r0, r1;
    bool operator==(const mat2 &) const = default;
};

struct mat3 {
    vec3 r0, r1, r2;
    bool operator==(const mat3 &) const = default;
};

struct mat4 {
    vec4 r0, r1, r2, r3;
    bool operator==(const mat4 &) const = default;
};

// The corners of a box that may be turned: p0 to p3 one face, p4 to p7 the opposite one.
struct bbox {
    vec3 p0, p1, p2, p3, p4, p5, p6, p7;
    bool operator==(const bbox &) const = default;
};

// The planes of a view frustum, right, left, bottom, top, far, near, with their normals pointing inwards.
struct clip {
    vec4 p0, p1, p2, p3, p4, p5;
    bool operator==(const clip &) const = default;
};

struct quad {
    int32_t x = 0, y = 0, width = 0, height = 0;
    bool operator==(const quad &) const = default;
};

// One texture coordinate for each corner of a textured quad.
struct rect4 {
    vec2 uv0, uv1, uv2, uv3;
    bool operator==(const rect4 &) const = default;
};
