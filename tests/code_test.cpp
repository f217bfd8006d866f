// Scripts and utilities as assets of a project.
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_utility.h"
#include "tests/lib_fixture.h"
#include "tests/script.h"

using testing::HasSubstr;

struct CodeTest : LibTest {
    CodeTest() {
        write("mover@7.scr", "Script.New('mover')");
        write("tool@8.utl", "Utility.New('tool')");
        open_project();
        script = LibGetScript("mover");
        run("scr=Lib:GetScript(7) utl=Lib:GetUtility(8)");
    }
    bool build(const std::string &source) {
        StreamSetData(&script->source, source);
        return ScriptBuild(script);
    }
    Variable *find(const char *name) { return ListFind(script->variables, name); }

    Script *script;
};

TEST_F(CodeTest, ABuildFindsEventsAndVariables) {
    ASSERT_TRUE(build("function OnUpdate() end function OnKeyboard() end local function OnStop() end\n"
                      "function onload() end -- IGNORE_NOT_RESPONDING\n"
                      "a=3 b=3.5 c=2^40 d='text' e=true f=-5 g=0.1*30 t={} getfenv()[1]=2 long_" +
                      std::string(40, 'n') + "=1\n" +
                      "tint=Vec4:Set(1,0,0,1) MyColorB=Vec4:Set(1,2,3,4) v=Vec3:Set(1,2,3) p=Vec2:Set(5,6)\n"
                      "q=Quat:Set(0,0,0,1) io_file=io.stdout bytes='a\\0b' uid=3671580945"));
    EXPECT_EQ(script->event_mask, uint64_t(1) << 8 | uint64_t(1) << 35 | uint64_t(1) << 36);
    EXPECT_EQ(script->revision, 1u);
    std::string types;
    for (const char *name : {"a", "b", "c", "d", "e", "f", "g", "tint", "MyColorB", "v", "p", "uid"}) {
        types += char(find(name)->type);
    }
    EXPECT_EQ(types, "iffsbiihcvpf");
    EXPECT_EQ(script->variables.count, 13);
    EXPECT_EQ(find("g")->_int, 3);
    EXPECT_STREQ(find("d")->_string, "text");
    EXPECT_EQ(find("MyColorB")->_vec4.w, 4);
}

TEST_F(CodeTest, ARebuildKeepsWhatToolsHaveSet) {
    build("speed=1 size=2 gone=3");
    Variable before = *find("speed");
    find("speed")->step = 5;
    find("size")->step = 6;
    build("speed=4 size=2.5");
    EXPECT_EQ(find("speed")->uid, before.uid);
    EXPECT_EQ(find("speed")->step, 5);
    EXPECT_EQ(find("speed")->_int, 4);
    EXPECT_EQ(find("size")->step, 0);
    EXPECT_EQ(find("gone"), nullptr);

    std::string binary(StreamView(script->binary));
    EXPECT_FALSE(build("speed=="));
    EXPECT_EQ(script->revision, 2u);
    EXPECT_EQ(StreamView(script->binary), binary);
    EXPECT_EQ(script->variables.count, 2);
}

TEST_F(CodeTest, AScriptMayFailOrCleanUpWhileItIsBuilt) {
    EXPECT_TRUE(build("before=1\nmissing()\nafter=2"));
    EXPECT_THAT(log(), HasSubstr("[string \"mover.scr\"]:2 attempt to call global 'missing'"));
    EXPECT_EQ(script->variables.count, 1);
    EXPECT_TRUE(build("Lib:Clean() done=1"));
    EXPECT_EQ(LibGetScript("mover"), script);

    // It isn't an asset.
    EXPECT_EQ(
        run("nameless=Script.New(nil) nameless.source:SetData('a=1 missing()',0) result=nameless:Build()"),
        "true");
    EXPECT_THAT(log(), HasSubstr("[string \"main\"]:1 attempt to call global 'missing'"));
    ExpectScripts({{"Script.GetVariable(nameless,'a')._int", "1"}, {"nameless.asset", "nil"}});
    EXPECT_TRUE(build("for i=1,300 do getfenv()['v'..i]=i end"));
    EXPECT_EQ(script->variables.count, 255);
}

TEST_F(CodeTest, WhatScriptsSee) {
    ExpectScripts({
        {"scr.source.name..' '..scr.binary.name", "mover.lua mover.lua.luac"},
        {"scr.event_mask=1 scr.event_mask=256 scr.event_mask=-1 return userdata_type(scr.event_mask)",
         "int64_t *|long long *"},
        {"scr.revision=-1 return", "[string \"test\"]:1: number must not be negative"},
        {"scr.revision=3.7 return scr.revision", "3"},
        {"scr.activate_breakpoints=false scr.activate_breakpoints=0 return scr.activate_breakpoints", "true"},
        {"scr:GetBreakpoint(99).line", "-1"},
        {"scr:AddBreakpoint(7)", "true"},
        {"scr:AddBreakpoint(7)", "false"},
        {"scr:SetBreakpoint(7,false)", "true"},
        {"scr:GetBreakpoint(7).enabled", "false"},
        {"scr:RemoveBreakpoint(8)", "false"},
        {"scr.breakpoint_count", "1"},
        {"scr:AddBreakpoint(2^31)", "false"}, // no line has that number
        {"scr:AddBreakpoint(-7)", "[string \"test\"]:1: number must not be negative"},
        {"scr:GetBreakpoint(7).line=3 return", "1: This variable is immutable"},
        {"Script.AddVariable(scr,'speed@12',Variable.VariableType.kFloat).name", "speed"},
        {"userdata_equals(Script.GetVariable(scr,'12'),Script.GetVariable(scr,'speed'))", "true"},
        {"Script.GetVariable(scr,'13')", "nil"},
        {"Script.AddVariable(nil,'a',98)", "nil"},
        {"Script.AddVariable(utl,'a',98)",
         "1: Error in AddVariable (arg 1), expected 'Script *' got 'Utility *'"},
        {"Script.AddVariable(scr,'a','b')",
         "1: Error in ScriptAddVariable (arg 3), expected 'VariableType const' got 'string'"},
        {"Script.ClearVariables(scr) return Script.GetVariable(scr,'speed')", "nil"},

        {"utl:AddBreakpoint(12) utl:AddBreakpoint(12) utl:SetBreakpoint(12,false) return utl.breakpoint_count",
         "2"},
        {"utl:GetBreakpoint(12).enabled", "false"},
        {"utl:RemoveBreakpoint(12) and utl:GetBreakpoint(12).enabled", "false"},
        {"utl:RemoveBreakpoint(12) and utl:RemoveBreakpoint(12)", "false"},
    });
    EXPECT_EQ(script->event_mask, 256u);
    ++script->asset->links;
    ScriptFree(script);
    ExpectScripts({{"scr.revision", "3"}});
    --script->asset->links;
    ScriptFree(script);
    ExpectScripts({{"userdata_type(scr)", "nil"}});
}

