// What a held script thread sees, as text for a debugger's front end: its globals, its calls with their
// locals, and the members of the engine's records among them.
#pragma once

#include <string>

struct LvmThread;

std::string LdbWriteText(LvmThread *thread, int level); // of its stack: the first call to tell
