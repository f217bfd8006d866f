#include "objs/base/tuvo_log.h"
#include "objs/lvm/tuvo_hook.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_thread.h"
#include "tests/diagnostics.h"
#include "tests/written.h"
#include "wrap/tuvo_modules.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::HasSubstr;

static const ScriptMember kAppEvent[] = {
    number("type", &AppEvent::type),
    number("key_code", &AppEvent::key_code),
    reference("scene", &AppEvent::scene),
};
static const ScriptClass kClasses[] = {
    script_class<AppEvent>("AppEvent", kAppEvent),
    script_class<Scene>("Scene"),
};
static const ScriptModule kModule = {.name = "Test", .classes = kClasses};

struct TestScript : Script {
    explicit TestScript(const char *name) { asset = AssetNew(name, AssetType::kScript); }
    ~TestScript() {
        asset->object = nullptr;
        AssetFree(asset);
        StreamFree(&binary);
        VariableFreeAll(&variables);
    }
    void build(const char *source) {
        ASSERT_TRUE(LvmCompile(source, "main", false, &binary));
        ++revision;
        event_mask = 0;
        for (int event = 0; event < kEventCount; ++event) {
            std::string name = lvm_event_chunks[event].text;
            if (strstr(source, name.substr(0, name.find('(')).c_str())) event_mask |= uint64_t(1) << event;
        }
    }
};

static char places[2]; // only their addresses matter
static Scene *const kScene = reinterpret_cast<Scene *>(&places[0]);
static Scene *const kOtherScene = reinterpret_cast<Scene *>(&places[1]);

struct HandlerTest : testing::Test {
    HandlerTest() {
        LogInit();
        testing::internal::CaptureStderr();
        std::vector<const ScriptModule *> modules(ScriptModules().begin(), ScriptModules().end());
        modules.push_back(&kModule);
        LvmInit(modules);
        lua_register(lvm->state, "note", note);
        dbg_state = &diagnostics;
        current = this;
        app_event = {};
    }
    ~HandlerTest() override {
        HandlerClear(&handler);
        HandlerClear(&other);
        LvmInvalidatePointer(places, sizeof places);
        dbg_state = nullptr;
        LvmExit();
        LogFree();
        testing::internal::GetCapturedStderr();
    }

    static int note(lua_State *L) {
        for (int i = 1; i <= lua_gettop(L); ++i) {
            lua_getglobal(L, "tostring");
            lua_pushvalue(L, i);
            lua_call(L, 1, 1);
            current->notes += lua_tostring(L, -1) + std::string(" ");
            lua_pop(L, 1);
        }
        return 0;
    }
    // What the scripts noted meanwhile.
    std::string dispatch(int event) {
        notes.clear();
        HandlerDispatchEvent(&handler, event);
        return notes;
    }
    LvmThread *add(Script *script, const char *name = "thread@5") {
        LvmThread *thread = HandlerAddThread(&handler, name);
        LvmThreadSetScript(thread, script);
        return thread;
    }

    static HandlerTest *current;
    std::string notes;
    TestScript script{"scripts/Main@7"}, second{"Other@8"};
    Handler handler, other;
};
HandlerTest *HandlerTest::current;

TEST_F(HandlerTest, EachThreadGetsItsOwnGlobalsAndEvent) {
    script.build("count = 0 function OnUpdate() count = count + 1 note(count, event.type, event.key_code) "
                 "event.key_code = 9 end");
    second.build("function OnUpdate() note(count, event.key_code, this == nil) end");
    add(&script);
    add(&script);
    add(&second);
    EXPECT_FALSE(HandlerCanDispatchEvent(&handler, kOnStart));
    EXPECT_TRUE(HandlerCanDispatchEvent(&handler, kOnUpdate));
    app_event.key_code = 65;
    app_prelude = kThisApp;
    EXPECT_EQ(dispatch(kOnUpdate), "1 8 65 1 8 65 nil 65 true ");
    EXPECT_EQ(dispatch(kOnUpdate), "2 8 65 2 8 65 nil 65 true ");
    EXPECT_EQ(app_event.type, -1);

    handler.lvmthreads[1]->enabled = false;
    script.build("note('anew') function OnUpdate() note(count) end");
    EXPECT_EQ(dispatch(kOnUpdate), "anew nil nil 65 true "); // only the first one
    notes.clear();
    HandlerDispatchEventL(&handler, 2, kOnUpdate);
    EXPECT_EQ(notes, "nil 65 true ");
    handler.hold = 1;
    EXPECT_FALSE(HandlerCanDispatchEvent(&handler, kOnUpdate));

    script.build("function OnKeyboard() kept = kept or event note(kept.key_code, event.key_code) end");
    dispatch(kOnKeyboard);
    app_event.key_code = 70;
    EXPECT_EQ(dispatch(kOnKeyboard), "65 70 "); // what a script keeps stays as it was
}

