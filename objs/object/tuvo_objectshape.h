// The mesh that an object shows, whatever its kind, and objects that change how they show it.
#pragma once

#include "objs/object/tuvo_object.h"

struct Geometry;

Geometry *ObjectGetGeometry(const Object *object); // null for kinds without a mesh, and before they have one

// Makes it an object of another mesh kind with the same mesh and materials. False when either kind can't.
bool ObjectConvert(Object *object, ObjectType type);
