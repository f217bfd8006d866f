// Bulk data of an asset: pixels, packed vertices, element indices. It lies in a side file, comes into memory
// when something needs it and may leave again once OpenGL has it. A change stays in memory until it has been
// saved.
//
//     if (SideDataNeed(&texmap->pixels, asset, "texmap")) upload();
//     SideDataRelease(&texmap->pixels);
#pragma once

#include "objs/base/tuvo_asset.h"

#include <functional>

struct SideData {
    uint8_t *data = nullptr; // null while it isn't in memory
    uint32_t size = 0;       // bytes there are, or were before the data left memory
    bool changed = false;    // no side file holds what is in memory

    SideData() = default;
    SideData(SideData &&other) noexcept { *this = std::move(other); }
    SideData &operator=(SideData &&other) noexcept;
    ~SideData();
};

// Both make a change, and leave the block as it was when they give false. Resizing keeps what fits and clears
// the rest; it refuses what is larger than 32 bits can say or than memory has room for.
bool SideDataResize(SideData *block, uint64_t size);
// While a side file runs, the bytes are what is stored: then they only fill a block that isn't in memory.
bool SideDataSet(SideData *block, std::string_view bytes);

// Blocks that belong together: all of them are replaced, or none. Nobody may keep references into them.
struct SideDataPart {
    SideData *block;
    std::string_view bytes;
};
bool SideDataSetAll(std::initializer_list<SideDataPart> parts);

// Runs the asset's side file when the data isn't in memory. False when there is none to be had.
bool SideDataNeed(SideData *block, Asset *asset, const char *part);
// Puts what is stored in the place of changes. False, with the changes kept, when nothing is stored.
bool SideDataReload(SideData *block, Asset *asset, const char *part);
void SideDataLoad(Asset *asset, const char *part); // for all blocks that the side file fills
bool SideDataIsLoading();                          // a side file runs

void SideDataRelease(SideData *block); // from memory, unless that would lose a change
void SideDataFree(SideData *block);    // with its changes

// Writers put the text of a side file into SideDataText and hand it over. Once all files of the asset are in
// their place and the record can be had back from them, what they hold is a change no longer:
//     SideDataSave(text, asset, "texmap", [=] { texmap->pixels.changed = false; });
LuaText SideDataText();
void SideDataSave(const LuaText &text, const Asset *asset, const char *part, std::function<void()> stored);