TEST_F(HandlerTest, PreludesSetThis) {
    script.build("function OnLoad() note(userdata_equals(this, event.scene), userdata_type(this)) end");
    add(&script);
    EventRaise(&handler, kOnLoad, kThisScene, [] { app_event.scene = kScene; });
    EXPECT_EQ(notes, "true Scene * ");
    EXPECT_EQ(app_event.scene, kScene);
    LvmInvalidatePointer(kScene, 1);
    EXPECT_EQ(app_event.scene, nullptr);

    app_prelude = {kThisTouche, 4};
    script.build("function OnLoad() note(userdata_type(this)) end");
    EXPECT_EQ(dispatch(kOnLoad), "Touche * ");
    app_prelude = kThisApp;
}

TEST_F(HandlerTest, ANestedEventPutsTheOuterOneBack) {
    lua_register(lvm->state, "raise", [](lua_State *) {
        EventRaise(&current->other, kOnUnload, kThisScene, [] {
            app_event.scene = kOtherScene;
            app_event.key_code = 66;
        });
        return 0;
    });
    static int32_t type_after;
    lua_register(lvm->state, "look", [](lua_State *) {
        type_after = app_event.type;
        return 0;
    });
    script.build("function OnLoad() raise() look() end");
    second.build("function OnUnload() note(event.type, userdata_type(this)) end");
    add(&script);
    LvmThreadSetScript(HandlerAddThread(&other, nullptr), &second);
    EventRaise(&handler, kOnLoad, kThisApp, [] { app_event.scene = kScene; });
    EXPECT_EQ(notes, "3 Scene * ");
    EXPECT_EQ(type_after, kOnLoad);
    EXPECT_EQ(app_event.scene, kScene);
    EXPECT_EQ(app_prelude.selector, kThisApp);
    EXPECT_EQ(app_event.key_code, 66); // input stays as it came last
}

TEST_F(HandlerTest, AFailedEventIsReportedAndNotRunAgain) {
    script.build("function OnUpdate()\nnote('ran') missing() end function OnLoad() note('loaded') end");
    LvmThread *thread = add(&script);
    EXPECT_EQ(dispatch(kOnUpdate), "ran ");
    EXPECT_THAT(std::string(StreamView(lvm->output)),
                HasSubstr("[string \"scripts/Main.scr\"]:2 attempt to call global 'missing'"));
    EXPECT_EQ(thread->error_bits, kThreadFailed);
    EXPECT_EQ(thread->error_mask, uint64_t(1) << kOnUpdate);
    EXPECT_EQ(dispatch(kOnUpdate), "");
    EXPECT_TRUE(HandlerCanDispatchEvent(&handler, kOnUpdate));
    EXPECT_EQ(dispatch(kOnLoad), "loaded ");
    script.build("function OnUpdate() note('mended') end");
    EXPECT_EQ(dispatch(kOnUpdate), "mended ");
    EXPECT_EQ(thread->error_bits, 0u);

    // The line stands in the script that has handed its function to the other.
    second.build("function _G.help()\nmissing() end function OnLoad() end");
    add(&second);
    dispatch(kOnLoad);
    script.build("function OnUpdate() help() end");
    dispatch(kOnUpdate);
    EXPECT_THAT(std::string(StreamView(lvm->output)), HasSubstr("[string \"Other.scr\"]:2 attempt to call"));
}

