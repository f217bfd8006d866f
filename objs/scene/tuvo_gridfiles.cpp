// How objects come into an object grid, and the files that it keeps them in.
#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_scope.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lib/tuvo_loader.h"
#include "objs/lvm/tuvo_lvm.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/object/tuvo_presence.h"
#include "objs/scene/tuvo_gridcells.h"
#include "objs/scene/tuvo_objectupdate.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <filesystem>

struct CellRange {
    double first, end;
};

// What is flat and lies on a border belongs to the cell above it.
static CellRange cover(float min, float max, float cell_size) {
    double first = std::floor(min / cell_size);
    if (!(std::abs(first) < 2e9)) return {0, INFINITY};
    return {first, std::max(double(std::ceil(max / cell_size)), first + 1)};
}

static bool list_cells(ObjectGrid *grid, const Object &object) {
    float size = grid->cell_size;
    const Bounds &bounds = object.bounds;
    CellRange x = cover(bounds.min.x, bounds.max.x, size), y = cover(bounds.min.y, bounds.max.y, size),
              z = grid->cell_type == kVoxels ? cover(bounds.min.z, bounds.max.z, size)
                                             : CellRange{0, double(grid->cell_type == kPlates)};
    double count = (x.end - x.first) * (y.end - y.first) * (z.end - z.first) + double(grid->cells.size());
    if (!(count <= kMostCells)) {
        LogPrint(
            "\"%s\" stays in its scene: it covers too many cells of its grid. Build the grid with larger "
            "ones.\n",
            object.name);
        return false;
    }
    for (double i = x.first; i < x.end; ++i) {
        for (double j = y.first; j < y.end; ++j) {
            for (double k = z.first; k < z.end; ++k) {
                ivec3 coord = {int32_t(i), int32_t(j), int32_t(k)};
                ObjectCell *cell = ObjectGridGetObjectCellAt(grid, coord, true);
                if (!ObjectCellContainObject(*cell, object.uid)) grid_list(grid, cell, object.uid);
            }
        }
    }
    return grid->objects.contains(object.uid);
}

// Members below it come back with it, and to the group.
static void write_members(const Object &object, const ObjectGroup &group, LuaText *text) {
    for (const Object *child : object.attachments) {
        if (child->group == &group) {
            LuaTextLocal(text, "grp", "scn:GetObjectGroup(%u)", group.uid);
            LuaTextPrint(text, "if grp then grp:AddObject(scn:GetObject(%u)) end\n", child->uid);
        }
        write_members(*child, group, text);
    }
}

// Nobody sees the object before all of it is there again.
static bool write_object(Object *object, const ObjectGroup &group, Stream *stream) {
    static constexpr uint32_t kSaved = fStreamed | fData | fRoot | fHandler | fAttachments | fAnimations |
                                       fVariables | fSoundGroup | fConstraints | fSensors | fBoneConstraints |
                                       fPhysicsData | fPhysicsConstraints;
    Holding flags(&object->flags, object->flags & ~(kObjectSelected | kObjectVisible));
    LuaText text = {stream, {}};
    LuaTextLocal(&text, "scn", "Lib:GetScene(%u)", group.scene->asset ? group.scene->asset->uid : 0);
    {
        LuaTextList list(&text);
        ObjectWriteLua(*object, kSaved, &text);
        write_members(*object, group, &text);
    }
    return text.complete;
}

static bool store(Object *object, const ObjectGroup &group) {
    std::string path = ObjectFileName(group.uid, object->uid);
    ScratchStream text, chunk;
    if (!PackageIsOpen(lib->package) && write_object(object, group, &text)) {
        std::string source(StreamView(text));
        if (!LvmCompile(source.c_str(), "main", true, &chunk)) return false;
        UtilsMakeDir(ObjectFolder(group.uid), false);
        if (StreamStore(chunk, path.c_str())) return true;
    }
    LogPrint("\"%s\" stays in its scene: \"%s\" can't be written.\n", object->name, path.c_str());
    return false;
}

static bool is_below_member(const Object &object, const ObjectGrid &grid) {
    for (const Object *root = object.root; root; root = root->root) {
        if (root->group == grid.group || grid.objects.contains(root->uid)) return true;
    }
    return false;
}

// Saved text leaves out what sequences make or hold, and members below members are in the topmost's.
static bool has_own_file(const Object &object, const ObjectGrid &grid) {
    return !(object.flags & (kObjectSpawned | kObjectHeld)) && !is_below_member(object, grid) &&
           !grid_carries_viewer(object);
}

void ObjectGridAddObject(ObjectGrid *grid, Object *object) {
    if (object->flags & (kObjectGridViewer | kObjectRemoved)) return;
    RefHold hold;
    RefOf<ObjectGrid> self = grid;
    if (!(object->flags & kObjectCreated)) ObjectUpdate(object, true, false);
    if (!self || object->freed) return; // a script did it
    ObjectGroup *group = grid->group;
    if (object->group && object->group != group) ObjectGroupRemoveObject(object->group, object);
    bool is_stored = lib_file_exists(ObjectFileName(group->uid, object->uid).c_str());
    if (!has_own_file(*object, *grid) || !list_cells(grid, *object) || is_stored || !store(object, *group)) {
        if (object->scene == group->scene) ObjectGroupMembers::add(group, object);
        return;
    }
    ObjectGroupMembers::remove(group, object);
    if (grid->objects[object->uid].cells_in_view) app_queue_object_load(group, object->uid);
    SceneRemoveObject(object->scene, object, false);
}

