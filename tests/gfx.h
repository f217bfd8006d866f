// What tests of the graphics layer share: a window with the layer started and a program to draw with.
#pragma once

#include "objs/base/tuvo_log.h"
#include "objs/gfx/tuvo_gfx.h"
#include "tests/window.h"

#include <gtest/gtest.h>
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
