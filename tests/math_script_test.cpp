// What scripts see of the value types beyond the results of their functions.
#include "objs/base/tuvo_log.h"
#include "objs/math/tuvo_bounds.h"
#include "tests/script.h"

#include <gtest/gtest.h>

TEST(MathScript, ValuesAreMadeReadAndChanged) {
    ScriptState script;
    // Both globals live on through the rows below, so the order of the rows counts. One row
    // replaces v by a Vec2, which is why v.w is nil afterwards, and m has to be listed by ToArray
    // before another row writes 50 and 51 into it.
    script.run("m = Mat4:Set(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16) v = Vec4:Zero() return");
    // Integers are cut towards zero, so 1.9 and -1.9 give 1 + -1 = 0, where rounding down would
    // give -1. A row read from a matrix refers into it, while assigning a row copies: r.x = 51
    // still reaches m.r1, but m.r2 keeps the 50 it was given. 0.1 is stored as a float and no
    // longer equals the script's double.
    script.expect({
        {"IVec2:Set(1.9, 0).x + IVec3:Set(0, 0, -1.9).z", "0"},
        {"IVec2:Set(3e9, 0).x", "-2147483648"},
        {"Quad:Set(1.9, -1.9, 2.5, 3).y", "-1"},
        {"v = Vec2:Zero() v.x = 0.1 return v.x == 0.1", "false"},
        {"v.w", "nil"},
        {"table.concat(Mat4:ToArray(m), ' ')", "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16"},
        {"table.concat(Mat3:ToArray(Mat3:Identity()), ' ')", "1 0 0 0 1 0 0 0 1"},
        {"local r = m.r1 r.x = 50 m.r2 = r r.x = 51 return m.r1.x .. ' ' .. m.r2.x", "51 50"},
        {"Mat2:SetRow(Mat2:Zero(), Vec2:One(), 1.9).r1.x", "1"},
        {"Mat2:SetRow(Mat2:Zero(), Vec2:One(), 256).r0.x", "1"},
        {"BBox:Set(0,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,20,21,22,23).p7.y", "22"},
        {"Clip:Set(0,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,20,21,22,23).p5.w", "23"},
        {"Rect4:Set(Vec2:Zero(), Vec2:One(), Vec2:Set(3, 4), Vec2:Zero()).uv2.y", "4"},
        {"local b = Bez3:Set(1, 2, 3, 4, 5, 6) b.v.y = 9 return b.l.x + b.v.y + b.r.x", "15"},
        {"Bez3:Equal(Bez3:Set(0, 0, 0, 0, 0, 0), Bez3:Set(-0, 0, 0, 0, 0, 0))", "true"},
        {"Quat:Zero().w + Quat:Identity().w", "1"},
        {"userdata_type(Quat:ToMat3(Quat:Identity()))", "mat3 *"},
        // A box that is entered right at the start counts as missed.
        {"Math:HitAABB(Vec3:Setf(0), Vec3:Set(5, 0, 0), Vec3:Zero(), Vec3:One())", "false"},
        {"Math:HitAABB2(Vec3:Setf(1), Vec3:Set(5, 1, 1), Vec3:One(), Vec3:Setf(2)).x", "0"},
    });
}

