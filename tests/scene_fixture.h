// A project with a scene, which scripts know as "scn", and what its events are heard of.
#pragma once

#include "objs/app/tuvo_app.h"
#include "objs/camera/tuvo_renderlayer.h"
#include "objs/camera/tuvo_view.h"
#include "objs/object/tuvo_objectplace.h"
#include "objs/object/tuvo_scene.h"
#include "objs/scene/tuvo_objectupdate.h"
#include "tests/material.h"

#include <map>

struct SceneListener {
    // From now on the handler's events are heard, and run the code that is kept for them.
    static void listen(Handler *handler, std::initializer_list<int> events) {
        for (int event : events) ListAdd(&handler->callbacks, new EventCallback{event, hear});
    }
    static void hear() {
        std::string event = lvm_event_chunks[app_event.type].text;
        event = event.substr(2, event.size() - 4);
        if (app_prelude.selector == kThisObject) event += std::string(":") + app_event.object->name;
        if (app_prelude.selector == kThisMaterial)
            event += ":material" + std::to_string(app_event.material_pass);
        heard += event + ' ';
        auto code = codes.find(event);
        if (code != codes.end()) code->second();
    }
    static std::string take_heard() { return std::exchange(heard, ""); }

    ~SceneListener() {
        heard.clear();
        codes.clear();
    }
    static inline std::string heard;
    static inline std::map<std::string, std::function<void()>> codes; // by the event as it is heard
};

struct SceneTest : LibTest, SceneListener {
    SceneTest() {
        open_project();
        run("Lib:AddAsset('level@7',Asset.AssetType.kScene) scn=Scene.New('level') function raises(f) return "
            "select(2,pcall(f)) end");
        scene = LibGetScene("level");
    }
    std::string names() const {
        std::string text;
        for (const Object *object : scene->objects) text += object->name;
        return text;
    }
    Scene *scene;
};

// The scene is drawn in a window of 64 x 64. Its camera gives what it sees as it is, from -1 to 1 on each
// axis.
//     paint('a', 'vec4(1,0,0,1)')  a material that gives this colour
//     build('a', {{0, 0, 0}, {1, 0, 0}}, 1, {0, 1})  a mesh of these places, drawn as lines by these elements
//     shape('a', x, y, red)        a square, 0.5 wide, of the material
//     attach(handler, 'b', code)   a script that hears its events
struct SceneDrawTest : MaterialTest, SceneListener {
    SceneDrawTest() {
        run(R"(
            function paint(name, color, vertex_text, declared)
                local fragment = (declared or '') .. 'void main() { gl_FragColor = ' .. color .. '; }'
                return material(name, shader(name, fragment, vertex_text))
            end
            function build(name, places, mode, elements)
                Lib:AddAsset(name, Asset.AssetType.kMesh)
                local mesh = Mesh.New(name)
                local geo = mesh.geometry
                geo:AllocVertexArray(#places, false, false, false, 0, false, 0)
                geo:AllocPrimitives(1, #elements)
                geo:SetPrimitive(0, 'all', mode, #elements)
                geo.element_array = elements
                local vertices = geo.vertex_array
                for i, place in ipairs(places) do vertices[i].position = Vec3:Set(unpack(place)) end
                geo.vertex_array = vertices
                geo:CalculateLocalBounds()
                geo:BuildVertexData()
                return mesh
            end
            square = build('square', {{-.25, -.25, 0}, {.25, -.25, 0}, {.25, .25, 0}, {-.25, .25, 0}}, 4,
                           {0, 1, 2, 0, 2, 3})

            red, green = paint('red', 'vec4(1,0,0,1)'), paint('green', 'vec4(0,1,0,1)')
            Lib:AddAsset('level@7', Asset.AssetType.kScene)
            scn = Scene.New('level')
            eye = scn:AddCamera('eye', Camera.LensType.kProjection)
            eye.object.visible = true
            layer = scn:AddRenderLayer('main', 1)
            layer:SetCamera(eye)
            scn.renderlayer_mask = 1
            function show(mesh, x, y, mtl)
                mesh:SetMaterial(0, 1, 0, mtl)
                mesh.object.renderlayer_mask = 1
                mesh.object.visible = true
                mesh.object.location = Vec3:Set(x, y, 0)
                return mesh
            end
            function shape(name, x, y, mtl)
                local mesh = scn:AddStaticMesh(name)
                mesh:AddLOD()
                mesh:SetMesh(0, square)
                return show(mesh, x, y, mtl)
            end
            function attach(handler, name, code)
                Lib:AddAsset(name, Asset.AssetType.kScript)
                local scr = Script.New(name)
                scr.source:SetData(code, 0)
                scr:Build()
                handler:AddThread(nil):SetScript(scr)
            end)");
        look();
        ObjectSetBasis(camera->object, mat4_identity());
        GfxViewport(0, 0, 64, 64);
    }
    void look() {
        scene = LibGetScene("level");
        camera = ObjectGetData<Camera>(SceneGetObject(*scene, "eye"));
        camera->projection_matrix = mat4_identity();
    }
    // Opens the project again, with the assets as they were saved.
    void load() {
        reopen();
        look();
        ScriptPush(lvm->state, scene);
        lua_setglobal(lvm->state, "scn");
    }

    // A frame. Gives the picture as letters, a row of 4 x 4 places after the other from the top.
    std::string draw() {
        SceneUpdate(scene);
        return draw_as_it_is();
    }
    std::string draw_as_it_is() {
        GfxFrameBegin();
        GfxClearColor({0, 0, 0, 1});
        GfxClear(1);
        SceneDraw(scene);
        ViewEnd();
        GfxFrameEnd();
        return picture();
    }
    std::string draw_after(const std::string &code) {
        run(code);
        return draw();
    }
    static std::string picture() {
        std::string text;
        for (int y = 3; y >= 0; --y) {
            for (int x = 0; x < 4; ++x) {
                uint8_t pixel[4];
                glReadPixels(x * 16 + 8, y * 16 + 8, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
                text += pixel[0] > 127   ? pixel[1] > 127 ? 'y' : 'r'
                        : pixel[1] > 127 ? 'g'
                        : pixel[2] > 127 ? 'b'
                                         : '.';
            }
            if (y) text += '/';
        }
        return text;
    }
    Scene *scene;
    Camera *camera;
};
