// Who sleeps in the World, and who wakes whom. Who isn't woken in time hangs in the air; who wakes for
// nothing may break a wall for good.
//
// Bullet lets what lies still fall asleep, together with all that is near it or tied to it, and an awake body
// wakes whom it comes near. The rest follows from what happens:
//
//     disturbed   Whoever is pushed, or feels another gravity, wakes.
//     tied        When a constraint is built, changed, switched or freed, or breaks, both its ends wake.
//     changed     Whoever stands elsewhere, or has another shape, mass, surface or layer, wakes.
//     parted      When two no longer touch, or one has left the World, whoever is still there wakes.
//     met         What stands still, or is moved by its owner, wakes nobody by being there. But when it has
//                 changed, it wakes whom it touches, and whom it touched until then. (For Bullet, kinematic
//                 bodies would always wake them. So they sleep while the World makes its steps.)
//
// Those that have changed since the last look for contacts went along with each other: they sleep on. What
// joins the World asleep wakes nobody, so what is loaded lies as it was saved. A fractured mesh that is
// carried whole puts its shards back to sleep.
//
// A script's word counts more: kDisableDeactivation and kDisableSimulation only end by force, when a script
// asks for that, puts the body somewhere or gives it a gravity of its own. Energy fields end the second one.
#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>
#include <unordered_set>

struct PhysicObject;
struct RigidConstraint;
struct SoftConstraint;
struct SoftShape;

// Null stands for a body that isn't built.
void sleep_disturb(const btCollisionObject *body);
void sleep_end(const btCollisionObject *body, bool force); // because a script says so
void sleep_note_tie(const RigidConstraint &constraint);    // has changed, or is about to go
void sleep_note_tie(const SoftConstraint &constraint);     // likewise; only the soft body wakes

void sleep_note_change(PhysicObject *physicobject);       // of one in the World
void sleep_note_join(PhysicObject *physicobject);         // of one that is new in the World
void sleep_note_return(PhysicObject *physicobject);       // to the World, which it has left for a change
void sleep_disturb_soft(const btCollisionObject *object); // those that touch it, before it changes or leaves

// Looks for contacts, and notes whose end in between. Those of soft bodies aren't among them.
struct ContactDispatcher : btCollisionDispatcher {
    using btCollisionDispatcher::btCollisionDispatcher;

    void dispatchAllCollisionPairs(btOverlappingPairCache *pairs, const btDispatcherInfo &info,
                                   btDispatcher *dispatcher) override;
    void clearManifold(btPersistentManifold *contacts) override;
    void wake_parted(); // before an update, which gives gravity only to those that are awake then

    bool is_looking = false; // some of Bullet's algorithms begin each time with no contacts
    std::unordered_set<const btCollisionObject *> parted;
};

// Looks for the contacts of two that are near each other, and wakes them if need be. False when they rest as
// they did, and nobody has looked.
bool sleep_meet(btBroadphasePair *pair, const PhysicObject &a, const PhysicObject &b,
                btCollisionDispatcher *dispatcher, const btDispatcherInfo &info);
bool sleep_has_news(const PhysicObject &a, const PhysicObject &b); // one moves, or has come to stand there
// Looks in any case, and wakes nobody.
void sleep_look(btBroadphasePair *pair, btCollisionDispatcher *dispatcher, const btDispatcherInfo &info);

// Soft bodies fall asleep one by one.
void sleep_update_soft(SoftShape *shape, float step);                   // before each step
bool sleep_meet_soft(SoftShape *shape, const btCollisionObject &other); // they touch; false when it sleeps on
