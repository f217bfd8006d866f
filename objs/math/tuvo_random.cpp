#include "objs/math/tuvo_random.h"

static uint32_t random_state = 1;

void RandomSeed(uint32_t seed) { random_state = seed; }

int RandomNext() {
    random_state = random_state * 214013 + 2531011;
    return random_state >> 16 & kRandomMax;
}
