// Writes docs/reference.md out of the script tables, or looks whether it is current: "reference check".
#include "docs/reference/page.h"
#include "docs/reference/source.h"
#include "objs/lvm/tuvo_lvm.h"
#include "tests/host.h"
#include "wrap/tuvo_modules.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>

// Only what plays or has data makes a record of these, and what can't be set needs no first value.
static void find_missing_records(const FirstValues &first, std::vector<std::string> *faults,
                                 const Tables &tables) {
    for (const Class &owner : tables.classes) {
        bool is_set = std::any_of(owner.members.begin(), owner.members.end(),
                                  [](const Member &member) { return member.is_written; });
        if (is_set && !first.seen.contains(owner.info->type) && !first.exempt.contains(owner.name))
            faults->push_back("docs/reference/records.lua doesn't show a fresh " + owner.name);
    }
}

static int finish(const std::string &message) {
    fputs(message.c_str(), stdout);
    fflush(stdout);
    _exit(message.empty() ? 0 : 1); // the records have no owners who would free them
}

int main(int count, char **arguments) {
    bool only_checks = count > 1 && !strcmp(arguments[1], "check");
    freopen("/dev/null", "w", stderr); // the start report
    OpenWindow();
    AppInit(arguments[0]);
    SourceRead(kSourceFolder);
    Tables tables = TablesRead();
    FirstValues first = RecordsRead(lvm->state, tables, kSourceFolder / "docs/reference/records.lua");
    std::vector<std::string> faults = tables.faults;
    find_missing_records(first, &faults, tables);
    std::string page = PageWrite(tables, first), message;
    for (const std::string &fault : faults) message += fault + '\n';

    std::string path = kSourceFolder / "docs/reference.md";
    std::ifstream file(path);
    if (!only_checks) {
        std::ofstream(path) << page;
    } else if (std::string(std::istreambuf_iterator<char>(file), {}) != page) {
        message += "docs/reference.md isn't current. This makes it anew: build/reference\n";
    }
    return finish(message);
}
