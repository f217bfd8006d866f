// Opening a package and reading all of it, beside the bare reading and decompressing; and look-ups among many
// assets, beside those among few.
#include "bench/turns.h"
#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lvm/tuvo_lvm.h"
#include "tests/package_writer.h"
#include "wrap/tuvo_modules.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <random>

// Measures three jobs of the asset library: reading a whole package, finding assets and saving
// changed ones. Library brings up the library and the script state for one benchmark and takes
// them down at its end. open_and_read compares with a bare read and decompression of the same
// file, and save_all with bare writes. look_up compares many assets with few, filled in by
// add_assets.
struct Library {
    Library() {
        LibInit();
        LvmInit(ScriptModules());
    }
    ~Library() {
        LibExit();
        LvmExit();
        LogFree();
    }
};

// The same seed gives the same text, so runs can be compared. The last line is cut to meet the
// size exactly.
static std::string asset_text(uint32_t seed, size_t size) {
    std::mt19937 random(seed);
    std::string text;
    while (text.size() < size) {
        text += "obj.position=Vec3:Set(" + std::to_string(float(random() % 4096) / 16) + ",0,1)\n";
    }
    return text.substr(0, size);
}

static void open_and_read(benchmark::State &state) {
    std::string path = std::filesystem::temp_directory_path() / ("bench" + UtilsGetUID());
    size_t size = size_t(state.range(0));
    PackageWriter package;
    package.add(".conf", "x=1");
    // Sizes spread from size / 2 to just under 1.5 * size. For size 500 and i = 1, 7919 % 500 =
    // 419 gives 250 + 419 = 669 bytes. The buffer of size * 2 below therefore holds any of them.
    for (uint32_t i = 1; i < 10000; ++i) {
        package.add("folder/mesh@" + std::to_string(i) + ".msh", asset_text(i, size / 2 + i * 7919 % size));
    }
    package.store(path);

    Library library;
    Stream stream;
    std::string file, content(size * 2, 0);
    Turns(
        state,
        [&] {
            LibOpen(path.c_str(), 0);
            for (const PackageEntry &entry : lib->package.entries) {
                if (!PackageReadEntry(&lib->package, UtilsHash(PackageEntryName(lib->package, entry)),
                                      &stream))
                    abort();
            }
        },
        [&] {
            UtilsReadFile(path.c_str(), &file);
            // Walks the file by hand: 32 bytes at its start, then 136 before each entry's data,
            // with the stored size at 128. The first size is at 160 and its data at 168. The size
            // is copied out by memcpy, since entries of odd length leave later ones unaligned.
            for (size_t at = 32; at < file.size();) {
                uint32_t stored;
                memcpy(&stored, &file[at + 128], sizeof stored);
                at += 136;
                fastlz_decompress(&file[at], stored, content.data(), content.size());
                at += stored;
            }
        },
        LibClose);
    StreamFree(&stream);
    std::filesystem::remove(path);
}
BENCHMARK(open_and_read)->Arg(500)->Arg(4000)->Arg(32000)->UseManualTime()->Unit(benchmark::kMillisecond);

// Text within the record, so walking the requests doesn't follow a pointer to each string.
struct Texts {
    char text[32];
};

// In an order of their own, as requests come.
static std::vector<Texts> add_assets(uint32_t count, AssetType type, bool by_name) {
    std::vector<Texts> texts(count);
    for (Texts &each : texts) {
        uint32_t uid = UtilsNewUid();
        std::string name = "folder/crate" + std::to_string(&each - texts.data());
        LibAddAsset((name + '@' + std::to_string(uid)).c_str(), type);
        // What look_up will ask for: the name without its uid, or the uid alone.
        utils_copy_text(each.text, by_name ? name : std::to_string(uid));
    }
    // A fixed seed, so the order is shuffled but the same in each run.
    std::shuffle(texts.begin(), texts.end(), std::mt19937(1));
    return texts;
}

static void look_up(benchmark::State &state, bool by_name) {
    Library library;
    // Both sets are in the library at once and share names such as folder/crate0; their types keep
    // them apart.
    auto many = add_assets(100000, AssetType::kMesh, by_name),
         few = add_assets(100, AssetType::kTexture, by_name);
    auto find = [&](const std::vector<Texts> &texts, AssetType type) {
        // 100,000 look-ups for either set; the small one is gone through 1000 times.
        for (size_t i = 0; i < 100000; ++i) {
            Asset *asset = LibFindAsset(texts[i % texts.size()].text, type);
            if (!asset) abort();
            benchmark::DoNotOptimize(asset);
        }
    };
    Turns(
        state, [&] { find(many, AssetType::kMesh); }, [&] { find(few, AssetType::kTexture); });
}
BENCHMARK_CAPTURE(look_up, by_uid, false)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(look_up, by_name, true)->UseManualTime()->Unit(benchmark::kMillisecond);

// A thousand small assets that have all changed, beside the bare writing of as many files.
static void save_all(benchmark::State &state) {
    namespace fs = std::filesystem;
    fs::path outside = fs::current_path(), folder = fs::temp_directory_path() / ("bench" + UtilsGetUID());
    fs::create_directories(folder / "bare");
    // The library is opened as "." and the bare files have relative paths, so both depend on the
    // working folder.
    fs::current_path(folder);
    UtilsWriteFile(".conf", "x=1", 3);
    Library library;
    LibOpen(".", 0);
    LvmRun(
        nullptr,
        "for i=1,1000 do Lib:AddAsset('tools/tool'..i,Asset.AssetType.kUtility) Utility.New('tools/tool'..i) end",
        "bench");
    std::string text = asset_text(1, 1000);
    Turns(
        state,
        [&] {
            // The random number changes each source from turn to turn, so Save finds all thousand
            // changed.
            LvmRun(
                nullptr,
                "for i=1,1000 do Lib:GetUtility('tools/tool'..i).source:SetData('-- '..math.random()..('x'):rep(900),0) end "
                "saved=Lib:Save()",
                "bench");
        },
        [&] {
            for (int i = 0; i < 1000; ++i)
                UtilsWriteFile(("bare/" + std::to_string(i)).c_str(), text.data(), text.size());
        });
    // The library is closed while its folder is still the working one, and the folder is left
    // before it is removed.
    LibClose();
    fs::current_path(outside);
    fs::remove_all(folder);
}
BENCHMARK(save_all)->UseManualTime()->Unit(benchmark::kMillisecond);
