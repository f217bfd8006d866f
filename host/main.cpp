// The executable: opens the window, plays the project "Untitled.tvb" of the working folder in it and hands
// the window's input to the App.
#include "host/host_input.h"
#include "objs/app/tuvo_app.h"
#include "objs/gfx/tuvo_gfx.h"
#include "wrap/tuvo_modules.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

static HostInput input;
static double middle_x, middle_y; // where GLFW has put the mouse: it tells no move to there

static void host_frame(GLFWwindow *window) {
    GfxFrameBegin();
    AppTick(0);
    AppUpdate();
    AppDraw();
    GfxFrameEnd();
    glfwSwapBuffers(window);
}

static void host_cursor_pos_callback(GLFWwindow *, double x, double y) {
    input.mouse_x = x;
    input.mouse_y = y;
    vec2 place = host_position(input, x, y);
    AppTouchesMoved(place.x, place.y, input.tap_count);
}

// Asked, GLFW says where the mouse is by now: in a slow frame that isn't where it clicked.
static void host_mouse_button_callback(GLFWwindow *window, int button, int action, int) {
    double x, y;
    glfwGetCursorPos(window, &x, &y);
    if (x == middle_x && y == middle_y && (x != input.mouse_x || y != input.mouse_y))
        host_cursor_pos_callback(window, x, y);
    vec2 place = host_position(input, input.mouse_x, input.mouse_y);
    if (action == GLFW_RELEASE) {
        AppTouchesEnded(place.x, place.y, input.tap_count, button);
    } else {
        AppTouchesBegan(place.x, place.y, host_press(&input, glfwGetTime()), button);
    }
}

static void host_key_callback(GLFWwindow *, int key, int, int action, int modifiers) {
    HostKey typed = host_key(&input, key, action, modifiers);
    if (typed.code) AppKeyboard(typed.code, typed.pressed);
    if (key == GLFW_KEY_ESCAPE) AppStop();
}

static void host_framebuffer_size_callback(GLFWwindow *, int width, int height) {
    if (host_resize(&input, width, height)) GfxResize(width, height);
}

static void host_poll_gamepad(int id) {
    if (!glfwJoystickPresent(id)) {
        if (AppIsGamepad(uint8_t(id))) AppGamepad(uint8_t(id), "", 0, 0, 0, 0, 0, 0, 0);
        return;
    }
    int count;
    float axes[6] = {};
    const float *reported = glfwGetJoystickAxes(id, &count);
    std::copy_n(reported, std::min(count, 6), axes);
    const unsigned char *buttons = glfwGetJoystickButtons(id, &count);
    uint32_t pressed = 0;
    for (int i = 0; i < count; ++i) pressed |= uint32_t(buttons[i] == GLFW_PRESS) << i % 32;
    AppGamepad(uint8_t(id), glfwGetJoystickName(id), axes[0], axes[1], axes[2], axes[3], axes[4], axes[5],
               pressed);
}

// Null after telling why there is no window.
static GLFWwindow *host_open_window() {
    GLFWmonitor *monitor = glfwInit() ? glfwGetPrimaryMonitor() : nullptr;
    GLFWwindow *window = nullptr;
    if (const GLFWvidmode *mode = monitor ? glfwGetVideoMode(monitor) : nullptr) {
        const int hints[][2] = {
            {GLFW_REFRESH_RATE, mode->refreshRate},
            {GLFW_RED_BITS, mode->redBits},
            {GLFW_GREEN_BITS, mode->greenBits},
            {GLFW_BLUE_BITS, mode->blueBits},
            {GLFW_ALPHA_BITS, 8},
            {GLFW_DEPTH_BITS, 24},
            {GLFW_STENCIL_BITS, 8},
            {GLFW_SAMPLES, 4},
            {GLFW_CONTEXT_VERSION_MAJOR, 3},
            {GLFW_CONTEXT_VERSION_MINOR, 3},
            {GLFW_OPENGL_FORWARD_COMPAT, GLFW_TRUE},
            {GLFW_OPENGL_PROFILE, GLFW_OPENGL_CORE_PROFILE},
        };
        for (auto [hint, value] : hints) glfwWindowHint(hint, value);
        window = glfwCreateWindow(input.width, input.height, "Wexla", monitor, nullptr);
    }
    if (!window) {
        const char *reason = nullptr;
        bool is_old = glfwGetError(&reason) == GLFW_VERSION_UNAVAILABLE;
        fprintf(stderr, "Wexla can't open its window: %s%s\n", is_old ? "it needs OpenGL 3.3. " : "",
                reason ? reason : "no monitor is connected");
    }
    return window;
}

static void host_close_window() {
#ifdef __SANITIZE_ADDRESS__
    __lsan_do_leak_check(); // once the driver is unloaded, its own memory looks lost
#endif
    glfwTerminate();
}

// Where whoever starts the game has closed them, the log would go to what is opened next, such as the
// display.
static void host_open_standard_files() {
    int file;
    do file = open("/dev/null", O_RDWR);
    while (file >= 0 && file <= STDERR_FILENO);
    close(file);
}

static volatile sig_atomic_t end_signal; // from the terminal, "kill" or the end of the session

// The display gets its mode back then. Where a script hangs, the alarm ends the process, or a second Ctrl+C.
static void host_end_by_signals() {
    struct sigaction action = {}, before;
    action.sa_handler = [](int signal) {
        if (!end_signal) alarm(10);
        end_signal = signal;
    };
    for (int signal : {SIGINT, SIGTERM, SIGHUP}) {
        action.sa_flags = SA_RESTART;
        if (signal == SIGINT) action.sa_flags |= SA_RESETHAND; // others may come twice
        if (sigaction(signal, nullptr, &before) == 0 && before.sa_handler != SIG_IGN)
            sigaction(signal, &action, nullptr);
    }
    signal(SIGPIPE, [](int) {}); // whoever reads the log may go away
}

int main(int, char **arguments) {
    host_open_standard_files();
    GLFWwindow *window = host_open_window();
    if (!window) {
        glfwTerminate();
        return 1;
    }
    glfwGetCursorPos(window, &middle_x, &middle_y);
    glfwMakeContextCurrent(window);
    glfwSwapInterval(1);
    glfwSetMouseButtonCallback(window, host_mouse_button_callback);
    glfwSetCursorPosCallback(window, host_cursor_pos_callback);
    glfwSetKeyCallback(window, host_key_callback);
    glfwSetFramebufferSizeCallback(window, host_framebuffer_size_callback);
    glfwSetWindowRefreshCallback(window, host_frame);

    host_end_by_signals();
    AppInit(arguments[0]);
    int width, height;
    glfwGetFramebufferSize(window, &width, &height);
    host_framebuffer_size_callback(window, width, height);
    glfwGetCursorPos(window, &input.mouse_x, &input.mouse_y);
    atexit(host_close_window); // an error in a script ends the process, and the display gets its mode back
    AppStart("Untitled.tvb", nullptr);
    bool opened = AppHasProject();
    while (AppIsRunning() && !glfwWindowShouldClose(window) && !end_signal) {
        glfwPollEvents();
        // Games know two gamepads, by these numbers: a second player's is 2, whatever is plugged in as 1.
        for (int id : {0, 2}) host_poll_gamepad(id);
        host_frame(window);
    }
    AppExit();
    host_close_window();
    if (end_signal) { // only a game that ends by it ends the shell's loop that plays it, too
        fflush(nullptr);
        signal(end_signal, SIG_DFL);
        raise(end_signal);
    }
    return opened ? 0 : 1;
}
