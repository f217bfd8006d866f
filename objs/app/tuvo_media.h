// What is heard of the App's scenes: the listener. And the sounds and films that start and wait with the App.
#pragma once

#include "objs/object/tuvo_object.h"

// Where sound is heard from.
struct AppListener {
    RefOf<Object> object; // without one everything is silent
    float gain = 0;
    float meters_per_unit = 0; // of the world
    vec3 velocity;
    vec3 last_position;         // from which the velocity follows; all 0 when there is none yet
    bool auto_velocity = false; // follows from how the object moves
    bool mute = false;
};

void AppSetListener(Object *object); // null for none
void AppSetListenerVelocity(AppListener *listener, vec3 velocity);

void AppMediaUpdate();

void AppUpdateFilms(); // shows the frames that fall due

void AppRewindFilms(); // those that play by themselves
void AppAutoPlay();    // those that have been set to since they were loaded, and sounds
void AppPauseMedia();  // all that plays, until the App
void AppResumeMedia(); // plays again
