// What an action does in a frame: each channel takes its curve's value, which goes where the path leads.
//
// Events in between may change or free anything. A drive is looked up again after them, and what is freed
// stays in memory until the update is over.
#include "objs/animation/tuvo_channelpath.h"
#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_run.h"
#include "objs/bind/tuvo_value.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/math/tuvo_number.h"
#include "objs/object/tuvo_bone.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/skeleton/tuvo_skeletalmesh.h"

#include <cmath>

static bool takes_part(const ChannelDrive &drive, const Armature *armature) {
    if (drive.state != kPlay || drive.flags & (kChannelMute | kChannelFailed)) return false;
    return !armature || drive.recompute_index < 0 ||
           ArmatureGetMask(*armature, size_t(drive.recompute_index));
}

// Visits the drives of those that take part, in their order, while events may change the list.
template <class Visit> static void each_drive(Action *action, const Armature *armature, Visit visit) {
    ListWalk walk(&action->channels);
    while (walk.cursor.next < action->channels.count) {
        ChannelDrive *drive = &action->drives[walk.cursor.next++];
        if (takes_part(*drive, armature)) visit(drive);
    }
}

// Null when the number is gone; then the channel has failed.
static void *get_member(ChannelDrive *drive) {
    void *member = drive->bound_member;
    if (!member && drive->bound_member.ref.slot) {
        drive->bound_member = {};
        drive->flags |= kChannelFailed;
    }
    return member;
}

// Calls write(field) with the number as what it is.
template <class Write> static void write_member(void *member, uint8_t type, Write write) {
    switch (type) {
    case ScriptNumber::kUnsigned8:
        return write(static_cast<uint8_t *>(member));
    case ScriptNumber::kUnsigned16:
        return write(static_cast<uint16_t *>(member));
    case ScriptNumber::kInt32:
        return write(static_cast<int32_t *>(member));
    case ScriptNumber::kFloat:
        return write(static_cast<float *>(member));
    case ScriptNumber::kBool:
        return write(static_cast<bool *>(member));
    case ScriptNumber::kDouble:
        return write(static_cast<double *>(member));
    }
}

template <class T> static void set_number(T *field, double value) { *field = NumberTo<T>(value); }

static void follow(const ChannelDrive &drive) {
    void *owner = drive.recompute_owner;
    if (!owner) return;
    if (drive.recompute_index < 0) {
        ObjectUpdateBasis(static_cast<Object *>(owner));
    } else {
        BoneUpdateBasis(static_cast<Bone *>(owner));
    }
}

// As a script would; what it does about it may change or free anything.
static void use_setter(const ChannelDrive &drive, double kept, double added) {
    ScriptNumberChange change = {drive.channel->number, kept, added};
    LvmTry(ScriptChangeNumber, &change);
}

static void drive_member(ChannelDrive *drive) {
    void *member = get_member(drive);
    if (!member) return;
    if (drive->bound_type == ScriptNumber::kByRow) return use_setter(*drive, 0, drive->value);
    write_member(member, drive->bound_type, [&](auto *field) { set_number(field, drive->value); });
    follow(*drive);
}

// What was there may be gone: a character that gets another skeleton has new bones.
static void follow_paths(Action *action) {
    for (ChannelDrive &drive : action->drives) {
        if (drive.bound_type && !drive.bound_member) ActionUnbind(action, &drive);
    }
    if (!(action->flags & kActionBuilt)) ActionBuild(action);
}

static void action_update_bound(Action *action) {
    follow_paths(action);
    TransformPass pass;
    each_drive(action, action->armature, [](ChannelDrive *drive) {
        Channel *channel = drive->channel;
        bool is_heard = drive->has_handler;
        if (!ChannelUpdate(drive)) return;
        if (is_heard) drive = channel->drive; // it may have moved
        if (drive) drive_member(drive);
        if (is_heard) ChannelRaise(channel, kOnUpdate);
    });
}

// What fails stays due, and the rest goes on.
struct Assigning {
    Action *action;
    size_t next = 0;
};

static int assign(lua_State *L) {
    auto *work = static_cast<Assigning *>(lua_touserdata(L, 1));
    while (work->next < work->action->drives.size()) {
        const ChannelDrive &drive = work->action->drives[work->next++];
        if (drive.is_due && takes_part(drive, work->action->armature)) ChannelAssign(L, drive.channel);
    }
    return 0;
}

// Only who follows the paths knows what is a bone's. Those that fail are followed again next time.
static void find_bones(Action *action) {
    if (!action->armature || action->flags & kActionBuilt || ActionBuild(action)) return;
    for (ChannelDrive &drive : action->drives) {
        if (drive.flags & kChannelFailed) ActionUnbind(action, &drive);
    }
}