TEST(MathScript, ErrorsNameTheTypesThatScriptsKnow) {
    ScriptState script;
    // A call with a colon passes the class itself as argument 1, so the first number of Quat:Set
    // is reported as arg 2, and Mat4:Zero(1) counts as two arguments. With a dot, IVec2.Set(Vec3,
    // 1, 2) puts the wrong class in that first place. Row numbers below zero raise an error,
    // unlike 256 above, which wraps to row 0.
    script.expect({
        {"Mat4:Zero(1)", "[string \"test\"]:1: 1: Error in _Mat4::Zero expected 1..1 args, got 2"},
        {"Quat:Set({}, 1, 1, 1)", "1: Error in _Quat::Set (arg 2), expected 'float' got 'table'"},
        {"Quat:Set(1, {}, 1, 1)", "1: Error in _Quat::Set (arg 3), expected 'float const' got 'table'"},
        {"Mat2:Set(1, 1, {}, 1)", "1: Error in _Mat2::Set (arg 4), expected 'float' got 'table'"},
        {"Vec4:SetColor(1)", "1: Error in _Vec4::SetColor (arg 2), expected 'vec4' got 'number'"},
        {"Quad:Hit(1, 1, 1)", "1: Error in _Quad::Hit (arg 2), expected 'quad const' got 'number'"},
        {"Math:Wrapi(1, {}, 1)", "1: Error in _Math::Wrapi (arg 3), expected 'int' got 'table'"},
        {"IVec2:Set(1, 'x')", "1: Error in _IVec2::Set (arg 3), expected 'int const' got 'string'"},
        {"IVec2.Set(Vec3, 1, 2)", "1: Error in _IVec2_Set (arg 1), expected '_IVec2 *' got '_Vec3 *'"},
        {"Vec3:Add(Vec3:Zero(), nil)", "1: Error in _Vec3::Add (arg 3), expected 'vec3 const' got 'nil'"},
        {"Mat3:SetRow(Mat3:Zero(), Vec3:Zero(), -1)", "[string \"test\"]:1: number must not be negative"},
        {"Colorspace:RGBToIndex(1, -1, 0)", "[string \"test\"]:1: number must not be negative"},
        {"Mat3:GetRot(Mat3:Zero(), 5)",
         "[string \"test\"]:1: Wrong arguments for overloaded function '_Mat3_GetRot'\n"
         "  Possible C/C++ prototypes are:\n    _Mat3::GetRot(mat3 const)\n"
         "    _Mat3::GetRot(mat3 const,vec3 const)\n"},
    });
}

TEST(MathScript, PrintsARowALine) {
    ScriptState script;
    // The printed text is read from log_stream, so the log has to be open before the script prints
    // and may be freed after the comparison. Vectors are written with six decimals, a Quad with
    // whole numbers.
    LogInit();
    script.run("Vec2:Print(Vec2:Set(1, -0.5)) Quat:Print(Quat:Identity()) Mat2:Print(Mat2:Identity()) "
               "Quad:Print(Quad:Set(1, 2, 3, 4)) return");
    EXPECT_EQ(StreamView(log_stream), "X:1.000000 Y:-0.500000\n"
                                      "X:0.000000 Y:0.000000 Z:0.000000 W:1.000000\n"
                                      "X:1.000000 Y:0.000000\nX:0.000000 Y:1.000000\n"
                                      "X:1 Y:2 W:3 H:4\n");
    LogFree();
}

TEST(MathScript, BoundsAreChangedFieldByField) {
    ScriptState script;
    LocalBounds local;
    Bounds bounds;
    ScriptPush(script.L, &local);
    lua_setglobal(script.L, "l");
    ScriptPush(script.L, &bounds);
    lua_setglobal(script.L, "b");
    // Here l.min hands out a copy, unlike the rows of a matrix: the 5 written to l.min.x is lost,
    // and 1 + 0 remains. The precision is cut to an integer like other numbers, but not limited,
    // so 7 stays 7.
    script.expect({
        {"l.min = Vec3:One() l.min.x = 5 return l.min.x + l.size.x", "1"},
        {"l.radius = 2.5 return l.radius", "2.5"},
        {"b.min.x + b.box.p7.z", "0"},
        {"b.min = Vec3:One() return", "1: This variable is immutable"},
        {"b.clip_precision = 2.9 return b.clip_precision == Geometry.Precision.kHigh", "true"},
        {"b.clip_precision = -0.5 return b.clip_precision", "0"},
        {"b.clip_precision = 7 return b.clip_precision", "7"},
        {"b.clip_precision = {} return",
         "1: Error in Bounds::clip_precision (arg 2), expected 'Precision' got 'table'"},
    });
    // The script holds handles to these two locals, which are destroyed before the Lua state
    // because they were declared after it. Once the handles are cut, a write through b does
    // nothing and a read gives nil.
    LvmInvalidate(&local);
    LvmInvalidate(&bounds);
    EXPECT_EQ(script.run("b.distance = 3 return b.distance"), "nil");
}
