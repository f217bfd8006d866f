// The App with all its layers, in a window of its own.
#pragma once

#include "objs/app/tuvo_app.h"
#include "objs/app/tuvo_input.h"
#include "objs/lvm/tuvo_lvm.h"
#include "tests/script.h"
#include "tests/window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <vector>

// Notes the events that the App raises.
struct AppTest : testing::Test {
    AppTest() {
        testing::internal::CaptureStderr();
        AppInit("bin\\Wexla");
        events.clear();
        listen();
    }
    ~AppTest() override {
        AppExit();
        glfwDestroyWindow(window);
        testing::internal::GetCapturedStderr();
    }
    static void listen() {
        for (int event = 0; event < kEventCount; ++event) {
            ListAdd(&app->handler.callbacks,
                    new EventCallback{event, [] { events.push_back(app_event.type); }});
        }
    }
    std::vector<int> raised() { return std::exchange(events, {}); }

    static std::string run(const std::string &code) { return RunScript(lvm->state, code); }

    GLFWwindow *window = OpenWindow();
    inline static std::vector<int> events;
};
