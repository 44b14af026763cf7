#pragma once

#include <sys/types.h>

#include <cstdint>
#include <functional>

namespace vexil {

/// A test that two play: this program runs it once more, in a process of its own. From then on, they take turns, frame
/// by frame, so that their clocks go alike.
class SecondPlayer {
public:
    /// In the second process, it joins the first one.
    SecondPlayer();
    /// Waits until the second process has ended. What failed there fails here.
    ~SecondPlayer();
    SecondPlayer(const SecondPlayer&) = delete;

    /// Whether this is the first process.
    bool IsFirst() const { return m_ID != 0; }
    /// Free when they began, and the same for both.
    int GetPort() const { return m_Port; }

    void TakeTurn(const std::function<void()>& runFrame);

    /// This one has come to the next point at which both meet.
    void Reach() { ++m_Reached; }
    /// Whether the other one has come as far, or ended.
    bool HasOtherReached() const { return m_OtherReached >= m_Reached; }

private:
    void Await();
    void Pass();

    pid_t m_ID = 0;  ///< Of the second process, in the first one.
    uint8_t m_Reached = 0, m_OtherReached = 0;
    int m_Channel;
    int m_Port;
};

}  // namespace vexil
