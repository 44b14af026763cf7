/*
 * Shares the decoding of all streams among threads that take turns at watching. A round looks at
 * each stream at most once through findTurn, and whoever gets a turn decodes without m_Mutex held.
 * fillAll runs one such round on the caller's own thread.
 */
#include "audio/core/sounds/StreamFeeder.h"

#include <algorithm>

namespace Chime {
namespace {

constexpr double kSecondsBetweenRounds = 0.01;

}  // namespace

void StreamFeeder::add(Stream& stream) {
    const std::scoped_lock lock(m_Mutex);
    m_Streams.push_back(&stream);
}

void StreamFeeder::remove(Stream& stream) {
    const std::scoped_lock lock(m_Mutex);
    std::erase(m_Streams, &stream);
}

// Needs m_Mutex held. The minimum brings the count back into range when streams were removed since
// the last call.
std::optional<Stream::Turn> StreamFeeder::findTurn() {
    // From the back, so that a removal meanwhile can give a stream a second turn but never cost one its turn.
    while ((m_LeftInRound = std::min(m_LeftInRound, m_Streams.size())) > 0) {
        if (std::optional turn = m_Streams[--m_LeftInRound]->takeTurn()) return turn;
    }
    return {};
}

void StreamFeeder::fillAll() {
    std::unique_lock lock(m_Mutex);
    m_LeftInRound = m_Streams.size();
    while (std::optional turn = findTurn()) {
        lock.unlock();
        turn->stream->fill();
        // The decoder is let go before m_Mutex is taken again, so nobody waits for the list while
        // holding a turn.
        turn.reset();
        lock.lock();
    }
}

void StreamFeeder::startThreads() {
    const std::scoped_lock lock(m_Mutex);
    startThread();
}

void StreamFeeder::startThread() {
    m_Threads.emplace_back().Run([this] { run(); });
}

void StreamFeeder::stopThreads() {
    {
        const std::scoped_lock lock(m_Mutex);
        m_IsStopping = true;
    }
    m_WatchEnded.notify_all();
    // Joined without m_Mutex, which the threads need in order to leave. The list cannot grow
    // meanwhile, since run returns before startThread once m_IsStopping is set.
    for (vexil::Thread& thread : m_Threads) thread.WaitForExit();
    m_Threads.clear();
}

void StreamFeeder::run() {
    std::unique_lock lock(m_Mutex);
    while (!m_IsStopping) {
        ++m_IdleThreads;
        m_WatchEnded.wait(lock, [this] { return !m_IsWatched || m_IsStopping; });
        --m_IdleThreads;

        m_IsWatched = true;
        std::optional<Stream::Turn> turn;
        while (!m_IsStopping && !(turn = findTurn())) {
            lock.unlock();
            vexil::Thread::Sleep(kSecondsBetweenRounds);
            lock.lock();
            m_LeftInRound = m_Streams.size();
        }
        m_IsWatched = false;
        if (m_IsStopping) return;

        // Somebody must take over the watch before this thread decodes. With two slow files being
        // decoded, a third thread is watching.
        m_IdleThreads > 0 ? m_WatchEnded.notify_one() : startThread();
        lock.unlock();
        turn->stream->fill();
        turn.reset();
        lock.lock();
    }
}

}  // namespace Chime
