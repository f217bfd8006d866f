#include "objs/base/tuvo_uidmap.h"

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_utils.h"

#include <algorithm>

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

static uint32_t look_up(const UidPairs UidMap::*uids, uint32_t uid) {
    if (!in_force || in_force->dispatches != event_dispatches) return uid;
    auto found = (in_force->*uids).find(uid);
    return found == (in_force->*uids).end() ? uid : found->second;
}

uint32_t UidMapGet(uint32_t uid) { return look_up(&UidMap::fresh, uid); }
uint32_t UidMapGetAsset(uint32_t uid) { return look_up(&UidMap::assets, uid); }

// Whether a call looks a record up, and by its uid rather than its place.
static bool looks_up(std::string_view call) { return call.starts_with(":Get") && !call.ends_with("At"); }

std::string UidMapTranslate(std::string_view code) {
    std::string translated;
    size_t copied = 0;
    for (size_t open = 0; (open = code.find('(', open)) != code.npos; ++open) {
        size_t start = code.find_first_not_of("\"' ", open + 1);
        size_t end = std::min(code.find_first_not_of("0123456789", start), code.size());
        size_t method = code.rfind(':', open);
        if (start >= end || method == code.npos || !looks_up(code.substr(method, open - method))) continue;
        std::string uid(code.substr(start, end - start));
        bool is_asset = code.substr(0, method).ends_with("Lib") || code.substr(0, open).ends_with("GetScene");
        translated += code.substr(copied, start - copied);
        translated += std::to_string(is_asset ? utils_asset_uid(uid.c_str()) : UtilsKeyUid(uid.c_str()));
        copied = end;
    }
    return translated.append(code.substr(copied));
}
