#include "objs/camera/tuvo_camera.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/camera/tuvo_framebuffer.h"

static const ScriptMember kCamera[] = {
    reference("object", &Camera::object),
    copy("frustum", &Camera::frustum, kReadOnly),
    copy("view_matrix", &Camera::view_matrix, kReadOnly),
    copy("position", &Camera::position, kReadOnly),
    copy("direction", &Camera::direction, kReadOnly),
    number("fov", &Camera::fov).saved(),
    number("zoom", &Camera::zoom).saved(),
    property("ortho_preset", "OrthoPreset", &Camera::ortho_preset, CameraSetOrthoPreset).saved(),
    view("ortho", &Camera::ortho).saved(),
    number("clip_start", &Camera::clip_start).saved(),
    number("clip_end", &Camera::clip_end).saved(),
    property("lens_type", "LensType", CameraGetLensType, CameraSetLensType),
    view("projection_matrix", &Camera::projection_matrix),
    reference("framebuffer", &Camera::framebuffer).saved(CameraWriteFrameBuffer),
    method("UpdateProjection", CameraUpdateProjection),
    method("UpdateFrustum", CameraUpdateFrustum),
    method("AddFrameBuffer", CameraAddFrameBuffer),
    method("RemoveFrameBuffer", CameraRemoveFrameBuffer),
};

static const ScriptMember kOrtho[] = {
    number("left", &Ortho::left).saved(),
    number("right", &Ortho::right).saved(),
    number("top", &Ortho::top).saved(),
    number("bottom", &Ortho::bottom).saved(),
};

static const ScriptClass kClasses[] = {
    script_class<Camera>("Camera", kCamera, kQuiet),
    script_class<Ortho>("Ortho", kOrtho),
};

static const ScriptConstant kLensType[] = {
    {"kPerspective", kPerspective},
    {"kOrthographic", kOrthographic},
    {"kProjection", kProjection},
};
static const ScriptConstant kOrthoPreset[] = {
    {"kScreenRatio", kScreenRatio},
    {"kFullscreen2d", kFullscreen2d},
    {"kManualQuad", kManualQuad},
};
static const ScriptGroup kGroups[] = {
    {"_kLensType", "LensType", kLensType},
    {"_kOrthoPreset", "OrthoPreset", kOrthoPreset},
};

extern const ScriptModule kCameraModule = {.name = "Camera", .classes = kClasses, .groups = kGroups};
