// Objects in a scene that one render layer shows:
//     put('wall', x, y, z)   an empty that reaches one unit in each direction
//     go(object, x, y, z)
#pragma once

#include "tests/scene_fixture.h"
#include "tests/script.h"

struct SensorTest : SceneTest {
    SensorTest() {
        run(R"(
            scn:AddRenderLayer('main', 1)
            function place(object, x, y, z)
                object.visible, object.renderlayer_mask = true, 1
                object.scale, object.location = Vec3:Set(1, 1, 1), Vec3:Set(x, y, z)
                object:Update(false, true)
                return object
            end
            function go(object, x, y, z)
                object.location = Vec3:Set(x, y, z)
                object:Update(false, true)
            end
            function put(name, x, y, z) return place(scn:AddEmpty(name), x, y, z) end
            function found(sensor)
                local names = {}
                for i = 0, sensor.volume_count - 1 do names[i + 1] = sensor:GetVolumeAt(i).object.name end
                return table.concat(names, ' ')
            end)");
    }
    ~SensorTest() override { app_run.stats = {}; }

    std::string update(float seconds = 1) {
        app_run.stats.app_time += seconds;
        SceneUpdate(scene);
        return take_heard();
    }
};