// Scripts remove threads, their own too, and start themselves anew in the middle of an event.
TEST_F(HandlerTest, ThreadsMayGoWhileTheyRun) {
    lua_register(lvm->state, "remove", [](lua_State *L) {
        int index = int(luaL_optinteger(L, 1, -1));
        HandlerRemoveThread(&current->handler, index < 0 ? nullptr : current->handler.lvmthreads[index]);
        lua_gc(L, LUA_GCCOLLECT, 0);
        return 0;
    });
    lua_register(lvm->state, "rebuild", [](lua_State *L) {
        current->script.build("function OnLoad() note('rebuilt') end");
        HandlerDispatchEvent(&current->handler, kOnLoad);
        lua_gc(L, LUA_GCCOLLECT, 0);
        return 0;
    });
    second.build("function OnUpdate() note('other') end");

    script.build("local kept = {'kept'} function OnUpdate() remove(1) note(kept[1]) end");
    add(&second);
    add(&script); // removes itself
    add(&second);
    EXPECT_EQ(dispatch(kOnUpdate), "other kept other ");
    EXPECT_EQ(handler.lvmthreads.count, 2);

    script.build("function OnUpdate() remove(0) note('first') end");
    HandlerSetThreadIndex(&handler, add(&script), 1);
    EXPECT_EQ(dispatch(kOnUpdate), "other first other ");

    script.build("local kept = {'kept'} function OnUpdate() rebuild() note(kept[1]) end");
    EXPECT_EQ(dispatch(kOnUpdate), "rebuilt kept other ");

    script.build("function OnUpdate() remove() note('alone') end");
    EXPECT_EQ(dispatch(kOnUpdate), "alone ");
    EXPECT_EQ(lvm->lvmthreads.count, 0u);
}

TEST_F(HandlerTest, VariablesReachTheGlobalsAsTheyAre) {
    auto variable = [&](const char *name, VariableType type) {
        ListAdd(&script.variables, VariableNew(name, type));
        return script.variables[script.variables.count - 1];
    };
    variable("speed@1", VariableType::kFloat)->_float = 0.1f;
    variable("once@2", VariableType::kInt)->_int = 5;
    script.variables[1]->flags = kVariableConstant;
    VariableSetString(variable("text@3", VariableType::kString), "\"\\\n]]..os.exit()");
    variable("place@4", VariableType::kVec2)->_vec2 = {1.5f, -2};
    variable("widget@5", VariableType::kWidget);
    script.build("speed, once, text = 1, 2, 3\n"
                 "function OnUpdate() note(speed == 0.1, once, text, place.x, place.y, widget) once = 8 end");
    LvmThread *thread = add(&script);
    EXPECT_EQ(dispatch(kOnUpdate), "true 5 \"\\\n]]..os.exit() 1.5 -2 nil ");
    EXPECT_EQ(thread->variables.count, 5);
    thread->variables[0]->_float = 2;
    EXPECT_EQ(dispatch(kOnUpdate), "false 8 \"\\\n]]..os.exit() 1.5 -2 nil ");

    // The script is rebuilt: values stay by name and type, the settings are the script's.
    script.variables[0]->uid = 11;
    utils_copy_text(script.variables[1]->name, "renamed");
    script.build("function OnUpdate() note(speed, once, renamed) end");
    EXPECT_EQ(dispatch(kOnUpdate), "2 nil 5 ");
    EXPECT_EQ(thread->variables[0]->uid, 11u);

    EXPECT_THAT(WrittenText(HandlerWriteLua, handler),
                testing::StartsWith("local thr=hdl:AddThread(\"thread@5\")\nthr.enabled=true\n"
                                    "thr:SetScript(Lib:GetScript(7))\nlocal var=thr:GetVariable(11)\n"
                                    "if var then var._float=2.000000 end\nvar=thr:GetVariable(2)\n"
                                    "if var then var._int=5 end\n"));
    thread->variables[0]->_float = 0x1p-24f;
    EXPECT_EQ(dispatch(kOnUpdate), "5.9604645e-08 nil 5 ");
}

// A float is only near to most numbers.
TEST_F(HandlerTest, NumbersReachTheGlobalsAsTheScriptHasSetThem) {
    const std::pair<const char *, double> numbers[] = {
        {"3671580945", 3671580945}, {"-2^31-1", -0x1p31 - 1}, {"1/3", 1.0 / 3}, {"1e-7", 1e-7}};
    std::string source, seen;
    for (auto [text, number] : numbers) {
        std::string name = 'n' + std::to_string(script.variables.count);
        Variable *variable = VariableNew(name.c_str(), VariableType::kFloat);
        variable->_float = float(number);
        ListAdd(&script.variables, variable);
        source += name + " = " + text + ' ';
        seen += (seen.empty() ? "" : ", ") + name + " == " + text;
    }
    script.build((source + "function OnUpdate() note(" + seen + ") n0 = 1 end").c_str());
    LvmThread *thread = add(&script);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(dispatch(kOnUpdate), "true true true true ");
    thread->variables[1]->_float = 99.99f; // by a tool
    EXPECT_EQ(dispatch(kOnUpdate), "true false true true ");
}

