#pragma once

#include <condition_variable>
#include <list>
#include <mutex>
#include <vector>

#include "audio/core/sounds/Stream.h"
#include "base/threads/Thread.h"

namespace Chime {

/// Keeps all streams decoded ahead, so that the mixer never waits on a file.
///
/// One of its threads watches the streams. When it finds one to decode it leaves the watch to another, so that a file
/// that is slow to answer holds up no stream but its own.
class StreamFeeder {
public:
    ~StreamFeeder() { stopThreads(); }

    /// Any thread may add and remove. A stream whose turn it is goes on with that after it has been removed.
    void add(Stream& stream);
    void remove(Stream& stream);

    /// Without threads, whoever drives the mixer calls `fillAll` before each block.
    void startThreads();
    void stopThreads();
    void fillAll();

private:
    /// What each thread does.
    void run();
    void startThread();
    /// The next turn of this round, if there is another.
    std::optional<Stream::Turn> findTurn();

    std::mutex m_Mutex;  ///< Not held while a stream is decoded.
    std::vector<Stream*> m_Streams;
    size_t m_LeftInRound = 0;  ///< The streams before this one have yet to be looked at.

    std::list<vexil::Thread> m_Threads;
    std::condition_variable m_WatchEnded;
    int m_IdleThreads = 0;
    bool m_IsWatched = false;
    bool m_IsStopping = false;
};

}  // namespace Chime
