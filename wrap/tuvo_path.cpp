#include "objs/curve/tuvo_path.h"
#include "wrap/tuvo_filled.h"

static bool set_point(Path *path, uint32_t index, vec3 point) {
    if (index >= path->points.size()) return false;
    path->points[index] = point;
    return true;
}

static vec3 get_point(Path *path, uint32_t index) {
    return index < path->points.size() ? path->points[index] : vec3();
}

static const ScriptMember kPath[] = {
    reference("asset", &Path::asset),
    count("point_count", &Path::points),
    view("localbounds", &Path::localbounds, kReadOnly),
    method("GetLength", PathGetLength),
    method("SetPointAt", set_point),
    method("GetPointAt", get_point),
    method("CalculateLocalBounds", PathCalculateLocalBounds),
};

// Three floats a point: Path.SetData(path, ("\0"):rep(12 * 5), 12 * 5) makes room for five. An error ends the
// file that is loading, which is then never saved over.
static void set_data(Path *path, std::string_view bytes, uint32_t size) {
    if (size > bytes.size()) ScriptRaise("The path's points are refused: they are shorter than stated.");
    PathSetData(path, bytes.substr(0, size));
}

static const ScriptClass kClasses[] = {script_class<Path>("Path", kPath)};
static const ScriptMember kFunctions[] = {
    method("New", PathNew),
    method("SetData", Filled<set_data>::call),
};

extern const ScriptModule kPathModule = {.name = "Path", .classes = kClasses, .functions = kFunctions};
