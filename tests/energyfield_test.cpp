#include "objs/object/tuvo_objectkind.h"
#include "objs/particle/tuvo_energyfield.h"
#include "tests/particle_fixture.h"
#include "tests/physics_fixture.h"
#include "tests/written.h"

// A particle that waits in the field's frame, with half a second to a frame.
template <class Base> struct FieldTestOf : Base {
    FieldTestOf() {
        Base::run(R"(
            pem=emitter('dots',1) mod,spawn=modifier(pem,'kSpawn') fix(spawn.rate,10) fix(spawn.lifetime,99)
            modifier(pem,'kInitialVelocity',Vec3:Set(0,0,0))
            modifier(pem,'kInitialSize',Vec2:Set(2,2)) psy=system(1) psy.object.renderlayer_mask=1
            efd=scn:AddEnergyField('field',EnergyField.FieldType.kWind)
            efd.inclusion_mask=RenderLayer.InclusionMask.fParticles efd.strength=2 efd.shape.sphere.radius=5
            efd.object.visible=true efd.object.renderlayer_mask=1
            function track(name,...)
                Lib:AddAsset(name,Asset.AssetType.kTrack)
                local made=Track.New(name)
                for i=1,select('#',...),2 do
                    local x,y=select(i,...)
                    made.curve:AddKeyframe(i,1,2,Bez3:Set(x,y,x,y,x,y),0,0,0)
                end
                return made
            end)");
        Base::pass(0.5f);
        field = ObjectGetData<EnergyField>(SceneGetObject(*Base::scene, "field"));
        effect = SceneGetObject(*Base::scene, "psy");
        particles = ObjectGetData<ParticleSystem>(effect)->particles[0];
    }
    vec3 &velocity() { return ParticlesGet<kVelocityData>(*particles)[0]; }
    vec4 &place() { return ParticlesGet<kBasisMatrixData>(*particles)[0].r3; }

    EnergyField *field;
    Object *effect;
    Particles *particles;
};
using FieldTest = FieldTestOf<ParticleTest>;
using FieldDrawTest = FieldTestOf<ParticleDrawTest>;

static void expect_near(vec3 value, vec3 expected) {
    EXPECT_LT(VecDistance(value, expected), 0.02f) << value.x << ' ' << value.y << ' ' << value.z;
}

TEST_F(FieldTest, PushesParticlesByItsType) {
    struct Case {
        int type;
        vec3 velocity, place;
    };
    for (const Case &each : {
             Case{kPower, {0, 1, -3}, {0, 2, 0}},
             Case{kWind, {0, 0, -4}, {0, 2, 0}},
             Case{kSwirl, {1, 0, -3}, {0, 2, 0}},
             Case{kSpin, {0, 0, -3}, {2, 0, 0}},
             Case{kDrag, {0, 0, 0}, {0, 2, 0}},
             Case{kReflect, {0, 0, -2}, {0, 2, 0}},
         }) {
        SCOPED_TRACE(each.type);
        velocity() = {0, 0, -3};
        place() = {0, 2, 0, 1};
        EnergyFieldSetFieldType(field, each.type);
        field->strength = each.type == kSpin ? 180 : 2; // degrees a second
        EXPECT_TRUE(EnergyFieldEvaluate(field, effect));
        expect_near(velocity(), each.velocity);
        expect_near(Vec4ToVec3(place()), each.place);
    }
    EnergyFieldSetFieldType(field, kTurbulence);
    EnergyFieldEvaluate(field, effect);
    EXPECT_NE(velocity(), (vec3{0, 0, -2}));
    EXPECT_LT(VecDistance(velocity(), {0, 0, -2}), 2);
}