TEST_F(HandlerTest, TheWatchdogStopsRunawayThreads) {
    lua_register(lvm->state, "wait", [](lua_State *) {
        lvm->running_thread->watchdog_time -= 5001;
        return 0;
    });
    script.build(
        "-- IGNORE_NOT_RESPONDING\nfunction OnUpdate()\nwait()\nfor i = 1, 9 do\nend note('done') end");
    LvmThread *thread = add(&script);
    EXPECT_EQ(dispatch(kOnUpdate), "done ");

    script.build("function OnUpdate()\nwait()\nwhile true do\nend end");
    dispatch(kOnUpdate);
    EXPECT_EQ(thread->error_bits, kThreadFailed | kThreadStopped);
    EXPECT_THAT(std::string(StreamView(lvm->output)),
                HasSubstr(".scr\"]:3 The thread has stop responding.\n"));
}

TEST_F(HandlerTest, LongTextsRunInSlices) {
    lua_register(lvm->state, "late", [](lua_State *) { // from now on the run should yield
        lvm->running_thread->watchdog_time = utils_milliseconds() - 1000;
        return 0;
    });
    const char *text = "local halves = setmetatable({}, {__index = function(_, i) late() return i / 2 end})\n"
                       "local function upto(last, i) late() if i < last then return i + 1 end end\n"
                       "for i in upto, 999, 0 do\n"
                       "  last = halves[i] pcall(function() late() last = last * 2 end) late()\n"
                       "end note(last)";
    LvmThread *thread = LvmThreadNew(nullptr, nullptr);
    thread->slice = 1000;
    HookUpdate(thread);
    for (DbgState *state : {&diagnostics, static_cast<DbgState *>(nullptr)}) {
        dbg_state = state;
        notes.clear();
        EXPECT_EQ(LvmRun(thread, text, "text"), kLvmCompleted);
        EXPECT_EQ(notes, "");
        int steps = 0;
        while (LvmThreadResume(thread) == LUA_YIELD) ++steps;
        EXPECT_GT(steps, 20);
        EXPECT_EQ(notes, "999 ");
        EXPECT_EQ(lua_gettop(thread->state), 0);
    }
    EXPECT_EQ(LvmRun(thread, "kept = 1 late() for i = 1, 500 do end missing()", "a file"), kLvmCompleted);
    EXPECT_EQ(LvmThreadResume(thread, "a file"), LUA_ERRRUN);
    EXPECT_THAT(std::string(StreamView(lvm->output)),
                HasSubstr("\"a file\"]:1 attempt to call global 'missing'"));
    EXPECT_EQ(LvmRun(thread, "note(kept)", "text"), kLvmCompleted);
    EXPECT_EQ(notes, "999 1 ");
    LvmThreadFree(thread);
}

// A coroutine of its own may wait for later events; the event itself can't.
TEST_F(HandlerTest, AScriptThatYieldsEndsItsEvent) {
    script.build(
        "local wait = coroutine.wrap(function() while true do note('in') coroutine.yield() end end)\n"
        "function OnUpdate() wait() note('out') coroutine.yield() note('never') end");
    LvmThread *thread = add(&script);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(dispatch(kOnUpdate), "in out ");
    EXPECT_EQ(thread->error_bits, 0u);
}

TEST_F(HandlerTest, FindsAndRefusesThreads) {
    LvmThread *thread = add(&script), *named = add(&second, "second@9"),
              *bare = HandlerAddThread(&handler, "bare@10");
    EXPECT_EQ(HandlerGetThread(handler, "Other"), named);
    EXPECT_EQ(HandlerGetThread(handler, "5"), thread);
    EXPECT_EQ(HandlerGetThread(handler, "10"), bare);
    EXPECT_EQ(HandlerGetThread(handler, "bare"), nullptr);
    EXPECT_EQ(HandlerGetThread(handler, ""), nullptr);
    while (handler.lvmthreads.count < 255) HandlerAddThread(&handler, nullptr);
    EXPECT_EQ(HandlerAddThread(&handler, nullptr), nullptr);
    EXPECT_EQ(lvm->lvmthreads.count, 255u);
    HandlerDispatchEvent(&handler, 64);
    HandlerDispatchEvent(&handler, -1);
}
