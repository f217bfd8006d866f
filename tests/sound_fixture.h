// A scene with a listener at its origin, who looks along the Y axis, and what is heard there. Scripts know
// the sounds "tone", "high" and "stereo", each a second long.
#pragma once

#include "objs/app/tuvo_app.h"
#include "objs/sound/tuvo_soundbuffer.h"
#include "objs/sound/tuvo_soundsource.h"
#include "tests/scene_fixture.h"
#include "tests/script.h"
#include "tests/tone.h"

// How loud it was on each side, from 0 to 1.
struct Heard {
    float left = 0, right = 0;

    float both() const { return left + right; }
};

// What a Lua state finds when it starts.
struct SoundLayers {
    SoundLayers() {
        testing::internal::CaptureStderr();
        AppNew();
        SfxInit();
        testing::internal::GetCapturedStderr();
    }
    ~SoundLayers() {
        SfxExit();
        AppFree();
    }
};

struct SoundTest : SoundLayers, SceneTest {
    SoundTest() {
        add("tone@21", EncodeTone(1));
        add("high@22", EncodeTone(1, 1, 1760));
        add("stereo@23", EncodeTone(1, 2));
        run(R"(
            ears = scn:AddEmpty('ears')
            ears.visible = true
            ears.rotation = Vec4:Set(90, 0, 0, 0)
            App.listener.object, App.listener.gain, App.listener.meters_per_unit = ears, 1, 1
            Positional, Ambient, Directional = 1, 0, 2
            function sound(name, type, x, y, buffer)
                local snd = scn:AddSoundSource(name, type)
                snd.object.visible = true
                snd.object.location = Vec3:Set(x, y, 0)
                snd.reference_distance, snd.max_distance = 1, 100
                snd:SetSoundBuffer(Lib:GetSoundBuffer(buffer or 'tone'))
                return snd
            end)");
    }
    ~SoundTest() override { SceneFree(LibGetScene("level")); }

    // Stores a sound with its side file.
    void add(const std::string &name, const std::string &bytes) {
        std::string uid = name.substr(name.find('@') + 1);
        write(name + ".sbu", "local sbu=SoundBuffer.New('" + name.substr(0, name.find('@')) + "')");
        write(uid + ".sound", "Stream.SetData(Lib:GetSoundBuffer(" + uid + ").stream,\"" +
                                  utils_escape_bytes(bytes) + "\"," + std::to_string(bytes.size()) + ")");
        LibAddAsset(name.c_str(), AssetType::kSoundBuffer);
    }

    static std::string get(const std::string &value) { return RunScript(lvm->state, value); }

    // A frame of so many seconds.
    static Heard hear(float seconds = 0.05f) {
        app_run.stats.delta_time = seconds;
        SceneUpdate(LibGetScene("level"));
        AppMediaUpdate();
        double left = 0, right = 0;
        for (size_t i = 0; i < sfx->heard.size(); i += 2) {
            left += std::pow(sfx->heard[i] / 32768.0, 2);
            right += std::pow(sfx->heard[i + 1] / 32768.0, 2);
        }
        double count = double(std::max<size_t>(sfx->heard.size() / 2, 1));
        return {float(std::sqrt(left / count)), float(std::sqrt(right / count))};
    }
    Heard hear_after(const std::string &code, float seconds = 0.05f) {
        run(code);
        return hear(seconds);
    }
};
