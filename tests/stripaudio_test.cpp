#include "objs/animation/tuvo_sequence.h"
#include "tests/sound_fixture.h"

// A strip from 2 to 5 that repeats a tone of a second.
struct StripAudioTest : SoundTest {
    StripAudioTest() {
        run(R"(
            function level(curve, ...)
                for i = 1, select('#', ...), 2 do
                    local x, y = select(i, ...)
                    curve:AddKeyframe(0, 1, 2, Bez3:Set(x, y, x, y, x, y), 0, 0, 0)
                end
            end
            sqe = scn.animation:AddSequence('sqe')
            sqe.speed = 1
            g = sqe:AddStripFolder(''):AddStripGroup('music', 1)
            g.extrapolation = 1
            s = g:AddStrip('')
            s.start_time, s.end_time = 2, 5
            s:SetSoundBuffer(Lib:GetSoundBuffer('tone'))
            a = s.data.audio
            a.end_time = 1
            level(a.curve, 0,1))");
        hear();
    }
    // The mean of some frames from a time on.
    Heard hear_from(float time, const std::string &code = "") {
        run(code);
        Heard heard;
        for (int i = 0; i < 4; ++i) {
            SequenceUpdateAt(global<Sequence>("sqe"), time + float(i) * 0.05f);
            Heard now = hear();
            heard.left += now.left / 4;
            heard.right += now.right / 4;
        }
        return heard;
    }
    size_t objects() { return LibGetScene("level")->objects.count; }
};

TEST_F(StripAudioTest, IsHeardWithinItsTime) {
    size_t before = objects();
    EXPECT_LT(hear_from(1).both(), 0.001f);
    EXPECT_GT(hear_from(2.2f).both(), 0.1f) << log();
    EXPECT_GT(hear_from(4.2f).both(), 0.1f) << "once more";
    EXPECT_EQ(run("result=a.repeat_count..a.virtual_soundsource.name"), "2.music");
    EXPECT_LT(hear_from(4.3f, "g.mute=true").both(), 0.05f);
    EXPECT_GT(hear_from(4.4f, "g.mute=false").both(), 0.1f);
    hear_from(6);
    SequenceUpdateAt(global<Sequence>("sqe"), 1);
    EXPECT_EQ(objects(), before);
}

TEST_F(StripAudioTest, EndsWithItsSequence) {
    run("sqe:Play()");
    for (std::string end : {"sqe:Pause()", "sqe:Stop()"}) {
        EXPECT_GT(hear_from(2.2f).both(), 0.1f) << end;
        run(end);
        hear();
        EXPECT_LT(hear().both(), 0.01f) << end;
    }
    EXPECT_GT(hear_from(4.2f, "g.extrapolation=0").both(), 0.1f);
    SequenceUpdateAt(global<Sequence>("sqe"), 5.1f);
    hear();
    EXPECT_LT(hear().both(), 0.01f);
}

TEST_F(StripAudioTest, LeavesOutWhatIsCutOff) {
    hear_from(2, "a.start_time=0.5");
    EXPECT_NEAR(std::stof(run("result=a.virtual_soundsource.data.soundsource:GetPlaybackTime()")), 0.7f,
                0.06f);
}

// Wherever that is.
TEST_F(StripAudioTest, StandsAtTheListener) {
    float loud = hear_from(2.2f).both();
    run("far=scn:AddEmpty('far') far.visible=true far.location=Vec3:Set(90,0,0) ears:Attach(far,nil) "
        "ears.location=Vec3:Set(5,0,0)");
    hear();
    EXPECT_NEAR(hear_from(3.2f).both(), loud, loud / 4);
    Heard aside = hear_from(3.5f, "g.data.audio.pan=3");
    EXPECT_GT(aside.right, 1.5f * aside.left);
}

TEST_F(StripAudioTest, FollowsItsCurvesAndTheRate) {
    float loud = hear_from(2.2f).both();
    EXPECT_LT(hear_from(3.2f, "a.curve.speed=1 a.curve:RemoveKeyframe(nil) level(a.curve,0,0.25)").both(),
              loud / 2);
    EXPECT_EQ(run("result=a.virtual_soundsource.data.soundsource.pitch"), "1");
    hear_from(2.5f, "sqe.speed=1.5 sqe:Seek(0)");
    EXPECT_EQ(run("result=a.virtual_soundsource.data.soundsource.pitch"), "1.5");
}

TEST_F(StripAudioTest, FadesFromOneSongToTheNext) {
    run("second=g:AddStrip('') second.start_time,second.end_time=4,7 second:SetSoundBuffer(Lib:GetSoundBuffer('high')) "
        "b=second.data.audio b.end_time=1 level(b.curve,0,1) "
        "for i=0,1 do local s=g:GetStripAt(i) s.state=6 level(s.curve_in,0,0,1,1) level(s.curve_out,0,1,1,0) end "
        "g:AutoBlendSelection()");
    SequenceUpdateAt(global<Sequence>("sqe"), 4.75f);
    EXPECT_EQ(
        run("function gain(x) return x.virtual_soundsource.data.soundsource.gain end result=gain(a)..gain(b)"),
        "0.250.75");
    size_t during = objects();
    SequenceUpdateAt(global<Sequence>("sqe"), 8);
    EXPECT_EQ(objects(), during - 2) << "nothing is made for what isn't heard";
}

// Another sequence plays what is heard.
TEST_F(StripAudioTest, EndsWithTheStripThatPlaysIt) {
    run("inner=sqe sqe=scn.animation:AddSequence('outer') sqe.speed=1 "
        "local o=sqe:AddStripFolder(''):AddStripGroup('',5):AddStrip('') o.end_time,o.data.subsequence.sequence=3,inner.uid "
        "n=0 local t=inner:GetStripFolderAt(0):AddStripGroup('',3):AddStrip('') t.start_time,t.end_time=2.9,4 "
        "t:SetCommand('n=n+1')");
    EXPECT_GT(hear_from(2.2f).both(), 0.1f);
    SequenceUpdateAt(global<Sequence>("sqe"), 3.1f);
    hear();
    EXPECT_LT(hear().both(), 0.01f);
    EXPECT_EQ(run("result=n"), "1") << "no frame fell behind it";
    run("outer=sqe:GetStripFolderAt(0):GetStripGroupAt(0)");
    for (const char *end : {"outer.mute=true", "outer:RemoveStrip(nil)"}) {
        EXPECT_GT(hear_from(2.2f, "outer.mute=false").both(), 0.1f) << end;
        run(end);
        hear_from(2.4f);
        EXPECT_LT(hear().both(), 0.01f) << end;
    }
}
