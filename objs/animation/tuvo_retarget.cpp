#include "objs/animation/tuvo_retarget.h"

#include "objs/animation/tuvo_action.h"
#include "objs/base/tuvo_uidmap.h"
#include "objs/object/tuvo_scene.h"

// Such a path leads to the same bone whatever the order of the joints.
static bool names_bone(const std::string &path, size_t name, Skeleton *skeleton) {
    size_t start = path.find_first_of("\"'", name);
    size_t end = start != path.npos ? path.find(path[start], start + 1) : start;
    return end != path.npos && SkeletonGetJoint(skeleton, path.substr(start + 1, end - start - 1).c_str());
}

// The path with the bone of the other skeleton that has the same name; empty when there is none, or the path
// leads elsewhere.
static std::string retarget_path(const std::string &path, const Object &source, const Skeleton &from,
                                 Skeleton *to) {
    static constexpr std::string_view kBone = "GetBoneAt(", kNamedBone = "GetBone(";
    const Asset *scene = source.scene->asset;
    std::string address = "GetScene(" + std::to_string(scene ? scene->uid : 0) + "):GetObject(" +
                          std::to_string(source.uid) + ")";
    size_t bone = path.find(kBone);
    bool is_sources = path.starts_with("this.data.") || path.find(address) != path.npos;
    if (!is_sources) return {};
    size_t named = path.find(kNamedBone);
    if (named != path.npos) return names_bone(path, named + kNamedBone.size(), to) ? path : "";
    if (bone == path.npos) return {};
    size_t start = bone + kBone.size(), end = path.find_first_not_of("0123456789", start);
    uint16_t index = uint16_t(atoi(path.c_str() + start));
    const Joint *joint =
        end != start && index < from.joints.size() ? SkeletonGetJoint(to, from.joints[index].name) : nullptr;
    if (!joint) return {};
    return path.substr(0, start) + std::to_string(SkeletonGetJointIndex(*to, joint)) +
           path.substr(std::min(end, path.size()));
}

static void copy_channel(Action *action, Channel *channel, const std::string &path) {
    Channel *copy = ActionAddChannel(action, "", path.c_str(), channel->type);
    if (!copy) return;
    utils_copy_text(copy->name, channel->name);
    copy->color = channel->color;
    copy->drive->cycle_mode = channel->drive->cycle_mode;
    copy->drive->state = channel->drive->state;
    copy->drive->clock_time = app_run.stats.app_time;
    copy->drive->flags = channel->drive->flags & ~(kChannelBound | kChannelFailed);
    ChannelSetTrack(copy, channel->track);
    copy->curve.keyframes = channel->curve.keyframes;
    copy->curve.speed = channel->curve.speed;
    copy->curve.flags = channel->curve.flags;
    for (Keyframe &keyframe : copy->curve.keyframes) keyframe.uid = UtilsNewUid();
}

int SkeletalMeshRetargetAction(SkeletalMesh *mesh, const SkeletalMesh *source, const char *name) {
    if (!mesh->skeleton || !source || !source->skeleton) return -1;
    Object *from = source->object, *to = mesh->object;
    Action *action = AnimationGetAction(&from->animation, name);
    Action *copy = action ? AnimationAddAction(&to->animation, "") : nullptr;
    if (!copy) return -2;
    ActionSetName(copy, action->name);
    copy->state = ActionGetLastingState(*action);
    copy->view_state = action->view_state;
    copy->fps = action->fps;
    copy->flags = action->flags & ~(kActionBuilt | kActionCulled);
    if (action->armature) ActionSetArmature(copy, action->armature);

    UidMap uids("");
    uids.fresh[from->uid] = to->uid;
    if (from->scene->asset && to->scene->asset) uids.assets[from->scene->asset->uid] = to->scene->asset->uid;
    int left_out = 0;
    for (Channel *channel : action->channels) {
        std::string path = retarget_path(channel->code, *from, *source->skeleton, mesh->skeleton);
        if (path.empty()) {
            ++left_out;
        } else {
            copy_channel(copy, channel, path);
        }
    }
    return left_out;
}