TEST_F(CodeTest, VariablesInScripts) {
    run("function new(letter) return Script.AddVariable(scr,'v',string.byte(letter)) end");
    ExpectScripts({
        {"f=new('f') f._int=5 return f._int", "0"},
        {"f._float=2 return f._float", "2"},
        {"f._bool", "false"},
        {"f._vec2", "nil"},
        {"c=new('c') return c._vec4.w", "1"},
        {"c._vec4=Vec4:Set(0,0,0,5) return c._vec4.w", "5"},
        {"c._vec4.x=7 return c._vec4.x", "7"},
        {"c._vec3", "nil"},
        {"s=new('s') return s._string", "nil"},
        {"s._string='text' s._string=nil return '<'..s._string..'>'", "<>"},
        {"s.read_only=0 return s.read_only", "true"},
        {"s.name=string.rep('n',40) return #s.name", "31"},
        {"s.comment=nil return '<'..s.comment..'>'", "<>"},
        {"s.range=Vec2:Set(1,2) s.range.x=3 return s.range.x+s.range.y", "5"},
        {"f._float='x' return", "1: Error in Variable::_float (arg 2), expected 'float' got 'string'"},
        {"f._vec2=nil return", "nil"},
        {"Variable.VariableType.kWidget", "119"},
    });

    // Threads hand a constant to their script once, and again after it was set anew.
    Variable *color = script->variables[1];
    color->flags = kVariableConstant | kVariablePushed;
    run("c._vec4.x=8");
    EXPECT_TRUE(color->flags & kVariablePushed);
    run("c._vec4=c._vec4");
    EXPECT_FALSE(color->flags & kVariablePushed);
}

TEST_F(CodeTest, SavedCodeLoadsAgain) {
    build("speed=1.5 function OnUpdate() end");
    run("scr:AddBreakpoint(3) scr:AddBreakpoint(4) scr:SetBreakpoint(4,false) "
        "Lib:AddAsset('empty@9',Asset.AssetType.kUtility) Utility.New('empty') Lib:GetUtility(9) "
        "utl.source:SetData('a=1]]',0) utl:AddBreakpoint(5) Utility.AddVariable(utl,'x@4',105)");
    uint32_t uid = find("speed")->uid;
    std::string binary(StreamView(script->binary));
    ASSERT_EQ(run("result=Lib:Save()"), "true");
    EXPECT_EQ(read("empty@9.utl"),
              "local utl=Utility.New(\"empty\")\nlocal str=utl.source\nutl.activate_breakpoints=true\n");
    EXPECT_EQ(read("tool@8.utl"),
              "local utl=Utility.New(\"tool\")\nlocal str=utl.source\nStream.SetData(str,[=[a=1]]]=],0)\n"
              "utl:AddBreakpoint(5)\nlocal var=Utility.AddVariable(utl,\"x@4\",105)\nvar.step=0.000000\n"
              "var.range=Vec2:Set(0.000000,0.000000)\nvar.read_only=false\nvar.uniform=false\n"
              "var.constant=false\nif var then var._int=0 end\nutl.activate_breakpoints=true\n");
    EXPECT_THAT(
        read("mover@7.scr"),
        testing::StartsWith("local scr=Script.New(\"mover\")\nscr.revision=1\nscr.event_mask=256\n"
                            "local str\n--{{\nstr=scr.source\nStream.SetData(str,[=[speed=1.5 function "
                            "OnUpdate() end]=],0)\n--}}\nstr=scr.binary\nStream.SetData(str,\"\\027"));
    EXPECT_THAT(read("mover@7.scr"),
                HasSubstr("--{{\nscr:AddBreakpoint(3)\nscr:AddBreakpoint(4)\nscr:SetBreakpoint(4,false)\n"
                          "scr.activate_breakpoints=true\n--}}\nlocal var=Script.AddVariable(scr,\"speed@" +
                          std::to_string(uid) + "\",102)\n"));
    LibClose();
    ASSERT_EQ(LibOpen(".", 0), kLibOpened);
    script = LibGetScript("mover");
    EXPECT_EQ(script->event_mask, 256u);
    EXPECT_EQ(StreamView(script->binary), binary);
    EXPECT_EQ(find("speed")->_float, 1.5f);
    EXPECT_EQ(script->breakpoints.size(), 2u);
    AssetRename(script->asset, "runner");
    EXPECT_STREQ(script->binary.name, "runner.lua.luac");
}
