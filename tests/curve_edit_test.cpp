#include "objs/base/tuvo_asset.h"
#include "tests/curve_fixture.h"
#include "tests/written.h"

TEST_F(CurveTest, ScriptsReachEachKeyInManyWays) {
    act("keys(1,2,0, .95,1, 1.05,2) c:AddKeyframe(0,1,2,key(4,3),0,0,0) c:AddKeyframe(0,1,2,key(5,4),0,0,0) "
        "c:AddKeyframe(3,1,2,key(9,4),0,0,-1.5)");
    expect({
        {"times()", "2 0.95 1.05 4 5 9"},
        {"c:GetKeyframe(3).key.v.x..c:GetKeyframe(3).state", "9-1"},
        {"c:GetKeyframe(77)", "nil"},
        {"c:GetKeyframeAt(3).uid~=c:GetKeyframeAt(4).uid and c:GetKeyframeAt(3).uid>0", "true"},
        {"c:GetKeyframeAt(6)", "nil"},
        {"c:GetKeyframeAtLocation(1,.1).key.v.y", "2"},
        {"c:GetKeyframeAtLocation(1,.01)", "nil"},
        {"c:GetKeyframeIndex(c:GetKeyframeAt(2))..c:GetKeyframeIndex(nil)", "2-1"},
        {"c:AddKeyframe(-1,1,2,key(0,0),0,0,0)", "[string \"test\"]:1: number must not be negative"},
        {"c:AddKeyframe(1,nil,2,key(0,0),0,0,0)",
         "1: Error in Curve::AddKeyframe (arg 3), expected 'InterpolationType const' got 'nil'"},
        {"c:Evaluate(1,nil,true)",
         "1: Error in Curve::Evaluate (arg 3), expected 'CycleMode const' got 'nil'"},
        {"c:ToTexture(1,2)",
         "[string \"test\"]:1: Wrong arguments for overloaded function 'Curve_ToTexture'\n"
         "  Possible C/C++ prototypes are:\n"
         "    Curve::ToTexture(bool)\n"
         "    Curve::ToTexture()\n"},
        {"Curve.InterpolationType.kParametric..Curve.HandleType.kAuto..Curve.KeyframeState."
         "fRightHandleSelected",
         "434"},
    });
}

// Keys lie in one array, which grows, shrinks and is sorted.
TEST_F(CurveTest, ReferencesFollowTheirKeysUntilTheseAreGone) {
    act(R"(
        keys(1,5,0, 3,1, 4,2, 1,3)
        held = {c:GetKeyframeAt(0), c:GetKeyframeAt(1), c:GetKeyframeAt(2), c:GetKeyframeAt(3)}
        function seen()
            local all = ''
            for i = 1, 4 do
                local is_there, time = pcall(function() return held[i].key.v.x end)
                all = all .. (is_there and time or '-')
            end
            return all
        end
        for i = 1, 50 do c:AddKeyframe(0, 1, 2, key(9, 0), 0, 0, 0) end)");
    expect({{"seen()", "5341"}});
    act("c:SortKeyframes()");
    expect({{"seen()..c:GetKeyframeIndex(held[1])..c:GetKeyframeIndex(held[4])", "534130"},
            {"tostring(c:RemoveKeyframe(held[2]))..seen()..c.keyframe_count", "true5-4153"},
            {"tostring(pcall(c.RemoveKeyframe,c,held[2]))..c.keyframe_count", "false53"},
            {"tostring(c:RemoveKeyframe(nil))..seen()", "true----"}});
}

TEST_F(CurveTest, KeysAreRemovedOneByOneOrAllAtOnce) {
    act("keys(1,0,0, 1,1, 2,2) held=c:GetKeyframeAt(2)");
    expect({
        {"c:RemoveKeyframeAt(3)", "false"},
        {"tostring(c:RemoveKeyframeAt(1))..times()..held.key.v.y", "true0 22"},
        {"tostring(c:RemoveKeyframeAt(-1))..c.keyframe_count", "true0"},
        {"tostring(c:RemoveKeyframe(nil))..tostring(c:RemoveKeyframeAt(-1))", "truetrue"},
    });
}

TEST_F(CurveTest, CleanupDropsKeysThatAreCloseToTheOneBefore) {
    act("keys(1,0,0, .001,5, 1,6) held=c:GetKeyframeAt(2)");
    expect({{"rounded(c:Cleanup(false,.01))..' '..times()..held.key.v.y", "0.3333 0 16"},
            {"c:Cleanup(false,9)", "0"}});
    act("keys(1,0,0, .001,.5, .002,6)");
    expect({{"rounded(c:Cleanup(true,1))..' '..times()", "0.3333 0 0.002"}});
    act("keys(1,0,0, .001,5, .002,6)");
    expect({{"rounded(c:Cleanup(false,.01))..' '..times()", "0.6667 0"}});
}

TEST_F(CurveTest, AutomaticHandlesMakeTheCurveSmooth) {
    act("function auto(...) keys(6,...) for i=0,c.keyframe_count-1 do c:GetKeyframeAt(i).handle_type=3 end "
        "c:SortKeyframes() end "
        "function handles(i) local key=c:GetKeyframeAt(i).key return rounded(key.l.x,key.l.y,key.r.x,key.r.y) end "
        "auto(3,3, 0,0)");
    expect({{"handles(0)..','..handles(1)", "-1 0 1 1,2 2 4 3"}});
    act("auto(0,0, 1,6, 3,0)"); // 2a+b=12, a+3.5b=24 for the two first handles' heights
    expect({{"handles(0)..','..handles(1)..','..handles(2)", "-1 0 0.25 3,0.5 6 1.5 6,2.25 3 4 0"}});
}

