/*
 * Plays small generated films through the video player and reads from the texture which frame is
 * on show. Each frame has a grey that stands for its number, so a test can name the frames it
 * expects. The fixture ties a film buffer, a texture and its player together through script
 * globals, and step moves the App's clock, updates the player and decodes, in that order. The
 * tests cover timing, loops, seeking, events, damaged files and saving.
 */
#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_run.h"
#include "objs/texture/tuvo_video.h"
#include "tests/film.h"
#include "tests/texture.h"
#include "tests/tone.h"

using testing::HasSubstr;

// A film of 40 frames, 25 a second, in the texture "screen". Scripts know its player as "vdo".
struct VideoTest : TextureTest {
    // The script makes vbu and vdo before show uses them.
    VideoTest() {
        run("Lib:AddAsset('film',Asset.AssetType.kVideoBuffer) vbu=VideoBuffer.New('film') "
            "screen=new('screen',3,4,4,3,0) vdo=screen.data.video heard=''");
        app_run = {.state = kPlay};
        show({});
    }
    // The App's state is global and would otherwise reach the tests that follow.
    ~VideoTest() override { app_run = {}; }

    void set_film(const std::string &file) { StreamSetData(&buffer()->stream, file); }
    void show(const FilmSettings &film) {
        set_film(EncodeFilm(film));
        // The player lets go of the film first because setting the same buffer again only changes
        // the quality and keeps the position, as ChangesItsQualityInPlace shows.
        run("vbu:BuildInfo() vbu:BuildKeyframeList() vdo:SetVideoBuffer(nil,1) vdo:SetVideoBuffer(vbu,1)");
    }
    static VideoBuffer *buffer() { return global<VideoBuffer>("vbu"); }
    static Video *video() { return global<Video>("vdo"); }

    // The number of the frame that the texture holds.
    static int seen() {
        const Texture *screen = video()->texture;
        // The first two digits are the red channel of the middle texel in hexadecimal. Greys
        // repeat, so in a long film the result is the frame number modulo kFilmGreys.
        return FilmFrame(std::stoi(look(screen, "texture(s,vec2(.5))").substr(0, 2), nullptr, 16));
    }
    // What an update of the App does.
    static int step(float seconds = 0.0402f) {
        // The default is a little more than the 0.04 seconds of a frame, so rounding can't hold a
        // frame back. Over 39 steps the surplus is only 0.0078 seconds, well short of another
        // frame.
        app_run.stats.delta_time = seconds;
        app_run.stats.app_time += seconds;
        VideoUpdate(video());
        VideoDecompress(video());
        return seen();
    }
    static std::string steps(int count) {
        std::string frames;
        while (count--) frames += std::to_string(step()) + ' ';
        return frames;
    }
    // Notes each event as its number and a space, or an exclamation mark if it names another
    // video. In the results below 1 is a stop, 11 a start, 12 a pause and 13 a resumption.
    void listen() {
        for (int event : {kOnStop, kOnPlay, kOnPause, kOnResume}) {
            ListAdd(&video()->handler.callbacks,
                    new EventCallback{event, [] {
                                          heard += std::to_string(app_event.type) +
                                                   (app_event.video == video() ? ' ' : '!');
                                      }});
        }
        // The text is static, because the callbacks capture nothing, and so may still hold what an
        // earlier test heard.
        heard.clear();
    }
    static inline std::string heard;
};

TEST_F(VideoTest, ShowsEveryFrameForItsTimeAndThenTheFirstAgain) {
    listen();
    // One slot leaves no room for frames decoded ahead, 25 leave plenty; both must look the same.
    for (int slots : {1, 25}) {
        run("vdo:SetCache(" + std::to_string(slots) + ") vdo:SeekFrame(0)");
        EXPECT_EQ(seen(), 0);
        EXPECT_EQ(run("result=vdo:Play()"), "true");
        step(0); // decodes
        for (int frame = 1; frame < 40; ++frame) EXPECT_EQ(step(), frame) << slots;
        EXPECT_EQ(step(0.02f), 39); // the last one has half of its time left
        EXPECT_EQ(video()->state, kPlay);
        // The clock has now passed 1.6 seconds, the length of 40 frames: 39 * 0.0402 + 0.02 +
        // 0.021 = 1.6088.
        EXPECT_EQ(step(0.021f), 0);
        EXPECT_EQ(video()->state, kStop);
        EXPECT_EQ(std::exchange(heard, ""), "11 1 ");
    }
}

