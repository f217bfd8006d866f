// A disk that fails: counts the calls that change files, and lets one of them go wrong.
#pragma once

#include <string>

// From here on the call of that number fails ("fail"), finds the disk full like all that write after it
// ("full") or ends the process ("kill"). None does for 0.
void DiskBreak(const std::string &way, int call);
int DiskMend(); // gives how many calls there were
