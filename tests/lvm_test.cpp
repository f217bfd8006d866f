#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_utils.h"
#include "objs/bind/tuvo_fault.h"
#include "objs/lvm/tuvo_lualib.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/math/tuvo_random.h"
#include "tests/diagnostics.h"
#include "tests/script.h"

#include <csignal>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

using testing::EndsWith;
using testing::HasSubstr;

struct LvmTest : testing::Test {
    LvmTest() {
        LogInit();
        testing::internal::CaptureStderr();
        LvmInit(ScriptModules());
        start_up = testing::internal::GetCapturedStderr();
        dbg_state = &diagnostics; // diagnostics mode: errors are reported
    }
    ~LvmTest() override {
        dbg_state = nullptr;
        LvmExit();
        LogFree();
    }

    // Runs a script and gives the text of the result that it stores in the global "result".
    std::string run(const char *script) {
        lua_pushnil(lvm->state);
        lua_setglobal(lvm->state, "result");
        LvmRun(nullptr, script, "test");
        lua_getglobal(lvm->state, "result");
        std::string result = luaL_optstring(lvm->state, -1, "nil");
        lua_pop(lvm->state, 1);
        return result;
    }
    // What it wrote to standard error.
    std::string errors(const char *script) {
        testing::internal::CaptureStderr();
        ran = LvmRun(nullptr, script, "test");
        return testing::internal::GetCapturedStderr();
    }
    std::string start_up;
    int ran = 0; // what the latest run gave
};

TEST_F(LvmTest, TellsWhatItOpened) {
    EXPECT_THAT(start_up,
                testing::StartsWith("LUA_VENDOR: Lua.org\nLUA_RELEASE: Lua 5.1.5 (TUVO)\nLUA_MODULES: "));
    for (const char *module : {" coroutine", " bit", " package"}) EXPECT_THAT(start_up, HasSubstr(module));
    EXPECT_THAT(start_up, EndsWith("\n\n"));
    EXPECT_EQ(StreamView(log_stream), start_up);
}

TEST_F(LvmTest, ReportsErrorsOnceInThreePlaces) {
    const struct {
        const char *script, *line;
    } cases[] = {
        {"\n\nmissing()", "test\"]:3 attempt to call global 'missing' (a nil value)\n"},
        {"x = = 1", "test\"]:1 unexpected symbol near '='\n"},
        {"error('100 %s of it', 0)", "test\"]:100 100 %s of it\n"},
        {"error('7: Error in _Quat::Rotate', 0)", "test\"]:7 Error in _Quat::Rotate\n"},
        {"\nerror('2: Error in _Quat::Rotate')", "test\"]:2 Error in _Quat::Rotate\n"},
        {"x 1", "test\"]:1 '=' expected near '1'\n"},
        {"function f( end", "test\"]:1 <name> or '...' expected near 'end'\n"},
        {"error({})", "test\"]:0 (error object is not a string)\n"},
        {"error(-1, 0)", "test\"]:0 -1\n"},
    };
    std::string start = lvm_state_text(lvm->state) + " >> [string \"";
    std::string all;
    for (const auto &failing : cases) {
        std::string line = errors(failing.script);
        EXPECT_NE(ran, kLvmCompleted);
        EXPECT_EQ(line, start + failing.line);
        all += line;
    }
    EXPECT_EQ(StreamView(lvm->output), all);
    EXPECT_THAT(std::string(StreamView(log_stream)), EndsWith(all));
    EXPECT_EQ(lvm->revision, std::size(cases));
    EXPECT_EQ(lua_gettop(lvm->state), 0);

    Stream stream;
    EXPECT_FALSE(LvmCompile("if", "long name", true, &stream));
    EXPECT_TRUE(LvmCompile("result = 5", "test", true, &stream));
    EXPECT_EQ(LvmRun(nullptr, StreamView(stream), "test"), kLvmCompleted);
    EXPECT_EQ(run("result = result"), "nil");
    StreamFree(&stream);
}

