/*
 * Sends vertex and index data to OpenGL and issues the draws, counting uploaded bytes and
 * triangles for the profiler. On core contexts, attribute pointers set without a bound array
 * buffer are only noted in gfx->client_arrays. At the next draw the noted arrays that are enabled
 * are copied into a scratch buffer and pointed at there, and elements in client memory take a
 * similar path. Afterwards the draws normally unbind the scratch buffers, because a bound buffer
 * is what tells offsets from client addresses.
 */
#include "objs/gfx/tuvo_gfxdraw.h"

#include "objs/gfx/tuvo_gfx.h"

#include <algorithm>
#include <bit>
#include <vector>

uint32_t GfxGenBuffer() {
    uint32_t buffer = 0;
    ProfilerCall("GfxGenBuffer", glGenBuffers, 1, &buffer);
    return buffer;
}

void GfxBufferData(GLenum target, uint32_t size, const void *data, GLenum usage) {
    ProfilerCall("GfxBufferData", glBufferData, target, size, data, usage);
    ProfilerCount(kCountBufferData, size);
}

void GfxBufferSubData(GLenum target, uint32_t offset, uint32_t size, const void *data) {
    ProfilerCall("GfxBufferSubData", glBufferSubData, target, offset, size, data);
    ProfilerCount(kCountBufferData, size);
}

static bool gfx_fits_in_16_bits(std::span<const uint32_t> indices) {
    return std::ranges::all_of(indices, [](uint32_t index) { return index <= 0xFFFF; });
}

void GfxUploadIndices(IndexList *list, bool dynamic) {
    ProfilerZone zone("GfxUploadIndices");
    GLenum usage = dynamic ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW;
    // Computed in 64 bits so that doubling a large count can't wrap. Six indices in 12 bytes are
    // already 16-bit; in 24 bytes they are 32-bit and may shrink to 12.
    bool is_narrow = uint64_t(list->count) * 2 == list->size;
    bool may_narrow = list->index_size != 0 && list->index_size != 4 && list->count < 65535;
    std::span indices(static_cast<const uint32_t *>(list->data), list->size / sizeof(uint32_t));
    if (!is_narrow && may_narrow && gfx_fits_in_16_bits(indices)) {
        std::vector<uint16_t> narrowed(indices.begin(), indices.end());
        GfxBufferData(GL_ELEMENT_ARRAY_BUFFER, uint32_t(narrowed.size() * 2), narrowed.data(), usage);
        list->index_size = 2;
    } else {
        GfxBufferData(GL_ELEMENT_ARRAY_BUFFER, list->size, list->data, usage);
        list->index_size = is_narrow ? 2 : 4;
    }
}

uint32_t GfxGenVertexArray() {
    ProfilerZone zone("GfxGenVertexArray");
    if (!glGenVertexArrays) return 0;
    // The element buffer binding belongs to the bound vertex array, so array 0 comes first;
    // otherwise unbinding would strip the elements from whichever array was in use. The new array
    // is returned unbound.
    GfxBindVertexArray(0);
    GfxBindBuffer(GL_ARRAY_BUFFER, 0);
    GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    uint32_t vertex_array = 0;
    glGenVertexArrays(1, &vertex_array);
    return vertex_array;
}

void GfxVertexAttribPointer(uint8_t location, uint32_t components, uint32_t stride, const void *data) {
    ProfilerZone zone("GfxVertexAttribPointer");
    if (location >= gfx->client_arrays.size()) return;
    if (gfx->core && !gfx->state.active.now().array_buffer) {
        // GL isn't told yet; the draw does that once the data has a buffer. A stride of 0 is
        // resolved here because the size computation at the draw needs the real distance, such as
        // 12 for three floats.
        gfx->client_arrays[location] = {components, stride ? stride : components * 4,
                                        static_cast<const char *>(data)};
    } else {
        // Forgets an earlier client address, so that a later draw doesn't carry it in place of
        // this pointer.
        gfx->client_arrays[location] = {};
        glVertexAttribPointer(location, GLint(components), GL_FLOAT, GL_FALSE, GLsizei(stride), data);
    }
}

void GfxApplyVertexLayout(uint32_t stride, std::span<const VertexAttribute> attributes,
                          const void *vertices) {
    ProfilerZone zone("GfxApplyVertexLayout");
    uint32_t locations = 0;
    for (const VertexAttribute &attribute : attributes) locations |= 1u << attribute.location;
    GfxEnableOnlyVertexAttribArray(locations);
    for (const VertexAttribute &attribute : attributes) {
        GfxVertexAttribPointer(attribute.location, attribute.components, stride,
                               static_cast<const char *>(vertices) + attribute.offset);
    }
}

static bool gfx_is_default_vertex_array() {
    return gfx->core && gfx->state.active.now().vertex_array == gfx->default_vertex_array;
}

// A bit for each attribute that the next draw has to carry to GL.
static uint32_t gfx_client_attributes() {
    // With an array buffer bound, nothing is carried, even if addresses are still noted.
    if (!gfx_is_default_vertex_array() || gfx->state.active.now().array_buffer) return 0;
    uint32_t attributes = 0;
    for (size_t i = 0; i < gfx->client_arrays.size(); ++i) {
        if (gfx->client_arrays[i].data) attributes |= 1u << i;
    }
    return attributes & gfx_vertex_input().enabled;
}

