#pragma once

#include "base/math/XorshiftRandom.h"

namespace vexil {

/// Each kind of particle component draws from a generator of its own, so that adding one does not change the others.
struct ParticleRandom {
    XorshiftRandom animator{2};
    XorshiftRandom ellipsoidEmitter{3};
    XorshiftRandom meshEmitter{4};
    XorshiftRandom emissionRate{5};
};

inline ParticleRandom gParticleRandom;

/// Makes the particles of a level come out the same every time it is played.
inline void ResetParticleRandomSeeds() {
    gParticleRandom = {};
}

}  // namespace vexil
