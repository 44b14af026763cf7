#pragma once

namespace vexil {

/// A service of the host that gets a turn on the main thread before each frame, also while the player is paused. It
/// takes part for as long as it lives.
class RunLoopSource {
public:
    RunLoopSource();
    RunLoopSource(const RunLoopSource&) = delete;
    RunLoopSource& operator=(const RunLoopSource&) = delete;
    virtual ~RunLoopSource();

    /// Gives each its turn, the oldest first. A turn may create and destroy sources.
    static void PollAll();

private:
    /// Must not wait.
    virtual void Poll() = 0;

    unsigned m_Number;
};

}  // namespace vexil
