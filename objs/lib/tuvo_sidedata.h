// Bulk data of an asset: pixels, packed vertices, element indices. It lies in a side file, comes into memory
// when something needs it and may leave again once OpenGL has it. What was changed in memory stays there
// until it has been saved.
#pragma once

#include "objs/lib/tuvo_asset.h"

struct SideData {
    uint8_t *data = nullptr; // null while it isn't in memory
    uint32_t size = 0;       // in bytes; remembered while the data isn't in memory
    bool changed = false;    // no side file holds what is in memory
    bool loading = false;    // its side file runs
};

// Copies the bytes in. While the side file runs they are what is stored, and data that is there already
// stays; otherwise they are a change.
void SideDataSet(SideData *block, std::string_view bytes);
uint8_t *SideDataAlloc(SideData *block, uint32_t size); // a change too; keeps what fits
void SideDataFree(SideData *block);                     // with its changes: only for the owner that ends

// Runs the asset's side file when the data isn't in memory. False when there is none to be had.
bool SideDataNeed(SideData *block, const Asset *asset, const char *part);
// Leaves memory unless that would lose a change.
void SideDataRelease(SideData *block);
