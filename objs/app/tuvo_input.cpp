#include "objs/app/tuvo_input.h"

#include "objs/app/tuvo_app.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/math/tuvo_vector.h"

#include <cstring>

static constexpr float kFreeTouch = -1;

static void free_touches() {
    for (Touche &touch : app_input.touches) {
        touch = {};
        touch.app_time = kFreeTouch;
    }
}

void app_clear_input() {
    app_event = {};
    app_input = {};
    free_touches();
}

static int32_t app_touch_count() {
    int32_t count = 0;
    for (const Touche &touch : app_input.touches) count += touch.app_time != kFreeTouch;
    return count;
}

// -1 when none is taken; of equally near ones the last.
static int32_t app_nearest_touch(vec2 place, int32_t modifier = kAnyTouch) {
    float best = 1e9f;
    int32_t nearest = -1;
    for (int32_t i = 0; i < int32_t(std::size(app_input.touches)); ++i) {
        const Touche &touch = app_input.touches[i];
        bool is_meant = modifier == kAnyTouch || touch.modifier == modifier;
        if (touch.app_time == kFreeTouch || !is_meant) continue;
        float distance = VecDistance(place, touch.location);
        if (distance <= best) best = distance, nearest = i;
    }
    return nearest;
}

// When every slot is taken, all presses so far are dropped.
static uint8_t take_touch() {
    if (app_touch_count() == int32_t(std::size(app_input.touches))) free_touches();
    uint8_t slot = 0;
    while (app_input.touches[slot].app_time != kFreeTouch) ++slot;
    return slot;
}

void AppTouchesBegan(float x, float y, int32_t tap_count, int32_t modifier) {
    ProfilerZone zone("AppTouchesBegan");
    uint8_t slot = take_touch();
    app_input.touches[slot] = {
        .start = {x, y}, .location = {x, y}, .app_time = app_run.stats.app_time, .modifier = modifier};
    app_event.tap_count = tap_count;
    app_event.touche_count = app_touch_count();
    app_raise(kOnTouchesBegan, {kThisTouche, slot});
}

void AppTouchesMoved(float x, float y, int32_t tap_count) {
    ProfilerZone zone("AppTouchesMoved");
    vec2 place = {x, y};
    int32_t slot = app_nearest_touch(place);
    if (slot < 0) return;
    vec2 from = app_input.touches[slot].location;
    for (Touche &touch : app_input.touches) { // a mouse takes all its buttons along
        if (touch.app_time == kFreeTouch || touch.location != from) continue;
        touch.delta = place - from;
        touch.location = place;
    }
    app_event.tap_count = tap_count;
    app_raise(kOnTouchesMoved, {kThisTouche, uint8_t(slot)});
}

// The delta points back to where the touch came from, and the count still holds the touch that ends.
void AppTouchesEnded(float x, float y, int32_t tap_count, int32_t modifier) {
    ProfilerZone zone("AppTouchesEnded");
    vec2 place = {x, y};
    int32_t slot = app_nearest_touch(place, modifier);
    if (slot < 0) return;
    Touche &touch = app_input.touches[slot];
    touch.delta = touch.location - place;
    touch.location = place;
    app_event.tap_count = tap_count;
    app_event.touche_count = app_touch_count();
    touch.app_time = kFreeTouch;
    app_raise(kOnTouchesEnded, {kThisTouche, uint8_t(slot)});
}

void AppKeyboard(int32_t code, bool pressed) {
    ProfilerZone zone("AppKeyboard");
    if (code >= 0 && code < int32_t(std::size(app_input.keys))) {
        Key &key = app_input.keys[code];
        if (key.pressed != pressed) key = {app_run.stats.app_time, pressed};
    }
    app_event.key_code = code;
    app_event.key_pressed = pressed;
    app_raise(kOnKeyboard);
}

void AppGamepad(uint8_t id, const char *name, float axis0, float axis1, float axis2, float axis3, float axis4,
                float axis5, uint32_t buttons) {
    if (id >= std::size(app_input.gamepads)) return;
    ProfilerZone zone("AppGamepad");
    Gamepad &gamepad = app_input.gamepads[id];
    Prelude prelude = {kThisGamepad, id};
    app_prelude = prelude; // without a listener too, for scripts that dispatch events themselves
    app_event.gamepad_index = id;

    char known_name[sizeof gamepad.name];
    utils_copy_text(known_name, name ? name : "");
    if (strcmp(known_name, gamepad.name) != 0) {
        utils_copy_text(gamepad.name, known_name);
        app_raise(kOnGamepad, prelude);
    }
    if (!*gamepad.name) return;
    gamepad.axis0 = axis0;
    gamepad.axis1 = axis1;
    gamepad.axis2 = axis2;
    gamepad.axis3 = axis3;
    gamepad.axis4 = axis4;
    gamepad.axis5 = axis5;
    app_raise(kOnGamepadAxis, prelude);
    gamepad.button_mask = buttons;
    app_raise(kOnGamepadButtons, prelude);
}

bool AppIsGamepad(uint8_t id) { return id < std::size(app_input.gamepads) && *app_input.gamepads[id].name; }
