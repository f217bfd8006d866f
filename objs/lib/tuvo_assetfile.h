// Assets as files: Lua text, or a binary chunk, that builds the record again when it runs. It begins with the
// constructor that is given the asset's name, which ties the record to its entry. Large data lies in side
// files, chunks that fetch a part of the record by the asset's uid and fill it.
#pragma once

#include "objs/lib/tuvo_lib.h"

// False when the asset still needs saving.
bool AssetSave(Asset *asset);

// Stores the library's data_stream as a side file. Writers of records use SideDataSave, which tells them
// whether they may let go of the data.
bool LibSaveAssetData(const Asset *asset, const char *part);

uint32_t AssetDuplicate(Asset *asset);            // gives the copy's uid, 0 when none was made
void AssetRename(Asset *asset, const char *text); // the name is the text up to what a name can't hold
bool LibRemoveAsset(const char *text, AssetType type);
bool lib_remove_asset(Asset *asset); // with its files; not while it is in use or loading

// Whether the project can be written: it is a folder, and no startup scene plays.
bool lib_is_writable();
// Whether a relative path stays inside the project: by its parts, and through no symbolic link.
bool lib_is_inside(const std::string &path);

// Writes a file again, or to another place, with a new name in its constructor and in comments. The old name
// is needed for comments and binary chunks. True as well when there was nothing to change in place.
bool assetfile_rewrite(const std::string &from, const std::string &to, const std::string &old_name,
                       const std::string &new_name);
