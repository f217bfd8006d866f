// What the window's input means to the App: key codes, tap counts and positions. Needs no window.
#pragma once

#include "objs/app/tuvo_input.h"

#define GLFW_INCLUDE_NONE // the graphics layer brings OpenGL
#include <GLFW/glfw3.h>
#include <algorithm>
#include <string_view>
#include <utility>

struct HostInput {
    int width = 1920, height = 1080; // of the framebuffer; positions reach the App as fractions of it
    double mouse_x = 0, mouse_y = 0; // in the window, as of the latest event
    double press_time = 0;           // of the latest mouse press, in seconds
    int32_t tap_count = 0;           // of the latest mouse press
    bool caps_lock = false;
    int32_t held[GLFW_KEY_LAST + 1] = {}; // what each key's press reported; 0 while it is up
};

struct HostKey {
    int32_t code; // 0 for a key that scripts don't see
    bool pressed;
};

// A minimised window has no framebuffer: positions stay fractions of the last one.
inline bool host_resize(HostInput *input, int width, int height) {
    if (width <= 0 || height <= 0) return false;
    input->width = width;
    input->height = height;
    return true;
}

inline vec2 host_position(const HostInput &input, double x, double y) {
    return {float(x / input.width), float(y / input.height)};
}

inline int32_t host_press(HostInput *input, double time) {
    bool again = time - input->press_time < double(0.333333f);
    input->press_time = time;
    return input->tap_count = again ? input->tap_count + 1 : 1;
}

struct HostSpecialKey {
    int key;
    int32_t code;
};

inline constexpr HostSpecialKey kHostSpecialKeys[] = {
    {GLFW_KEY_ESCAPE, 27},
    {GLFW_KEY_ENTER, 10},
    {GLFW_KEY_TAB, 9},
    {GLFW_KEY_BACKSPACE, 8},
    {GLFW_KEY_DELETE, 127},
    {GLFW_KEY_KP_ENTER, 13},
    {GLFW_KEY_UP, fArrowUp},
    {GLFW_KEY_DOWN, fArrowDown},
    {GLFW_KEY_LEFT, fArrowLeft},
    {GLFW_KEY_RIGHT, fArrowRight},
    {GLFW_KEY_PAGE_UP, fPageUp},
    {GLFW_KEY_PAGE_DOWN, fPageDown},
    {GLFW_KEY_HOME, fHome},
    {GLFW_KEY_END, fEnd},
    {GLFW_KEY_LEFT_SHIFT, fShift},
    {GLFW_KEY_RIGHT_SHIFT, fShift},
    {GLFW_KEY_LEFT_CONTROL, fCtrl},
    {GLFW_KEY_RIGHT_CONTROL, fCtrl},
    {GLFW_KEY_LEFT_ALT, fAlt},
    {GLFW_KEY_RIGHT_ALT, fAlt},
    {GLFW_KEY_LEFT_SUPER, fCommand},
    {GLFW_KEY_RIGHT_SUPER, fCommand},
    {GLFW_KEY_CAPS_LOCK, fCapsLock},
};

// What the printable keys but the letters type, without and with shift. GLFW numbers these keys by the first.
inline constexpr std::string_view kHostPlainKeys = " ',-./0123456789;=[\\]`";
inline constexpr std::string_view kHostShiftedKeys = " \"<_>?)!@#$%^&*(:+{|}~";
static_assert(kHostPlainKeys.size() == kHostShiftedKeys.size());

inline int32_t host_key_code(int key, int modifiers, bool caps_lock) {
    bool shift = modifiers & GLFW_MOD_SHIFT;
    if (key >= GLFW_KEY_A && key <= GLFW_KEY_Z) {
        if (modifiers & GLFW_MOD_CONTROL) return key - GLFW_KEY_A + 1;
        return shift || caps_lock ? key : key - 'A' + 'a';
    }
    for (const HostSpecialKey &special : kHostSpecialKeys) {
        if (special.key == key) return special.code;
    }
    size_t printable = key > 0 && key < 128 ? kHostPlainKeys.find(char(key)) : std::string_view::npos;
    if (printable == std::string_view::npos) return 0;
    return shift ? kHostShiftedKeys[printable] : key;
}

// Caps Lock reports whether it is on, every other key whether it is down. Until a key is let go it keeps the
// code of its press, whatever else is pressed meanwhile. Keys that share a code are up when all of them are.
inline HostKey host_key(HostInput *input, int key, int action, int modifiers) {
    if (key == GLFW_KEY_UNKNOWN) return {};
    bool pressed = action != GLFW_RELEASE;
    if (key == GLFW_KEY_CAPS_LOCK) {
        if (pressed) input->caps_lock = !input->caps_lock;
        return {fCapsLock, input->caps_lock};
    }
    int32_t &held = input->held[key];
    if (pressed) {
        if (!held) held = host_key_code(key, modifiers, input->caps_lock);
        return {held, true};
    }
    int32_t code = std::exchange(held, 0);
    return {std::ranges::count(input->held, code) ? 0 : code, false};
}