TEST_F(FieldTest, ActsWithinItsShape) {
    struct Case {
        const char *shape;
        int type;
        vec3 place;
        bool is_inside;
    };
    const char *ball = "efd:SetBoundsType(1) efd.shape.sphere.radius=1";
    const char *box = "efd:SetBoundsType(0) efd.shape.box.size=Vec3:Set(2,2,2)";
    const char *cylinder = "efd:SetBoundsType(2) efd.shape.cylinder.height=4 efd.shape.cylinder.radius=1";
    const char *cone = "efd:SetBoundsType(3) efd.shape.cone.height=4 efd.shape.cone.radius=1";
    const char *flat = "efd:SetBoundsType(2) efd.shape.cylinder.height=0 efd.shape.cylinder.radius=1";
    // The field hangs within its object, and the particles move with theirs.
    run("efd.object.location=Vec3:Set(3,0,0) efd.local_matrix=Mat4:Set(1,0,0,0,0,1,0,0,0,0,1,0,0,5,0,1)"
        "psy.object.location=Vec3:Set(0,7,0) pem.localize=true");
    pass(0);
    app_run.stats.delta_time = 0.5f;
    for (const Case &each : {
             Case{ball, kWind, {0, 0, 1}, true},
             Case{ball, kWind, {0, 0, 1.01f}, false},
             Case{box, kWind, {0, 0, -1}, true},
             Case{box, kWind, {0, 0, 0}, false},
             Case{box, kWind, {1, 0, -1}, false},
             Case{cylinder, kWind, {0.9f, 0, -1}, true},
             Case{cylinder, kWind, {0.9f, 0.9f, -1}, false},
             Case{cylinder, kWind, {0, 0, -4.1f}, false},
             Case{cylinder, kWind, {0, 0, 0.1f}, false},
             Case{flat, kWind, {0, 0, 0}, false},
             Case{cone, kWind, {1, 0, -1}, false}, // its tip is the origin
             Case{cone, kWind, {1, 0, -3}, true},
             Case{cone, kPower, {1, 0, -1}, true}, // and here the other end
             Case{cone, kPower, {1, 0, -3}, false},
         }) {
        run(each.shape);
        EnergyFieldSetFieldType(field, each.type);
        velocity() = {};
        place() = Vec3ToVec4(each.place + vec3{3, -2, 0}, 1);
        EnergyFieldEvaluate(field, effect);
        EXPECT_EQ(!VecIsZero(velocity()), each.is_inside)
            << each.shape << ' ' << each.place.x << ' ' << each.place.z;
    }
}

TEST_F(FieldTest, LeavesOthersAlone) {
    auto is_pushed = [&](const char *code) {
        run(code);
        velocity() = {};
        EnergyFieldEvaluate(field, effect);
        return !VecIsZero(velocity());
    };
    EXPECT_TRUE(is_pushed("efd.filter='smoke|dots'"));
    EXPECT_FALSE(is_pushed("efd.filter='smoke'"));
    EXPECT_FALSE(is_pushed("efd.inclusion_mask=RenderLayer.InclusionMask.fNotEqual")); // only of bodies
    EXPECT_FALSE(is_pushed("efd.filter=nil efd.inclusion_mask=0 efd.inclusion_mask=0x400"));
    EXPECT_TRUE(is_pushed("efd.inclusion_mask=0x800"));
    run("psy:SetParticleNetwork(nil)");
    EXPECT_TRUE(EnergyFieldEvaluate(field, effect)); // no particles
}

TEST_F(FieldTest, FallsOffByItsDistanceModel) {
    auto get_falloffs = [&](float t) {
        std::string text;
        for (int model = 0; model <= kCustomCurve; ++model) {
            if (model == kDefaultAttenuation) continue;
            field->distance_model = model;
            char number[32];
            snprintf(number, sizeof number, "%.3g ", double(energyfield_falloff(*field, t)));
            text += number;
        }
        return text;
    };
    EXPECT_EQ(get_falloffs(0.2f), "1 0.8 0.2 0.2 0.2 5 5 1.25 1 0.2 ");
    EXPECT_EQ(get_falloffs(3), "1 -2 1 3 1 0.333 1 -0.5 0 3 ");
    EXPECT_EQ(get_falloffs(0), "1 1 0 0 0 0 0 1 1 0 "); // no infinity
    EXPECT_EQ(get_falloffs(1), "1 0 1 1 1 1 1 0 1 1 ");
    run("efd:SetDistanceModelTrack(track('fall',0,5,4,9))");
    EXPECT_EQ(get_falloffs(3), "1 -2 1 3 1 0.333 1 -0.5 5 8 ");
}

