#include "objs/app/tuvo_app.h"
#include "objs/app/tuvo_input.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kAppStats[] = {
    number("fps", &AppStats::fps, kReadOnly),
    number("frame", &AppStats::frame, kReadOnly),
    number("frame_time", &AppStats::frame_time, kReadOnly),
    number("delta_time", &AppStats::delta_time),
    number("app_time", &AppStats::app_time),
    number("time_scale", &AppStats::time_scale),
    number("last_sync", &AppStats::last_sync),
};

static Object *get_object(AppListener *listener) { return listener->object; }

static void set_object(AppListener *, Object *object) { AppSetListener(object); }

static bool get_auto_velocity(AppListener *listener) { return listener->auto_velocity; }

static void set_auto_velocity(AppListener *listener, bool automatic) {
    if (automatic && !listener->auto_velocity) listener->velocity = listener->last_position = {};
    listener->auto_velocity = automatic;
}

static const ScriptMember kAppListener[] = {
    number("gain", &AppListener::gain).saved(),
    number("meters_per_unit", &AppListener::meters_per_unit).saved(),
    property("auto_velocity", "bool", get_auto_velocity, set_auto_velocity).saved(),
    property("object", "Object *", get_object, set_object),
    live("velocity", "applistener_velocity", &AppListener::velocity, AppSetListenerVelocity),
    number("mute", &AppListener::mute),
};

// Reserved for devices that have such sensors.
static vec3 no_reading(AppEvent *) { return {}; }

static const ScriptMember kAppEvent[] = {
    number("type", &AppEvent::type, kReadOnly),
    number("material_pass", &AppEvent::material_pass, kReadOnly),
    number("framebuffer_pass", &AppEvent::framebuffer_pass, kReadOnly),
    reference("scene", &AppEvent::scene),
    reference("renderlayer", &AppEvent::renderlayer),
    reference("camera", &AppEvent::camera),
    reference("object", &AppEvent::object),
    reference("actor", &AppEvent::actor),
    reference("sensor", &AppEvent::sensor),
    number("lod_index", &AppEvent::lod_index, kReadOnly),
    number("face", &AppEvent::face, kReadOnly),
    reference("material", &AppEvent::material),
    reference("particleemitter", &AppEvent::particleemitter),
    reference("particles", &AppEvent::particles),
    reference("action", &AppEvent::action),
    reference("channel", &AppEvent::channel),
    number("actuator_index", &AppEvent::actuator_index, kReadOnly),
    reference("actioncontroller", &AppEvent::actioncontroller),
    reference("actionclip", &AppEvent::actionclip),
    reference("sequence", &AppEvent::sequence),
    reference("strip", &AppEvent::strip),
    reference("video", &AppEvent::video),
    view("contact", &AppEvent::contact, kReadOnly),
    number("touche_count", &AppEvent::touche_count, kReadOnly),
    property("accelerometer", no_reading),
    property("gyroscope", no_reading),
    number("gamepad_index", &AppEvent::gamepad_index, kReadOnly),
    number("key_pressed", &AppEvent::key_pressed, kReadOnly),
    number("key_code", &AppEvent::key_code),
    number("tap_count", &AppEvent::tap_count),
};

static const ScriptMember kTouche[] = {
    copy("start", &Touche::start, kReadOnly),         copy("location", &Touche::location, kReadOnly),
    copy("delta", &Touche::delta, kReadOnly),         number("app_time", &Touche::app_time, kReadOnly),
    number("modifier", &Touche::modifier, kReadOnly),
};

static const char *get_name(Gamepad *gamepad) { return *gamepad->name ? gamepad->name : nullptr; }

static bool is_button_pressed(Gamepad *gamepad, uint8_t index) {
    return index < 32 && gamepad->button_mask >> index & 1;
}

static const ScriptMember kGamepad[] = {
    method("IsButtonPressed", is_button_pressed),
    number("button_mask", &Gamepad::button_mask, kReadOnly),
    number("axis0", &Gamepad::axis0, kReadOnly),
    number("axis1", &Gamepad::axis1, kReadOnly),
    number("axis2", &Gamepad::axis2, kReadOnly),
    number("axis3", &Gamepad::axis3, kReadOnly),
    number("axis4", &Gamepad::axis4, kReadOnly),
    number("axis5", &Gamepad::axis5, kReadOnly),
    property("name", get_name),
};

static const ScriptMember kKey[] = {
    number("app_time", &Key::app_time, kReadOnly),
    number("pressed", &Key::pressed, kReadOnly),
};

static const ScriptClass kClasses[] = {
    script_class<AppEvent>("AppEvent", kAppEvent),
    script_class<AppListener>("AppListener", kAppListener, kZeroIsFalse),
    script_class<AppStats>("AppStats", kAppStats),
    script_class<Touche>("Touche", kTouche),
    script_class<Gamepad>("Gamepad", kGamepad),
    script_class<Key>("Key", kKey),
};

static const ScriptConstant kKeyCode[] = {
    {"fShift", fShift},
    {"fCtrl", fCtrl},
    {"fAlt", fAlt},
    {"fCommand", fCommand},
    {"fCapsLock", fCapsLock},
    {"fArrowUp", fArrowUp},
    {"fArrowDown", fArrowDown},
    {"fArrowLeft", fArrowLeft},
    {"fArrowRight", fArrowRight},
    {"fPageUp", fPageUp},
    {"fPageDown", fPageDown},
    {"fHome", fHome},
    {"fEnd", fEnd},
    {"fEject", fEject},
};
static const ScriptConstant kState[] = {
    {"kStop", kStop}, {"kPlay", kPlay}, {"kPause", kPause}, {"kStep", kStep}};
static const ScriptConstant kOrientation[] = {
    {"kPortrait", 0}, {"kFlipped", 180}, {"kLandscapeRight", 90}, {"kLandscapeLeft", -90}};

static const ScriptGroup kGroups[] = {
    {"_fKeyCode", "KeyCode", kKeyCode},
    {"_kState", "State", kState},
    {"_kOrientation", "Orientation", kOrientation},
};

extern const ScriptModule kApplicationModule = {
    .name = "Application", .classes = kClasses, .groups = kGroups};
