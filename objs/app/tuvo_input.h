// The player's input. It is kept in slots, for scripts that ask the App for it, and raised as events of the
// App. Positions are fractions of the window.
#pragma once

#include "objs/base/tuvo_event.h"

// What keys that type nothing are called; the others have the code of their character.
enum KeyCode : int32_t {
    fShift = 1 << 8,
    fCtrl = 1 << 9,
    fAlt = 1 << 10,
    fCommand = 1 << 11,
    fCapsLock = 1 << 12,
    fArrowUp = 1 << 13,
    fArrowDown = 1 << 14,
    fArrowLeft = 1 << 15,
    fArrowRight = 1 << 16,
    fPageUp = 1 << 17,
    fPageDown = 1 << 18,
    fHome = 1 << 19,
    fEnd = 1 << 20,
    fEject = 1 << 21,
};

inline constexpr int32_t kAnyTouch = -1;

// A press takes a touch slot; moves and releases go to the nearest one that is taken. The buttons of a mouse
// are touches at one place: they move together, and a release says by the modifier which of them it was.
void AppTouchesBegan(float x, float y, int32_t tap_count, int32_t modifier);
void AppTouchesMoved(float x, float y, int32_t tap_count);
void AppTouchesEnded(float x, float y, int32_t tap_count, int32_t modifier = kAnyTouch);

void AppKeyboard(int32_t code, bool pressed);

// An empty name reports that the gamepad is gone; its slot keeps the last axes and buttons.
void AppGamepad(uint8_t id, const char *name, float axis0, float axis1, float axis2, float axis3, float axis4,
                float axis5, uint32_t buttons);
bool AppIsGamepad(uint8_t id);

void app_clear_input(); // and the event block
