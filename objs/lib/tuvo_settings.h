// The project's settings: the ".conf", and the lists that it keeps for the people who make the project.
#pragma once

#include "objs/base/tuvo_luatext.h"

#include <cstdint>
#include <string>

struct LibBookmark {
    char text[128] = "";
};

// A path relative to the project's root, with a number and a flag for whoever reads the list.
struct LibListedPath {
    int32_t tag = 0;
    std::string path;
    bool enabled = true;
};
using LibExternalFile = LibListedPath;   // the tag is its platform, or -1; enabled means published
using LibExcludedFolder = LibListedPath; // ends in '/'

void AppWriteLua(LuaText *text); // the App's part of the ".conf", when there is an App

// Writes the ".conf" and every asset that was touched or has no file yet. A ".conf" that a maker began stays
// as ".conf.old". False when something couldn't be saved: assets stay touched then.
bool LibWriteLua();

void LibAddBookmark(const char *text); // unless it is there already

// These give the new entry's index, or -1 when it is there already.
int LibAddExcludedFolder(int32_t tag, const char *path);
// A package brings its external files along. Those for this platform are written to the folder "extern/"
// beside it, and native script extensions among them are loaded; the index has a minus when that fails.
int LibAddExternalFile(int32_t platform, const char *path);

// False for an index that isn't there. Any negative index clears the list.
bool LibRemoveBookmark(int index);
bool LibRemoveExcludedFolder(int index);
// Unloads a native extension; the copy in a project folder's "extern/" is deleted. -1 clears the list and
// unloads the extensions, other negative numbers only clear it.
bool LibRemoveExternalFile(int index);

// The bytes that the project takes: its files, or with raw the entries of its package once unpacked.
uint64_t lib_get_usage(bool raw);