TEST_F(FieldTest, TunnelsCarryParticlesAlong) {
    run("efd.field_type=7 efd.shape.sphere.radius=2 efd.tunnel_resolution=11 "
        "efd:SetTunnelTrack(0,track('way',0,0,5,10))");
    auto carry = [&](vec3 from) {
        place() = Vec3ToVec4(from, 1);
        velocity() = {0, 0, 1};
        EnergyFieldEvaluate(field, effect);
        return Vec4ToVec3(place());
    };
    expect_near(carry({5, 0, 0}), {6, 0, 0});
    expect_near(carry({5.2f, 1, 0}), {6.2f, 1, 0}); // beside the way, too
    EXPECT_EQ(velocity(), vec3());
    expect_near(carry({5.2f, 3, 0}), {5.2f, 3, 0});
    expect_near(carry({9.8f, 0, 0}), {9.8f, 0, 0}); // let go at the end
    EXPECT_EQ(velocity(), (vec3{0, 0, 1}));
    run("efd:SetTunnelTrack(0,nil)"); // a way without length
    expect_near(carry({1, 0, 0}), {1, 0, 0});
    run("efd.tunnel_resolution=1");
    expect_near(carry({0, 0, 0}), {0, 0, 0});
}

TEST_F(FieldTest, HasBoundsInTheWorld) {
    auto get_bounds = [&](const char *code) {
        run(code);
        pass(0);
        const Bounds &bounds = field->object->bounds;
        char text[128];
        snprintf(text, sizeof text, "%g %g %g, %g %g %g, %g", double(bounds.min.x), double(bounds.min.y),
                 double(bounds.min.z), double(bounds.max.x), double(bounds.max.y), double(bounds.max.z),
                 double(bounds.radius));
        return std::string(text);
    };
    EXPECT_EQ(get_bounds("efd.object.location=Vec3:Set(5,0,0) efd.object.scale=Vec3:Set(2,2,2)"
                         "efd.shape.sphere.radius=1"),
              "4 -1 -1, 6 1 1, 1");
    EXPECT_EQ(get_bounds("efd:SetBoundsType(0) efd.shape.box.size=Vec3:Set(2,4,6)"), "4 -2 -6, 6 2 0, 3");
    EXPECT_EQ(field->object->bounds.box.p0, (vec3{4, -2, -6}));
    EXPECT_EQ(get_bounds("efd:SetBoundsType(2) efd.shape.cylinder.height=3 efd.shape.cylinder.radius=.5 "
                         "efd.local_matrix=Mat4:Set(1,0,0,0,0,0,1,0,0,-1,0,0,0,0,0,1)"),
              "4.5 0 -0.5, 5.5 3 0.5, 1.5");
    EXPECT_EQ(get_bounds("efd.local_matrix=Mat4:Identity() efd.field_type=7 efd.shape.sphere.radius=1 "
                         "efd:SetTunnelTrack(0,track('way',0,-10,5,10)) efd.object.location=Vec3:Set(0,0,0)"),
              "-22 -2 -2, 22 2 2, 22");
}

