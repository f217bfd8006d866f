#include "wrap/tuvo_modules.h"

// The main module's tables
extern const ScriptModule kAppModule;
extern const ScriptModule kGfxModule;
extern const ScriptModule kLibModule;
extern const ScriptModule kMathModule;
extern const ScriptModule kValuesModule;

extern const ScriptModule kApplicationModule;
extern const ScriptModule kAssetModule;
extern const ScriptModule kBoundsModule;
extern const ScriptModule kCameraModule;
extern const ScriptModule kFrameBufferModule;
extern const ScriptModule kGraphicsModule;
extern const ScriptModule kLightSourceModule;
extern const ScriptModule kObjectModule;
extern const ScriptModule kSamplerModule;
extern const ScriptModule kStreamModule;
extern const ScriptModule kTexmapModule;
extern const ScriptModule kTextureModule;

std::span<const ScriptModule *const> ScriptModules() {
    static const ScriptModule *const kModules[] = {
        &kValuesModule,      &kMathModule,        &kAppModule,     &kGfxModule,    &kLibModule,

        &kApplicationModule, &kGraphicsModule,    &kAssetModule,   &kObjectModule, &kLightSourceModule,
        &kStreamModule,      &kSamplerModule,     &kTextureModule, &kTexmapModule, &kBoundsModule,
        &kCameraModule,      &kFrameBufferModule,
    };
    return kModules;
}
