#include "tests/object_fixture.h"

// Each case is the body of a function that knows the objects a and b, and the child c of a.
struct ObjectScript : ObjectTest {
    ObjectScript() : a(add("a@1")), b(add("b@2")), c(add("c@3", a)) {
        for (Object *object : {a, b, c}) {
            ScriptPush(lvm->state, object);
            lua_setglobal(lvm->state, object->name);
        }
    }
    void expect(std::initializer_list<std::pair<const char *, const char *>> cases) {
        for (auto [code, expected] : cases) {
            EXPECT_EQ(run(std::string("return (function() ") + code + " end)()"), expected) << code;
        }
    }
    Object *a, *b, *c;
};

TEST_F(ObjectScript, Attributes) {
    expect({
        {"a.priority=70000 return a.priority", "4464"},
        {"a.priority=-1", "[string \"test\"]:1: number must not be negative"},
        {"a.flags=0 a.flags=6 local set=a.flags a.flags=-2 return set..a.flags", "64"},
        {"a.visible=0 return a.visible", "true"},
        {"a.visible='x'", "1: Error in Object::visible (arg 2), expected 'bool' got 'string'"},
        {"a.name=nil a.name=12 return a.name", "12"},
        {"a.acceleration.x=5 return a.acceleration.x", "0"},
        {"a.acceleration=nil", "1: Error in Object::acceleration (arg 2), expected 'vec3' got 'nil'"},
        {"a.uid=5", "1: This variable is immutable"},
        {"return c.root.uid..a.attachment_count..tostring(a.root)", "11nil"},
        {"return userdata_equals(a.scene,scn)", "true"},
        {"a.bounds.clip_precision=2 return a.bounds.clip_precision", "2"},
        {"return a.data.type==Object.ObjectType.kEmpty and Object.ObjectSaveFlags.fPhysicsConstraints",
         "8192"},
        {"return userdata_equals(a.data.empty,a) and tostring(a.data.camera)..a.data.lens_type", "nil-1"},
    });
}

