#pragma once

#include <memory>
#include <optional>

#include "platform/services/movie/MovieReader.h"

namespace vexil {

/// Reads a movie on a thread of its own, a little ahead of what has been taken from it. Its destructor takes 0.1 s at
/// most, however slow the network.
class MovieDecoder {
public:
    struct Progress {
        bool isReady = false;     ///< It may start to play: there is sound, too, unless it has none or that comes late.
        double decodedUntil = 0;  ///< In seconds.
        bool hasEnded = false;    ///< Nothing more is decoded, but some of it may not have been taken yet.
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
    struct Shared;

    std::shared_ptr<Shared> m_Shared;  ///< With the thread.
};

}  // namespace vexil
