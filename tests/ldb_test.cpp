#include "objs/base/tuvo_event.h"
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_ldb.h"
#include "objs/lvm/tuvo_script.h"
#include "tests/diagnostics.h"
#include "tests/lib_fixture.h"

#include <regex>

using testing::ElementsAre;
using testing::HasSubstr;

// Two scripts of one Handler: the first is debugged, the second plays the debugger's front end.
struct LdbTest : LibTest {
    LdbTest() {
        write("first@7.scr", "Script.New('first')");
        write("second@8.scr", "Script.New('second')");
        open_project();
        current = this;
        lua_register(lvm->state, "note", [](lua_State *L) {
            current->notes.push_back(luaL_checkstring(L, 1));
            return 0;
        });
        lua_register(lvm->state, "raise", [](lua_State *) {
            HandlerDispatchEvent(&current->inner, kOnLoad);
            return 0;
        });
        run("scr=Lib:GetScript('first')");
        LdbStart();
    }
    ~LdbTest() override {
        HandlerClear(&handler);
        HandlerClear(&inner);
        LdbStop();
    }
    LvmThread *add(const char *name, const char *source, Handler *to = nullptr) {
        Script *script = LibGetScript(name);
        StreamSetData(&script->source, source);
        ScriptBuild(script);
        LvmThread *thread = HandlerAddThread(to ? to : &handler, nullptr);
        LvmThreadSetScript(thread, script);
        notes.clear();
        return thread;
    }
    std::vector<std::string> dispatch(int event = kOnUpdate) {
        notes.clear();
        HandlerDispatchEvent(&handler, event);
        return notes;
    }
    // The line where a thread is held after the command, -1 for none.
    static int after(void (*command)()) {
        command();
        return ldb.currentline;
    }
    static std::string seen() { return std::string(StreamView(ldb.callstack)); }

    static LdbTest *current;
    std::vector<std::string> notes;
    Handler handler, inner;
};
LdbTest *LdbTest::current;

static const char *const kLines = "function OnUpdate()\n"                   // 1
                                  "  local a = 1\n"                         // 2
                                  "  a = helper(a)\n"                       // 3
                                  "  note('a' .. a)\n"                      // 4
                                  "end\n"                                   // 5
                                  "function helper(x)\n"                    // 6
                                  "  return x + 1\n"                        // 7
                                  "end\n"                                   // 8
                                  "function OnLoad() note('loaded') end\n"; // 9

TEST_F(LdbTest, TheNextScriptStepsTheFirstAndLetsItRun) {
    LvmThread *thread = add("first", kLines);
    run("scr:AddBreakpoint(2)");
    add("second", "function OnUpdate()\n"
                  "  note('at ' .. Ldb.currentline .. ' ' .. tostring(Ldb.run) .. ' event ' .. Ldb.event)\n"
                  "  note(userdata_type(Ldb.lvmthread) .. tostring(event.type))\n"
                  "  Ldb:StepOver() note('at ' .. Ldb.currentline)\n"
                  "  Ldb:StepOver() note('at ' .. Ldb.currentline)\n"
                  "  Ldb:Run() note('at ' .. Ldb.currentline .. ' ' .. tostring(Ldb.run))\n"
                  "end");
    for (DbgState *state : {&diagnostics, static_cast<DbgState *>(nullptr)}) {
        dbg_state = state;
        EXPECT_THAT(dispatch(),
                    ElementsAre("at 2 false event 8", "LvmThread *8", "at 3", "at 4", "a2", "at -1 true"));
    }
    EXPECT_EQ(thread->error_bits, 0u);
    EXPECT_EQ(lvm->revision, 0u);
}

TEST_F(LdbTest, StepsGoIntoCallsAndOverThem) {
    add("first", kLines);
    run("scr:AddBreakpoint(3)");
    dispatch();
    EXPECT_EQ(ldb.currentline, 3);
    std::vector<int> lines;
    while (!ldb.run) lines.push_back(after(LdbStepInto));
    EXPECT_THAT(lines, ElementsAre(7, 4, 5, -1)); // past its end everything runs on
    dispatch();
    LdbStepInto();
    lines.clear();
    while (!ldb.run) lines.push_back(after(LdbStepOver));
    EXPECT_THAT(lines, ElementsAre(4, 5, -1));
    EXPECT_EQ(notes.back(), "a2");
}

TEST_F(LdbTest, NothingHappensWhileAThreadIsHeld) {
    LvmThread *thread = add("first", kLines);
    run("scr:AddBreakpoint(4)");
    EXPECT_TRUE(HandlerCanDispatchEvent(&handler, kOnUpdate));
    dispatch();
    EXPECT_EQ(ldb.lvmthread, thread);
    EXPECT_FALSE(HandlerCanDispatchEvent(&handler, kOnUpdate));
    EXPECT_THAT(dispatch(kOnLoad), ElementsAre()); // asked for all the same
    LdbBreak();
    lua_gc(lvm->state, LUA_GCCOLLECT, 0);
    LdbRun();
    EXPECT_THAT(notes, ElementsAre("a2"));
    EXPECT_THAT(dispatch(kOnLoad), ElementsAre("loaded"));
}