TEST_F(FieldTest, KeepsItsSettingsInRange) {
    run("new=scn:AddEnergyField('new',2) way=track('way',0,0,5,10)");
    auto expect = [&](const char *code, const char *value) {
        EXPECT_EQ(run(std::string("result=tostring(") + code + ")"), value) << code;
    };
    expect("new.enabled and new.strength+new.influence+new.tunnel_resolution", "22");
    expect("new.shape.sphere.radius+new.field_type+new.object.data.field_type", "5");
    expect("new.shape.box", "nil");
    run("new.shape.sphere.radius=3 new:SetBoundsType(0) new.inclusion_mask=0x25 new.inclusion_mask=-4 "
        "new.tunnel_resolution=12.9 new.filter=('x'):rep(40)");
    expect("new.shape.box.size.x+new.shape.box.size.y", "4");
    expect("new.inclusion_mask+new.tunnel_resolution+#new.filter", "76");
    run("new:SetBoundsType(4) new.distance_model=9");
    expect("new.shape.type+new.distance_model", "1");
    expect("new:SetTunnelTrack(0,way)", "false");
    expect("new.tunnel_track_x", "nil");
    run("new:SetBoundsType(2) new.field_type=7 new:SetTunnelTrack(1,way)");
    expect("new.tunnel_track_y.asset.name..new.shape.type", "way1");
    expect("new:SetTunnelTrack(3,way)", "false");
    run("new.field_type=7");
    expect("new.tunnel_track_y", "nil");
    run("new.field_type=8 new.distance_model=10 new:SetDistanceModelTrack(way) new.distance_model=10");
    expect("new.distance_model_track", "nil");
    expect("new.field_type", "0");
    expect("new:Evaluate(nil)", "false");
    expect("raises(function() new.tunnel_resolution=-1 end):match('number must not be negative')",
           "number must not be negative");
    run("scn:RemoveObject(new.object,true)");
    pass(0);
    expect("pcall(function() return new.strength end)", "false");
}

TEST_F(FieldTest, IsSavedWithItsTracks) {
    run(R"(
        efd.enabled=false efd.filter='a "b"|c' efd.influence=.5 efd.distance_model=8
        efd:SetDistanceModelTrack(track('fall',0,5,4,9)) efd:SetBoundsType(3) efd.shape.cone.radius=7
        way=scn:AddEnergyField('way',7) way:SetTunnelTrack(0,track('x',0,5,4,9)) way:SetTunnelTrack(2,track('z',0,5,4,9))
        way:SetBoundsType(0) way.shape.box.size=Vec3:Set(1,2,3))");
    std::string saved = WrittenText(SceneWriteLua, scene);
    EXPECT_TRUE(AssetSave(scene->asset)) << log();
    EXPECT_EQ(SceneFree(scene), nullptr);
    scene = LibGetScene("level");
    ASSERT_TRUE(scene) << log();
    EXPECT_EQ(WrittenText(SceneWriteLua, scene), saved);
    const EnergyField *field = ObjectGetData<EnergyField>(SceneGetObject(*scene, "field"));
    EXPECT_EQ(field->distance_model_track, LibGetTrack("fall"));
    EXPECT_EQ(field->shape.cone.radius, 7);
    EXPECT_STREQ(field->filter, "a \"b\"|c");
    field = ObjectGetData<EnergyField>(SceneGetObject(*scene, "way"));
    EXPECT_EQ(field->tunnel_tracks[2], LibGetTrack("z"));
    EXPECT_EQ(field->shape.box.size, (vec3{1, 2, 3}));
}

TEST_F(FieldDrawTest, ActsOnWhatIsInViewWhileTheAppRuns) {
    auto is_pushed = [&](const char *code) {
        run(code);
        velocity() = {};
        draw();
        return !VecIsZero(velocity());
    };
    EXPECT_TRUE(is_pushed(""));
    EXPECT_FALSE(is_pushed("efd.enabled=false"));
    EXPECT_FALSE(is_pushed("efd.enabled=true psy.object.sticky=true"));
    app_run.state = kPause;
    EXPECT_FALSE(is_pushed("psy.object.sticky=false"));
    app_run.state = kPlay;
    EXPECT_TRUE(is_pushed(""));
    // Beside the view, where the sprite's edge is seen: only what is in front of the camera acts.
    run("efd.shape.sphere.radius=.25");
    place() = {1.5f, 0, -0.5f, 1};
    EXPECT_TRUE(is_pushed("efd.object.location=Vec3:Set(1.5,0,-.5)"));
    place().z = 0.5f;
    EXPECT_FALSE(is_pushed("efd.object.location=Vec3:Set(1.5,0,.5)"));
    place() = {0.95f, -0.95f, 0.95f, 1};
    EXPECT_TRUE(is_pushed("efd:SetBoundsType(0) efd.shape.box.size=Vec3:Set(2,2,2) "
                          "efd.object.location=Vec3:Set(0,0,1)"))
        << "in the corner of a box";
}

