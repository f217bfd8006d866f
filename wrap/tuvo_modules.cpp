#include "wrap/tuvo_modules.h"

extern const ScriptModule kAssetModule;
extern const ScriptModule kLibModule;
extern const ScriptModule kStreamModule;

std::span<const ScriptModule *const> ScriptModules() {
    static const ScriptModule *const kModules[] = {
        &kLibModule,
        &kAssetModule,
        &kStreamModule,
    };
    return kModules;
}
