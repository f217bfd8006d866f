// What an event costs: OnUpdate to a thousand records with a listening thread each, beside a thousand plain
// calls of an empty Lua function.
#include "bench/turns.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/lvm/tuvo_raise.h"
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_thread.h"

// Compares raising OnUpdate on 1000 handlers with 1000 plain calls of an empty Lua function in the
// same state. One script is compiled once and shared by the threads of all handlers. The module
// registers only AppEvent and Scene, the types that the event's data needs.
static const ScriptMember kAppEvent[] = {reference("scene", &AppEvent::scene)};
static const ScriptClass kClasses[] = {script_class<AppEvent>("AppEvent", kAppEvent),
                                       script_class<Scene>("Scene")};
static const ScriptModule kModule = {.name = "Test", .classes = kClasses};

static void DispatchBesidePlainCalls(benchmark::State &state) {
    const ScriptModule *modules[] = {&kModule};
    LvmInit(modules);
    Script script;
    script.asset = AssetNew("Main@1", AssetType::kScript);
    LvmCompile("function OnUpdate() end", "main", false, &script.binary);
    script.revision = 1;
    script.event_mask = uint64_t(1) << kOnUpdate;
    static Handler handlers[1000];
    for (Handler &handler : handlers) LvmThreadSetScript(HandlerAddThread(&handler, nullptr), &script);

    // The chunk returns the empty function, which stays on top of the stack. The plain loop copies
    // it from index -1, so each turn has to leave the stack as it found it.
    luaL_loadstring(lvm->state, "return function() end");
    lua_call(lvm->state, 0, 1);
    Turns(
        state,
        [] {
            for (Handler &handler : handlers) {
                // The handler's address serves as a scene that differs for each event; the empty
                // OnUpdate never reads it.
                EventRaise(&handler, kOnUpdate, kThisScene,
                           [&] { app_event.scene = reinterpret_cast<Scene *>(&handler); });
            }
        },
        [] {
            for (int i = 0; i < 1000; ++i) {
                lua_pushvalue(lvm->state, -1);
                lua_call(lvm->state, 0, 0);
            }
        });
    // The handlers are static and outlive this run, so their threads must go before the Lua state
    // does.
    for (Handler &handler : handlers) HandlerClear(&handler);
    LvmExit();
}
BENCHMARK(DispatchBesidePlainCalls)->UseManualTime();
