// A geometry as saved text: its settings as plain statements, its bulk data as blobs that go back through the
// setters here. A blob comes from outside: it is checked as a whole, against what it refers to, before any of
// it counts, and one that doesn't fit is refused with a message.
//
// blob         layout
// vertex       the packed vertices
// weight       8 bytes each: joint u16, 2 unused, influence f32
// element      of one level: center and half_size 3 f32 each, error f32; each primitive's mode, indice_count
//              and indice_offset u32; elements u32
// convexhull   points 3 f32; ranges first, count u32; vertices u32
// trianglemesh three points u32 a triangle; its primitive u16
// triangleedges two points u32 each
#pragma once

#include "objs/mesh/tuvo_geometry.h"

// Lengths are in bytes. Texts may be null, which fits a length of 0.
void GeometrySetVertexData(Geometry *geometry, std::string_view vertices, uint32_t length);
void GeometrySetWeightData(Geometry *geometry, std::string_view weights, uint32_t length);
void GeometrySetPrimitiveData(Geometry *geometry, uint16_t primitive_count, uint16_t lod_count);
void GeometrySetElementData(Geometry *geometry, uint8_t lod, std::string_view elements, uint32_t length);
void GeometrySetConvexHullData(Geometry *geometry, std::string_view points, uint32_t points_length,
                               std::string_view ranges, std::string_view indices, uint32_t indices_length);
void GeometrySetTriangleMeshData(Geometry *geometry, std::string_view triangles, uint32_t triangles_length,
                                 std::string_view primitive_numbers, uint32_t numbers_length);
void GeometrySetTriangleEdgesData(Geometry *geometry, std::string_view edges, uint32_t length);
void GeometrySetReductionData(Geometry *geometry, std::string_view reduction, uint32_t length);

// The bulk data in the portions in which side files hold it.
struct GeometryPart {
    const char *name;
    std::vector<SideData *> (*blocks)(Geometry *geometry);
    // Statements that fill the portion again; the text reaches the geometry by that expression.
    void (*write)(const Geometry &geometry, const std::string &expression, LuaText *text);
    void (*build)(Geometry *geometry); // for what follows from the vertices
};
extern const GeometryPart kGeometryParts[7];

// The settings, for the variable "geo"; and the blobs too when no asset keeps them in side files.
void GeometryWriteLua(Geometry *geometry, LuaText *text);
