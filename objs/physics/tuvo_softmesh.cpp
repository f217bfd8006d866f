// Bullet makes a shape of every triangle that a soft body comes near. It keeps these, and the distances
// around them, until the two part; then it goes through all the distances that soft bodies know, once for
// each triangle. So each pair of a soft body and a mesh has distances of its own, which end with it.
//
// Moving meshes come here, too. Bullet would hand their triangles out one after the other in the same place,
// and take the distances to one for those to the next.
#include "objs/physics/tuvo_softmesh.h"

#include "objs/base/tuvo_scope.h"

#include <BulletSoftBody/btSoftBody.h>
#include <BulletSoftBody/btSoftBodyConcaveCollisionAlgorithm.h>

using Wrapper = btCollisionObjectWrapper;

struct SoftMesh final : btSoftBodyConcaveCollisionAlgorithm {
    SoftMesh(const btCollisionAlgorithmConstructionInfo &info, const Wrapper *a, const Wrapper *b,
             bool is_swapped)
        : btSoftBodyConcaveCollisionAlgorithm(info, a, b, is_swapped),
          soft(const_cast<btSoftBody *>(btSoftBody::upcast((is_swapped ? b : a)->getCollisionObject()))) {
        known.m_sparsesdf.Initialize();
    }
    ~SoftMesh() override {
        known.m_sparsesdf.Reset();
        known.m_sparsesdf.cells.clear();
        Holding own(&soft->m_worldInfo, &known);
        clearCache();
    }

    void processCollision(const Wrapper *a, const Wrapper *b, const btDispatcherInfo &info,
                          btManifoldResult *result) override {
        Holding own(&soft->m_worldInfo, &known);
        btSoftBodyConcaveCollisionAlgorithm::processCollision(a, b, info, result);
        static constexpr uint32_t kSeldom = 64;
        if (++passes % kSeldom == 0) known.m_sparsesdf.GarbageCollect(1); // what it has left behind
    }

    btSoftBody *soft;
    btSoftBodyWorldInfo known; // of which only the distances count
    uint32_t passes = 0;
};

const int kSoftMeshSize = sizeof(SoftMesh);

template <bool IsSwapped> struct Maker final : btCollisionAlgorithmCreateFunc {
    btCollisionAlgorithm *CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo &info,
                                                   const Wrapper *a, const Wrapper *b) override {
        return new (info.m_dispatcher1->allocateCollisionAlgorithm(kSoftMeshSize))
            SoftMesh(info, a, b, IsSwapped);
    }
};

void SoftMeshRegister(btCollisionDispatcher *dispatcher) {
    static Maker<false> soft_first;
    static Maker<true> mesh_first;
    for (int type = 0; type < MAX_BROADPHASE_COLLISION_TYPES; ++type) {
        if (!btBroadphaseProxy::isConcave(type)) continue;
        dispatcher->registerCollisionCreateFunc(SOFTBODY_SHAPE_PROXYTYPE, type, &soft_first);
        dispatcher->registerCollisionCreateFunc(type, SOFTBODY_SHAPE_PROXYTYPE, &mesh_first);
    }
}
