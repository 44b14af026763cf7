#pragma once

#include <cstdint>
#include <span>

#include "audio/core/sounds/SoundTypes.h"

namespace vexil {

/// What a clip needs of a file whose bytes arrive over time.
class ClipDownload {
public:
    virtual ~ClipDownload() = default;

    /// Keeps the bytes from moving or growing.
    virtual void lock() = 0;
    virtual void unlock() = 0;
    /// The bytes received so far.
    virtual std::span<const uint8_t> GetData() const = 0;
    /// From 0 to exactly 1.
    virtual float GetProgress() const = 0;
};

/// Lets the sound engine read a download, whose address stands in for the name of the file.
CHIME_FILE_CALLBACKS GetDownloadCallbacks();

}  // namespace vexil
