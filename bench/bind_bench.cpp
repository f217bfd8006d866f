// Script access to records, beside the wrapper that SWIG generates for the same struct, and scripts' memory.
#include "bench/swig/lamp.h"
#include "bench/turns.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_luamemory.h"

#include <memory>
#include <string>
#include <vector>

// Measures script access through two bindings of the same static Lamp, each in a Lua state of its
// own that Script opens and closes. beside_swig compiles one loop body in both states and lets
// Turns call the two. pools_beside_malloc keeps the SWIG binding on both sides and changes only
// the allocator. record_life takes its own time and reports how much a record's life slows down
// when many references exist.
extern "C" int luaopen_swiglamp(lua_State *L);

static Lamp lamp = {1, {2, 3, 4}};
static Lamps lamps;
Lamp *Lamps::Get() { return &lamp; }
Lamps *GetLamps() { return &lamps; }

static const ScriptMember kColor[] = {number("x", &LampColor::x), number("y", &LampColor::y),
                                      number("z", &LampColor::z)};
static const ScriptMember kLamp[] = {number("power", &Lamp::power), view("color", &Lamp::color)};
static const ScriptMember kLamps[] = {method("Mix", [](LampColor a, LampColor b) { return lamps.Mix(a, b); }),
                                      method("Get", [] { return lamps.Get(); })};
static const ScriptClass kClasses[] = {
    script_class<LampColor>("LampColor", kColor),
    script_class<Lamp>("Lamp", kLamp),
    script_class<Lamps>("_Lamps", kLamps, kSingleton),
};
static const ScriptVariable kVariables[] = {companion<Lamps>("Lamps")};
static const ScriptModule kModule = {.name = "Main", .classes = kClasses, .variables = kVariables};

// A Lua state with one of the bindings, so that each cleans up after itself alone.
struct Script {
    // Ends with the same three globals under either binding, so one loop body fits both. The table
    // binding has defined Lamps by then, while under SWIG the name is still nil and "or" fetches
    // it from swiglamp.
    Script(bool ours, bool is_pooled)
        : L(is_pooled ? lua_newstate(LuaMemoryResize, nullptr) : luaL_newstate()) {
        luaL_openlibs(L);
        const ScriptModule *modules[] = {&kModule};
        if (ours) {
            ScriptOpenModules(L, modules);
        } else {
            luaopen_swiglamp(L);
        }
        if (luaL_dostring(L, "Lamps = Lamps or swiglamp.GetLamps() lamp = Lamps:Get() color = lamp.color"))
            abort();
    }
    ~Script() { lua_close(L); }
    // The body a thousand times, as a function that waits on the stack.
    int loop(const char *body) {
        // Copies the globals into locals, so the loop measures the access to members and not the
        // look-up of globals.
        std::string text = "local lamp, color, Lamps = lamp, color, Lamps "
                           "for i = 1, 1000 do " +
                           std::string(body) + " end";
        if (luaL_loadstring(L, text.c_str())) abort();
        // An index from the bottom of the stack, which stays right as long as nothing below it is
        // popped.
        return lua_gettop(L);
    }
    void call(int function) {
        // Calls a copy, because lua_call pops what it calls and the original has to stay for the
        // next turn.
        lua_pushvalue(L, function);
        lua_call(L, 0, 0);
    }
    lua_State *L;
};

static void beside_swig(benchmark::State &state, const char *body) {
    Script ours(true, true), theirs(false, false);
    int our_loop = ours.loop(body), their_loop = theirs.loop(body);
    Turns(
        state, [&] { ours.call(our_loop); }, [&] { theirs.call(their_loop); });
}

BENCHMARK_CAPTURE(beside_swig, read_member, "local x = lamp.power")->UseManualTime();
BENCHMARK_CAPTURE(beside_swig, write_member, "lamp.power = 3")->UseManualTime();
BENCHMARK_CAPTURE(beside_swig, read_vector, "local x = lamp.color.x")->UseManualTime();
BENCHMARK_CAPTURE(beside_swig, write_vector, "lamp.color.x = 3")->UseManualTime();
BENCHMARK_CAPTURE(beside_swig, vector_method, "local c = Lamps:Mix(color, color)")->UseManualTime();
BENCHMARK_CAPTURE(beside_swig, hand_out_record, "local r = Lamps:Get()")->UseManualTime();

static void pools_beside_malloc(benchmark::State &state) {
    Script pooled(false, true), plain(false, false);
    int pooled_loop = pooled.loop("local t = {i}"), plain_loop = plain.loop("local t = {i}");
    Turns(
        state, [&] { pooled.call(pooled_loop); }, [&] { plain.call(plain_loop); });
}
BENCHMARK(pools_beside_malloc)->UseManualTime();

// A record's whole life with a script looking on, while a million other references are alive and while a
// thousand are.
static void record_life(benchmark::State &state) {
    Script script(true, false);
    // One block, so that leave() can drop the references to all records by a single range.
    std::vector<Lamp> others(1000000);
    // Leaves a table on the stack that keeps the references alive; leave() pops it, so the two
    // must come in pairs. The full collection gets the garbage of the setup out of the way before
    // the clock starts.
    auto crowd = [&](size_t size) {
        lua_createtable(script.L, int(size), 0);
        for (size_t i = 0; i < size; ++i) {
            ScriptPush(script.L, &others[i]);
            lua_rawseti(script.L, -2, int(i + 1));
        }
        lua_gc(script.L, LUA_GCCOLLECT, 0);
    };
    auto leave = [&] {
        lua_pop(script.L, 1);
        LvmInvalidatePointer(others.data(), others.size() * sizeof(Lamp));
        lua_gc(script.L, LUA_GCCOLLECT, 0);
    };
    auto live = [&](size_t size) {
        crowd(size);
        // Starts after crowd() and is read before leave(), so neither counts.
        auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < 2000000; ++i) {
            auto record = std::make_unique<Lamp>();
            ScriptPush(script.L, record.get());
            lua_pop(script.L, 1);
            // Must come before the record is freed at the end of the loop's body. The allocator
            // may give the next record the same address, and a reference left over would then
            // belong to the wrong one.
            LvmInvalidate(record.get());
        }
        std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        leave();
        return time.count();
    };
    double few = 0, many = 0;
    for (auto _ : state) {
        few += live(1000);
        many += live(1000000);
    }
    // Near 1 when the life of a record costs the same whether a thousand or a million references
    // are alive.
    state.counters["ratio"] = many / few;
}
BENCHMARK(record_life)->Iterations(3)->Unit(benchmark::kMillisecond);