struct FieldBodyTest : PhysicsTest {
    FieldBodyTest() {
        field = ObjectGetData<EnergyField>(SceneAddObject(&scene, "field", ObjectType::kEnergyField, kWind));
        field->inclusion_mask = 1;
        field->strength = 60;
        field->shape.sphere.radius = 5;
        body = add_box("crate_1", {0, 2, 0}, {0.5f, 0.5f, 0.5f}, 1);
        RigidBodySetGravity(body->physicobject->rigidbody, {0, 1e-6f, 0});
        app_run.stats.delta_time = 0.5f;
    }
    ~FieldBodyTest() override { app_run.stats = {}; }
    vec3 get_velocity() { return *RigidBodyGetLinearVelocity(body->physicobject->rigidbody); }

    EnergyField *field;
    Object *body;
};

TEST_F(FieldBodyTest, PushesThem) {
    RigidBodySetActivationState(body->physicobject->rigidbody, kDeactivated);
    EXPECT_TRUE(EnergyFieldEvaluate(field, body));
    step(1.0f / 60);
    vec3 velocity = get_velocity();
    EXPECT_LT(velocity.z, -0.5f);
    EXPECT_NEAR(velocity.y, 0, 0.01f);
    EnergyFieldSetFieldType(field, kDrag);
    EnergyFieldEvaluate(field, body);
    step(1.0f / 60);
    EXPECT_GT(get_velocity().z, velocity.z);

    EnergyFieldSetFieldType(field, kSpin);
    field->strength = 180;
    RigidBodyClearVelocities(body->physicobject->rigidbody);
    EnergyFieldEvaluate(field, body);
    step(1.0f / 60);
    EXPECT_NEAR(body->model_matrix.r3.x, 2, 0.02f);
    field->influence = 0;
    EnergyFieldEvaluate(field, body);
    step(1.0f / 60);
    EXPECT_LT(VecMagnitude(mat4_get_loc(body->model_matrix)), 0.01f);
}

TEST_F(FieldBodyTest, CarriesThemThroughATunnel) {
    Track *way = TrackNew(nullptr);
    for (float end : {0.0f, 10.0f}) {
        vec2 point = {end, end};
        CurveAddKeyframe(&way->curve, 0, InterpolationType::kLerp, HandleType::kFree, {point, point, point},
                         0, 0, 0);
    }
    EnergyFieldSetFieldType(field, kTunnel);
    EnergyFieldSetTunnelTrack(field, 0, way);
    field->strength = 2;
    for (float reach : {1.0f, 3.0f}) {
        field->shape.sphere.radius = reach;
        EXPECT_TRUE(EnergyFieldEvaluate(field, body));
        step(1.0f / 60);
        EXPECT_NEAR(body->model_matrix.r3.x, reach > 2 ? 1 : 0, 0.01f);
        EXPECT_NEAR(body->model_matrix.r3.y, 2, 0.01f);
    }
    EnergyFieldSetTunnelTrack(field, 0, nullptr);
    TrackFree(way);
}

TEST_F(FieldBodyTest, ChoosesThemByKindAndName) {
    auto is_chosen = [&](uint32_t mask, const char *filter) {
        field->inclusion_mask = mask;
        utils_copy_text(field->filter, filter);
        return EnergyFieldEvaluate(field, body);
    };
    EXPECT_TRUE(is_chosen(1, ""));
    EXPECT_FALSE(is_chosen(2, ""));
    EXPECT_TRUE(is_chosen(1, "crate|barrel"));
    EXPECT_FALSE(is_chosen(1, "barrel"));
    EXPECT_FALSE(is_chosen(1 | fNotEqual, "crate|barrel"));
    EXPECT_TRUE(is_chosen(1 | fNotEqual, "barrel"));
    EXPECT_FALSE(EnergyFieldEvaluate(field, add("ghost")));
    EXPECT_FALSE(EnergyFieldEvaluate(field, add_box("floor", {}, {9, 9, 1}, 0)));
}
