#include "objs/object/tuvo_objectshape.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/mesh/tuvo_mesh.h"
#include "objs/object/tuvo_objectkind.h"
#include "objs/physics/tuvo_physicobject.h"

static ObjectShape get_shape(const Object &object) {
    return object.kind->get_shape ? object.kind->get_shape(object.data.record) : ObjectShape();
}

Geometry *ObjectGetGeometry(const Object *object) {
    if (!object) return nullptr;
    ProfilerZone zone("ObjectGetGeometry");
    Mesh *mesh = get_shape(*object).mesh;
    return mesh ? &mesh->geometry : nullptr;
}

bool ObjectConvert(Object *object, ObjectType type) {
    if (type == object->data.type) return false;
    ProfilerZone zone("ObjectConvert");
    const ObjectKind &from = *object->kind, &to = ObjectGetKind(type);
    ObjectShape shape = get_shape(*object);
    if (!shape.mesh || !shape.materials || !to.set_shape) return false;

    if (object->physicobject && object->physicobject->softbody) ObjectRemovePhysics(object);
    void *record = to.make(object, 0);
    to.set_shape(record, shape);
    from.free(object->data.record);
    object->kind = &to;
    object->data.type = to.type;
    object->data.record = record;
    return true;
}
