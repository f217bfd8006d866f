// The worst that can happen to GL between two frames.
#pragma once

#include "tests/gfx.h"

#include <functional>
#include <random>

// What scripts, materials and loaders do to GL, in any order.
struct Chaos {
    std::mt19937 random{7};
    std::vector<uint32_t> buffers, vertex_arrays, framebuffers, programs, textures;

    int pick(int count) { return int(random() % uint32_t(count)); }
    float fraction() { return float(pick(4)) / 4; }
    uint32_t pick(const std::vector<uint32_t> &objects) {
        int index = pick(int(objects.size()) + 1);
        return index ? objects[size_t(index - 1)] : 0;
    }
    uint32_t take(std::vector<uint32_t> *objects) {
        if (objects->empty()) return 0;
        uint32_t object = objects->back();
        objects->pop_back();
        return object;
    }

    const std::vector<std::function<void()>> deeds = {
        [&] { GfxEnable(1 << pick(10)); },
        [&] { GfxDisable(1 << pick(10)); },
        [&] {
            GfxClearColor({fraction(), fraction(), 0, 1});
        },
        [&] { GfxColorMask(pick(2), pick(2), pick(2), pick(2)); },
        [&] { GfxViewport(pick(3), pick(3), pick(60), pick(60) - 5); },
        [&] { GfxScissor(pick(3), pick(3), pick(60), pick(60)); },
        [&] { GfxClearDepth(fraction()); },
        [&] { GfxDepthFunc(pick(10)); },
        [&] { GfxDepthRange(fraction(), fraction()); },
        [&] { GfxBlendEquation(pick(7)); },
        [&] { GfxBlendEquationSeparate(pick(7), pick(7)); },
        [&] { GfxBlendFunc(pick(17), pick(17)); },
        [&] { GfxBlendFuncSeparate(pick(15), pick(15), pick(15), pick(15)); },
        [&] { GfxClearStencil(pick(9)); },
        [&] { GfxStencilFunc(pick(10), pick(3), uint32_t(pick(4) - 1)); },
        [&] { GfxStencilFuncSeparate(pick(4), pick(10), pick(3), uint32_t(pick(4) - 1)); },
        [&] { GfxStencilMask(uint32_t(pick(4) - 1)); },
        [&] { GfxStencilMaskSeparate(pick(4), uint32_t(pick(4) - 1)); },
        [&] { GfxStencilOp(pick(8), pick(8), pick(8)); },
        [&] { GfxStencilOpSeparate(pick(5) - 1, pick(8), pick(8), pick(8)); },
        [&] { GfxPolygonOffset(fraction(), fraction()); },
        [&] { GfxCullFace(pick(5)); },
        [&] { GfxFrontFace(pick(4)); },
        [&] { GfxActiveTexture(uint8_t(pick(20))); },
        [&] {
            // Names that were never given out, and others as what they aren't.
            uint32_t texture = pick(4) ? pick(textures) : uint32_t(pick(100));
            GLenum target = pick(9) ? GLenum(kTextureTarget[pick(int(std::size(kTextureTarget)))].value) : 7;
            GfxBindTexture(uint8_t(pick(3)), target, texture);
        },
        [&] { GfxUseProgram(pick(programs)); },
        [&] {
            GfxBindFramebuffer(pick(2)   ? GL_FRAMEBUFFER
                               : pick(2) ? GL_READ_FRAMEBUFFER
                                         : GL_DRAW_FRAMEBUFFER,
                               pick(framebuffers));
        },
        [&] { GfxBindVertexArray(pick(vertex_arrays)); },
        [&] { GfxBindBuffer(GL_ARRAY_BUFFER, pick(buffers)); },
        [&] { GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, pick(buffers)); },
        [&] { GfxBindBuffer(GL_TEXTURE_BUFFER, pick(buffers)); },
        [&] { GfxEnableOnlyVertexAttribArray(uint32_t(pick(16))); },
        [&] { GfxDisableVertexAttribArray(uint32_t(pick(4))); },
        [&] { GfxPushAttribs(pick(64)); },
        [&] { GfxPopAttribs(pick(64)); },
        [&] { gfx->matrix_mode = pick(3); },
        [&] { GfxPushMatrix(); },
        [&] { buffers.push_back(GfxGenBuffer()); },
        [&] { vertex_arrays.push_back(GfxGenVertexArray()); },
        [&] { framebuffers.push_back(0), glGenFramebuffers(1, &framebuffers.back()); },
        [&] { textures.push_back(0), glGenTextures(1, &textures.back()); },
        [&] { programs.push_back(MakeProgram()); },
        [&] { programs.push_back(MakeProgram()); },
        [&] {
            if (uint32_t program = take(&programs)) GfxDeleteProgram(program);
        },
        [&] {
            if (uint32_t texture = take(&textures)) GfxDeleteTexture(texture);
        },
        [&] {
            if (uint32_t buffer = take(&buffers)) GfxDeleteBuffers(1, &buffer);
        },
        [&] {
            if (uint32_t vertex_array = take(&vertex_arrays)) GfxDeleteVertexArrays(1, &vertex_array);
        },
        [&] {
            if (uint32_t framebuffer = take(&framebuffers)) GfxDeleteFramebuffer(framebuffer);
        },
    };
    void act() { deeds[size_t(pick(int(deeds.size())))](); }
};
