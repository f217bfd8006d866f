#include "wrap/tuvo_modules.h"

extern const ScriptModule kAppModule, kApplicationModule, kValuesModule, kMathModule, kLibModule,
    kAssetModule, kStreamModule, kBoundsModule, kGfxModule, kGraphicsModule;

std::span<const ScriptModule *const> ScriptModules() {
    static const ScriptModule *const kModules[] = {
        &kValuesModule, &kMathModule,   &kLibModule,    &kAppModule, &kApplicationModule,
        &kAssetModule,  &kStreamModule, &kBoundsModule, &kGfxModule, &kGraphicsModule,
    };
    return kModules;
}
