// Bends a chain of bones so that its end comes to a target. Every solution starts from the animated pose, as
// the basis matrices of the chain's bones give it: the chain swings round its base until its end lies in the
// right direction, and then its joints bend until the distance is right, too. One link only swings, two
// follow the law of cosines, and for more the joints are pulled to either end by turns (FABRIK).
//
// A straight chain bends towards the Z axis of its second bone, or towards X where Z lies along the chain.
#pragma once

#include "objs/constraint/tuvo_constraint.h"
#include "objs/constraint/tuvo_constraintsettings.h"

// The constraint's bone is the chain's end. The other constraints of the chain's bones then work once more.
void InverseKinematicsReach(const Constraint &constraint, InverseKinematicsConstraint *settings,
                            const mat4 &target);
