// What tests of the graphics layer share: a window with the layer started, a program to draw with, and the
// worst that can happen to GL between two frames.
#pragma once

#include "objs/base/tuvo_log.h"
#include "objs/gfx/tuvo_gfx.h"
#include "tests/window.h"

#include <functional>
#include <gtest/gtest.h>
#include <random>
#include <vector>

struct GfxWindow {
    GfxWindow() {
        testing::internal::CaptureStderr();
        GfxInit();
        testing::internal::GetCapturedStderr(); // what the context can do
        LogFree();
    }
    ~GfxWindow() {
        GfxExit();
        LogFree();
        glfwDestroyWindow(window);
    }
    GLFWwindow *window = OpenWindow();
};

struct GfxTest : testing::Test, GfxWindow {};

// Starts the layer on an older context. It takes a process of its own, since the driver reads the version
// that it pretends once.
inline void StartOldGfx(const char *version, int api = GLFW_OPENGL_API) {
    setenv("MESA_GL_VERSION_OVERRIDE", version, 1);
    setenv("MESA_GLES_VERSION_OVERRIDE", version, 1);
    OpenWindow(api, version[0] - '0', version[2] - '0');
    GfxInit();
}

inline uint32_t LinkProgram(const char *vertex, const char *fragment) {
    uint32_t program = glCreateProgram();
    for (auto [kind, source] : {std::pair(GL_VERTEX_SHADER, vertex), {GL_FRAGMENT_SHADER, fragment}}) {
        uint32_t shader = glCreateShader(GLenum(kind));
        glShaderSource(shader, 1, &source, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}

// Draws vertices of a place and a colour, at the locations 0 and 1.
inline uint32_t MakeProgram() {
    return LinkProgram(
        "#version 330\nlayout(location=0) in vec2 place; layout(location=1) in vec3 color; out vec3 c;"
        "void main() { c = color; gl_Position = vec4(place, 0, 1); }",
        "#version 330\nin vec3 c; out vec4 color; void main() { color = vec4(c, 1); }");
}

// The window's picture, four bytes a pixel.
inline std::vector<uint8_t> ReadPicture() {
    std::vector<uint8_t> pixels(64 * 64 * 4);
    glReadPixels(0, 0, 64, 64, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    return pixels;
}

// The colour in the window's middle: red, green, blue and alpha as hexadecimal digits.
inline std::string ReadColor() {
    uint8_t pixel[4];
    glReadPixels(32, 32, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
    char digits[9];
    snprintf(digits, sizeof digits, "%02x%02x%02x%02x", pixel[0], pixel[1], pixel[2], pixel[3]);
    return digits;
}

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
