#include "tests/script.h"
#include "tests/written.h"
#include "wrap/tuvo_settings.h"

struct Plant {
    float height = 1;
    int32_t rings = 0;
    uint32_t flags = 6;
    uint32_t neighbour = 0;
    vec2 place = {1, 2};
    vec3 color;
};

static bool has_rings(const Plant *plant) { return plant->height > 3; }
static void write_color(const Plant *, LuaText *text) { LuaTextPrint(text, "pnt:Paint()\n"); }

static const ScriptMember kPlant[] = {
    uid("neighbour", &Plant::neighbour).saved(),     number("height", &Plant::height).saved(),
    number("rings", &Plant::rings).saved(has_rings), flags("flags", &Plant::flags).saved_without(8, 2),
    view("color", &Plant::color).saved(write_color), view("place", &Plant::place).saved(),
};
static Plant plant;
static const ScriptClass kClasses[] = {script_class<Plant>("Plant", kPlant)};
static const ScriptVariable kVariables[] = {
    {"Oak", &script_type<Plant>, []() -> const void * { return &plant; }}};
static const ScriptModule kModule = {.name = "Plants", .classes = kClasses, .variables = kVariables};

TEST(SavedMembers, StandInTheirTextAsTheirRowsSay) {
    static const ScriptModule *const modules[] = {&kModule};
    ScriptState state(modules);
    auto written = [] { return WrittenText([](LuaText *text) { ScriptSave(text, "pnt", &plant); }); };
    EXPECT_EQ(written(), "pnt.neighbour=0\npnt.height=1.000000\npnt.flags=6\npnt:Paint()\n"
                         "pnt.place=Vec2:Set(1.000000,2.000000)\n");
    plant.height = 4;
    plant.flags = 12;
    EXPECT_EQ(written(), "pnt.neighbour=0\npnt.height=4.000000\npnt.rings=0\npnt.flags=0\npnt.flags=4\n"
                         "pnt:Paint()\npnt.place=Vec2:Set(1.000000,2.000000)\n");
}

TEST(SavedMembers, ThatNameOtherRecordsFollowTheirCopies) {
    static const ScriptModule *const modules[] = {&kModule};
    ScriptState state(modules);
    {
        UidMap copies("garden:AddObject(\"oak@77\")");
        state.run("Oak.neighbour=77 return 0");
        EXPECT_EQ(plant.neighbour, copies.first);
    }
    state.run("Oak.neighbour=77 return 0");
    EXPECT_EQ(plant.neighbour, 77u);
}

struct Lamp {
    float power = 0.5f;
    bool is_on = true;
    vec2 place = {1, 2};
    int changes = 0;
};
static void change(Lamp *lamp) { ++lamp->changes; }

TEST(Settings, AreReadAloneAndSetTogetherAlsoByTheirText) {
    static const std::vector<ScriptMember> kLamp =
        settings<Lamp, change, &Lamp::power, &Lamp::is_on, &Lamp::place>("Set", ",lamp state");
    static const ScriptClass kLamps[] = {script_class<Lamp>("Lamp", kLamp)};
    static Lamp lamp;
    static const ScriptVariable kLampVariables[] = {
        {"lmp", &script_type<Lamp>, []() -> const void * { return &lamp; }}};
    static const ScriptModule kLampModule = {.name = "Lamps", .classes = kLamps, .variables = kLampVariables};
    std::vector<const ScriptModule *> modules(ScriptModules().begin(), ScriptModules().end());
    modules.push_back(&kLampModule);
    ScriptState state(modules);
    state.run("lmp=Lamps.lmp return 0");
    auto written = [] { return WrittenText([](LuaText *text) { ScriptSave(text, "lmp", &lamp); }); };

    std::string text = written();
    EXPECT_EQ(text, "lmp:Set(0.500000,true,Vec2:Set(1.000000,2.000000))\n");
    state.run("lmp:Set(3,false,Vec2:Set(5,6)) return 0");
    state.expect({{"lmp.power", "3"}, {"lmp.is_on", "false"}, {"lmp.place.y", "6"}});
    EXPECT_THAT(state.run("lmp:Set(1,{},Vec2:Set(5,6))"),
                testing::HasSubstr("(arg 3), expected 'lamp state'"));
    EXPECT_THAT(state.run("lmp.power=1 return 0"), testing::HasSubstr("immutable"));
    EXPECT_EQ(lamp.changes, 1);
    state.run(text + "return 0");
    EXPECT_EQ(written(), text);
}
