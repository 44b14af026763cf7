#pragma once

#include <array>
#include <cstdint>
#include <utility>

#include "base/math/Vector3.h"

namespace vexil {

/// Tells how fast something moves, in units per second, from where it is in each frame.
///
/// What moves in fixed steps stands still in some frames and takes two steps in others, and a pitch must not follow
/// that. So the way is also measured by the fixed clock, and whichever clock gives the steadier speed is believed.
///
/// A camera that cuts to another place has not moved there, and one that shakes goes nowhere: a change of speed counts
/// once further readings confirm it. The first speed counts at once, since what is launched was never at rest.
class VelocityMeter {
public:
    /// It may yet be put in its place before the next update. Until it has moved from there, `velocity` is believed.
    void Start(const Vector3f& position, const Vector3f& velocity);
    /// Once a frame.
    void Update(const Vector3f& position);
    Vector3f GetVelocity() const;

    /// At the last update or start.
    const Vector3f& GetPosition() const { return m_Position; }

private:
    struct Readings {
        explicit Readings(const Vector3f& velocity = {}) : latest(velocity) { earlier.fill(velocity); }

        void Add(const Vector3f& velocity);
        /// What three of them agree on; else the second slowest, since each message about another player's car also
        /// shifts it a little; and nothing if one goes the opposite way.
        Vector3f GetConfirmed() const;

        Vector3f latest;
        std::array<Vector3f, 3> earlier;  ///< The newest first.
        uint8_t departures = 0;           ///< From rest, a bit for each of the last eight.
        bool goesInSteps = false;         ///< With rests between them, which tells no speed.
        bool isEmpty = true;
    };

    Vector3f m_Position;
    bool m_IsInPlace = false;
    double m_FixedTime = 0;
    Readings m_ByFrames;
    Readings m_BySteps;
    float m_Unevenness = 0;  ///< How much more the speed by frames has changed lately than that by steps.
};

}  // namespace vexil
