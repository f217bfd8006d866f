// A scene whose animations play at the times that a test names. Scripts make them:
//     act = action(box)                          playing
//     cha = channel(act, 'this.location.x', 0,0, 1,10)   likewise, in a line through times and values
#pragma once

#include "objs/animation/tuvo_action.h"
#include "objs/animation/tuvo_anm.h"
#include "tests/scene_fixture.h"
#include "tests/script.h"

struct AnimationTest : SceneTest {
    AnimationTest() {
        app_run = {};
        anm.update_time = 0;
        ListAdd(&scenes, scene);
        run(R"(
            function key(x, y) return Bez3:Set(x, y, x, y, x, y) end
            function keys(curve, ...)
                for i = 1, select('#', ...), 2 do curve:AddKeyframe(0, 1, 2, key(select(i, ...)), 0, 0, 0) end
            end
            function action(owner, name)
                local act = owner.animation:AddAction(name or 'act')
                act:Play()
                return act
            end
            function channel(act, code, ...)
                local cha = act:AddChannel('cha', code, 'number')
                keys(cha.curve, ...)
                cha:Play()
                return cha
            end
            function at(object) -- what the matrices hold
                local place = object.basis_matrix.r3
                return ('%.4g %.4g %.4g'):format(place.x, place.y, place.z)
            end
            box = scn:AddEmpty('box@5'))");
    }
    ~AnimationTest() override { app_run = {}; }

    // Whole passes, one after the other.
    void play(std::initializer_list<float> times) {
        for (float time : times) {
            app_run.stats.app_time = time;
            AnmUpdate(&scenes, false);
        }
    }

    List<Scene> scenes;
};