TEST_F(CurveTest, AHandleFollowsTheOtherOneAsItsTypeSays) {
    act("function adjust(type,side) keys(6,1,1) local k=c:GetKeyframeAt(0) k.handle_type=type "
        "k.key=key(1,1,0,1,1,3) local moved=c['AdjustKeyframeHandle'..side](c,0) "
        "return tostring(moved)..rounded(k.key.l.x,k.key.l.y,k.key.r.x,k.key.r.y) end");
    expect({{"adjust(0,'Left')", "true0 1 2 1"},
            {"adjust(1,'Left')", "true0 1 3 1"},
            {"adjust(0,'Right')", "true1 -1 1 3"},
            {"adjust(1,'Right')", "true1 0 1 3"},
            {"adjust(2,'Left')", "false0 1 1 3"},
            {"adjust(3,'Left')", "false0 1 1 3"},
            {"c:AdjustKeyframeHandleLeft(1)", "false"}});
}

TEST_F(CurveTest, SelectionsMoveThroughAMatrix) {
    act("far=Mat4:Translate(Mat4:Identity(),10,1,0) "
        "function pick(index,state) keys(1,0,0, 1,0, 2,0, 3,0) "
        "if index then c:GetKeyframeAt(index).state=state c:GetKeyframeAt(index).handle_type=0 end end");
    act("pick()");
    expect({{"tostring(c:ShiftSelection(far))..tostring(c:TransformSelection(far))..times()",
             "falsefalse0 1 2 3"}});
    act("pick(1,1)");
    expect({{"tostring(c:ShiftSelection(far))..times()", "true0 11 12 13"}});
    act("pick(1,1)");
    expect({{"tostring(c:TransformSelection(far))..times()", "true0 2 3 11"}});
    act("pick(1,2)");
    expect({{"tostring(c:TransformSelection(far))..times()..' '..rounded(c:GetKeyframeAt(1).key.l.y,"
             "c:GetKeyframeAt(1).key.r.y)",
             "true0 1 2 3 1 -1"}});
}

TEST_F(CurveTest, Mirrors) {
    act("keys(1,1,1, 3,-2) c:MirrorX() c:MirrorY()");
    expect({{"times()..at(0,-1,1)..c:GetKeyframeAt(0).key.l.x", "-1 12 -1-2"}});
}

TEST_F(CurveTest, RevisionCountsWhatChangesThroughFunctions) {
    auto count = [&](const char *code) {
        act("keys(1,0,0, 1,0, 2,0)");
        uint32_t before = curve.revision;
        act(std::string(code) + "");
        return curve.revision - before;
    };
    for (auto [code, changes] : std::initializer_list<std::pair<const char *, uint32_t>>{
             {"keys(1,0,0)", 4},
             {"c:SortKeyframes()", 1},
             {"c:MirrorX()", 1},
             {"c:TransformSelection(Mat4:Identity())", 1},
             {"c:GetKeyframeAt(0).state=1 c:TransformSelection(Mat4:Identity())", 2},
             {"c:Cleanup(true,0)", 1},
             {"c:Update()", 1},
             {"c:SetTexture(nil)", 1},
             {"c:ToTexture() c:ShiftSelection(Mat4:Identity()) Curve.SetData(c,'',0)", 0},
         }) {
        EXPECT_EQ(count(code), changes) << code;
    }
}

TEST_F(CurveTest, ComesBackFromItsTextAsItWas) {
    act("keys(8,2,1, 1,1/3) k=c:GetKeyframeAt(0) k.tension=.1 k.bias=-7 k.state=6 c.speed=1.5");
    for (const char *changed : {"c.flags=0", "c.manual=true", "c.visible=true c.reverse=true"}) {
        act(std::string(changed) + "");
        const std::string text = WrittenText(CurveWriteLua, &curve);
        for (uint32_t initial : {kCurveManual, kCurveVisible}) {
            Curve read(initial);
            script_push_record(L, &script_type<Curve>, &read);
            lua_setglobal(L, "crv");
            EXPECT_EQ(run(text + "return 0"), "0") << text;
            EXPECT_EQ(WrittenText(CurveWriteLua, &read), text);
            EXPECT_EQ(read.flags, curve.flags) << text;
        }
    }
    Curve empty;
    EXPECT_EQ(WrittenText(CurveWriteLua, &empty),
              "crv.flags=0\ncrv.flags=8\ncrv.speed=1.000000\nCurve.SetData(crv,\"\",0)\n");
}

TEST_F(CurveTest, KeysShorterThanStatedChangeNothing) {
    act("keys(1,7,0) held=c:GetKeyframeAt(0) data=('\\1\\0\\0\\0'):rep(25)");
    expect({
        {"Curve.SetData(c,data,101)",
         "[string \"test\"]:1: The curve's keys are refused: they are shorter than stated."},
        {"Curve.SetData(c,nil,48)",
         "[string \"test\"]:1: The curve's keys are refused: they are shorter than stated."},
        {"Curve.SetData(nil,data,48)",
         "[string \"test\"]:1: There is no Curve to fill: the first argument is nil."},
        {"Curve.SetData(c,data,-1)", "[string \"test\"]:1: number must not be negative"},
        {"held.key.v.x", "7"},
    });
    act("Curve.SetData(c,data,100)");
    expect({{"c.keyframe_count..c:GetKeyframeAt(1).uid", "21"},
            {"held.uid", "1: Error in Keyframe::uid (arg 1), expected 'Keyframe *' got 'nil'"}});
}
