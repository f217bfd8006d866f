// A curve that scripts know as "c", with what makes its keys: keys(type, time, value, time, value ...).
#pragma once

#include "objs/curve/tuvo_curve.h"
#include "tests/script.h"

struct CurveTest : testing::Test, ScriptState {
    CurveTest() {
        script_push_record(L, &script_type<Curve>, &curve);
        lua_setglobal(L, "c");
        act(R"(
            function key(x, y, lx, ly, rx, ry)
                return Bez3:Set(lx or x - 1, ly or y, x, y, rx or x + 1, ry or y)
            end
            function keys(type, ...)
                c:RemoveKeyframe(nil)
                for i = 1, select('#', ...), 2 do
                    local x, y = select(i, ...)
                    c:AddKeyframe(i, type, 2, key(x, y), 0, 0, 0)
                end
            end
            function rounded(...)
                local all = {...}
                for i, value in ipairs(all) do all[i] = ('%.4g'):format(value) end
                return table.concat(all, ' ')
            end
            function at(mode, ...)
                local all = {...}
                for i, time in ipairs(all) do all[i] = c:Evaluate(time, mode, false) end
                return rounded(unpack(all))
            end
            function times()
                local all = {}
                for i = 1, c.keyframe_count do all[i] = c:GetKeyframeAt(i - 1).key.v.x end
                return rounded(unpack(all))
            end)");
    }
    void act(const std::string &code) { EXPECT_EQ(run(code + " return 0"), "0") << code; }

    Curve curve;
};
