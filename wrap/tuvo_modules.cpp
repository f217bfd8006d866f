#include "wrap/tuvo_modules.h"

extern const ScriptModule kValuesModule, kMathModule, kBoundsModule, kStreamModule;

std::span<const ScriptModule *const> ScriptModules() {
    static const ScriptModule *const kModules[] = {
        &kValuesModule,
        &kMathModule,
        &kBoundsModule,
        &kStreamModule,
    };
    return kModules;
}
