#pragma once

#include <algorithm>
#include <utility>

namespace vexil {

/// The clock by which physics follows what scripts move once per frame.
///
/// Frames seldom fit the fixed steps. This clock runs as evenly as the steps do, but so late that the scripts have told
/// by then where they want their bodies. Only in a rare long frame it runs ahead of them, by a tenth of a second at
/// most.
class MoveClock {
public:
    /// To be called in every frame, after its fixed steps and before its scripts.
    void StartUpdate(double frameTime) { m_LastUpdate = frameTime; }

    /// The time up to which bodies move in the fixed step that ends at `fixedTime`.
    double Step(double fixedTime);

    /// How much time the frames took that have run their scripts since the last call.
    double TakeFrameTime() { return std::max(m_LastUpdate - std::exchange(m_LastTaken, m_LastUpdate), 0.0); }

    double GetLastUpdate() const { return m_LastUpdate; }

private:
    double m_LastUpdate = 0;
    double m_LastTaken = 0;
    double m_Delay = 1 / 30.0;  ///< Enough for frames of the usual length, from the start.
    int m_SpareSteps = 0;       ///< Since the delay was last needed.
};

}  // namespace vexil
