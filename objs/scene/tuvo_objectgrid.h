// Streams the objects of a group in and out of its scene. They lie in files of their own, one an object, in a
// folder named by the group's uid; the grid knows in which cells of the world each of them belongs. Cells
// come into view around a viewer, and an object is there while at least one of its cells is in view.
#pragma once

#include "objs/object/tuvo_objectgroup.h"

#include <deque>
#include <optional>
#include <unordered_map>
#include <vector>

enum CellType : int32_t { kPlates, kVoxels }; // squares of the ground, or cubes
enum ViewerMethod : int32_t { kCartesian, kPyramid, kTube, kGlobe };

inline constexpr uint32_t kCellInView = 1; // in a cell's flags

struct ObjectCell {
    ivec3 coord;
    uint32_t flags = 0;      // what they say beside kCellInView is the scripts' matter
    bool is_counted = false; // its objects know that it is in view, whatever a script writes into the flags
    std::vector<uint32_t> uids;
};

// What the cells in view depend on, beside the cells.
struct GridView {
    mat4 viewer;
    int32_t method = kCartesian;
    float angle = 0, height = 0, distance = 0, aspect = 0;
    uint32_t cell_changes = 0; // by scripts
    bool operator==(const GridView &) const = default;
};

struct GridObject {
    uint32_t cells = 0, cells_in_view = 0; // that list it
};

struct CoordHash {
    size_t operator()(ivec3 c) const;
};

struct ObjectGrid {
    ObjectGroup *group = nullptr; // owner
    int32_t cell_type = kPlates;
    uint16_t cell_size = 0;
    std::deque<ObjectCell> cells; // scripts refer to them: growth leaves them where they are
    RefOf<Object> viewer;         // has kObjectGridViewer, and no group
    int32_t viewer_method = kCartesian;
    float viewer_angle = 0;                                    // in degrees, for kPyramid
    float viewer_height = 0;                                   // for kTube, and for kPyramid at 180 degrees
    float viewer_distance = 0;                                 // how far it sees
    std::unordered_map<uint32_t, GridObject> objects;          // by uid
    std::unordered_map<ivec3, ObjectCell *, CoordHash> places; // the first cell of each; empty when unknown
    std::optional<GridView> view; // that the cells were last decided for; none once they have changed
};

// -1 for a viewer that is in a group, -2 for one of another scene; nothing changes then.
int ObjectGridSetViewer(ObjectGrid *grid, Object *viewer, int32_t method, float angle, float height,
                        float distance);

// Decides which cells are in view, and queues what that changes. True when a cell changed.
bool ObjectGridUpdate(ObjectGrid *grid);

ObjectCell *ObjectGridGetObjectCellAt(ObjectGrid *grid, ivec3 coord, bool create);
bool ObjectCellContainObject(const ObjectCell &cell, uint32_t uid);
void ObjectCellSetFlags(ObjectCell *cell, uint32_t flags); // a script's

void ObjectGridUpdateObject(ObjectGrid *grid, Object *object);                     // after it has moved
uint32_t ObjectGridBuild(ObjectGrid *grid, int32_t cell_type, uint16_t cell_size); // from all members
// Forgets all cells. To restore brings back what is stored first, and ends the files.
void ObjectGridClear(ObjectGrid *grid, bool restore);
uint32_t ObjectGridRemoveUnusedObjects(ObjectGrid *grid);  // files that no cell lists
uint32_t ObjectGridRemoveMissingObjects(ObjectGrid *grid); // from the cells, what has no file
uint32_t ObjectGridRemoveEmptyCells(ObjectGrid *grid);

// The grid brings the object back: neither its scene's text nor a copy's has to make it.
bool ObjectIsStreamed(const Object &object);

// Saved text makes so many cells and fills them one by one. The uids are packed, four bytes each.
bool ObjectGridAllocObjectCell(ObjectGrid *grid, int32_t cell_type, uint16_t cell_size, uint32_t count);
void ObjectGridSetObjectCellData(ObjectGrid *grid, uint32_t index, ivec3 coord, std::string_view uids);
void ObjectGridWriteLua(const ObjectGrid *grid, LuaText *text); // as "grd"

// In the App's queue, which comes to it within the time that each frame has. The object and its cells may
// have changed by then, so it asks what is to be done.
void app_queue_object_load(ObjectGroup *group, uint32_t uid);
void app_queue_object_unload(ObjectGroup *group, uint32_t uid);

// It waits while the scene has yet to free one of that uid, and while one that isn't needed carries a viewer.
enum class ObjectNeed { kNothing, kLoad, kUnload, kWait };
ObjectNeed ObjectGridGetNeed(const ObjectGroup &group, uint32_t uid);
void ObjectGridWelcome(ObjectGroup *group, uint32_t uid);      // what its file has built
void ObjectGridUnloadObject(ObjectGroup *group, uint32_t uid); // out of the scene, not out of the cells
