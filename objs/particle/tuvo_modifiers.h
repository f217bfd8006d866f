// What the kinds of modifier do, for their table.
#pragma once

#include "objs/particle/tuvo_modifiersettings.h"
#include "objs/particle/tuvo_particlemodifier.h"

void ParticleModifierSpan(ParticlePass *pass, const SpanModifier *settings);
void ParticleModifierDelay(ParticlePass *pass, const DelayModifier *settings);
uint32_t ParticleModifierSpawn(ParticlePass *pass, const SpawnModifier *settings);

// All that change one array of data, by numbers with so many axes.
template <int Axes> void ParticleModifierChangeData(ParticlePass *pass, const DataModifier *settings);
