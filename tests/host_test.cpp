#include "host/host_input.h"

#include <gtest/gtest.h>

TEST(HostInput, KeysGiveTheCodesThatTheyTypeOrTheirFlag) {
    constexpr int kControl = GLFW_MOD_CONTROL, kShift = GLFW_MOD_SHIFT;
    struct {
        int key, modifiers;
        bool caps_lock;
        int32_t code;
    } cases[] = {
        {GLFW_KEY_A, 0, false, 'a'},
        {GLFW_KEY_Z, kShift, false, 'Z'},
        {GLFW_KEY_A, 0, true, 'A'},
        {GLFW_KEY_A, kShift, true, 'A'},
        {GLFW_KEY_A, kControl | kShift, true, 1},
        {GLFW_KEY_Z, kControl, false, 26},
        {GLFW_KEY_SPACE, kShift, false, ' '},
        {GLFW_KEY_0, 0, true, '0'},
        {GLFW_KEY_0, kShift, false, ')'},
        {GLFW_KEY_1, kShift, false, '!'},
        {GLFW_KEY_9, kShift, false, '('},
        {GLFW_KEY_APOSTROPHE, kShift, false, '"'},
        {GLFW_KEY_BACKSLASH, 0, false, '\\'},
        {GLFW_KEY_BACKSLASH, kShift, false, '|'},
        {GLFW_KEY_GRAVE_ACCENT, kShift, false, '~'},
        {GLFW_KEY_ENTER, kShift, false, 10},
        {GLFW_KEY_KP_ENTER, 0, false, 13},
        {GLFW_KEY_DELETE, 0, false, 127},
        {GLFW_KEY_RIGHT_SHIFT, kShift, false, 256},
        {GLFW_KEY_UP, 0, false, 8192},
        {GLFW_KEY_END, 0, false, 1048576},
        {GLFW_KEY_F1, 0, false, 0},
        {GLFW_KEY_KP_5, 0, false, 0},
        {GLFW_KEY_WORLD_1, 0, false, 0},
        {GLFW_KEY_UNKNOWN, 0, false, 0},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(host_key_code(c.key, c.modifiers, c.caps_lock), c.code) << "key " << c.key;
    }
}

TEST(HostInput, CapsLockReportsItsStateAndChangesAtEveryPressAndRepeat) {
    HostInput input;
    const std::pair<int, bool> steps[] = {
        {GLFW_PRESS, true}, {GLFW_REPEAT, false}, {GLFW_REPEAT, true}, {GLFW_RELEASE, true}};
    for (auto [action, on] : steps) {
        HostKey key = host_key(&input, GLFW_KEY_CAPS_LOCK, action, 0);
        EXPECT_EQ(key.code, fCapsLock);
        EXPECT_EQ(key.pressed, on);
    }
    EXPECT_EQ(host_key(&input, GLFW_KEY_A, GLFW_PRESS, 0).code, 'A');
}

TEST(HostInput, QuickPressesCountUp) {
    HostInput input;
    const std::pair<double, int32_t> presses[] = {{5, 1}, {5.2, 2}, {5.4, 3}, {5.8, 1}};
    for (auto [time, taps] : presses) EXPECT_EQ(host_press(&input, time), taps) << "at " << time;
}

TEST(HostInput, AWindowWithoutAFramebufferKeepsTheLastSize) {
    HostInput input;
    EXPECT_TRUE(host_resize(&input, 1280, 720));
    EXPECT_FALSE(host_resize(&input, 0, 0));
    EXPECT_EQ(input.width, 1280);
    EXPECT_EQ(input.height, 720);
}
