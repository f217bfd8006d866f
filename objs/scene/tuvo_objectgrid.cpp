// The cells of an object grid and what they list. Each uid counts the cells that list it, and those of them
// that are in view; whatever changes a cell keeps the counts.
#include "objs/scene/tuvo_objectgrid.h"

#include "objs/base/tuvo_log.h"
#include "objs/lib/tuvo_assetfile.h"
#include "objs/lib/tuvo_lib.h"
#include "objs/lib/tuvo_loader.h"
#include "objs/object/tuvo_objecttext.h"
#include "objs/scene/tuvo_gridcells.h"

#include <algorithm>
#include <cstring>

size_t CoordHash::operator()(ivec3 c) const {
    uint64_t mixed = 0;
    for (int32_t next : {c.x, c.y, c.z}) {
        mixed = (mixed ^ uint32_t(next)) * 0x9E3779B97F4A7C15ull;
        mixed ^= mixed >> 32;
    }
    return mixed;
}

ObjectGrid *ObjectGridNew(ObjectGroup *group) {
    ObjectGrid *grid = new ObjectGrid;
    grid->group = group;
    return grid;
}

void ObjectGridFree(ObjectGrid *grid) {
    ObjectGridSetViewer(grid, nullptr, kCartesian, 0, 0, 0);
    grid_forget_cells(grid);
    RefFree(grid);
}

static bool is_viewer(const Object *object) {
    for (const ObjectGroup *group : object->scene->objectgroups) {
        if (group->grid && group->grid->viewer == object) return true;
    }
    return false;
}

int ObjectGridSetViewer(ObjectGrid *grid, Object *viewer, int32_t method, float angle, float height,
                        float distance) {
    if (viewer && viewer->group) return -1;
    if (viewer && viewer->scene != grid->group->scene) return -2;
    Object *before = grid->viewer;
    grid->viewer = viewer;
    grid->viewer_method = method;
    grid->viewer_angle = angle;
    grid->viewer_height = height;
    grid->viewer_distance = distance;
    if (before && !is_viewer(before)) before->flags &= ~kObjectGridViewer;
    if (viewer) viewer->flags |= kObjectGridViewer;
    return 0;
}

bool ObjectGridHasObject(const ObjectGrid &grid, uint32_t uid) { return grid.objects.contains(uid); }

void ObjectGridForgetViewer(Object *viewer) {
    for (ObjectGroup *group : viewer->scene->objectgroups) {
        if (group->grid && group->grid->viewer == viewer) group->grid->viewer = nullptr;
    }
    viewer->flags &= ~kObjectGridViewer;
}

bool ObjectCellContainObject(const ObjectCell &cell, uint32_t uid) {
    return std::ranges::find(cell.uids, uid) != cell.uids.end();
}

uint32_t grid_cell_changes;

void ObjectCellSetFlags(ObjectCell *cell, uint32_t flags) {
    cell->flags = flags;
    ++grid_cell_changes;
}

void grid_list(ObjectGrid *grid, ObjectCell *cell, uint32_t uid) {
    cell->uids.push_back(uid);
    GridObject *object = &grid->objects[uid];
    ++object->cells;
    object->cells_in_view += cell->is_counted;
}

// The last uid takes the free place.
static void unlist(ObjectGrid *grid, ObjectCell *cell, size_t index) {
    auto found = grid->objects.find(cell->uids[index]);
    found->second.cells_in_view -= cell->is_counted;
    if (!--found->second.cells) grid->objects.erase(found);
    cell->uids[index] = cell->uids.back();
    cell->uids.pop_back();
}

void grid_forget_cells(ObjectGrid *grid) {
    for (const ObjectCell &cell : grid->cells) LvmInvalidate(&cell);
    std::deque<ObjectCell>().swap(grid->cells);
    grid->objects.clear();
    grid->places.clear();
    grid->view.reset();
}

ObjectCell *ObjectGridGetObjectCellAt(ObjectGrid *grid, ivec3 coord, bool create) {
    if (grid->places.empty()) {
        for (ObjectCell &cell : grid->cells) grid->places.try_emplace(cell.coord, &cell);
    }
    auto found = grid->places.find(coord);
    if (found != grid->places.end()) return found->second;
    if (!create || grid->cells.size() >= kMostCells) return nullptr;
    ObjectCell *cell = &grid->cells.emplace_back();
    cell->coord = coord;
    grid->places.emplace(coord, cell);
    grid->view.reset();
    return cell;
}

