#include "objs/sensor/tuvo_region.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_subsceneaccess.h"

static const ScriptMember kActor[] = {
    reference("object", &Actor::object),
    number("state", &Actor::state, kReadOnly),
    number("interior", &Actor::interior, kReadOnly),
    number("isinside", &Actor::isinside, kReadOnly),
    number("time_stamp", &Actor::time_stamp),
};

static void write_color(const Region *region, LuaText *text) {
    LuaTextPrint(text, "--{{\nrgn.color=%v\n--}}\n", region->color);
}

static void write_shape(const Region *region, LuaText *text) {
    const ColliderData &shape = region->shape;
    LuaTextPrint(text, "rgn:SetBoundsType(%d)\n", shape.type);
    ColliderDataWriteLua(shape, "rgn.shape", text);
    if (shape.type == kBox) LuaTextMembers(text, "rgn.shape.box", {{"margin", shape.box.margin}});
    if (shape.type == kSphere) LuaTextMembers(text, "rgn.shape.sphere", {{"margin", shape.sphere.margin}});
    if (shape.type == kCylinder)
        LuaTextMembers(text, "rgn.shape.cylinder", {{"margin", shape.cylinder.margin}});
}

static void write_scene_streams(const Region *region, LuaText *text) {
    for (size_t i = 0; i < region->scene_streams.count; ++i) {
        const SubScene &slot = *region->scene_streams[i];
        uint32_t uid = slot.asset ? slot.asset->uid : slot.missing;
        LuaTextPrint(text, "rgn:AddSceneStream()\n");
        if (uid) LuaTextPrint(text, "rgn:SetSceneStream(%u,Lib:GetAsset(%u,-1))\n", i, uid);
    }
}

using SceneStreams = SubSceneAccess<&Region::scene_streams>;
using Actors = Listed<&Region::actors>;

static bool set_scene_stream(Region *region, uint8_t index, Asset *asset) {
    return SubSceneSet(&region->scene_streams, index, asset);
}
static bool remove_scene_stream(Region *region, int index) {
    return SubSceneRemove(&region->scene_streams, index, true);
}

static Actor *get_actor(Region *region, const Object *object) {
    int64_t index = RegionGetActorIndex(region, object);
    return index < 0 ? nullptr : region->actors[size_t(index)];
}
static ActorState get_actor_state(Region *region, uint32_t index) {
    const Actor *actor = Actors::get(region, index);
    return actor ? actor->state : ActorState::kOutside;
}

static const ScriptMember kRegion[] = {
    reference("object", &Region::object),
    view("shape", &Region::shape, kReadOnly),
    property("actor_count", RegionCountActors),
    count("scene_count", &Region::scene_streams),
    bit<kSensorEnabled>("enabled", &Region::flags).saved(),
    bit<kSensorGlobal>("global", &Region::flags).saved(),
    flags("flags", &Region::flags),
    flags("inclusion_mask", &Region::inclusion_mask).saved(),
    text("filter", &Region::filter, kReadWrite).expects("char *").saved(),
    number("fps", &Region::fps).saved(),
    number("sync_time", &Region::sync_time),
    view("color", &Region::color).saved(write_color),
    method("SetBoundsType", RegionSetBoundsType).expects("CollisionBounds const").saved(write_shape),
    text("actor_filter", &Region::actor_filter, kReadWrite).expects("char *").saved(),
    number("actor_type", &Region::actor_type).expects("ObjectType").saved(),
    method("AddSceneStream", SceneStreams::add).saved(write_scene_streams),
    method("GetSceneStream", SceneStreams::get).expects("unsigned char const"),
    method("SetSceneStream", set_scene_stream).expects("unsigned char const,"),
    method("GetSceneStreamIndex", SceneStreams::index),
    method("SetSceneStreamIndex", SceneStreams::set_index).expects(",unsigned char const"),
    method("RemoveSceneStream", remove_scene_stream).expects("int const"),
    method("SwapSceneStreams", SceneStreams::swap),
    method("GetActor", get_actor),
    method("GetActorIndex", RegionGetActorIndex),
    method("GetActorAt", Actors::get),
    method("GetActorStateAt", get_actor_state),
    method("Evaluate", RegionEvaluate),
    method("Clear", RegionClear),
};

static const ScriptClass kClasses[] = {
    script_class<Actor>("Actor", kActor),
    script_class<Region>("Region", kRegion),
};

static const ScriptConstant kActorState[] = {{"kEnter", int32_t(ActorState::kEnter)},
                                             {"kLeave", int32_t(ActorState::kLeave)},
                                             {"kOverlay", int32_t(ActorState::kOverlay)},
                                             {"kOutside", int32_t(ActorState::kOutside)}};
static const ScriptGroup kGroups[] = {{"_kActorState", "ActorState", kActorState}};

extern const ScriptModule kRegionModule = {.name = "Region", .classes = kClasses, .groups = kGroups};
