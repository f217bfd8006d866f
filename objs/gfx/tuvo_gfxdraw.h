// Vertices and draws. Desktop contexts from 3.3 on take vertices and elements from buffers only; what a
// caller leaves in client memory there is carried to GL by the draw itself.
#pragma once

#include <GL/glew.h>
#include <cstdint>
#include <span>

// Of the attributes, in shaders as in layouts.
enum VertexLocation : uint8_t {
    kPositionLocation,
    kWeightLocation,
    kPointSizeLocation,
    kNormalLocation,
    kTexcoordLocation, // this and the next two once for each layer
    kTangentLocation,
    kColorLocation,
    kLocationCount = kTexcoordLocation + 3 * 4
};

struct VertexAttribute {
    uint8_t location = 0;
    uint8_t components = 0; // floats
    uint32_t offset = 0;    // in bytes, from the vertex's start
};

struct VertexLayout {
    uint32_t stride = 0; // 0 for none
    std::span<const VertexAttribute> attributes;
};

// The elements of a mesh, as 32-bit numbers or as 16-bit ones: the size tells which.
struct IndexList {
    void *data = nullptr;
    uint32_t count = 0;
    uint32_t size = 0;       // in bytes
    uint32_t index_size = 0; // asked for: 2 where possible, otherwise 4. The upload stores what it became
};

uint32_t GfxGenBuffer();
void GfxBufferData(GLenum target, uint32_t size, const void *data, GLenum usage);
void GfxBufferSubData(GLenum target, uint32_t offset, uint32_t size, const void *data);
void GfxUploadIndices(IndexList *list, bool dynamic); // to the bound element buffer

uint32_t GfxGenVertexArray(); // 0 where there are none

// Data is an offset into the bound array buffer, or client memory when none is bound. All attributes that lie
// in client memory are parts of one array of vertices.
void GfxVertexAttribPointer(uint8_t location, uint32_t components, uint32_t stride, const void *data);
// Of vertices in the bound array buffer, or in client memory.
void GfxApplyVertexLayout(uint32_t stride, std::span<const VertexAttribute> attributes,
                          const void *vertices = nullptr);

// A first vertex below 0 counts as 0, and what was carried stays bound.
void GfxDrawArrays(GLenum mode, int32_t first, uint32_t count);
// Indices is an offset into the bound element buffer, or client memory when none is bound.
void GfxDrawElements(GLenum mode, uint32_t count, uint32_t index_size, const void *indices);