static void action_update_text(Action *action) {
    find_bones(action);
    each_drive(action, action->armature, [](ChannelDrive *drive) {
        Channel *channel = drive->channel;
        bool is_heard = drive->has_handler;
        if (!ChannelUpdate(drive)) return;
        if (is_heard) drive = channel->drive;
        if (drive) drive->is_due = true;
        if (is_heard) ChannelRaise(channel, kOnUpdate);
    });
    TransformPass pass;
    Assigning work = {action};
    while (!LvmTry(assign, &work)) {}
}

void ActionUpdate(Action *action) {
    if (!AppIsDue(action->fps, action->sync_time)) return;
    ProfilerZone zone("ActionUpdate");
    RefHold hold;
    action->sync_time = app_run.stats.app_time;
    (action->flags & kActionBuild ? action_update_bound : action_update_text)(action);
    ActionRaise(action, kOnUpdate);
}

// The weighted update

template <class T> static void blend_number(T *field, float value, BlendMode mode, double weight) {
    double share = weight * (mode == kMix ? NumberTo<T>(value) : value);
    set_number(field, mode == kMix ? (1 - weight) * *field + share : share);
}

// What an object has of a transform when it has no other.
static mat4 share_of(Transform transform, bool is_quaternion, float weight) {
    transform.location = transform.location * weight;
    transform.scale = transform.scale * weight;
    transform.rotation =
        is_quaternion ? QuatToVec4(quat_blend({}, VecNormalize(Vec4ToQuat(transform.rotation)), weight))
                      : transform.rotation * weight;
    TransformCompose(&transform, is_quaternion);
    return transform.basis_matrix;
}

static mat4 get_rest_matrix(const Bone &bone) {
    Skeleton *skeleton = bone.skeletalmesh->skeleton;
    if (!skeleton || bone.index >= skeleton->joints.size()) return bone.transform.basis_matrix;
    const std::vector<Joint> &joints = skeleton->joints;
    int32_t parent = SkeletonGetParents(skeleton)[bone.index];
    const mat4 &place = joints[bone.index].bind_matrix;
    return parent < 0 ? place : mat4_mul(joints[size_t(parent)].inverse_matrix, place);
}

static void blend_object(Object *object, BlendMode mode, float weight) {
    Transform *transform = &object->transform;
    mat4 before = transform->basis_matrix;
    bool is_quaternion = object->flags & kObjectQuaternion;
    if (mode == kOverwrite) {
        transform->basis_matrix = share_of(*transform, is_quaternion, weight);
        return;
    }
    TransformCompose(transform, is_quaternion);
    transform->basis_matrix = TransformBlend(before, transform->basis_matrix, weight);
}

static void blend_bone(Bone *bone, BlendMode mode, float weight) {
    mat4 before = mode == kOverwrite ? get_rest_matrix(*bone) : bone->transform.basis_matrix;
    TransformCompose(&bone->transform, bone->flags & kBoneQuaternion);
    bone->transform.basis_matrix = TransformBlend(before, bone->transform.basis_matrix, weight);
}

static Transform *get_transform(const ChannelDrive &drive) {
    void *owner = drive.recompute_owner;
    if (!owner) return nullptr;
    return drive.recompute_index < 0 ? &static_cast<Object *>(owner)->transform
                                     : &static_cast<Bone *>(owner)->transform;
}

void ActionUpdateC(Action *action, double time, const Played *played, BlendMode mode, float weight,
                   const Armature *armature) {
    ProfilerZone zone("ActionUpdateC");
    RefHold hold;
    follow_paths(action);
    action->state = action->view_state = kStop;
    action->flags &= ~kActionCulled;
    each_drive(action, armature, [&](ChannelDrive *drive) {
        const Curve *curve = drive->curve;
        if (!curve) curve = ChannelGetCurve(drive->channel);
        drive->value = CurveEvaluate(curve, time, drive->cycle_mode, drive->flags & kChannelNormalize);
        if (played && drive->has_handler) ChannelEvaluateActuators(drive->channel, *played);
    });
    // Until the setters' turn no script runs. What scripts have moved is made plainly first.
    AnmProcessQueue();
    each_drive(action, armature, [&](ChannelDrive *drive) {
        void *member = get_member(drive);
        if (!member) return;
        Transform *transform = get_transform(*drive);
        write_member(member, drive->bound_type, [&](auto *field) {
            transform ? set_number(field, drive->value) : blend_number(field, drive->value, mode, weight);
        });
        if (transform) transform->is_waiting = true;
    });
    // Several channels may drive one transform, which is blended for the first of them.
    each_drive(action, armature, [&](ChannelDrive *drive) {
        Transform *transform = get_transform(*drive);
        if (!transform || !std::exchange(transform->is_waiting, false)) return;
        if (drive->recompute_index < 0) {
            blend_object(static_cast<Object *>(+drive->recompute_owner), mode, weight);
        } else {
            blend_bone(static_cast<Bone *>(+drive->recompute_owner), mode, weight);
        }
    });
    each_drive(action, armature, [&](ChannelDrive *drive) {
        if (drive->bound_type != ScriptNumber::kByRow) return;
        use_setter(*drive, mode == kMix ? 1 - weight : 0, double(weight) * drive->value);
    });
}
