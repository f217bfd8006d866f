#include "objs/lib/tuvo_loader.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_hook.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_thread.h"

#include <string>

static constexpr uint32_t kSlice = 1; // milliseconds, of the sixteen or so that a frame has for loading

static struct {
    RefOf<LvmThread> thread; // kept for the next request
    std::string file;        // that runs; empty between requests
    RefOf<Asset> asset;      // that it builds, if it is an asset's
    void (*rest)();          // runs a slice for whoever can't wait
    bool is_running = false; // rather than waiting for the next slice
    bool is_cancelled = false;
} loader;

static void end(bool completed) {
    if (Asset *asset = loader.asset) lib_end_loading(asset, completed);
    loader.asset = nullptr;
    loader.file.clear();
}

static LvmThread *loader_thread() {
    if (!loader.thread) {
        LvmThread *thread = LvmThreadNew(nullptr, nullptr);
        thread->slice = kSlice;
        HookUpdate(thread);
        loader.thread = thread;
    }
    return loader.thread;
}

// Runs the file until it waits or ends.
template <class Run> static void run_slice(Run run) {
    LibFileScope scope(loader.asset);
    LvmThread *thread = loader_thread();
    loader.is_running = true;
    bool completed = run(thread);
    loader.is_running = false;
    if (lua_status(thread->state) != LUA_YIELD) end(completed);
    if (loader.is_cancelled) LibASyncCancel();
}

static void start(const std::string &file, Asset *asset) {
    loader.file = file;
    loader.asset = asset;
    if (asset) {
        lib_touch(asset);
        asset->flags |= kAssetLoading;
    }
    run_slice([&](LvmThread *thread) { return lib_run_file(file.c_str(), thread); });
}

static void go_on() {
    run_slice([](LvmThread *thread) { return LvmThreadResume(thread, loader.file.c_str()) == 0; });
}

std::string ObjectFolder(uint32_t group_uid) { return '.' + std::to_string(group_uid) + '/'; }

std::string ObjectFileName(uint32_t group_uid, uint32_t uid) {
    return ObjectFolder(group_uid) + std::to_string(uid) + ".obj";
}

static std::string file_of(const AsyncRequest &request) {
    if (request.tag == AsyncRequest::kObject) return ObjectFileName(request.group_uid, request.uid);
    return request.asset ? AssetFileName(*request.asset) : "";
}

bool LibASync(const AsyncRequest &request, void (*rest)()) {
    ProfilerZone zone("LibASync");
    std::string file = file_of(request);
    if (!file.empty() && file == loader.file) {
        go_on();
    } else {
        if (!loader.file.empty()) LibASyncCancel();
        Asset *asset = request.asset;
        bool is_wanted = asset ? !asset->object && !(asset->flags & kAssetLoading) : !file.empty();
        loader.rest = rest ? rest : go_on;
        if (is_wanted) start(file, asset);
    }
    return !loader.file.empty();
}

void LibASyncFinish(Asset *asset) {
    while (loader.asset == asset && !loader.is_running) loader.rest();
}

void LibASyncCancel() {
    loader.is_cancelled = loader.is_running; // then it happens after the slice
    if (loader.is_running) return;
    if (loader.thread) LvmThreadFree(loader.thread);
    if (loader.file.empty()) return;
    Asset *asset = loader.asset;
    end(false);
    if (asset) lib_free_asset_object(asset);
}
