// The engine in a small window. Each line of standard input names something to do in a folder with a project:
//
//     play FOLDER FRAMES     plays it as a player does, for whom a script's error ends the game
//     debug FOLDER FRAMES    plays it as its maker does, who reads of errors while the game goes on
//     count FOLDER FRAMES    the same; the log says at times what there is of all that a game may not pile up
//     load FOLDER            loads every asset with all of its files
//     save FOLDER            the same, and saves all
//     work FOLDER CALL WAY   runs "work.lua" in it while the disk fails, see disk.h
//     pack FOLDER            makes a package of it
//     read FOLDER            reads every entry of each package in it
//
// Each is answered by a line: what the pictures and the objects' places come to, or how often files were
// changed. The engine's log, and what scripts print, goes to standard error.
//
// Every frame takes a sixtieth of a second, however long that was.
#include "fuzz/disk.h"
#include "objs/app/tuvo_app.h"
#include "objs/base/tuvo_asset.h"
#include "objs/bind/tuvo_value.h"
#include "objs/debug/tuvo_dbgdraw.h"
#include "objs/gfx/tuvo_gfx.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lib/tuvo_sidedata.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/math/tuvo_random.h"
#include "objs/object/tuvo_object.h"
#include "objs/object/tuvo_scene.h"
#include "tests/film.h"
#include "tests/package_writer.h"
#include "tests/tone.h"
#include "tests/window.h"
#include "wrap/tuvo_modules.h"

#include <AL/al.h>
#include <filesystem>
#include <iostream>
#include <sstream>
#include <sys/time.h>

static constexpr int kSize = 64; // of the window
static constexpr char kProject[] = "Untitled.tvb";

// What scripts can use, as a Lua table. Rows are
// {class="Object",name="AddSensor",call=true,{"record","Object"}}, and the like for a module's functions;
// {variable="App"} is a global one.
static std::string list_members() {
    static constexpr const char *kKinds[] = {"number", "unsigned", "flag", "text", "table", "record", "copy"};
    std::ostringstream list;
    auto add = [&](const char *kind, const char *owner, std::span<const ScriptMember> members) {
        for (const ScriptMember &row : members) {
            list << "{" << kind << "='" << owner << "',name='" << row.name << "',";
            list << (row.call ? "call=true," : row.access == kReadOnly ? "read=true," : "");
            for (const ScriptArgument &argument : row.arguments) {
                bool has_name = argument.type && argument.type->name;
                list << "{'" << kKinds[argument.kind] << "','" << (has_name ? argument.type->name : "")
                     << "'},";
            }
            list << "},\n";
        }
    };
    for (const ScriptModule *module : ScriptModules()) {
        for (const ScriptClass &info : module->classes) add("class", info.name, info.members);
        add("module", module->name, module->functions);
        for (const ScriptVariable &variable : module->variables)
            list << "{variable='" << variable.name << "'},";
    }
    return "members={" + list.str() + "}";
}

// Tells scripts' values of one record from those of another. 0 for copies, which are the script's own.
static int push_address(lua_State *L) {
    const ScriptValue *value = ScriptGetValue(L, 1);
    bool is_record =
        value && (value->holder == ScriptValue::kEngine || value->holder == ScriptValue::kStatic);
    lua_pushnumber(L, is_record ? lua_Number(uintptr_t(ScriptAddress(value))) : 0);
    return 1;
}

static void add_globals() {
    static const std::string kMembers = list_members(), kTone = EncodeTone(0.1f, 1, 440, 8000),
                             kFilm = EncodeFilm({.frames = 6, .size = 16, .keyframe_every = 3});
    lua_State *L = lvm->state;
    lua_register(L, "address", push_address);
    lua_pushlstring(L, kTone.data(), kTone.size());
    lua_setglobal(L, "tone");
    lua_pushlstring(L, kFilm.data(), kFilm.size());
    lua_setglobal(L, "film");
    if (luaL_dostring(L, kMembers.c_str())) fputs(lua_tostring(L, -1), stderr);
}