bool ObjectGridRemoveObject(ObjectGrid *grid, uint32_t uid) {
    if (!grid->objects.contains(uid)) return false;
    for (ObjectCell &cell : grid->cells) {
        for (size_t i = cell.uids.size(); i-- > 0;) {
            if (cell.uids[i] == uid) unlist(grid, &cell, i);
        }
        if (!grid->objects.contains(uid)) break;
    }
    return true;
}

uint32_t ObjectGridRemoveEmptyCells(ObjectGrid *grid) {
    size_t before = grid->cells.size();
    for (size_t i = 0; i < grid->cells.size();) {
        ObjectCell &cell = grid->cells[i], &last = grid->cells.back();
        if (!cell.uids.empty()) {
            ++i;
            continue;
        }
        LvmInvalidate(&cell);
        if (&cell != &last) {
            cell = std::move(last);
            RefMove(&last, sizeof last, &cell);
        }
        grid->cells.pop_back();
    }
    grid->places.clear();
    return uint32_t(before - grid->cells.size());
}

uint32_t ObjectGridRemoveMissingObjects(ObjectGrid *grid) {
    std::vector<uint32_t> missing;
    for (const auto &[uid, object] : grid->objects) {
        if (!lib_file_exists(ObjectFileName(grid->group->uid, uid).c_str())) missing.push_back(uid);
    }
    for (uint32_t uid : missing) ObjectGridRemoveObject(grid, uid);
    return uint32_t(missing.size());
}

bool ObjectGridAllocObjectCell(ObjectGrid *grid, int32_t cell_type, uint16_t cell_size, uint32_t count) {
    if (!cell_size || !count) return false;
    if (count > kMostCells) {
        LogPrint("The grid of \"%s\" isn't made: it would have %u cells, and %u are the most.\n",
                 grid->group->name, count, kMostCells);
        return false;
    }
    grid_forget_cells(grid);
    grid->cell_type = cell_type;
    grid->cell_size = cell_size;
    grid->cells.resize(count);
    return true;
}

void ObjectGridSetObjectCellData(ObjectGrid *grid, uint32_t index, ivec3 coord, std::string_view uids) {
    if (index >= grid->cells.size()) return;
    ObjectCell *cell = &grid->cells[index];
    while (!cell->uids.empty()) unlist(grid, cell, cell->uids.size() - 1);
    cell->coord = coord;
    cell->uids.reserve(uids.size() / sizeof(uint32_t));
    for (; uids.size() >= sizeof(uint32_t); uids.remove_prefix(sizeof(uint32_t))) {
        uint32_t uid;
        memcpy(&uid, uids.data(), sizeof uid);
        grid_list(grid, cell, uid);
    }
    grid->places.clear();
    grid->view.reset();
}

void ObjectGridWriteLua(const ObjectGrid *grid, LuaText *text) {
    if (const Object *viewer = grid->viewer) {
        LuaTextPrint(text, "grd:SetViewer(scn:GetObject(%u),%d,%f,%f,%f)\n", viewer->uid, grid->viewer_method,
                     grid->viewer_angle, grid->viewer_height, grid->viewer_distance);
    }
    LuaTextPrint(text, "grd:AllocObjectCell(%d,%u,%u)\n", grid->cell_type, grid->cell_size,
                 grid->cells.size());
    LuaTextList list(text);
    uint32_t index = 0;
    for (const ObjectCell &cell : grid->cells) {
        size_t size = cell.uids.size() * sizeof(uint32_t);
        std::string_view bytes(reinterpret_cast<const char *>(cell.uids.data()), size);
        LuaTextItem(text);
        LuaTextPrint(text, "ObjectGrid.SetObjectCellData(grd,%u,%d,%d,%d,\"%s\",%u)\n", index++, cell.coord.x,
                     cell.coord.y, cell.coord.z, utils_escape_bytes(bytes), size);
    }
}

