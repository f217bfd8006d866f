// What moves by itself in the World, such as a lift, a cart or a bat, and whom it takes along.
//
// The owner of such a kinematic body moves it once a frame, by as much as the frame is long. The World mostly
// hears of it in the next one, which may be longer or shorter, and passes that in steps of its own length. If
// the body stood still or leapt meanwhile, a bat would strike harder in some frames than in others, and a
// lift would lose its passengers. So it is on its way while the World makes its steps:
//
//     goes on     What is on its way goes on as fast as it came, step by step. So does a bat that sets out.
//     was put     What else comes from rest, or much faster all at once, may have been put there: it waits
//                 where its owner is. If it came fast, it strikes only whom it has come into.
//     arrives     After the steps each is where its owner is, for scripts, rays and pictures.
//
// Sometimes a body begins elsewhere than its last step has left it, as after a long frame, or where it stops.
// Then what stands on it rises or sinks as far at once, and so does what stands on that, and what is tied to
// them, unless the ground holds it.
#pragma once

#include <LinearMath/btVector3.h>

#include <cstdint>
#include <unordered_map>
#include <vector>

class btCollisionObject;
class btRigidBody;
struct DynamicsWorld;

struct Movers {
    struct Mover {
        btRigidBody *body;
        bool goes_on;
    };
    std::vector<Mover> under_way;  // in the update that makes its steps
    float took = 0;                // to come where that begins, in seconds
    uint32_t pass = 0, former = 0; // the World's first one in it, and in the update before
    struct Arrival {
        btVector3 left, owners; // where the last step left it, and where its owner is
    };
    std::unordered_map<const btCollisionObject *, Arrival> arrivals; // of the latest update
    // What their next way took, in seconds, if their owners moved them in this frame, or in the former one.
    struct {
        float now = 0, before = 0;
    } way_time;
};

// Before an update's steps. The times are in seconds: of all of them, and of one.
void movers_set_out(DynamicsWorld *dynamics, float span, float step);
void movers_wake_others(const Movers &movers);       // before each step: those whom they meet
void movers_strike(DynamicsWorld *dynamics);         // in it, once its contacts are known
void movers_go_on(const Movers &movers, float step); // after it
void movers_arrive(DynamicsWorld *dynamics);
void movers_forget(Movers *movers, const btCollisionObject *object);