TEST_F(VideoTest, PlaysInALoopWithoutAGap) {
    run("vdo.auto_loop=true vdo:SetCache(3) vdo:SeekFrame(36) vdo:Play()");
    listen();
    step(0);
    EXPECT_EQ(steps(6), "37 38 39 0 1 2 ");
    // Passing the end in a loop is neither a stop nor a new start.
    EXPECT_EQ(heard, "");

    // Also when it becomes one in its last frame, and until the end of the round in which it ceases to be.
    run("vdo.auto_loop=false vdo:SeekFrame(39)");
    step(0);
    run("vdo.auto_loop=true");
    EXPECT_EQ(steps(3), "39 0 1 ");
    run("vdo.auto_loop=false");
    EXPECT_EQ(steps(4), "2 3 4 5 ");
    // Stopping also goes back to the first frame, even from the last one.
    EXPECT_EQ(run("vdo.auto_loop=false vdo:SeekFrame(39) result=vdo:Stop()"), "true");
    EXPECT_EQ(seen(), 0);
}

TEST_F(VideoTest, KeepsItsOwnTime) {
    run("vdo:Play()");
    step(0);
    run("vdo.speed=2");
    // Twice the speed would call for two frames a step, but each step shows just the next one;
    // frames are delayed, not skipped.
    EXPECT_EQ(steps(2), "1 2 ");
    // At double speed 0.02 seconds are the full 0.04 of a frame.
    EXPECT_EQ(step(0.02f), 3);
    run("vdo.speed=0");
    EXPECT_EQ(steps(2), "3 3 ");
    run("vdo.speed=1 vdo:Pause()");
    EXPECT_EQ(steps(2), "3 3 ");
    app_run.stats.app_time += 100; // of which the video knows nothing
    run("vdo:Play()");
    EXPECT_EQ(steps(2), "4 5 ");

    // It doesn't make good for the time when it stood still, nor for frames that the App was too slow for.
    for (const char *speed : {"0", "-1", "0/0", "1/0", "1000"}) {
        run(std::string("vdo:SeekFrame(0) vdo.auto_loop=true vdo.speed=") + speed);
        steps(30);
        run("vdo.speed=1");
        // These 0.16 seconds let the player settle at normal speed before it is measured.
        for (int i = 0; i < 16; ++i) step(0.01f);
        int frame = seen();
        for (int i = 0; i < 8; ++i) step(0.01f);
        // Eight steps of 0.01 seconds are two frames. Adding 40 covers a loop in between: from 39
        // to 1 gives (1 - 39 + 40) % 40 = 2.
        EXPECT_EQ((seen() - frame + 40) % 40, 2) << speed;
    }

    // Nor does it go on while time stands still.
    for (int i = 0; i < 3; ++i) step(0.1f);
    int frame = seen();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(step(0), frame);
}

TEST_F(VideoTest, SeeksInAFileThatNobodyHasMeasured) {
    run("Lib:AddAsset('new',Asset.AssetType.kVideoBuffer) new=VideoBuffer.New('new')");
    StreamSetData(&global<VideoBuffer>("new")->stream, EncodeFilm());
    run("vdo:SetVideoBuffer(new,1) vdo:Seek(1)");
    EXPECT_EQ(seen(), 25);
    // The field holds the number of the last frame, counted from 0, so 40 frames give 39.
    EXPECT_EQ(run("result=new.info.total_frames"), "39");
}

TEST_F(VideoTest, SeeksEveryFrame) {
    show({.frames = 300, .keyframe_every = 64});
    for (int slots : {1, 4}) {
        run("vdo:SetCache(" + std::to_string(slots) + ")");
        // The numbers lie on and beside keyframes, at both ends of the film, and behind the
        // current position, as 130 after 200.
        for (int frame : {0, 1, 63, 64, 65, 127, 200, 130, 299, 2}) {
            run("vdo:SeekFrame(" + std::to_string(frame) + ")");
            EXPECT_EQ(seen(), frame % kFilmGreys) << frame;
            int shown = frame ? frame - 1 : 0; // the frame that was shown counts as waiting
            EXPECT_EQ(VideoGetPlaybackFrame(video()), shown);
        }
    }
    // Times count 25 frames a second, so 2 seconds are frame 50. Targets outside the film are held
    // at its ends. The fast calls stop at the keyframe at or before the target: 130 lands on 128
    // and 63 on 0, while 2.56 seconds are frame 64, itself a keyframe.
    const std::pair<const char *, int> cases[] = {
        {"vdo:Seek(2)", 50},         {"vdo:Seek(-3)", 0},
        {"vdo:SeekFrame(4e9)", 299}, {"vdo:SeekFrameFast(130)", 128},
        {"vdo:SeekFast(2.56)", 64},  {"vdo:SeekFrameFast(63)", 0},
    };
    for (auto [code, frame] : cases) {
        run(code);
        EXPECT_EQ(seen(), frame % kFilmGreys) << code;
    }
    run("vdo:SeekFrame(150) vdo:Play()");
    step(0);
    EXPECT_EQ(step(), 151 % kFilmGreys);
}

