// A project in a folder of its own, and a kind of asset for it: crates have a label, hold another crate and
// keep their content in a side file.
#pragma once

#include "objs/base/tuvo_column.h"
#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_assetfile.h"
#include "objs/lib/tuvo_folder.h"
#include "objs/lvm/tuvo_lvm.h"
#include "tests/diagnostics.h"
#include "tests/folder.h"
#include "wrap/tuvo_modules.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

struct Texture;

struct Crate {
    Asset *asset = nullptr;
    AssetUse<Crate> held;
    std::string label, content;
};

inline constexpr AssetType kCrate = AssetType::kTexture; // a kind with one side file
inline std::set<Crate *> crates;                         // those alive

inline Crate *CrateNew(const char *name, AssetType type) {
    Crate *crate = new Crate;
    crate->asset = lib_bind_asset(name, type, crate);
    crates.insert(crate);
    return crate;
}

inline void CrateFree(Crate *crate) {
    if (!AssetRelease(crate)) return;
    crates.erase(crate);
    delete crate;
}

inline void CrateWriteLua(const Crate *crate, LuaText *text) {
    LuaTextLocal(text, "crt", "Crate.New(%q)", crate->asset->name);
    LuaTextPrint(text, "Crate.SetLabel(crt,%q)\n", crate->label);
    if (crate->held) LuaTextPrint(text, "Crate.Hold(crt,Crate.Get(%u))\n", crate->held->asset->uid);
    if (crate->content.empty()) return;
    LuaText data = {&lib->data_stream, {}};
    StreamClear(&lib->data_stream);
    LuaTextPrint(&data, "Crate.Fill(Crate.Get(%u),%q)\n", crate->asset->uid, crate->content);
    LibSaveAssetData(crate->asset, "texmap");
}

inline Crate *CrateGet(const char *text) {
    Asset *asset = lib_get_asset(text, kCrate);
    return asset ? static_cast<Crate *>(asset->object) : nullptr;
}

inline const ScriptMember kCrateFunctions[] = {
    method("New", [](const char *name) { return CrateNew(name, kCrate); }),
    method("Get", CrateGet),
    method("SetLabel",
           [](Crate *crate, std::string_view text) {
               if (crate) crate->label = text;
           }),
    method("Fill",
           [](Crate *crate, std::string_view text) {
               if (crate) crate->content = text;
           }),
    method("Hold",
           [](Crate *crate, Crate *held) {
               if (crate) crate->held = held;
           }),
};
inline const ScriptClass kCrateClasses[] = {script_class<Crate>("Crate")};
inline const ScriptModule kCrateModule = {
    .name = "Crate", .classes = kCrateClasses, .functions = kCrateFunctions};

struct LibTest : testing::Test, TestFolder {
    LibTest() {
        AssetKind *crate = &asset_kinds[AssetKindIndex(kCrate)];
        crate->free = column<CrateFree>;
        crate->write = column<CrateWriteLua>;
        crate->rename = nullptr;
        LogInit();
        testing::internal::CaptureStderr();
        LibInit();
        modules.assign(ScriptModules().begin(), ScriptModules().end());
        modules.push_back(&kCrateModule);
        LvmInit(modules);
        testing::internal::GetCapturedStderr(); // the list of modules
        dbg_state = &diagnostics;               // errors are reported and don't end the process
    }
    ~LibTest() override {
        dbg_state = nullptr;
        LibExit();
        LvmExit();
        LogFree();
        asset_kinds[AssetKindIndex(kCrate)] = kind;
        for (Crate *crate : crates) crate->held = nullptr;
        while (!crates.empty()) CrateFree(*crates.begin()); // those that no entry led to
    }

    // Opens the test's folder as a project, with the assets that are written by then.
    static void open_project() {
        write(".conf", "x=1");
        ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
    }

    // Runs a script and gives the global "result" as text.
    static std::string run(const std::string &code) {
        lua_pushnil(lvm->state);
        lua_setglobal(lvm->state, "result");
        LvmRun(nullptr, code, "test");
        lua_getglobal(lvm->state, "tostring");
        lua_getglobal(lvm->state, "result");
        lua_call(lvm->state, 1, 1);
        std::string result = lua_tostring(lvm->state, -1);
        lua_pop(lvm->state, 1);
        return result;
    }
    // The record that scripts know by this global.
    template <class Record = Texture> static Record *global(const char *name) {
        lua_getglobal(lvm->state, name);
        const ScriptValue *value = ScriptGetValue(lvm->state, -1);
        lua_pop(lvm->state, 1);
        return value ? static_cast<Record *>(ScriptAddress(value)) : nullptr;
    }
    static std::string log() { return std::string(StreamView(log_stream)); }

    std::vector<const ScriptModule *> modules;
    AssetKind kind = asset_kinds[AssetKindIndex(kCrate)];
};
