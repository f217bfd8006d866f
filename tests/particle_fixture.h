// A scene with an effect, whose time a test moves on by hand. Scripts make it:
//     pem = emitter('smoke')                  playing, with 8 slots
//     mod = modifier(pem, 'kSpawn')           enabled; gives its settings, too
//     psy = system(1)                         an object that plays the effect
#pragma once

#include "objs/particle/tuvo_particlesystem.h"
#include "tests/scene_fixture.h"
#include "tests/script.h"

inline constexpr char kParticleScripts[] = R"(
    T = ParticleModifier.ParticleModifierType
    Lib:AddAsset('effect', Asset.AssetType.kParticleNetwork)
    pnt = ParticleNetwork.New('effect')
    function emitter(name, slots)
        local pem = pnt:AddParticleEmitter(name)
        pem.visible = true
        pem:SetParticleType(0, slots or 8)
        pem:Play()
        return pem
    end
    function modifier(pem, kind, constant)
        local mod = pem:AddParticleModifier(kind, T[kind])
        mod.enabled = true
        local member = kind:sub(2):gsub('RGB', 'Rgb'):gsub('UV', 'Uv'):gsub('%u', '_%0'):sub(2):lower()
        local is_known, data = pcall(function() return mod.data[member] end)
        if not is_known then data = nil end
        if constant then data.value.immutable.constant = constant end
        return mod, data
    end
    function system(kind, name)
        local psy = scn:AddParticleSystem(name or 'psy', kind)
        psy.object.visible = true
        psy:SetParticleNetwork(pnt)
        return psy
    end
    function fix(distribution, constant) distribution.immutable.constant = constant end
    function places(particles, axis) -- of what is alive
        local text = ''
        for slot, matrix in ipairs(particles.basis_matrix) do
            if particles.lifetime[slot] ~= 0 then text = text .. ('%.3g '):format(matrix.r3[axis or 'z']) end
        end
        return text
    end)";

// Its time is the test's.
template <class Base> struct ParticleTestOf : Base {
    ParticleTestOf() {
        app_run = {.state = kPlay};
        Base::run(kParticleScripts);
    }
    ~ParticleTestOf() override { app_run = {}; }

    // Frames of so many seconds.
    void pass(float seconds, int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            app_run.stats.delta_time = seconds;
            app_run.stats.app_time += seconds;
            SceneUpdate(Base::scene);
        }
    }
    std::string after(float seconds, const std::string &code, int frames = 1) {
        pass(seconds, frames);
        return Base::run("result=" + code);
    }
};

using ParticleTest = ParticleTestOf<SceneTest>;
using ParticleDrawTest = ParticleTestOf<SceneDrawTest>;