TEST_F(LvmTest, WithoutDiagnosticsAnErrorEndsTheProcess) {
    dbg_state = nullptr;
    EXPECT_EXIT(run("missing()"), testing::ExitedWithCode(1),
                "PANIC: unprotected error in call to Lua API .*attempt to call global 'missing'");
    EXPECT_EQ(run("result = pcall(missing) and 'called' or 'caught'"), "caught");
}

TEST_F(LvmTest, PrintsToTheLog) {
    std::string state = lvm_state_text(lvm->state);
    testing::internal::CaptureStdout();
    EXPECT_EQ(errors("print(1, nil)"), state + " >> 1" + state + " >> nil\n");
    fflush(stdout);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "\t");
    EXPECT_THAT(errors("function tostring() end print(1)"), HasSubstr("must return a string to 'print'"));
}

TEST_F(LvmTest, EveryRoadLoadsOurChunks) {
    char path[] = "/tmp/lvm_test_XXXXXX";
    close(mkstemp(path));
    lua_pushstring(lvm->state, path);
    lua_setglobal(lvm->state, "path");
    auto write = [&](std::string_view content) { std::ofstream(path) << content; };

    EXPECT_EQ(
        run("chunk = string.dump(function() n = (n or 0) + 1 return n, 'last' end) result = chunk:byte(9)"),
        "4");
    lua_getglobal(lvm->state, "chunk");
    std::string chunk(lua_tostring(lvm->state, -1), lua_objlen(lvm->state, -1));
    lua_pop(lvm->state, 1);
    write("#!note\n" + chunk);
    EXPECT_EQ(run("loadstring(chunk)() loadfile(path)() dofile(path)"
                  "local at = 0 load(function() at = at + 1 return chunk:sub(at, at) end)() result = n"),
              "4");
    write(chunk);
    EXPECT_EQ(run("result = require(path) .. require(path) .. n"), "lastlast6");
    EXPECT_EQ(run("_, result = loadstring('\\27Lua\\81\\0\\1\\4\\8\\4\\8\\0')"),
              "binary string: bad header in precompiled chunk");
    write("#!note\n\nmissing()");
    EXPECT_THAT(run("_, result = pcall(dofile, path)"), HasSubstr(":3: attempt to call"));
    write("");
    EXPECT_THAT(run("_, result = pcall(require, path)"), HasSubstr("Module file is empty."));
    unlink(path);
    EXPECT_THAT(run("_, result = pcall(require, path)"), HasSubstr("Unable to load module."));
    EXPECT_THAT(run("_, result = pcall(require, '/tmp')"), HasSubstr("Unable to load module."));
    EXPECT_EQ(run("_, result = loadfile('/tmp/missing')"),
              "cannot open /tmp/missing: No such file or directory");
    EXPECT_THAT(run("_, result = load(function() return {} end)"),
                EndsWith("reader function must return a string"));
}

// Finalisers tell scripts when.
TEST_F(LvmTest, GarbageGoesWithinSomeFrames) {
    run("local function drop() getmetatable(newproxy(true)).__gc = function() result = 'gone' end end drop()");
    auto collect = [] {
        int frames = 0;
        do {
            LvmCollectGarbage();
        } while (lvm->gc_cycles && ++frames < 10000);
        return RunScript(lvm->state, "result");
    };
    lvm->last_gc_time = utils_milliseconds();
    EXPECT_EQ(collect(), "nil"); // not due yet
    lvm->last_gc_time -= 5000;
    EXPECT_EQ(collect(), "gone");
    EXPECT_LT(utils_milliseconds() - lvm->last_gc_time, 5000u);
}

