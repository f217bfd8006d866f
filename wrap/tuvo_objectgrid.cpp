#include "objs/scene/tuvo_objectgrid.h"
#include "objs/bind/tuvo_bind.h"

static void add_object(ObjectGrid *grid, Object *object) {
    if (object) ObjectGridAddObject(grid, object);
}

static void update_object(ObjectGrid *grid, Object *object) {
    if (object) ObjectGridUpdateObject(grid, object);
}

static const ScriptMember kObjectGrid[] = {
    reference("group", &ObjectGrid::group),
    number("cell_type", &ObjectGrid::cell_type, kReadOnly),
    number("cell_size", &ObjectGrid::cell_size, kReadOnly),
    property(
        "cell_count", +[](ObjectGrid *grid) { return uint32_t(grid->cells.size()); }),
    reference("viewer", &ObjectGrid::viewer),
    number("viewer_method", &ObjectGrid::viewer_method).expects("ViewerMethod"),
    number("viewer_angle", &ObjectGrid::viewer_angle),
    number("viewer_height", &ObjectGrid::viewer_height),
    number("viewer_distance", &ObjectGrid::viewer_distance),

    method("Clear", ObjectGridClear),
    method("GetObjectCellAt", ObjectGridGetObjectCellAt).expects("ivec3 const,bool const"),
    method("SetViewer", ObjectGridSetViewer)
        .expects(",ViewerMethod const,float const,float const,float const"),
    method("Build", ObjectGridBuild).expects("CellType const,unsigned short const"),
    method("AddObject", add_object),
    method("UpdateObject", update_object),
    method("RemoveObject", ObjectGridRemoveObject).expects("unsigned int const"),
    method("RemoveUnusedObjects", ObjectGridRemoveUnusedObjects),
    method("RemoveMissingObjects", ObjectGridRemoveMissingObjects),
    method("RemoveEmptyCells", ObjectGridRemoveEmptyCells),
    method("Update", [](ObjectGrid *grid) { ObjectGridUpdate(grid); }),
    method("AllocObjectCell", ObjectGridAllocObjectCell).expects("CellType const,unsigned short const,"),
};

static const ScriptClass kClasses[] = {script_class<ObjectGrid>("ObjectGrid", kObjectGrid, kZeroIsFalse)};

static const ScriptConstant kViewMethod[] = {
    {"kCartesian", kCartesian},
    {"kPyramid", kPyramid},
    {"kTube", kTube},
    {"kGlobe", kGlobe},
};
static const ScriptGroup kGroups[] = {{"_kViewMethod", "ViewerMethod", kViewMethod}};

static void set_cell(ObjectGrid *grid, uint32_t index, int x, int y, int z, std::string_view uids,
                     uint32_t length) {
    if (grid) ObjectGridSetObjectCellData(grid, index, {x, y, z}, uids.substr(0, length));
}

static const ScriptMember kFunctions[] = {
    method("SetObjectCellData", set_cell)
        .expects(",unsigned int const,int const,int const,int const,char const *,unsigned int const"),
};

extern const ScriptModule kObjectGridModule = {
    .name = "ObjectGrid", .classes = kClasses, .groups = kGroups, .functions = kFunctions};

static const ScriptMember kObjectCell[] = {
    copy("coord", &ObjectCell::coord, kReadOnly),
    property(
        "object_count", +[](ObjectCell *cell) { return uint32_t(cell->uids.size()); }),
    flags("flags", &ObjectCell::flags, ObjectCellSetFlags),
    property(
        "visible", +[](ObjectCell *cell) { return (cell->flags & kCellInView) != 0; }),

    method("ContainObject", ObjectCellContainObject).expects("unsigned int const"),
};

static const ScriptClass kCellClasses[] = {script_class<ObjectCell>("ObjectCell", kObjectCell)};

static const ScriptConstant kCellType[] = {{"kPlates", kPlates}, {"kVoxels", kVoxels}};
static const ScriptGroup kCellGroups[] = {{"_kCellType", "kCellType", kCellType}};

extern const ScriptModule kObjectCellModule = {
    .name = "ObjectCell", .classes = kCellClasses, .groups = kCellGroups, .constants = kCellType};
