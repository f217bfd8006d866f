// Handlers, their threads and the script host itself, as scripts see them.
#include "objs/lvm/tuvo_handler.h"
#include "objs/lvm/tuvo_script.h"
#include "tests/lib_fixture.h"
#include "tests/script.h"
#include "tests/written.h"

struct HandlerScriptTest : LibTest {
    HandlerScriptTest() {
        write("mover@7.scr", "local scr=Script.New('mover') scr.source:SetData('speed,flag,label,tint,at,n="
                             "1.5,true,\"x\",Vec4:Set(1,0,0,1),Vec3:Set(1,2,3),4 "
                             "function OnUpdate() heard=(heard or 0)+1 rawset(_G,\"heard\",heard) end',0) "
                             "scr:Build()");
        open_project();
        ScriptPush(lvm->state, &handler);
        lua_setglobal(lvm->state, "hdl");
    }
    ~HandlerScriptTest() override { HandlerClear(&handler); }

    Handler handler;
};

TEST_F(HandlerScriptTest, HoldsThreadsInOrder) {
    run("a,b,c,d=hdl:AddThread('a@1'),hdl:AddThread('b@2'),hdl:AddThread('c@3'),hdl:AddThread('d@4')\n"
        "function order() local s='' for i=0,hdl.lvmthread_count-1 do\n"
        "for name,thread in pairs{a=a,b=b,c=c,d=d} do\n"
        "if userdata_equals(hdl:GetThreadAt(i),thread) then s=s..name end end end return s end");
    ExpectScripts({
        {"hdl:SetThreadIndex(a,2) and order()", "bcad"},
        {"hdl:SetThreadIndex(d,0) and order()", "dbca"},
        {"hdl:SetThreadIndex(d,0)", "false"},
        {"hdl:SwapThreads(0,3) and order()", "abcd"},
        {"hdl:SwapThreads(0,5)", "false"},
        {"userdata_equals(hdl:GetThreadAt(257.9),b)", "true"},
        {"hdl:GetThreadAt(4)", "nil"},
        {"hdl:GetThreadAt(-1)", "[string \"test\"]:1: number must not be negative"},
        {"hdl:GetThreadIndex(nil)", "-1"},
        {"userdata_equals(hdl:GetThread(2),b)", "true"},
        {"hdl:GetThread('b')", "nil"}, // the thread's own name
        {"c:SetScript(Lib:GetScript(7)) return userdata_equals(hdl:GetThread('mover'),c)", "true"},
        {"userdata_equals(c.handler,hdl)", "true"},

        {"Lvm.lvmthread_count", "4"},
        {"userdata_equals(Lvm:GetThread('b'),b)", "true"},
        {"userdata_equals(Lvm:GetThread(2),b)", "true"},
        {"Lvm:GetThreadIndex(d)", "3"},
        {"Lvm:GetThreadAt(Lvm.lvmthread_count)", "nil"},
        {"Lvm:GetMemUsage(1)",
         "[string \"test\"]:1: 1: Error in _Lvm::GetMemUsage expected 1..1 args, got 2"},
        {"Lvm:GetMemUsage()>100000 and Lvm.output.name", "Lvm.output"},

        {"hdl:RemoveThread(b) and order()", "acd"},
        {"userdata_type(b)", "nil"},
        {"hdl:RemoveThreadAt(3)", "false"},
        {"hdl:RemoveThreadAt(0) and order()", "cd"},
        {"hdl:RemoveThreadAt(-1) and hdl.lvmthread_count", "0"},
        {"hdl:RemoveThread(nil)", "true"},
    });
}