TEST_F(LvmTest, RandomNumbersAreTheEngines) {
    RandomSeed(7);
    int first = RandomNext(), second = RandomNext();
    EXPECT_EQ(run("math.randomseed(7) a, b = math.random(), math.random(32767) result = a * 32767"),
              std::to_string(first % 32767));
    EXPECT_EQ(run("result = b"), std::to_string(second % 32767 + 1));
    EXPECT_THAT(run("_, result = pcall(math.random, 3, 2)"), HasSubstr("#2 to '?' (interval is empty)"));
    EXPECT_EQ(run("result = 0 for i = 1, 99 do if math.random(-2^31, 2^31 - 1) < 0 then result = 1 end end"),
              "1");
}

TEST_F(LvmTest, ClosesNativeExtensions) {
    char folder[] = "/tmp/lvm_test_XXXXXX";
    std::string base = std::string(mkdtemp(folder)) + "/extension";
    std::ofstream(base + ".cpp") << "#include <cstdlib>\n"
                                    "extern \"C\" int luaopen_extension(void *) { return 0; }\n"
                                    "extern \"C\" int luaclose_extension(void *L) {\n"
                                    "    return setenv(\"LVM_TEST_CLOSED\", L ? \"yes\" : \"\", 1);\n"
                                    "}\n";
    ASSERT_EQ(system(("c++ -shared -fPIC -o " + base + ".so " + base + ".cpp").c_str()), 0);
    unsetenv("LVM_TEST_CLOSED");
    EXPECT_EQ(run(("result = type(package.loadlib('" + base + ".so', 'luaopen_extension'))").c_str()),
              "function");
    LvmExit();
    EXPECT_STREQ(getenv("LVM_TEST_CLOSED"), "yes");
    utils_remove_tree(std::string(folder) + "/", true);
}

static int destroyed;
struct Counted {
    ~Counted() { ++destroyed; }
};

static int read_forbidden_memory(lua_State *) {
    static int *page = static_cast<int *>(mmap(nullptr, 4096, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
    Counted counted;
    return *const_cast<volatile int *>(page);
}

static int use_up_the_stack(lua_State *L) {
    volatile char block[4096];
    block[0] = 1;
    return L ? use_up_the_stack(L) + block[0] : 0;
}

struct FaultTest : LvmTest {
    FaultTest() {
        lua_register(lvm->state, "fault", read_forbidden_memory);
        lua_register(lvm->state, "overflow", use_up_the_stack);
    }
};

TEST_F(FaultTest, BecomesAScriptErrorAndIsReportedOnce) {
    std::string report =
        lvm_state_text(lvm->state) + " >> [string \"test\"]:1: C/C++ function exception. (SIGSEGV)\n";
    destroyed = 0;
    for (const char *script :
         {"fault()", "pcall(fault)", "assert(coroutine.resume(coroutine.create(function() fault() end)))",
          "local f = coroutine.wrap(function() coroutine.yield() fault() end) f() f()", "overflow()"}) {
        EXPECT_EQ(errors(script), report) << script;
        EXPECT_EQ(ran == kLvmCompleted, strstr(script, "pcall") != nullptr) << script;
        EXPECT_EQ(fault_state, nullptr);
    }
    EXPECT_EQ(destroyed, 4);
    EXPECT_EQ(lvm->revision, 5u);
    EXPECT_EQ(run("_, result = coroutine.resume(coroutine.create(function() fault() end))"),
              "C/C++ function exception.");
    EXPECT_EQ(lua_gettop(lvm->state), 0);
}

TEST_F(FaultTest, InAFinaliserKeepsNothingFromClosing) {
    run("held = {newproxy(true), newproxy(true)} for _, v in ipairs(held) do getmetatable(v).__gc = fault end");
    destroyed = 0;
    LvmExit();
    EXPECT_EQ(destroyed, 2);
}

TEST_F(FaultTest, EndsTheProcessWhenNothingCatchesIt) {
    EXPECT_DEATH(read_forbidden_memory(nullptr), "");
    dbg_state = nullptr;
    EXPECT_DEATH(run("fault()"), "PANIC.*function exception");
    EXPECT_DEATH(run("fault = nil fault()"), "PANIC.*a nil value");
}
