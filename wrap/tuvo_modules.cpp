#include "wrap/tuvo_modules.h"

extern const ScriptModule kGfxModule;
extern const ScriptModule kLibModule;
extern const ScriptModule kMathModule;
extern const ScriptModule kValuesModule;

extern const ScriptModule kAssetModule;
extern const ScriptModule kBoundsModule;
extern const ScriptModule kGraphicsModule;
extern const ScriptModule kStreamModule;

std::span<const ScriptModule *const> ScriptModules() {
    static const ScriptModule *const kModules[] = {
        // The main module's tables
        &kValuesModule,
        &kMathModule,
        &kGfxModule,
        &kLibModule,

        &kAssetModule,
        &kStreamModule,
        &kBoundsModule,
        &kGraphicsModule,
    };
    return kModules;
}
