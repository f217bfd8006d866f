#include "wrap/tuvo_modules.h"

extern const ScriptModule kStreamModule;

std::span<const ScriptModule *const> ScriptModules() {
    static const ScriptModule *const kModules[] = {
        &kStreamModule,
    };
    return kModules;
}
