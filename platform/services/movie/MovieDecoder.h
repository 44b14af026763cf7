#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

#include "platform/services/movie/MovieReader.h"

namespace vexil {

/// Reads a movie on a thread of its own, a little ahead of what has been taken from it.
class MovieDecoder {
public:
    struct Progress {
        double decodedUntil = 0;  ///< In seconds.
        bool hasEnded = false;
        std::string error;
    };

    explicit MovieDecoder(std::string url);
    ~MovieDecoder();

    Progress GetProgress() const;
    /// The latest frame that is due at `time`, if there is a new one. Earlier ones are dropped.
    std::optional<MovieFrame> TakeFrame(double time);
    /// The next piece of sound, if it starts before `time`.
    std::optional<MovieSound> TakeSound(double time);

private:
    void Run(const std::string& url);
    /// False if the decoder is being destroyed.
    bool WaitForRoom();
    template <class Piece>
    void Add(std::deque<Piece>& queue, Piece piece);

    mutable std::mutex m_Mutex;
    std::condition_variable m_Taken;
    std::deque<MovieFrame> m_Frames;
    std::deque<MovieSound> m_Sounds;
    Progress m_Progress;
    std::atomic<bool> m_IsCancelled = false;
    std::thread m_Thread;
};

}  // namespace vexil