TEST_F(LdbTest, OnlyWantedLinesStop) {
    add("first", kLines);
    run("scr:AddBreakpoint(2) scr:SetBreakpoint(2,false)");
    EXPECT_THAT(dispatch(), ElementsAre("a2"));
    run("scr:SetBreakpoint(2,true) scr.activate_breakpoints=false");
    EXPECT_THAT(dispatch(), ElementsAre("a2"));

    LdbBreak();
    EXPECT_FALSE(ldb.run);
    EXPECT_TRUE(HandlerCanDispatchEvent(&handler, kOnLoad));
    dispatch(kOnLoad);
    EXPECT_EQ(ldb.currentline, 9);
    EXPECT_EQ(ldb.event, kOnLoad);
    LdbRun();
    EXPECT_THAT(notes, ElementsAre("loaded"));
    run("scr.activate_breakpoints=true scr:AddBreakpoint(9)");
    for (int i = 0; i < 2; ++i) { // a script of one line stops each time
        dispatch(kOnLoad);
        EXPECT_EQ(ldb.currentline, 9);
        LdbRun();
    }
}

TEST_F(LdbTest, LinesThatCantWaitRunOn) {
    add("first", "local function index()\n"
                 "  return 'meta'\n"
                 "end\n"
                 "local t = setmetatable({}, {__index = index})\n"
                 "function OnUpdate()\n"
                 "  note(t.x) pcall(function()\n"
                 "    note('protected')\n"
                 "  end)\n"
                 "  note('end')\n"
                 "end");
    run("for _,line in pairs{2,7,9} do scr:AddBreakpoint(line) end");
    EXPECT_THAT(dispatch(), ElementsAre("meta", "protected"));
    EXPECT_EQ(ldb.currentline, 9);
    LdbRun();
    EXPECT_THAT(notes, ElementsAre("meta", "protected", "end"));
    EXPECT_EQ(lvm->revision, 0u);
}

// A step runs what it steps over as always: events are raised, and breakpoints in other threads hold those.
TEST_F(LdbTest, OneThreadAfterTheOther) {
    add("first", "function OnUpdate()\n  note('a')\n  raise()\n  note('b')\nend");
    LvmThread *other = add("second", "function OnLoad()\n  note('c')\nend", &inner);
    run("scr:AddBreakpoint(3) Lib:GetScript('second'):AddBreakpoint(2)");
    dispatch();
    LdbStepOver();
    EXPECT_EQ(ldb.lvmthread, other);
    EXPECT_THAT(notes, ElementsAre("a", "b"));
    LdbRun();
    EXPECT_THAT(notes, ElementsAre("a", "b", "c"));
    EXPECT_TRUE(ldb.run);
}

TEST_F(LdbTest, ErrorsHoldTheirThread) {
    LvmThread *thread = add("first", "function OnUpdate()\n  local why = 'broken'\n  error(why)\nend\n"
                                     "function OnLoad()\n  note('loaded')\n  missing()\nend");
    dispatch();
    EXPECT_EQ(ldb.currentline, 3);
    EXPECT_THAT(seen(), HasSubstr("l why = (string) \"broken\"\n"));
    LdbStepOver();
    EXPECT_FALSE(ldb.run);
    LdbRun();
    EXPECT_THAT(dispatch(), ElementsAre());

    run("scr:AddBreakpoint(6)");
    dispatch(kOnLoad);
    LdbRun(); // into an error
    EXPECT_EQ(ldb.currentline, 7);
    LdbRun();
    EXPECT_EQ(thread->error_mask, uint64_t(1) << kOnUpdate | uint64_t(1) << kOnLoad);
    EXPECT_THAT(log(), HasSubstr("[string \"first.scr\"]:7 attempt to call global 'missing'"));
}

TEST_F(LdbTest, AHeldThreadMayGo) {
    LvmThread *thread = add("first", kLines);
    run("scr:AddBreakpoint(4)");
    dispatch();
    HandlerRemoveThread(&handler, thread);
    EXPECT_TRUE(ldb.run);

    add("first", kLines);
    dispatch();
    run("scr:Update()");
    EXPECT_TRUE(ldb.run);
    EXPECT_THAT(notes, ElementsAre());
    EXPECT_THAT(dispatch(kOnLoad), ElementsAre("loaded"));

    dispatch();
    LdbStop();
    EXPECT_THAT(notes, ElementsAre("a2"));
    EXPECT_THAT(dispatch(), ElementsAre("a2"));
    EXPECT_THAT(run("Ldb:Run() Ldb:Break() Ldb:StepOver() result=Ldb.run"), "false");
}

TEST_F(LdbTest, TellsWhatTheThreadSees) {
    add("first", "count, place, list = 5, Vec3:Set(1, 2, 3), {1, {x = 'deep'}, a = true}\n"
                 "list.self = list for i = 3, 20 do list[i] = i end\n"
                 "local up = 'one\\ntwo'\n"
                 "function OnUpdate()\n"
                 "  local long, same = string.rep('x', 40) .. up, place\n"
                 "  note('end')\n"
                 "end");
    run("scr:AddBreakpoint(6)");
    dispatch();
    std::string text = std::regex_replace(seen(), std::regex("0x[0-9a-f]+"), "@");
    EXPECT_THAT(text, testing::StartsWith("= (vec3) @\n\tv x = (number) 1\n\tv y = (number) 2\n"));
    for (const char *part : {"@first.scr = (thread) @::1\n", "\tg count = (number) 5\n",
                             "\tg list = (table) @\n\t\t\tv [1] = (number) 1\n\t\t\tv [2] = (table) @\n"
                             "\t\t\t\tv x = (string) \"deep\"\n",
                             "\t\t\tv [8] = (number) 8\n\tg ", // no more than eight
                             "\tf 0 OnUpdate (6)\n\t\tu up = (string) \"one\\ntwo\"\n"
                             "\t\tl long = (string) \"xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx...\"\n"
                             "\t\tl same = (vec3) @\n"}) {
        EXPECT_THAT(text, HasSubstr(part));
    }
    EXPECT_EQ(run("result=Ldb.userdata:Find(0,'g count',false)==Ldb.callstack:Find(0,'g count',false)"),
              "true");
}
