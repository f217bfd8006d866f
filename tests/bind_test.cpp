#include "objs/bind/tuvo_bind.h"
#include "objs/math/tuvo_types.h"
#include "tests/script.h"

#include <gtest/gtest.h>
#include <stdexcept>

struct Box {
    vec3 corner = {4, 5, 6};
};

struct Lamp {
    float power = 5;
    uint8_t pass = 3;
    uint32_t mask = 0;
    bool lit = true;
    char name[8] = "hall";
    vec3 color = {1, 2, 3};
    Lamp *next = nullptr;
    int shape = 0;
    vec3 aim;
    Box box;
    float told = 0; // by the latest change of one of the two
};

struct _Lamps {};
struct MicroTime {
    uint64_t value = 0;
};

static void LampSetAim(Lamp *lamp, vec3 aim) {
    lamp->aim = aim;
    lamp->told = aim.x + aim.y + aim.z;
}
static void LampSetBox(Lamp *lamp, Box box) {
    lamp->box = box;
    lamp->told = -box.corner.x - box.corner.y;
}
static void LampSetPower(Lamp *lamp, float power) { lamp->power = power * 2; }
static bool LampJoin(Lamp *lamp, Lamp *next) {
    lamp->next = next;
    return next;
}
static vec3 LampsMix(vec3 a, vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
static float LampsTake(float number, uint8_t index) { return number + index; }
static int LampsOne(vec3) { return 1; }
static int LampsTwo(vec3, float) { return 2; }
static const char *LampsText(const char *text) { return text; }
static bool LampsFlag(bool flag) { return flag; }
static Box LampsBox() { return {}; }
static MicroTime LampsTime() { return {42}; }
static void LampsFail() { throw std::length_error("too many lamps"); }

static const ScriptMember kVec3[] = {number("x", &vec3::x), number("y", &vec3::y), number("z", &vec3::z)};
static const ScriptMember kBox[] = {view("corner", &Box::corner)};
static const ScriptMember kLamp[] = {
    number("power", &Lamp::power),
    number("pass", &Lamp::pass),
    flags("mask", &Lamp::mask),
    number("lit", &Lamp::lit),
    text("name", &Lamp::name),
    view("color", &Lamp::color),
    copy("tint", &Lamp::color, kReadOnly),
    reference("next", &Lamp::next),
    property("strength", "Strength", &Lamp::power, LampSetPower),
    number("angle", &Lamp::shape).when([](const void *lamp) {
        return static_cast<const Lamp *>(lamp)->shape == 1;
    }),
    live("aim", "lamp_aim", &Lamp::aim, LampSetAim),
    live("box", "lamp_box", &Lamp::box, LampSetBox),
    number("told", &Lamp::told),
    method("Join", LampJoin),
};
static const ScriptMember kLamps[] = {
    method("Box", LampsBox),   method("Mix", LampsMix),   method("Take", LampsTake),
    method("Pick", LampsOne),  method("Pick", LampsTwo),  method("Text", LampsText),
    method("Flag", LampsFlag), method("Time", LampsTime), method("Fail", LampsFail),
};
static Lamp lamp, *test_lamp;
static const ScriptClass kClasses[] = {
    script_class<vec3>("vec3", kVec3),
    script_class<Box>("Box", kBox),
    script_class<Lamp>("Lamp", kLamp),
    script_class<_Lamps>("_Lamps", kLamps, kSingleton | kConstArguments),
    script_class<MicroTime>("unsigned long", {}, kHeldOnly),
};
static const ScriptVariable kVariables[] = {
    companion<_Lamps>("Lamps"),
    {"Light", &script_type<Lamp>, []() -> const void * { return test_lamp; }},
};
static const ScriptConstant kState[] = {{"kStop", 0}, {"kPlay", 7}};
static const ScriptGroup kGroups[] = {{"_kState", "State", kState}};
static const ScriptMember kFunctions[] = {method("Join", LampJoin)};
static const ScriptModule kMain = {
    .name = "Main", .classes = kClasses, .groups = kGroups, .variables = kVariables};
static const ScriptModule kOther = {.name = "Lamp", .functions = kFunctions};

static const ScriptModule *const kModules[] = {&kMain, &kOther};

struct BindTest : testing::Test, ScriptState {
    BindTest() : ScriptState((lamp = Lamp(), test_lamp = &lamp, kModules)) {}
    ~BindTest() override { LvmInvalidate(&lamp); }
};

TEST_F(BindTest, MembersAndMethods) {
    expect({
        {"Light.power", "5"},
        {"Light.power = 0.5 return Light.power", "0.5"},
        {"Light.pass = 257.9 return Light.pass", "1"},
        {"Light.mask = 12 Light.mask = -4 return Light.mask", "8"},
        {"Light.mask = 12 Light.mask = 0 return Light.mask", "0"},
        {"Light.lit = 0 return Light.lit", "true"},
        {"Light.name", "hall"},
        {"Light.color.y = 9 return Light.color.y", "9"},
        {"Light.tint.y = 1 return Light.tint.y", "9"},
        {"Light.color = Lamps:Mix(Light.color, Light.tint) return Light.color.x", "2"},
        {"Light.strength = 4 return Light.strength", "8"},
        {"Light.angle = 3 return Light.angle", "nil"},
        {"Light.unknown = 3 return Light.unknown", "nil"},
        {"Light:Join(nil)", "false"},
        {"Light:Join(Light)", "true"},
        {"userdata_equals(Light.next, Light)", "true"},
        {"Light == Main.Light", "false"},
        {"userdata_type(Light)", "Lamp *"},
        {"userdata_type(Lamps:Time())", "unsigned long *"},
        {"getmetatable(Lamps:Time())", "nil"},
        {"Lamps:Pick(Light.color)", "1"},
        {"Lamps:Pick(Light.color, 1)", "2"},
        {"Lamps.Text(nil, 5)", "5"},
        {"Lamps:Text(nil)", "nil"},
        {"Lamps:Flag(0)", "true"},
        {"Main.State.kPlay", "7"},
        {"Main.x = 5 return Main.x", "5"},
        {"Lamp.Join(Light, nil)", "false"},
        {"getmetatable(Light)['.get'].power(Light)", "8"},
    });
}

TEST_F(BindTest, ErrorsNameWhatIsWrong) {
    expect({
        {"Lamps:Take(1)", "[string \"test\"]:1: 1: Error in _Lamps::Take expected 3..3 args, got 2"},
        {"Lamps:Take('a', -1)", "1: Error in _Lamps::Take (arg 2), expected 'float const' got 'string'"},
        {"Lamps:Take(1, -1)", "[string \"test\"]:1: number must not be negative"},
        {"Lamps:Mix(Light.color, nil)", "1: Error in _Lamps::Mix (arg 3), expected 'vec3 const' got 'nil'"},
        {"Lamps:Mix(Light.color, Light)", "1: Error in _Lamps_Mix (arg 3), expected 'vec3 *' got 'Lamp *'"},
        {"Lamps.Take(Light, 1, 1)", "1: Error in _Lamps_Take (arg 1), expected '_Lamps *' got 'Lamp *'"},
        {"Lamps:Mix(Light.color, io.stdout)",
         "1: Error in _Lamps::Mix (arg 3), expected 'vec3 const' got 'userdata (unknown type)'"},
        {"Lamps:Mix(newproxy(), Light.color)",
         "1: Error in _Lamps::Mix (arg 2), expected 'vec3 const' got 'userdata (unknown type)'"},
        {"Lamps:Pick(1)", "[string \"test\"]:1: Wrong arguments for overloaded function '_Lamps_Pick'\n"
                          "  Possible C/C++ prototypes are:\n    _Lamps::Pick(vec3 const)\n"
                          "    _Lamps::Pick(vec3 const,float const)\n"},
        {"\nLight.power = 'x' return", "2: Error in Lamp::power (arg 2), expected 'float' got 'string'"},
        {"Light.strength = {} return", "1: Error in Lamp::strength (arg 2), expected 'Strength' got 'table'"},
        {"Light.color = Light return", "1: Error in Lamp_color_set (arg 2), expected 'vec3 *' got 'Lamp *'"},
        {"Light.color = nil return", "1: Error in Lamp::color (arg 2), expected 'vec3 *' got 'nil'"},
        {"Light.pass = -1 return", "[string \"test\"]:1: number must not be negative"},
        {"Light.name = 'x' return", "1: This variable is immutable"},
        {"Main.State = 1 return", "1: This variable is immutable"},
        {"Main.State.kPlay = 1 return", "1: This variable is immutable"},
        {"Light.Join(nil, nil)", "1: Error in Lamp::Join (arg 1), expected 'Lamp *' got 'nil'"},
        {"Lamp.Join(Light)", "[string \"test\"]:1: 1: Error in LampJoin expected 2..2 args, got 1"},
        {"Lamp.Join(Light.color, nil)", "1: Error in Join (arg 1), expected 'Lamp *' got 'vec3 *'"},
        {"getmetatable(Light).__index(io.stdout, 'power')",
         "1: Error in Lamp::power (arg 1), expected 'Lamp *' got 'userdata (unknown type)'"},
        {"Lamps:Fail()", "[string \"test\"]:1: too many lamps"},
        {"Main.vec3()", "[string \"test\"]:1: attempt to call field 'vec3' (a table value)"},
    });
}

TEST_F(BindTest, FreedRecordsReadAsNilAndStayValues) {
    run("light = Light color = Light.color return");
    LvmInvalidate(&lamp);
    EXPECT_EQ(run("userdata_type(light) .. userdata_type(color)"), "nilnil");
    EXPECT_EQ(run("light.power"), "1: Error in Lamp::power (arg 1), expected 'Lamp *' got 'nil'");
    EXPECT_EQ(run("color.x"), "1: Error in vec3::x (arg 1), expected 'vec3 *' got 'nil'");
    EXPECT_EQ(run("userdata_equals(light, color)"), "true");
    test_lamp = nullptr;
    EXPECT_EQ(run("Main.Light"), "nil");
}

TEST_F(BindTest, AViewKeepsTheCopyThatItIsAPartOf) {
    EXPECT_EQ(run("corner = Lamps:Box().corner collectgarbage() corner.x = 8 return corner.x + corner.y"),
              "13");
}

TEST_F(BindTest, LiveViewsTellTheirRecord) {
    Lamp other;
    test_lamp = &other;
    expect({
        {"Light.aim = Light.color return Light.told", "6"},
        {"aim = Main.Light.aim aim.y = 7 return Main.Light.told", "7"},
        {"Light.told", "6"},
        {"aim.z = Light.aim.y return Main.Light.told", "9"},
        {"Light.aim = aim return Light.aim.y", "7"},
        {"Light.box.corner.x = 8 return Light.told", "-13"},
        {"Light.box.corner = Light.aim return Light.told", "-7"},
        {"userdata_type(aim) .. userdata_type(Light.box.corner)", "vec3 *vec3 *"},
        {"tostring(aim):match('%S+')", "<lamp_aim"},
        {"type(Main.lamp_aim)", "table"},
        {"Light.aim = Light return", "1: Error in Lamp_aim_set (arg 2), expected 'vec3 *' got 'Lamp *'"},
        {"Light.aim = 5 return", "1: Error in Lamp::aim (arg 2), expected 'vec3 *' got 'number'"},
        {"aim.x = {} return", "1: Error in lamp_aim::x (arg 2), expected 'float' got 'table'"},
    });
    run("aim.z = 1 return");
    EXPECT_EQ(FindNumber(L, "aim", "z").place, &other.aim.z);
    LvmInvalidate(&other);
    EXPECT_EQ(run("aim.x = 1 return"), "1: Error in lamp_aim::x (arg 1), expected 'lamp_aim *' got 'nil'");
}

// Reading a member again gives the same view, which costs neither time nor memory.
TEST_F(BindTest, ViewsStayWithTheirOwner) {
    run("box = Lamps:Box() function sum(n) local s = 0 "
        "for i = 1, n do s = s + Light.color.x + box.corner.x + Light.box.corner.z end return s end "
        "return sum(3)");
    EXPECT_EQ(run("collectgarbage() collectgarbage('stop') local before = collectgarbage('count') "
                  "sum(1000) local used = collectgarbage('count') - before collectgarbage('restart') "
                  "return used"),
              "0");
    run("kept = Light.color return");
    LvmInvalidate(&lamp.color); // of a part that moved away, while its owner stays
    EXPECT_EQ(run("userdata_type(kept) .. Light.color.x"), "nil1");

    run("weak = setmetatable({box}, {__mode = 'v'}) corner = box.corner box = nil return");
    EXPECT_EQ(run("collectgarbage() return weak[1].corner.x + corner.x"), "8");
    EXPECT_EQ(run("corner = nil collectgarbage() return weak[1]"), "nil");
}

TEST_F(BindTest, TheEngineFindsNumbersAsScriptsDo) {
    auto find = [&](const char *owner, const char *name) { return FindNumber(L, owner, name); };
    EXPECT_EQ(find("Light", "power").place, &lamp.power);
    EXPECT_EQ(find("Light", "power").type, ScriptNumber::kFloat);
    EXPECT_EQ(find("Light", "pass").type, ScriptNumber::kUnsigned8);
    EXPECT_EQ(find("Light", "strength").type, ScriptNumber::kByRow);
    EXPECT_EQ(find("Light.color", "z").place, &lamp.color.z);
    // What isn't a number, can't be written or belongs to a script.
    for (auto [owner, name] : {std::pair("Light", "mask"),
                               {"Light", "next"},
                               {"Light", "unknown"},
                               {"Light.tint", "x"},
                               {"Lamps:Box().corner", "x"},
                               {"Main.State", "kPlay"},
                               {"5", "x"}})
        EXPECT_EQ(find(owner, name).type, ScriptNumber::kNone) << owner << name;
}

// As animation does it.
TEST_F(BindTest, SettersHearOfNumbersThatTheEngineChanges) {
    auto change = [&](const char *owner, const char *name, double kept, double added) {
        ScriptNumberChange change = {FindNumber(L, owner, name), kept, added};
        lua_cpcall(L, ScriptChangeNumber, &change);
    };
    change("Light", "strength", 0, 4);
    EXPECT_EQ(lamp.power, 8); // its setter doubles
    change("Light", "strength", 0.5, 1);
    EXPECT_EQ(lamp.power, 10);
    change("Light", "strength", 0, 10); // is there already
    EXPECT_EQ(lamp.power, 10);
    change("Light.aim", "y", 1, 3);
    EXPECT_EQ(lamp.told, 3);
    change("Light.box.corner", "x", 0, 7);
    EXPECT_EQ(lamp.told, -7 - lamp.box.corner.y);
}
