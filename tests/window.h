// A real window for tests, on a virtual display of their own: they look at pixels, click and type, whatever
// else the machine shows.
#pragma once

#include <GL/glew.h>
#include <GLFW/glfw3.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <sys/prctl.h>
#include <unistd.h>
#include <utility>

// Starts an X server, which ends with this process. The first call decides on its size.
inline void StartDisplay(const std::string &size = "1920x1080") {
    static bool has_started = false;
    if (std::exchange(has_started, true)) return;
    unsetenv("XAUTHORITY"); // of the user's own display
    int answer[2];
    if (pipe(answer) != 0) abort();
    pid_t parent = getpid();
    if (fork() == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL); // now and then it sleeps over a SIGTERM
        if (getppid() != parent) _exit(0);
        std::string descriptor = std::to_string(answer[1]);
        freopen("/dev/null", "w", stdout); // or whoever reads what tests print would wait for the server, too
        freopen("/dev/null", "w", stderr);
        execlp("Xvfb", "Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", (size + "x24").c_str(),
               "-noreset", "-nolisten", "tcp", nullptr);
        _exit(1);
    }
    close(answer[1]);
    // The server writes its number once it takes connections.
    std::string display = ":";
    for (char digit; read(answer[0], &digit, 1) == 1 && digit != '\n';) display += digit;
    close(answer[0]);
    if (display == ":") {
        fputs("No virtual display starts: install the package xvfb.\n", stderr);
        exit(1);
    }
    setenv("DISPLAY", display.c_str(), 1);
}

// The window's context is current from then on.
inline GLFWwindow *OpenWindow(int api = GLFW_OPENGL_API, int major = 3, int minor = 3) {
    StartDisplay();
    glfwInit();
    glfwWindowHint(GLFW_CLIENT_API, api);
    glfwWindowHint(GLFW_CONTEXT_VERSION_MAJOR, major);
    glfwWindowHint(GLFW_CONTEXT_VERSION_MINOR, minor);
    if (api == GLFW_OPENGL_API && major >= 3) {
        glfwWindowHint(GLFW_OPENGL_FORWARD_COMPAT, GLFW_TRUE);
        glfwWindowHint(GLFW_OPENGL_PROFILE, GLFW_OPENGL_CORE_PROFILE);
    }
    GLFWwindow *window = glfwCreateWindow(64, 64, "test", nullptr, nullptr);
    glfwMakeContextCurrent(window);
    return window;
}