TEST_F(HandlerScriptTest, RaisesEvents) {
    run("thr=hdl:AddThread(nil) thr:SetScript(Lib:GetScript(7)) Event=Handler.EventType");
    ExpectScripts({
        {"Event.kOnKeyboard..Event.kOnIgnoreNotResponding", "3536"},
        {"Event.kOnStart=1 return", "1: This variable is immutable"},
        {"hdl:CanDispatchEvent(Event.kOnUpdate)", "true"},
        {"hdl:CanDispatchEvent(Event.kOnLoad)", "false"},
        {"hdl:CanDispatchEvent(1000)", "false"},
        {"hdl:DispatchEvent(Event.kOnUpdate) return heard", "1"},
        {"hdl:DispatchEventL(0,Event.kOnUpdate) return heard", "2"},
        {"hdl:DispatchEventL(5,Event.kOnUpdate) hdl:DispatchEventC(Event.kOnUpdate) return heard", "2"},
        {"thr.enabled=false hdl:DispatchEvent(Event.kOnUpdate) return heard", "2"},
        {"thr.enabled=0 return thr.enabled", "true"},
        {"hdl:DispatchEventC(Event)",
         "1: Error in Handler::DispatchEventC (arg 2), expected 'EventType const' got '_kEventType *'"},
        {"userdata_type(thr.event_mask)", "int64_t *|long long *"},
    });
    for (const char *member : {"hdl.type", "hdl.lvmthread_count", "thr.event_mask", "thr.asset", "Ldb.run"}) {
        EXPECT_EQ(run(std::string("_,result=pcall(function() ") + member + "=1 end)"),
                  "1: This variable is immutable");
    }
}

TEST_F(HandlerScriptTest, ThreadsHaveVariables) {
    run("thr=hdl:AddThread(nil)");
    ExpectScripts(
        {{"thr.asset", "nil"}, {"thr:GetVariableInt('n')", "0"}, {"thr:GetVariableVec3('at').x", "0"}});
    run("thr:SetScript(Lib:GetScript(7))");
    ExpectScripts({
        {"thr.variable_count..thr.asset.name", "6mover"},
        {"thr:GetVariableInt('speed')", "0"},
        {"thr:SetVariableInt('speed',3)", "false"},
        {"thr:SetVariableFloat('speed',2.5) and thr:GetVariableFloat('speed')", "2.5"},
        {"thr:GetVariableFloat(thr:GetVariable('n'))",
         "1: Error in LvmThread::GetVariableFloat (arg 2), expected 'char const *' got 'Variable *'"},
        {"thr:SetVariableBool('flag',false) and thr:GetVariableBool('flag')", "false"},
        {"thr:SetVariableInt('n',7.9) and thr:GetVariableInt('n')", "7"},
        {"thr:SetVariableVec3('at',Vec3:One()) and thr:GetVariableVec3('at').z", "1"},
        {"thr:GetVariableVec4('tint').w", "1"},
        {"thr:SetVariableString('label',nil) and '<'..thr:GetVariableString('label')..'>'", "<>"},
        {"thr:GetVariableString('speed')", "nil"},
        {"thr:GetVariableIndex(thr:GetVariableAt(2))", "2"},
        {"thr:GetVariableAt(6)", "nil"},
        {"thr:SetVariableVec3('at',Vec4:One())",
         "1: Error in LvmThread_SetVariableVec3 (arg 3), expected 'vec3 *' got 'vec4 *'"},
        {"thr:SetVariableInt('n',{})",
         "1: Error in LvmThread::SetVariableInt (arg 3), expected 'int const' got 'table'"},
        {"thr:SetScript(nil) return thr.variable_count", "0"},
    });
}

TEST_F(HandlerScriptTest, SavedValuesFindTheVariablesOfAScriptThatIsBuiltAnew) {
    run("thr=hdl:AddThread('') thr:SetScript(Lib:GetScript(7)) thr:SetVariableFloat('speed',2.5)");
    const std::string saved = WrittenText(HandlerWriteLua, handler);
    for (auto forget : {LibClean, +[] { LibOpen(".", 0); }}) {
        HandlerRemoveThread(&handler, nullptr);
        forget();
        EXPECT_EQ(LvmRun(nullptr, saved, "saved"), kLvmCompleted);
        ExpectScripts({{"hdl:GetThreadAt(0):GetVariableFloat('speed')", "2.5"}});
    }
}
