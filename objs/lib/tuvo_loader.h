// Loads in the background of frames: a request's file runs in slices, between which frames go on.
#pragma once

#include "objs/base/tuvo_asset.h"

#include <string>

struct ObjectGroup;

// Where object grids keep what they stream.
std::string ObjectFolder(uint32_t group_uid); // ends in '/'
std::string ObjectFileName(uint32_t group_uid, uint32_t uid);

// What the App's queue holds.
struct AsyncRequest {
    enum Tag : uint32_t { kAsset = AssetTag(".ast"), kObject = AssetTag(".obj") } tag = kAsset;
    bool unload = false;      // the App's own work
    RefOf<Asset> asset;       // to load or unload
    RefOf<ObjectGroup> group; // of an object
    uint32_t group_uid = 0;
    uint32_t uid = 0; // the object's
};

// Starts the request or goes on with it for a slice. True while there is more to do; once it gives false, the
// asset is loaded, or the object's file has run, as far as they could be. For whoever can't wait,
// "rest" runs a slice, where the file needs more around it.
bool LibASync(const AsyncRequest &request, void (*rest)() = nullptr);

void LibASyncFinish(Asset *asset); // at once: something needs it now
void LibASyncCancel();             // frees what the request under way has built