TEST_F(VideoTest, PlaysAgainAfterTheEnd) {
    for (const char *code :
         {"vdo:Stop()", "vdo:SeekFrame(0)", "vdo:SetVideoBuffer(nil,1) vdo:SetVideoBuffer(vbu,1)"}) {
        // Without the list of keyframes, each way back to the beginning has to work from the file
        // alone.
        buffer()->keyframes.clear();
        run("vdo:SeekFrame(39) vdo:Play()");
        step(0); // finds the end
        run(std::string(code) + " vdo:Play()");
        step(0);
        EXPECT_EQ(steps(2), "1 2 ") << code;
    }
}

TEST_F(VideoTest, TellsWhatItDoes) {
    listen();
    // The rows form one sequence, each starting from the state that the row before left. A call
    // that changes nothing returns false and sends no event; a pause is possible even from a stop.
    const std::tuple<const char *, const char *, const char *> cases[] = {
        {"vdo:Stop()", "false", ""},   {"vdo:Pause()", "true", "12 "}, {"vdo:Pause()", "false", ""},
        {"vdo:Play()", "true", "13 "}, {"vdo:Play()", "false", ""},    {"vdo:Stop()", "true", "1 "},
        {"vdo:Play()", "true", "11 "}, {"vdo.state", "1", ""},
    };
    for (auto [code, result, events] : cases) {
        EXPECT_EQ(run(std::string("result=") + code), result) << code;
        EXPECT_EQ(std::exchange(heard, ""), events) << code;
    }
    // The value 3 is no state and has no effect; 2 pauses and 0 stops, with the same events as the
    // calls.
    run("vdo.state=3 vdo.state=2 vdo.state=0");
    EXPECT_EQ(std::exchange(heard, ""), "12 1 ");
    run("vdo:SetVideoBuffer(nil,1)");
    EXPECT_EQ(run("result=tostring(vdo:Play())..tostring(vdo:Pause())..tostring(vdo:Stop()).."
                  "vdo:GetPlaybackTime()..vdo:GetPlaybackFrame()..vdo:GetCachedFrameCount()"),
              "falsefalsefalse000");
    EXPECT_EQ(run("vdo.auto_play=true vdo:SetVideoBuffer(vbu,0) result=vdo.state"), "1");
}

TEST_F(VideoTest, ChangesItsQualityInPlace) {
    // Quality 0 stores 16 bit texels, so the grey read back is only close to the frame's.
    run("vdo:SeekFrame(20) vdo:SetVideoBuffer(vbu,0)");
    EXPECT_NEAR(seen(), 20, 2); // there are fewer greys
    EXPECT_EQ(run("result=screen.texmap.options..' '..screen.texmap.width"), "2 64");
    // The player has to set the right size again, whatever a script has done to it.
    run("screen.texmap.width=5 screen.texmap.height=5 vdo:SetVideoBuffer(vbu,1)");
    EXPECT_EQ(seen(), 20);
}

TEST_F(VideoTest, KnowsItsFilm) {
    show({.frames = 100, .fps = 30000, .fps_divisor = 1001, .keyframe_every = 32});
    // The rate is 30000 / 1001 = 29.97, and 100 frames of it last 3.337 seconds.
    EXPECT_EQ(run("local i=vbu.info result=('%d %d %.2f %.3f %d'):format(i.width,i.height,i.fps,i.total_time,"
                  "i.total_frames)"),
              "64 64 29.97 3.337 99");
    std::string frames;
    for (const VideoKeyframe &keyframe : buffer()->keyframes)
        frames += std::to_string(keyframe.frame_number) + ' ';
    EXPECT_EQ(frames, "0 32 64 96 ");

    // A sound lies in the same file.
    std::string tone = EncodeTone(0.1f), film = EncodeFilm();
    // Searching from 4 skips the mark of the first page and finds where the second begins. Ogg
    // wants the first pages of all streams ahead of any other page, so both files are cut there
    // and joined in that order.
    size_t second = tone.find("OggS", 4);
    size_t first_film_page = film.find("OggS", 4);
    set_film(tone.substr(0, second) + film.substr(0, first_film_page) + tone.substr(second) +
             film.substr(first_film_page));
    run("vbu:BuildInfo() vdo:SetVideoBuffer(nil,1) vdo:SetVideoBuffer(vbu,1) vdo:SeekFrame(33)");
    EXPECT_EQ(seen(), 33);
}

