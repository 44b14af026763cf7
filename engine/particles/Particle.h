#pragma once

#include <vector>

#include "base/math/Color.h"
#include "base/math/Vector3.h"

namespace vexil {

/// One particle. Its position and velocity are in the emitter's simulation space: the world, or the emitter's own.
struct Particle {
    Vector3f position;
    Vector3f velocity;
    float size = 0;             ///< The side of its quad.
    float rotation = 0;         ///< Radians.
    float angularVelocity = 0;  ///< Radians per second.
    float energy = 0;           ///< Seconds left to live.
    float startEnergy = 0;
    ColorRGBA32 color = ColorRGBA32::kWhite;
};

/// The order carries no meaning.
using ParticleArray = std::vector<Particle>;

/// The last particle takes the freed place.
inline void KillParticle(ParticleArray& particles, size_t index) {
    particles[index] = particles.back();
    particles.pop_back();
}

/// A particle as scripts see it: the same fifteen floats as their Particle. Angles are in degrees.
struct ScriptParticle {
    Vector3f position;
    Vector3f velocity;
    float size = 0;
    float rotation = 0;
    float angularVelocity = 0;
    float energy = 0;
    float startEnergy = 0;
    ColorRGBAf color;
};

/// What an emitter shares with the animator, collider and renderer beside it.
struct PrivateParticleInfo {
    bool useWorldSpace = false;
    bool hadEverEmitted = false;  ///< Since the emitter was last activated.
    bool isEmitting = false;
};

}  // namespace vexil
