#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace vexil {

/// A thread that decides when frames start, thirty times a second, and touches nothing else. A long frame delays the
/// next one; frames are never queued, skipped or made up for.
class FramePacer {
public:
    static constexpr double kFramePeriod = 1.0 / 30;

    /// `requestFrame` runs on the pacing thread, which then waits for `FrameDone`.
    explicit FramePacer(std::function<void()> requestFrame);

    void FrameDone();

    /// The seconds to rest after a frame that took `frameSeconds`.
    static double GetRestAfter(double frameSeconds);

private:
    void Pace(const std::stop_token& stop);

    std::function<void()> m_RequestFrame;
    std::mutex m_Mutex;
    std::condition_variable_any m_Changed;
    bool m_IsFrameDone = false;
    std::jthread m_Thread;  ///< Last, so that it stops before the rest goes.
};

}  // namespace vexil