template <class Each> static void gfx_each_client_array(uint32_t attributes, Each each) {
    // Clears the lowest set bit each round: 0b10010 visits location 1, then 4.
    for (; attributes; attributes &= attributes - 1) {
        uint32_t location = uint32_t(std::countr_zero(attributes));
        each(location, gfx->client_arrays[location]);
    }
}

static void gfx_carry(GLenum target, GfxScratch *scratch, const void *data, uint32_t size) {
    if (!scratch->buffer) scratch->buffer = GfxGenBuffer();
    GfxBindBuffer(target, scratch->buffer);
    // The buffer only grows: after sizes 100, 60 and 200 the capacity is 200, and only the 60 went
    // in without new storage.
    if (size > scratch->capacity) {
        GfxBufferData(target, size, data, GL_DYNAMIC_DRAW);
        scratch->capacity = size;
    } else {
        GfxBufferSubData(target, 0, size, data);
    }
}

// Copies one block spanning all the given arrays, so interleaved attributes travel once. Count
// must be at least 1. With stride 20, three floats at 0, two at 12 and 4 vertices, the ends are 72
// and 80: 80 bytes are carried, and the offsets become 0 and 12.
static void gfx_stream_vertices(uint32_t attributes, uint32_t count) {
    ProfilerZone zone("gfx_stream_vertices");
    const char *start = reinterpret_cast<const char *>(UINTPTR_MAX), *end = nullptr;
    gfx_each_client_array(attributes, [&](uint32_t, const GfxClientArray &array) {
        start = std::min(start, array.data);
        end = std::max(end, array.data + size_t(array.stride) * (count - 1) + array.components * 4);
    });
    gfx_carry(GL_ARRAY_BUFFER, &gfx->scratch_vertices, start, uint32_t(end - start));
    // Must follow the carry, since GL ties each pointer to the array buffer bound at that moment.
    // Calling GL directly leaves the client addresses noted for the next draw.
    gfx_each_client_array(attributes, [&](uint32_t location, const GfxClientArray &array) {
        glVertexAttribPointer(location, GLint(array.components), GL_FLOAT, GL_FALSE, GLsizei(array.stride),
                              reinterpret_cast<const void *>(array.data - start));
    });
}

static void gfx_count_triangles(GLenum mode, uint32_t vertices) {
    uint32_t triangles = 0;
    if (mode == GL_TRIANGLES) triangles = vertices / 3;
    // Five strip vertices make 3 triangles; the test keeps fewer than two from wrapping below 0.
    if (mode == GL_TRIANGLE_STRIP || mode == GL_TRIANGLE_FAN) triangles = vertices > 2 ? vertices - 2 : 0;
    ProfilerCount(kCountDraw, triangles);
}

void GfxDrawArrays(GLenum mode, int32_t first, uint32_t count) {
    ProfilerZone zone("GfxDrawArrays");
    uint32_t start = uint32_t(std::max(first, 0));
    uint32_t attributes = count ? gfx_client_attributes() : 0;
    // Carries from vertex 0, so that start stays valid in the copy: start 2 and count 3 carry 5
    // vertices.
    if (attributes) gfx_stream_vertices(attributes, start + count);
    glDrawArrays(mode, GLint(start), GLsizei(count));
    if (attributes && first >= 0) GfxBindBuffer(GL_ARRAY_BUFFER, 0);
    gfx_count_triangles(mode, count);
}

// The largest index plus one: 0, 1, 2, 2, 1, 3 need 4 vertices. Count must not be 0, as there
// would be no largest element to read.
template <class Index> static uint32_t gfx_vertices_used(const void *indices, uint32_t count) {
    auto *first = static_cast<const Index *>(indices);
    return uint32_t(*std::max_element(first, first + count)) + 1;
}

// The elements tell how much of the client's vertices there must be.
static uint32_t gfx_vertices_used(bool in_client, uint32_t count, uint32_t index_size, const void *indices) {
    // Declared outside the branch because indices points into it until the return.
    std::vector<char> copy;
    if (!in_client) {
        copy.resize(size_t(count) * index_size);
        glGetBufferSubData(GL_ELEMENT_ARRAY_BUFFER, GLintptr(indices), GLsizeiptr(copy.size()), copy.data());
        indices = copy.data();
    }
    return index_size == 4 ? gfx_vertices_used<uint32_t>(indices, count)
                           : gfx_vertices_used<uint16_t>(indices, count);
}

void GfxDrawElements(GLenum mode, uint32_t count, uint32_t index_size, const void *indices) {
    ProfilerZone zone("GfxDrawElements");
    if (index_size != 4) index_size = 2;
    bool client_elements = count && gfx_is_default_vertex_array() && !gfx_vertex_input().element_buffer;
    uint32_t attributes = count ? gfx_client_attributes() : 0;
    if (attributes) {
        // Runs before the elements are carried, while indices still says where to read them.
        gfx_stream_vertices(attributes, gfx_vertices_used(client_elements, count, index_size, indices));
    }
    if (client_elements) {
        gfx_carry(GL_ELEMENT_ARRAY_BUFFER, &gfx->scratch_elements, indices, count * index_size);
        // The carried elements begin at offset 0 of the scratch buffer.
        indices = nullptr;
    }
    glDrawElements(mode, GLsizei(count), index_size == 4 ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT, indices);
    // Left bound, the scratch buffer would make the next draw skip its client arrays.
    if (attributes) GfxBindBuffer(GL_ARRAY_BUFFER, 0);
    if (client_elements) GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    gfx_count_triangles(mode, count);
}
