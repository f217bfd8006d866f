// Copies records by running their saved text again. Such a text makes each record under its name and uid, as
// in ":AddObject("Box@1234",...)". While a UidMap of the text is in force those uids stand for fresh ones,
// for new records and in look-ups alike, so the copies refer to each other as the originals do.
//
//     UidMap uids(text);
//     LvmRun(nullptr, text, "main");
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

using UidPairs = std::unordered_map<uint32_t, uint32_t>;

struct UidMap {
    explicit UidMap(std::string_view text);
    ~UidMap();
    UidMap(const UidMap &) = delete;
    UidMap &operator=(const UidMap &) = delete;

    UidPairs fresh;      // by the uids in the text
    UidPairs assets;     // likewise what stands for the assets that it looks up
    uint32_t first = 0;  // the fresh uid of the text's first record
    uint32_t dispatches; // the scripts of events that are raised meanwhile see all uids as they are
    UidMap *outer;
};

uint32_t UidMapGet(uint32_t uid); // what it stands for: itself, unless a text that copies it runs
uint32_t UidMapGetAsset(uint32_t uid);

// The code with these uids in its own look-ups, as in "App:GetScene(7):GetObject(1234)": for code that runs
// when the map is no longer in force.
std::string UidMapTranslate(std::string_view code);
