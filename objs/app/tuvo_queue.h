// Assets that load and unload while frames go on, one after another within the time that the library grants
// each frame.
#pragma once

#include "objs/base/tuvo_uidmap.h"
#include "objs/lib/tuvo_loader.h"
#include "objs/object/tuvo_presence.h"

struct AppRequest : AsyncRequest {
    SceneBuild build;         // of an object, or of a scene's content that is added to another one
    bool is_additive = false; // that scene may be gone
    UidPairs fresh;           // of that content
    bool has_joined = false;  // the text builds in the target, or in the object's scene, already
    uint32_t refused = 0;     // the frame in which the scene was last found in use
    int64_t file_stamp = 0;   // of the asset's file, before it was read
};

// False when there is nothing to do: the asset is loaded, or isn't, or a load that hasn't begun is called
// off.
bool AppLoadAssetAsync(Asset *asset);
bool AppUnloadAssetAsync(Asset *asset); // a scene leaves the App's list at once
bool AppAddToSceneAsync(Asset *asset, Scene *target);

// What is called off half done is undone, but for scenes that are being freed: their rest stays loaded.
void AppForgetLoad(const Asset *asset);
void AppForgetRequests(const Asset *asset);
void AppClearRequests(uint32_t tag, bool unloads);
void AppClearQueue();

void AppWorkOnQueue(); // once a frame
