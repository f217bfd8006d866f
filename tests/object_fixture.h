// Two scenes that hold nothing but objects, and a script state that knows the first one as "scn".
#pragma once

#include "objs/base/tuvo_event.h"
#include "objs/base/tuvo_log.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/diagnostics.h"
#include "tests/script.h"

#include <gtest/gtest.h>
#include <map>

struct ObjectTest : testing::Test {
    ObjectTest() {
        LogInit();
        testing::internal::CaptureStderr();
        LvmInit(ScriptModules());
        dbg_state = &diagnostics; // errors are reported and don't end the process
        ScriptPush(lvm->state, &scene);
        lua_setglobal(lvm->state, "scn");
        ScriptPush(lvm->state, &other);
        lua_setglobal(lvm->state, "other");
        current = this;
    }
    ~ObjectTest() override {
        scripts.clear();
        for (Scene *each : {&scene, &other}) {
            while (each->objects.count) {
                Object *object = each->objects[each->objects.count - 1];
                object->flags &= ~kObjectHeld;
                ObjectFree(object);
            }
            HandlerClear(&each->handler);
            LvmInvalidate(each);
        }
        dbg_state = nullptr;
        LvmExit();
        LogFree();
        testing::internal::GetCapturedStderr();
    }

    Object *add(const char *name, Object *parent = nullptr, ObjectType type = ObjectType::kEmpty) {
        Object *object =
            parent ? ObjectAddAttachment(parent, name, type, 0) : SceneAddObject(&scene, name, type, 0);
        object->flags |= kObjectVisible;
        return object;
    }
    static void move(Object *object, vec3 location) {
        object->transform.location = location;
        ObjectUpdateBasis(object);
    }
    static std::string names(const List<Object, uint16_t> &list) {
        std::string text;
        for (Object *object : list) text += object->name;
        return text;
    }

    static std::string run(const std::string &code) { return RunScript(lvm->state, code); }

    // From now on the object's events are heard, and run the scripts that the test keeps for them, which know
    // the object as "this".
    static void listen(Object *object) {
        for (int event : {kOnCreate, kOnDestroy, kOnUpdate}) {
            ListAdd(&object->handler.callbacks, new EventCallback{event, hear});
        }
    }
    static void hear() {
        Object *object = app_event.object;
        std::string event = lvm_event_chunks[app_event.type].text;
        current->heard += event.substr(2, event.size() - 4) + ' ' + object->name + ' ';
        ScriptPush(lvm->state, object);
        lua_setglobal(lvm->state, "this");
        auto script = current->scripts.find(app_event.type);
        if (script == current->scripts.end()) return;
        EXPECT_EQ(run(script->second + " return 'done'"), "done");
    }
    std::string take_heard() { return std::exchange(heard, ""); }

    static inline ObjectTest *current;
    Scene scene, other;
    std::map<int, std::string> scripts; // by event
    std::string heard;
};
