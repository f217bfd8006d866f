#include "objs/animation/tuvo_channelpath.h"

#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_chunk.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_variable.h"
#include "objs/object/tuvo_bone.h"
#include "objs/object/tuvo_scene.h"

static bool is_name(std::string_view text) {
    for (char c : text) {
        if (!isalnum(static_cast<unsigned char>(c)) && c != '_') return false;
    }
    return !text.empty();
}

// Where the last step begins, which reads a member by its name; npos when there is none.
static size_t last_step(std::string_view path) {
    size_t dot = path.rfind('.');
    return dot != path.npos && is_name(path.substr(dot + 1)) ? dot : path.npos;
}

// Calls the chunk with the animation's owner, which it knows as "this", and leaves a result.
static void run(lua_State *L, const Channel &channel, const std::string &code) {
    const Animation &animation = *channel.action->animation;
    if (ChunkLoad(L, "local this=... " + code, "main") != 0) lua_error(L);
    if (animation.object) {
        ScriptPush(L, animation.object);
    } else {
        ScriptPush(L, animation.scene);
    }
    lua_call(L, 1, 1);
}

// Finds the number. What is none assigns itself, which tells whether a text can do so.
static int follow(lua_State *L) {
    Channel &channel = *static_cast<Channel *>(lua_touserdata(L, 1));
    const std::string &path = channel.code;
    size_t dot = last_step(path);
    if (dot == path.npos) {
        run(L, channel, path + '=' + path);
        return 0;
    }
    run(L, channel, "return " + path.substr(0, dot));
    const char *member = path.c_str() + dot + 1;
    channel.number = ScriptFindNumber(L, -1, member);
    if (channel.number.type) return 0;
    lua_getfield(L, -1, member);
    lua_setfield(L, -2, member);
    return 0;
}

// The setters of transforms only make the matrix, which actions do once for all their channels.
static void bind_part(ChannelDrive *drive, const ScriptClass &part, void *record) {
    void *owner = static_cast<char *>(record) - part.live_offset - part.live->offset;
    bool is_bones = part.live_owner == &script_type<Bone>;
    if (!is_bones && part.live_owner != &script_type<Object>) {
        drive->bound_type = ScriptNumber::kByRow;
        return;
    }
    drive->recompute_owner = owner;
    if (is_bones) drive->recompute_index = int16_t(static_cast<Bone *>(owner)->index);
}

bool ChannelBind(Channel *channel) {
    channel->number = {};
    bool found = LvmTry(follow, channel);
    ChannelDrive *drive = channel->drive;
    if (!drive) return true; // the path has freed it
    const ScriptNumber &number = channel->number;
    drive->bound_member = number.place;
    drive->bound_type = number.type;
    drive->recompute_owner = nullptr;
    drive->recompute_index = -1;
    if (number.type && number.owner->live) bind_part(drive, *number.owner, number.record);
    drive->flags |= found ? kChannelBound : kChannelBound | kChannelFailed;
    return found;
}

// Scripts may get vectors as copies, so these are assigned whole.
static std::string channel_write_assignment(const Channel &channel) {
    const std::string &path = channel.code;
    const char *vector = nullptr;
    std::string_view letters = "xyzw";
    switch (VariableType(channel.type)) {
    case VariableType::kVec2:
        vector = "Vec2", letters = "xy";
        break;
    case VariableType::kVec3:
        vector = "Vec3", letters = "xyz";
        break;
    case VariableType::kVec4:
    case VariableType::kColor:
        vector = "Vec4";
        break;
    case VariableType::kQuat:
        vector = "Quat";
        break;
    default:
        break;
    }
    size_t component = last_step(path), member = last_step(path.substr(0, component));
    if (!vector || component == path.npos || member == path.npos || path.size() - component != 2 ||
        letters.find(path.back()) == letters.npos) {
        return path + "=...";
    }
    std::string name = path.substr(member, component - member);
    std::string text = "local obj=" + path.substr(0, member) + " local var=obj" + name + " obj" + name + '=' +
                       vector + ":Set(";
    for (char letter : letters) {
        if (letter != 'x') text += ',';
        text += letter == path.back() ? "(...)" : std::string("var.") + letter;
    }
    return text + ')';
}

static void push_value(lua_State *L, const Channel &channel, float value) {
    switch (VariableType(channel.type)) {
    case VariableType::kBool:
        return lua_pushboolean(L, value != 0);
    case VariableType::kInt:
        return lua_pushnumber(L, NumberToInt(value));
    default:
        return lua_pushnumber(L, value);
    }
}

void ChannelAssign(lua_State *L, Channel *channel) {
    ChannelDrive *drive = channel->drive;
    if (drive->assignment == LUA_NOREF) {
        drive->flags |= kChannelFailed; // as long as there is no function
        run(L, *channel, "return function(...) " + channel_write_assignment(*channel) + " end");
        drive->flags &= ~kChannelFailed;
        drive->assignment = luaL_ref(L, LUA_REGISTRYINDEX);
    }
    lua_rawgeti(L, LUA_REGISTRYINDEX, drive->assignment);
    push_value(L, *channel, drive->value);
    lua_call(L, 1, 0);
    if (channel->drive) channel->drive->is_due = false;
}

void channel_release_assignment(ChannelDrive *drive) {
    if (lvm) luaL_unref(lvm->state, LUA_REGISTRYINDEX, drive->assignment);
    drive->assignment = LUA_NOREF;
}