// Marked objects are as good as gone, and so is what hangs below them.
static Object *find_there(const ObjectGroup &group, uint32_t uid) {
    Object *object = SceneFindObject(*group.scene, uid);
    for (const Object *each = object; each; each = ObjectGetSavedRoot(*each)) {
        if (each->flags & kObjectRemoved) return nullptr;
    }
    return object;
}

// Without its viewer, a grid would bring nothing back any more.
bool grid_carries_viewer(const Object &object) {
    return std::ranges::any_of(object.attachments, [](const Object *child) {
        return child->flags & kObjectGridViewer || grid_carries_viewer(*child);
    });
}

static bool makes_all_below(std::string_view file, const Object &object) {
    static constexpr uint32_t kLeftOut = kObjectSpawned | kObjectHeld | kObjectRemoved;
    return std::ranges::all_of(object.attachments, [&](const Object *child) {
        return child->flags & kLeftOut || ObjectIsStreamed(*child) ||
               (grid_finds_uid(file, child->uid) && makes_all_below(file, *child));
    });
}

// While somebody edits the project, what he attached since the file was written must not go with the object.
static bool can_return(const ObjectGroup &group, const Object &object) {
    std::string path = ObjectFileName(group.uid, object.uid);
    if (!object.attachments.count || !lib_is_writable()) return lib_file_exists(path.c_str());
    ScratchStream file;
    return lib_read_file(path.c_str(), &file) && makes_all_below(StreamView(file), object);
}

bool ObjectIsStreamed(const Object &object) {
    const ObjectGroup *group = object.group;
    return group && group->grid && group->grid->objects.contains(object.uid) &&
           !grid_carries_viewer(object) && can_return(*group, object);
}

void grid_show_cell(ObjectGrid *grid, ObjectCell *cell, bool in_view) {
    cell->flags = in_view ? cell->flags | kCellInView : cell->flags & ~kCellInView;
    if (cell->is_counted == in_view) return;
    cell->is_counted = in_view;
    ObjectGroup *group = grid->group;
    for (uint32_t uid : cell->uids) {
        uint32_t *cells_in_view = &grid->objects[uid].cells_in_view;
        if (in_view && (*cells_in_view)++ == 0) {
            if (!find_there(*group, uid)) app_queue_object_load(group, uid);
        } else if (!in_view && --*cells_in_view == 0) {
            app_queue_object_unload(group, uid);
        }
    }
}

ObjectNeed ObjectGridGetNeed(const ObjectGroup &group, uint32_t uid) {
    if (!group.grid) return ObjectNeed::kNothing;
    auto found = group.grid->objects.find(uid);
    if (found == group.grid->objects.end()) return ObjectNeed::kNothing;
    bool is_wanted = found->second.cells_in_view;
    if (const Object *object = find_there(group, uid)) {
        if (is_wanted) return ObjectNeed::kNothing;
        if (grid_carries_viewer(*object)) return ObjectNeed::kWait;
        return can_return(group, *object) ? ObjectNeed::kUnload : ObjectNeed::kNothing;
    }
    if (!is_wanted) return ObjectNeed::kNothing;
    return SceneFindObject(*group.scene, uid) ? ObjectNeed::kWait : ObjectNeed::kLoad;
}

void ObjectGridWelcome(ObjectGroup *group, uint32_t uid) {
    Object *object = find_there(*group, uid);
    if (!object) return;
    object->flags |= kObjectVisible;
    ObjectGroupMembers::add(group, object);
}

// What was attached while it was there goes with the object, and comes back by itself where its cells are.
static void release_attached(const Object &object) {
    for (Object *child : object.attachments) {
        release_attached(*child);
        ObjectGroup *group = child->group;
        if (!group || !group->grid) continue;
        auto found = group->grid->objects.find(child->uid);
        if (found == group->grid->objects.end()) continue;
        ObjectGroupMembers::remove(group, child);
        if (found->second.cells_in_view) app_queue_object_load(group, child->uid);
    }
}

void ObjectGridUnloadObject(ObjectGroup *group, uint32_t uid) {
    Object *object = find_there(*group, uid);
    if (!object) return;
    release_attached(*object);
    if (object->group) ObjectGroupMembers::remove(object->group, object);
    SceneRemoveObject(group->scene, object, false);
}