TEST_F(ObjectScript, TheBasisMatrixIsTakenApart) {
    struct {
        bool is_quaternion;
        vec4 before;
        mat3 axes;
        vec4 rotation;
        vec3 scale;
    } cases[] = {
        {false, {}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {}, {1, 1, 1}},
        {false, {-180, -180, -180}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {-180, -180, -180}, {1, 1, 1}},
        {true, {0, 0, 0, -1}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {0, 0, 0, -1}, {1, 1, 1}},
        {true, {}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {0, 0, 0, 1}, {1, 1, 1}},
        {false, {}, {{0, 2, 0}, {-2, 0, 0}, {0, 0, 2}}, {0, 0, 90}, {2, 2, 2}},
        {true, {0, 0, 0, 1}, {{0, 2, 0}, {-2, 0, 0}, {0, 0, 2}}, {0, 0, 0.70711f, 0.70711f}, {2, 2, 2}},
        {false, {}, {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}, {0, 90, 0}, {1, 1, 1}},
        {false, {}, {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {180, 0, 0}, {-1, -1, -1}},
        {false, {}, {{0, 2, 0}, {-0.25, 0, 0}, {0, 0, 3}}, {0, 0, 90}, {2, 0.25f, 3}},
        {true, {0, 0, 0, 1}, {}, {0, 0, 0, 1}, {}},
    };
    for (const auto &c : cases) {
        a->flags = c.is_quaternion ? uint32_t(kObjectQuaternion) : 0;
        a->transform.rotation = c.before;
        ScriptPushCopy(lvm->state, mat3_to_mat4(c.axes, {1, 2, 3}));
        lua_setglobal(lvm->state, "matrix");
        expect({{"a.basis_matrix=matrix return a.location.z", "3"}});
        EXPECT_LT(VecMagnitude(a->transform.rotation - c.rotation), 1e-4f);
        EXPECT_EQ(a->transform.scale, c.scale);
        EXPECT_EQ(a->model_matrix, mat4_identity());
        expect({{"a.location.z=4 return a.basis_matrix.r3.z", "4"}}); // makes the matrix anew
        mat3 axes = mat4_get_mat3(a->transform.basis_matrix);
        for (vec3 off : {axes.r0 - c.axes.r0, axes.r1 - c.axes.r1, axes.r2 - c.axes.r2}) {
            EXPECT_LT(VecMagnitude(off), 1e-5f);
        }
    }
}

TEST_F(ObjectScript, TransformViewsChangeTheObjectTheyPointInto) {
    expect({
        {"a.location.x=5 return a.basis_matrix.r3.x", "5"},
        {"b.location.x=7 a.location.x=b.location.x return a.basis_matrix.r3.x", "7"},
        {"local kept=a.location local r=b.rotation kept.y=4 return a.basis_matrix.r3.y", "4"},
        {"a.scale=a.location return a.scale.y", "4"},
        {"a.rotation=a.location", "1: Error in Object_rotation_set (arg 2), expected 'vec4 *' got 'vec3 *'"},
        {"return userdata_type(a.scale)..userdata_type(a.rotation)", "vec3 *vec4 *"},
        {"return userdata_equals(a.location,a.location)", "true"},
        {"return Vec3:Add(a.location,a.location).x", "14"},
        {"a.location.x='x'", "1: Error in object_location::x (arg 2), expected 'float' got 'string'"},
    });
    EXPECT_EQ(FindNumber(lvm->state, "a.location", "y").place, &a->transform.location.y);

    run("return (function() kept=a.location matrix=a.basis_matrix end)()");
    ObjectFree(a);
    expect({
        {"return matrix.r0", "nil"},
        {"return kept.x", "1: Error in object_location::x (arg 1), expected 'object_location *' got 'nil'"},
        {"return a.name", "1: Error in Object::name (arg 1), expected 'Object *' got 'nil'"},
    });
}

TEST_F(ObjectScript, Children) {
    expect({
        {"local o=a:AddEmpty('x@77') return o.uid..o.root.uid..a.attachment_count", "7712"},
        {"return a:AddCamera(nil,1).object.data.lens_type", "1"},
        {"return a:AddLightSource('l',7).light_type", "0"},
        {"return a:AddAttachment('x',12345,5).data.type", "7368037"},
        {"return a:GetAttachment('x').uid==a:GetAttachmentAt(4).uid", "true"},
        {"return a:GetAttachmentAt(65536).name..tostring(a:GetAttachmentAt(5))", "cnil"},
        {"return a:GetAttachmentAt(-1)", "[string \"test\"]:1: number must not be negative"},
        {"return a:GetAttachmentIndex(c)..a:GetAttachmentIndex(b)", "0-1"},
        {"return a:SwapAttachments(0,4) and a:GetAttachmentIndex(c)", "4"},
        {"return a:SwapAttachments(0,5)", "false"},
        {"return a:RemoveAttachment(b)", "false"},
        {"return a:RemoveAttachmentAt(5)", "false"},
        {"return a:RemoveAttachmentAt(0) and a:GetAttachmentIndex(c)", "0"},
        {"return c:Attach(b,nil) and c.root.name", "b"},
        {"return b:Attach(c,nil)", "false"},
        {"return c:DetectRootLoop(b)", "true"},
        {"return c:Attach(nil,nil) and c.root", "nil"},
        {"return a:RemoveAttachment(nil) and a.attachment_count", "0"},
        {"return a:MoveToScene(other) and userdata_equals(a.scene,other)", "true"},
        {"return b:Attach(a,nil)", "false"},
        {"return b:AddEmpty('x','y')",
         "[string \"test\"]:1: 1: Error in Object::AddEmpty expected 2..2 args, got 3"},
    });
}

TEST_F(ObjectScript, VariablesAreReadAndWrittenByType) {
    expect({
        {"a:AddVariable('int@42',('i'):byte()) a:AddVariable('color',('c'):byte()) "
         "a:AddVariable('text',('s'):byte()) return a.variable_count",
         "3"},
        {"return a:SetVariableInt('int',-2.9) and a:GetVariableInt('42')", "-2"},
        {"return a:GetVariableFloat('int')", "0"},
        {"return a:SetVariableFloat('int',1.5)", "false"},
        {"return a:GetVariableVec4('color').w", "1"},
        {"return a:SetVariableVec4('color',Vec4:Zero())", "false"},
        {"return a:GetVariableQuat('none').w", "0"},
        {"return a:GetVariableString('text')", "nil"},
        {"return a:SetVariableString('text',12) and a:GetVariableString('text')", "12"},
        {"return a:SetVariableString('text',nil) and a:GetVariableString('text')", ""},
        {"return a:GetVariableString('int')", "nil"},
        {"return a:GetVariableIndex(a:GetVariable('text'))", "2"},
        {"return a:RemoveVariableAt(3)", "false"},
        {"return a:RemoveVariableAt(-0.5) and a:GetVariableIndex(a:GetVariable('text'))", "1"},
        {"return b:RemoveVariable(a:GetVariable('text'))", "false"},
        {"return a:RemoveVariable(nil) and a.variable_count", "0"},
    });
}
