// Bullet's side of a joint. It finds out at every step what it ties; what has no mass and no clusters shows
// it a place.
#pragma once

struct JointConstraint;
struct SoftJoint;

SoftJoint *SoftJointNew(JointConstraint *constraint);
void SoftJointFree(SoftJoint *joint);
void SoftJointSetReference(SoftJoint *joint, int side); // the constraint's pivot or axis, on side 0 or 1
