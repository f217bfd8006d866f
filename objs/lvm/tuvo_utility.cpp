#include "objs/lvm/tuvo_utility.h"

Utility *UtilityNew(const char *name) {
    Utility *utility = new Utility;
    code_set_name(utility, name);
    utility->asset = LibBindAsset(name, utility);
    return utility;
}

void UtilityFree(Utility *utility) {
    if (!AssetRelease(utility)) return;
    code_free(utility);
    RefRetire(utility);
}

void UtilityWriteLua(const Utility *utility, LuaText *text) {
    LuaTextLocal(text, "utl", "Utility.New(%q)", utility->asset->name);
    LuaTextLocal(text, "str", "utl.source");
    StreamWriteLuaText(utility->source, "str", text->out);
    code_write_breakpoints(*utility, "utl", text);
    code_write_variables(*utility, "Utility", "utl", text);
    LuaTextMembers(text, "utl", {{"activate_breakpoints", utility->activate_breakpoints}});
    if (utility->nodetree) NodeTreeWriteLua(*utility->nodetree, "utl", text);
}
