// The folders of a project under construction, named relative to its root.
#pragma once

#include "objs/lib/tuvo_lib.h"

// Removes the folder with all assets in it. Stops at the first that is in use and gives false then.
bool LibRemoveDir(const char *folder);
bool LibRenameDir(const char *old_folder, const char *new_folder);

// Writes the name that each asset file has on disk into its text, for files that were moved by hand.
bool LibFix();
