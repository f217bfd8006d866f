#include "objs/base/tuvo_uidmap.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_utils.h"

static UidMap *in_force;

// Whether a text ends in a call that makes a record, up to the quote of its name.
static bool makes_record(std::string_view code) {
    if (!code.ends_with('(')) return false;
    size_t method = code.rfind(':');
    return method != code.npos && code.substr(method).starts_with(":Add") &&
           code.find('\n', method) == code.npos;
}

UidMap::UidMap(std::string_view text) : dispatches(event_dispatches), outer(in_force) {
    for (size_t start; (start = text.find_first_of("\"'")) != text.npos;) {
        std::string_view code = text.substr(0, start);
        char quote = text[start];
        text.remove_prefix(start + 1);
        size_t end = 0; // or the line's, for an apostrophe in a comment
        while (end < text.size() && text[end] != quote && text[end] != '\n') {
            end += text[end] == '\\' ? 2 : 1;
        }
        if (end >= text.size()) break;
        size_t at = text.substr(0, end).find('@');
        uint32_t uid = at < end && makes_record(code) ? UtilsKeyUid(text.data() + at + 1) : 0;
        if (uid && fresh.try_emplace(uid, UtilsNewUid()).second && !first) first = fresh[uid];
        text.remove_prefix(end + 1);
    }
    in_force = this;
}

UidMap::~UidMap() { in_force = outer; }

static uint32_t look_up(const std::unordered_map<uint32_t, uint32_t> UidMap::*uids, uint32_t uid) {
    if (!in_force || in_force->dispatches != event_dispatches) return uid;
    auto found = (in_force->*uids).find(uid);
    return found == (in_force->*uids).end() ? uid : found->second;
}

uint32_t UidMapGet(uint32_t uid) { return look_up(&UidMap::fresh, uid); }
uint32_t UidMapGetAsset(uint32_t uid) { return look_up(&UidMap::assets, uid); }
