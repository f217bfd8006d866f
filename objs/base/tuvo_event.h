// The event block: how every event hands its details to scripts. Whoever raises an event writes the fields
// that concern it; each listening thread gets a copy of the block as its global "event". Fields keep what the
// latest event left in them.
#pragma once

#include "objs/base/tuvo_ref.h"
#include "objs/math/tuvo_types.h"

struct Action;
struct ActionClip;
struct ActionController;
struct Actor;
struct Camera;
struct Channel;
struct Collider;
struct Material;
struct Object;
struct ParticleEmitter;
struct Particles;
struct PhysicMaterial;
struct PhysicObject;
struct RenderLayer;
struct Scene;
struct Sensor;
struct Sequence;
struct Strip;
struct Video;

// Whose scripts hear of it, and when. An object's scripts hear of its kind and its body, too.
enum EventType : int32_t {
    // App: the project is open.
    kOnStart,
    // App, Object, Video, ParticleEmitter, Action, Channel, Sequence: it, or the object's sound or effect,
    // stops.
    kOnStop,
    // App: a scene joins those that play; "this" is the scene.
    kOnLoad,
    // App: a scene has left them.
    kOnUnload,
    // Object: its first update begins. ParticleEmitter: particles were born.
    kOnCreate,
    // Object: it is about to end. ParticleEmitter: particles have ended.
    kOnDestroy,
    // App, Scene, Object, Material: before it is drawn, a camera before each layer that looks through it.
    kOnDraw,
    // App, Scene, Object, Material: after that.
    kOnDisplay,
    // App, Scene, Object, ParticleEmitter, Action, Channel, ActionController, Sequence: at every update.
    kOnUpdate,
    // Scene: before each of its layers. Object: before its camera's target gets a picture, or its bones'
    // rules work.
    kOnBegin,
    // Scene, Object: after that.
    kOnEnd,
    // App, Object, Video, ParticleEmitter, Action, Channel, Sequence: it, or the object's sound or effect,
    // plays.
    kOnPlay,
    // App, Object, Video, ParticleEmitter, Action, Channel, Sequence: it pauses.
    kOnPause,
    // App, Object, Video, ParticleEmitter, Action, Channel, Sequence: it goes on after a pause.
    kOnResume,
    // Channel: it passes one of its actuators.
    kOnActuator,
    // Object: somebody comes into its region; event.actor says who. ActionController: a state begins.
    kOnEnter,
    // ActionController: at every update, for the state that each layer is in.
    kOnState,
    // Object: somebody has left its region. ActionController: a state ends.
    kOnLeave,
    // Object: at every update, for each who is in its region.
    kOnOverlay,
    // Object: in every step, for each body whose box overlaps that of its own.
    kOnOverlap,
    // Object: the same, after their contacts were looked for, even if there are none.
    kOnCollide,
    // Object: its body touches another one, if it has material_callback. ParticleEmitter: a particle meets a
    // body.
    kOnContact,
    // Object: at every update in which its ray meets something.
    kOnHit,
    // Object: what its sensor finds has changed, unless nothing is left.
    kOnProximity,
    // Scene: an object joins it.
    kOnAdd,
    // Scene: an object is about to leave it.
    kOnRemove,
    // Strip: its script's time has come.
    kOnTrigger,
    // App: a finger or a mouse button goes down; "this" is the Touche.
    kOnTouchesBegan,
    // App: the mouse or a finger moves.
    kOnTouchesMoved,
    // App: it goes up.
    kOnTouchesEnded,
    // App: never here; devices without such a sensor don't raise it.
    kOnAccelerometer,
    // App: likewise.
    kOnGyroscope,
    // App: a gamepad comes or goes; "this" is the Gamepad.
    kOnGamepad,
    // App: in every frame, for each gamepad.
    kOnGamepadAxis,
    // App: likewise, once its buttons are known.
    kOnGamepadButtons,
    // App: a key goes down or up; see event.key_code and event.key_pressed.
    kOnKeyboard,
    kOnIgnoreNotResponding, // never raised: scripts with this bit are exempt from the watchdog
    kEventCount
};