TEST_F(VideoTest, RefusesWhatItCantPlay) {
    std::string film = EncodeFilm(), tone = EncodeTone(0.1f);
    // The second text has the first three letters of an Ogg page's mark but not the fourth. The
    // last film is cut 100 bytes into its second page, so its headers are incomplete.
    const std::tuple<std::string, int, const char *> cases[] = {
        {"", 0, "there is no data"},
        {"OggNo", 0, "its data is no Ogg file"},
        {tone, -1, "there is no Theora film in it"},
        {EncodeFilm({.colors = TH_PF_444}), -2, "its colours have to be sampled as 4:2:0"},
        {film.substr(0, film.find("OggS", 4) + 100), -5, "its beginning is damaged"},
    };
    for (const auto &[file, result, reason] : cases) {
        set_film(file);
        VideoStreamState state;
        EXPECT_EQ(VideoBufferLoad(buffer(), &state), result);
        // Every call has to cope with a film that can't be opened, and the log must name the film
        // and the reason.
        run("result=vbu:BuildInfo().total_frames vbu:BuildKeyframeList() vdo:SetVideoBuffer(nil,1) "
            "vdo:SetVideoBuffer(vbu,1) vdo:SeekFrame(3) vdo:SeekFrameFast(3) vdo:Play() vdo:Stop()");
        EXPECT_THAT(log(), HasSubstr("The film \"film\" can't be played: " + std::string(reason)));
    }
}

TEST_F(VideoTest, StaysWithinDamagedFilms) {
    std::string film = EncodeFilm({.frames = 10});
    // The step is odd, so the rounds take turns: an even i cuts the file there, starting with
    // nothing at all, and an odd one inverts a single byte.
    for (size_t i = 0; i < film.size(); i += 331) {
        std::string damaged = film;
        damaged[i] = char(~damaged[i]);
        set_film(i % 2 ? damaged : film.substr(0, i));
        run("vdo:SetVideoBuffer(nil,1) vdo:SetVideoBuffer(vbu,1) vdo:SeekFrame(7) vdo:Play()");
        for (int count = 0; count < 12; ++count) {
            // The clock is moved by hand instead of through step, which would read a grey that
            // means nothing in a damaged film.
            app_run.stats.app_time += 0.04f;
            VideoUpdate(video());
            VideoDecompress(video());
        }
        run("vdo:SeekFrameFast(5)");
    }
    // The stated length is longer than the file: the picture stays.
    set_film(film);
    run("vbu:BuildInfo() vdo:SetVideoBuffer(nil,1) vdo:SetVideoBuffer(vbu,1) vdo:SeekFrame(4)");
    // With this length frame 500 passes for a valid target, though the file ends after ten frames.
    // The failed search has to leave both the picture and the place to play on from.
    buffer()->info.total_frames = 1000;
    run("vdo:SeekFrame(500) vdo:Play()");
    EXPECT_EQ(seen(), 4);
    step(0);
    EXPECT_EQ(step(), 5);
}

TEST_F(VideoTest, IsSavedWithItsFilm) {
    run("Lib:GetVideoBuffer('film') Lib:GetTexture('screen') vdo.speed=.5 vdo.auto_play=true vdo:SetCache(7)");
    EXPECT_EQ(run("result=Lib:Save()"), "true") << log();
    reopen();
    run("screen=Lib:GetTexture('screen') vdo=screen.data.video vbu=vdo.videobuffer");
    // In order these are speed 0.5, state 1, since auto_play starts the film on loading, quality
    // 1, the name and the last frame.
    EXPECT_EQ(run("result=vdo.speed..vdo.state..vdo.quality..vbu.asset.name..vbu.info.total_frames"),
              "0.511film39");
    run("vdo:SeekFast(1.5)");
    // Time 1.5 is frame 37, and the keyframe before it is 32, so seeking to keyframes works after
    // loading too.
    EXPECT_EQ(seen(), 32);
    EXPECT_EQ(video()->slots.size(), 7u);
    EXPECT_EQ(run("result=vbu.asset.links"), "1");
}
