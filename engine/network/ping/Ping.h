#pragma once

#include <atomic>
#include <deque>
#include <functional>

#include "base/threads/Thread.h"
#include "engine/network/ping/EchoSocket.h"

namespace vexil {

/// One measurement of the round trip to a host, shared by its caller and the ping thread.
class PingTime {
public:
    static constexpr int kNoAnswer = -1;

    explicit PingTime(std::string ip) : m_IP(std::move(ip)) {}

    const std::string& GetIP() const { return m_IP; }

    /// In milliseconds, or `kNoAnswer`.
    int GetTime() const { return m_Time; }
    void SetTime(int milliseconds) { m_Time = milliseconds; }

    /// A ping that could not even be sent is never done.
    bool IsDone() const { return m_IsDone; }
    void SetDone(bool isDone) { m_IsDone = isDone; }

private:
    const std::string m_IP;
    std::atomic<int> m_Time = kNoAnswer;
    std::atomic<bool> m_IsDone = false;
};

using EchoSocketOpener = std::function<std::unique_ptr<EchoSocket>()>;

/// Sends one echo request and waits up to a second for the answer.
void PingThreadMain(PingTime& ping, const EchoSocketOpener& openSocket);

/// Runs pings one after the other, each on a thread that lasts only as long as it does.
class PingQueue {
public:
    ~PingQueue() { WaitForRunningPing(); }

    void Add(std::shared_ptr<PingTime> ping, EchoSocketOpener openSocket = OpenIcmpSocket);
    /// Starts the first that waits, unless one is running.
    void StartNext();
    void WaitForRunningPing() { m_Thread.WaitForExit(); }

private:
    std::deque<std::function<void()>> m_Waiting;
    Thread m_Thread;
};

}  // namespace vexil