// Two PhysicObjects that met, and the point at which they touch if the event is about one. Zero otherwise.
struct WorldContact {
    RefOf<PhysicObject> physicobject0, physicobject1;
    RefOf<PhysicMaterial> physicmaterial0, physicmaterial1;
    RefOf<Collider> collider0, collider1;
    vec3 point, normal;        // in the world, on the second
    vec3 local0, local1;       // the point in the space of each
    float distance = 0;        // negative while they penetrate; of two that only met, between their objects
    int32_t lifetime = 0;      // in steps
    float applied_impulse = 0; // in the last one
};

// What an event is about: nothing between events.
struct EventRecords {
    RefOf<Object> object;
    RefOf<Sensor> sensor;
    RefOf<Actor> actor;       // that a region tells of
    RefOf<Material> material; // that draws
    RefOf<ParticleEmitter> particleemitter;
    RefOf<Particles> particles; // of the emitter, where it plays
    RefOf<Action> action;
    RefOf<Channel> channel;
    int32_t actuator_index = -1; // in the channel's list
    RefOf<ActionController> actioncontroller;
    RefOf<ActionClip> actionclip;
    RefOf<Sequence> sequence;
    RefOf<Strip> strip;
    RefOf<Video> video;
};

// What an event raised inside another one puts back when it is over.
struct EventSubject : EventRecords {
    int32_t type = 0; // the event's number while it is dispatched, -1 afterwards
    uint8_t material_pass = 0;
    uint8_t framebuffer_pass = 0; // of a layer into its camera's target
    int32_t face = -1;            // of the picture that a probe takes
    int32_t lod_index = 0;
    RefOf<Scene> scene;
    RefOf<RenderLayer> renderlayer;
    RefOf<Camera> camera; // that the latest render layer drew through
};

struct AppEvent : EventSubject {
    WorldContact contact; // only while it is told
    int32_t tap_count = 0;
    int32_t touche_count = 0; // busy slots, at the latest press or release
    uint8_t gamepad_index = 0;
    int32_t key_code = 0;
    bool key_pressed = false;
};

struct Touche {
    vec2 start, location, delta;
    double app_time = 0; // of the press; -1 once the slot is free again
    int32_t modifier = 0;
};

struct Gamepad {
    char name[32] = ""; // nil to scripts while none is connected
    float axis0 = 0, axis1 = 0, axis2 = 0, axis3 = 0, axis4 = 0, axis5 = 0;
    uint32_t button_mask = 0;
};

struct Key {
    double app_time = 0; // of its latest change
    bool pressed = false;
};

// What scripts ask the App for, rather than reading it from an event.
struct AppInput {
    Touche touches[5];
    Gamepad gamepads[4];
    Key keys[350];
};

// What the global "this" is set to before an event runs.
enum PreludeSelector : uint8_t {
    kThisApp,
    kThisScene,
    kThisRenderLayer,
    kThisObject,
    kThisSensor,
    kThisMaterial,
    kThisVideo,
    kThisParticleEmitter,
    kThisAction,
    kThisChannel,
    kThisActionController,
    kThisActionClip,
    kThisSequence,
    kThisStrip,
    kThisAccelerometer,
    kThisGyroscope,
    kThisTouche, // this and the next: a copy of the slot
    kThisGamepad,
};

struct Prelude {
    Prelude(PreludeSelector chosen = kThisApp, uint8_t slot = 0) : selector(chosen), slot(slot) {}

    PreludeSelector selector;
    uint8_t slot; // of the touch or the gamepad
};

extern AppEvent app_event;
extern AppInput app_input;
extern Prelude app_prelude;       // of the next dispatch
extern uint32_t event_dispatches; // under way, one inside the other
