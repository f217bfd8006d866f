// Assets as files: Lua text, or a binary chunk, that builds the record again when it runs. It begins with the
// constructor that is given the asset's name. Large data lies in side files, chunks that fetch a part of the
// record by the asset's uid and fill it.
#pragma once

#include "objs/lib/tuvo_filechange.h"
#include "objs/lib/tuvo_lib.h"

#include <deque>
#include <functional>
#include <vector>

// Assets that are saved together. Their files change at the commit; until then their records are kept, and
// all that reads files finds the old ones.
struct AssetSaving {
    AssetSaving() = default;
    ~AssetSaving();

    FileChange change;
    std::deque<AssetHold> assets;
    std::vector<std::function<void(bool saved)>> ends; // what is to follow for the records
    bool complete = true;                              // all that the asset being written consists of
};

// Both give false when something still needs saving; that stays touched.
bool AssetSavingAdd(AssetSaving *saving, Asset *asset);
bool AssetSavingCommit(AssetSaving *saving);
// What others can't refer to yet, or share side files with: it gets a uid and files of its own.
void AssetSavingAddNewUids(AssetSaving *saving);

bool AssetSave(Asset *asset);

// Adds the library's data_stream as a side file to what is being saved. Writers of records use SideDataSave,
// which tells them when they may let go of the data.
bool LibSaveAssetData(const Asset *asset, const char *part);

uint32_t AssetDuplicate(Asset *asset);            // gives the copy's uid, 0 when none was made
void AssetRename(Asset *asset, const char *text); // the name is the text up to what a name can't hold
bool LibRemoveAsset(const char *text, AssetType type);
bool lib_remove_asset(Asset *asset); // with its files; not while it is in use or loading

// Whether the project can be written: it is a folder, and no startup scene plays.
bool lib_is_writable();
// Whether the library finds assets of that name again. Says why not.
bool assetfile_check_name(const std::string &name);

// Moves an asset's file, and writes its new name into its constructor and into comments, where the old name
// is replaced. False when that can't be.
bool assetfile_rewrite(FileChange *change, const std::string &from, const std::string &to,
                       const std::string &old_name, const std::string &new_name);
bool assetfile_gives_name(const Asset &asset); // its own, which a copy made by hand doesn't