// Kilobytes of Lua, and names of OpenGL and OpenAL.
static void count_all(int frame) {
    lua_gc(lvm->state, LUA_GCCOLLECT, 0);
    auto count = [](auto is_one) {
        int found = 0;
        for (uint32_t name = 1; name < 10'000; ++name) found += bool(is_one(name));
        return found;
    };
    fprintf(
        stderr,
        "count frame=%d lua=%d textures=%d buffers=%d arrays=%d framebuffers=%d renderbuffers=%d programs=%d "
        "shaders=%d queries=%d sources=%d sounds=%d\n",
        frame, lua_gc(lvm->state, LUA_GCCOUNT, 0), count(glIsTexture), count(glIsBuffer),
        count(glIsVertexArray), count(glIsFramebuffer), count(glIsRenderbuffer), count(glIsProgram),
        count(glIsShader), count(glIsQuery), count(alIsSource), count(alIsBuffer));
}

static size_t play(GLFWwindow *window, int frames, int count_every) {
    size_t seen = 0;
    auto see = [&](const void *data, size_t size) {
        seen = seen * 31 + std::hash<std::string_view>()({static_cast<const char *>(data), size});
    };
    for (int i = 0; i < frames && app_run.state != kStop; ++i) {
        if (count_every && i % count_every == 0) count_all(i);
        GfxFrameBegin();
        app_run.state = kStep; // for which the frame's time is given
        AppTick(1.f / 60);
        if (app_run.state == kStep) app_run.state = kPlay;
        AppUpdate();
        AppDraw();
        GfxFrameEnd();
        glfwSwapBuffers(window);
        uint8_t pixels[kSize * kSize * 4];
        glReadPixels(0, 0, kSize, kSize, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
        see(pixels, sizeof pixels);
        for (const Scene *scene : app->scenes) {
            for (const Object *object : scene->objects) see(&object->model_matrix, sizeof(mat4));
        }
    }
    return seen;
}

// Seconds of work, not of the clock: a busy machine takes longer for them.
static void limit_work(int seconds) {
    itimerval limit = {{}, {seconds, 0}};
    setitimer(ITIMER_VIRTUAL, &limit, nullptr);
    signal(SIGVTALRM, [](int) {
        fputs("Takes too long:\n", stderr);
        abort(); // which tells where it was
    });
}

static void load_all() {
    lib_each_asset([](Asset *asset) {
        lib_load_asset(asset);
        if (!asset->object || asset->partial) fprintf(stderr, "%s doesn't load\n", asset->name);
        if (!asset->object) return;
        for (const char *const *part = asset_kind(*asset).parts; *part; ++part) SideDataLoad(asset, *part);
    });
}

static void pack() {
    PackageWriter package;
    for (const auto &file : std::filesystem::recursive_directory_iterator(kProject)) {
        std::string content;
        if (file.is_regular_file() && UtilsReadFile(file.path().c_str(), &content))
            package.add(file.path().lexically_relative(kProject), content);
    }
    std::filesystem::remove_all(kProject);
    package.store(kProject);
}

// Right and wrong passwords differ in what comes out, which isn't looked at.
static void read_packages() {
    Stream content;
    for (const auto &file : std::filesystem::directory_iterator(".")) {
        for (const char *password : {"", "password"}) {
            char field[kPasswordSize] = "";
            strcpy(field, password);
            Package package;
            std::string reason;
            if (!PackageOpen(&package, file.path().c_str(), field, 0, &reason)) continue;
            for (const PackageEntry &entry : package.entries)
                PackageReadEntry(&package, UtilsHash(PackageEntryName(package, entry)), &content);
            PackageClose(&package);
        }
    }
    StreamFree(&content);
}

static int work(int call, const std::string &way) {
    std::string script;
    UtilsReadFile("work.lua", &script);
    if (LibOpen(kProject, 0) != kLibOpened) return 0;
    DiskBreak(way, call);
    LvmRun(nullptr, script, "work");
    return DiskMend();
}

static size_t answer(GLFWwindow *window, const std::string &verb, int number, const std::string &way) {
    if (verb == "pack") return pack(), 0;
    if (verb == "read") return read_packages(), 0;
    if (verb == "work") return size_t(work(number, way));
    if (verb == "load" || verb == "save") {
        if (LibOpen(kProject, 0) != kLibOpened) return fputs("The project doesn't open.\n", stderr), 0;
        load_all();
        if (verb == "load") return 0;
        lib_each_asset(lib_touch);
        return LibWriteLua();
    }
    AppStart(kProject, nullptr);
    return play(window, number, verb == "count" ? number / 10 : 0);
}

int main(int, char **arguments) {
    prctl(PR_SET_PDEATHSIG, SIGKILL); // a game may never end
    FILE *answers = fdopen(dup(STDOUT_FILENO), "w");
    dup2(STDERR_FILENO, STDOUT_FILENO); // scripts print
    GLFWwindow *window = OpenWindow();
    glfwSwapInterval(0);
    for (std::string line; std::getline(std::cin, line);) {
        std::string verb, folder, way;
        int number = 0;
        std::istringstream(line) >> verb >> folder >> number >> way;
        std::filesystem::current_path(folder);
        limit_work(100);
        AppInit(arguments[0]);
        RandomSeed(1); // the same every time
        add_globals();
        if (verb != "play") dbg_state = new DbgState;
        GfxResize(kSize, kSize);
        size_t result = answer(window, verb, number, way);
        AppExit();
        fprintf(answers, "%zx\n", result);
        fflush(answers);
    }
}