uint32_t ObjectGridBuild(ObjectGrid *grid, int32_t cell_type, uint16_t cell_size) {
    RefHold hold;
    RefOf<ObjectGrid> self = grid;
    grid->cell_type = cell_type;
    grid->cell_size = cell_size;
    grid->view.reset();
    ObjectGroup *group = grid->group;
    std::vector<Object *> members(group->objects.begin(), group->objects.end());
    for (Object *member : members) {
        if (self && member->group == group) ObjectGridAddObject(grid, member);
    }
    if (self) SceneFlush(group->scene);
    return self ? uint32_t(grid->cells.size()) : 0;
}

void ObjectGridUpdateObject(ObjectGrid *grid, Object *object) {
    RefHold hold;
    RefOf<ObjectGrid> self = grid;
    ObjectGridRemoveObject(grid, object->uid);
    ObjectGridAddObject(grid, object);
    if (self) ObjectGridRemoveEmptyCells(grid);
}

// Calls visit with the name of every file, up to its extension.
template <class Visit> static void each_file(const std::string &folder, Visit visit) {
    std::error_code error;
    std::vector<std::string> names;
    for (const auto &entry : std::filesystem::directory_iterator(folder, error)) {
        if (entry.is_regular_file(error)) names.push_back(entry.path().filename());
    }
    for (const std::string &name : names) visit(std::string(utils_get_stem(name)));
}

// Its file may know the scene by another uid.
static bool run_file(Scene *scene, uint32_t uid, const std::string &path) {
    SceneBuildNow build(scene);
    Holding target(&scene_object_target, RefOf<Scene>(scene));
    LibLoad(path.c_str());
    Object *object = SceneFindObject(*scene, uid);
    if (object) object->flags |= kObjectVisible;
    return object;
}

bool grid_finds_uid(std::string_view file, uint32_t uid) {
    std::string wanted = '@' + std::to_string(uid);
    for (size_t at = 0; (at = file.find(wanted, at)) != file.npos;) {
        at += wanted.size();
        if (at == file.size() || !isdigit(uint8_t(file[at]))) return true;
    }
    return false;
}

// As it is now, or as it will be loaded again.
static bool has_group_like(const Asset &asset, const ObjectGroup &group) {
    const Scene *scene = AssetGetRecord<Scene>(&asset);
    auto is_like = [&](const ObjectGroup *other) { return other != &group && other->uid == group.uid; };
    if (scene && std::ranges::any_of(scene->objectgroups, is_like)) return true;
    ScratchStream file;
    if (scene == group.scene || !lib_read_file(AssetFileName(asset).c_str(), &file)) return false;
    return grid_finds_uid(StreamView(file), group.uid);
}

// A duplicated scene has the same groups, so the same files. They stay while another group needs them, and
// while a package plays beside them.
static bool keeps_files(const ObjectGroup &group) {
    if (PackageIsOpen(lib->package)) return true;
    for (uint32_t i = 0; const Asset *asset = LibGetAssetAt(AssetType::kScene, i); ++i) {
        if (!has_group_like(*asset, group)) continue;
        LogPrint("\"%s\" stays: another group of its number is in the scene \"%s\".\n",
                 ObjectFolder(group.uid).c_str(), asset->name);
        return true;
    }
    return false;
}

static void restore(const ObjectGrid &grid) {
    Scene *scene = grid.group->scene;
    SceneFlush(scene); // what is about to go comes back, too
    uint32_t group_uid = grid.group->uid;
    std::vector<uint32_t> uids;
    for (const auto &[uid, object] : grid.objects) uids.push_back(uid);
    std::string folder = ObjectFolder(group_uid);
    each_file(folder, [&](const std::string &name) { uids.push_back(UtilsKeyUid(name.c_str())); });

    RefOf<Scene> self = scene;
    bool is_complete = !keeps_files(*grid.group), removes = is_complete;
    for (uint32_t uid : uids) {
        std::string path = ObjectFileName(group_uid, uid);
        if (!self || !lib_file_exists(path.c_str())) continue;
        if (SceneFindObject(*scene, uid) || run_file(scene, uid, path)) {
            if (removes) remove(path.c_str());
        } else {
            LogPrint("\"%s\" stays: it gives no object.\n", path.c_str());
            is_complete = false;
        }
    }
    if (self && is_complete) utils_remove_tree(folder, true);
}

void ObjectGridClear(ObjectGrid *grid, bool with_objects) {
    RefHold hold;
    RefOf<ObjectGrid> self = grid;
    if (with_objects && !grid->cells.empty()) restore(*grid);
    if (!self) return;
    grid_forget_cells(grid);
    grid->cell_size = 0;
}

uint32_t ObjectGridRemoveUnusedObjects(ObjectGrid *grid) {
    if (keeps_files(*grid->group)) return 0;
    uint32_t count = 0;
    std::string folder = ObjectFolder(grid->group->uid);
    each_file(folder, [&](const std::string &name) {
        if (grid->objects.contains(UtilsKeyUid(name.c_str()))) return;
        remove((folder + name + ".obj").c_str());
        ++count;
    });
    return count;
}
