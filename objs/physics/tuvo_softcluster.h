// What of a soft body turns as one: its clusters, and the shape that the whole of it returns to. Bullet gives
// huge numbers for the turn of what is flat, as cloths are; so its steps leave both to us.
#pragma once

#include "objs/physics/tuvo_softshape.h"

void SoftShapeMakeClusters(SoftShape *shape, uint32_t count, uint32_t passes); // 0 makes one of every face
void SoftShapeFreeClusters(SoftShape *shape);
void SoftShapeSettleClusters(SoftShape *shape); // after all nodes were placed: they are at rest
void SoftShapeWeighClusters(SoftShape *shape);  // after masses have changed

void SoftShapePredict(SoftShape *shape, float dt); // moves the nodes on as fast as they are, for a step
