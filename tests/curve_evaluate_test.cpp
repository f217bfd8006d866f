#include "tests/curve_fixture.h"

#include <random>

// A quarter of the way from 1, which it leaves by way of 3, to 4, which it reaches by way of 8.
TEST_F(CurveTest, EachKindOfSegmentHasItsShape) {
    const char *values[] = {"1", "1.75", "1.439", "1.469", "1.3", "1.281", "2.875", "1.375", "1.372", "1"};
    act("keys(0,0,1, 4,4) a,b=c:GetKeyframeAt(0),c:GetKeyframeAt(1) a.tension=.5 a.bias=.25 "
        "a.key=key(0,1,0,0,9,3) b.key=key(4,4,-9,8)");
    for (int type = 0; type < 10; ++type) {
        act("a.interpolation_type=" + std::to_string(type) + "");
        EXPECT_EQ(run("at(0,1)"), values[type]) << type;
    }
}

TEST_F(CurveTest, ModesSayWhatFollowsTheLastKey) {
    act("keys(1,0,0, 1,10)");
    expect({
        {"at(0,-1,.5,2)", "0 5 10"},
        {"at(1,-1,1,1.25,7.5)", "0 0 2.5 5"},
        {"at(2,1.25,2.25)", "7.5 2.5"},
        {"at(3,-1,1,2.5)", "0 10 25"},
        {"at(4,2)", "10"},
        {"at(7,-.5,.5,1,1.5)", "-5 5 10 0"},
        {"at(0,0/0)..at(1,1/0)..at(3,1/0)", "01010"},
        {"rounded(c:GetCycleTime(2.5,0),c:GetCycleTime(2.5,1),c:GetCycleTime(2.5,3),c:GetCycleTime(-1,1))",
         "2.5 0.5 0.5 -1"},
    });
    act("c.speed=2");
    expect({{"at(0,.25)", "5"}, {"rounded(c:GetCycleTime(.75,1),c:GetMax(4))", "0.5 10"}});

    // Backwards means segment by segment, however long each is.
    act("c.speed=1 keys(1,0,0, .1,1, 1,2)");
    expect({{"at(2,1.05)", "1.5"},
            {"c:EvaluateKeyframe(1.05,2)..c:EvaluateKeyframe(.05,2)..c:EvaluateKeyframe(1.5,2)", "100"},
            {"c:EvaluateKeyframe(-1,0)..c:EvaluateKeyframe(.5,0)..c:EvaluateKeyframe(1,0)", "012"},
            {"c:EvaluateKeyframe(9,7)", "0"}});
}

TEST_F(CurveTest, WithoutTimeToRepeatTheLastKeyIsHeld) {
    act("keys(1,2,5, 2,6)");
    expect({{"at(1,1,2,3)..at(2,3)..c:GetCycleTime(3,1)..c:EvaluateKeyframe(3,1)", "5 5 6621"}});
    act("keys(1,-2,5, 0,6)");
    expect({{"at(3,-1,0,3)..c:GetCycleTime(3,3)..c:EvaluateKeyframe(3,3)", "5.5 6 601"}});
    act("keys(1,0,5, 1e-45,6)");
    expect({{"at(1,3)..at(3,3)", "66"}});
}

TEST_F(CurveTest, KeysThatShareATimeAreAStep) {
    act("keys(1,0,0, 1,5, 1,10, 2,20)");
    expect({{"at(0,1,1.5)", "5 15"}});
    act("keys(1,1,3, 1,5, 2,7)");
    expect({{"at(7,1,.5)", "3 3"}});
}

TEST_F(CurveTest, NormalizedValuesAreSharesOfTheRange) {
    act("function n(time) return c:Evaluate(time,3,true) end keys(1,1,0, 2,10)");
    expect({{"n(1.5)", "0.5"}});
    act("keys(1,1,-5, 2,5)");
    expect({{"n(0)..n(1.75)", "-0.50.25"}});
    act("keys(1,1,3, 2,3)");
    expect({{"n(1.5)", "3"}});
}

TEST_F(CurveTest, FewKeysAreNoSpan) {
    const char *all = "rounded(c:Evaluate(9,1,true),c:EvaluateKeyframe(9,1),c:GetStartTime(),c:GetEndTime(),"
                      "c:GetDuration(),c:GetMin(5),c:GetMax(5),c:GetCycleTime(2,1))";
    expect({{all, "0 -1 0 0 -2e+09 0 0 2"}});
    act("keys(1,5,3)");
    expect({{all, "3 0 0 0 0 3 3 2"}});
}

// From one key to the next there are no 60000 floats.
TEST_F(CurveTest, ExtremesAreFoundInSoManySamples) {
    act("keys(1,0,0, 1,8, 2,-4, 4,0)");
    expect({{"rounded(c:GetMin(4),c:GetMax(4),c:GetMin(3),c:GetMax(0))", "-4 8 -2.667 0"}});
    act("keys(1,1e6,2, 1e6+.0625,7)");
    expect({{"rounded(c:GetMin(60000),c:GetMax(60000))", "2 7"}});
}

// However the keys lie, whatever was evaluated before and whatever has changed since.
TEST_F(CurveTest, TheSegmentIsFoundAtAnyTime) {
    std::mt19937 random(3);
    for (int round = 0; round < 300; ++round) {
        if (random() % 4 == 0) CurveRemoveKeyframe(&curve, nullptr);
        bool is_even = random() % 2;
        for (uint32_t count = 2 + random() % 60; count; --count) {
            float time = is_even ? float(count) : float(random() % 50) * float(random() % 50);
            CurveAddKeyframe(&curve, 0, {}, {}, {{}, {time, 0}, {}}, 0, 0, 0);
        }
        CurveSortKeyframes(&curve);
        for (int i = 0; i < 20; ++i) {
            float time = float(random() % 5000) / 2;
            int32_t from = 0, last = int32_t(curve.keyframes.size()) - 1;
            while (from < last && curve.keyframes[size_t(from + 1)].key.v.x < time) ++from;
            if (time <= curve.keyframes[0].key.v.x) from = 0;
            if (time >= curve.keyframes.back().key.v.x) from = last;
            ASSERT_EQ(CurveEvaluateKeyframe(&curve, time, CycleMode::kHold), from) << round << ' ' << time;
        }
    }
}
