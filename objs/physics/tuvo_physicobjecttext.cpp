// PhysicObjects as the Lua text that makes them again.
#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_object.h"
#include "objs/physics/tuvo_collider.h"
#include "objs/physics/tuvo_rigidconstraint.h"
#include "objs/physics/tuvo_softbody.h"

void ColliderDataWriteLua(const ColliderData &data, const std::string &variable, LuaText *text) {
    switch (data.type) {
    case kBox:
        return LuaTextMembers(text, variable + ".box", {{"size", data.box.size}});
    case kSphere:
        return LuaTextMembers(text, variable + ".sphere", {{"radius", data.sphere.radius}});
    case kCylinder:
        return LuaTextMembers(text, variable + ".cylinder",
                              {{"height", data.cylinder.height}, {"radius", data.cylinder.radius}});
    case kCone:
        return LuaTextMembers(text, variable + ".cone",
                              {{"height", data.cone.height}, {"radius", data.cone.radius}});
    case kCapsule:
        return LuaTextMembers(text, variable + ".capsule",
                              {{"height", data.capsule.height}, {"radius", data.capsule.radius}});
    case kTriangleMesh:
        return LuaTextMembers(text, variable + ".trianglemesh",
                              {{"compression", data.trianglemesh.compression}});
    case kConvexHull:
        return LuaTextMembers(text, variable + ".convexhull", {{"reduction", data.convexhull.reduction}});
    }
}

static void write_collider(Collider *collider, LuaText *text) {
    Named shown = utils_text_name(*collider);
    LuaTextLocal(text, "col", "pob:AddCollider(%q,%d)", &shown, collider->data.type);
    if (*collider->name != *shown.name) LuaTextPrint(text, "col.name=%q\n", collider->name);
    LuaTextMembers(text, "col", {{"local_matrix", collider->local_matrix}});
    ColliderDataWriteLua(collider->data, "col.data", text);
    const AssetUse<Mesh> *mesh = ColliderGetMesh(collider);
    if (uint32_t uid = mesh ? mesh->uid() : 0) LuaTextPrint(text, "col:SetGeometry(%u)\n", uid);
    for (size_t i = 0; i < collider->physicmaterials.size(); ++i) {
        if (uint32_t uid = collider->physicmaterials[i].uid())
            LuaTextPrint(text, "col:SetPhysicMaterial(%u,Lib:GetPhysicMaterial(%u))\n", i, uid);
    }
    LuaTextMembers(text, "col", {{"dynamic", collider->dynamic}, {"margin", collider->margin}});
}

void PhysicObjectWriteTies(const PhysicObject *physicobject, LuaText *text) {
    if (!physicobject) return;
    if (physicobject->rigidbody) RigidBodyWriteTies(*physicobject->rigidbody, text);
    if (physicobject->softbody) SoftBodyWriteTies(*physicobject->softbody, text);
}

static std::string get_object_path(const PhysicObject &physicobject) {
    return "scn:GetObject(" + std::to_string(physicobject.object->uid) + ")";
}

static std::string get_owner_path(const PhysicObject &physicobject) {
    std::string path = physic_owners[physicobject.owner].path;
    if (size_t number = path.find("%d"); number != path.npos)
        path.replace(number, 2, std::to_string(physicobject.part_index));
    return get_object_path(physicobject) + path;
}

std::string PhysicObjectGetPath(const PhysicObject &physicobject) {
    return get_owner_path(physicobject) + ".physicobject";
}

std::string PhysicObjectGetPathTest(const PhysicObject &physicobject) {
    std::string test = get_object_path(physicobject) + " and ";
    if (physicobject.part_index >= 0) test += get_owner_path(physicobject) + " and ";
    return test + PhysicObjectGetPath(physicobject);
}

void PhysicObjectWriteLua(const PhysicObject *physicobject, const char *owner, LuaText *text) {
    LuaTextLocal(text, "pob", "%s:AddPhysics()", owner);
    LuaTextMembers(text, "pob", {{"flags", int32_t(physicobject->flags)}});
    if (const RigidBody *rigidbody = physicobject->rigidbody) {
        LuaTextLocal(text, "rbd", "pob:AddRigidBody()");
        ScriptSave(text, "rbd", rigidbody);
    }
    if (const SoftBody *softbody = physicobject->softbody) {
        LuaTextLocal(text, "sbd", "pob:AddSoftBody()");
        SoftBodyWriteLua(softbody, text);
    }
    LuaTextMembers(text, "pob",
                   {{"collisionlayer_mask", physicobject->collisionlayer_mask},
                    {"collisionlayer_filter", physicobject->collisionlayer_filter}});
    for (Collider *collider : physicobject->colliders) write_collider(collider, text);
    LuaTextPrint(text, "pob:Build()\n");
    LuaTextMembers(text, "pob",
                   {{"friction", physicobject->friction}, {"restitution", physicobject->restitution}});
    LuaTextPrint(text, "if App.world then App.world:AddPhysicObject(pob) end\n");
    if (physicobject->rigidbody) RigidBodyWriteConstraints(*physicobject->rigidbody, text);
    if (physicobject->softbody) SoftBodyWriteConstraints(*physicobject->softbody, text);
}
