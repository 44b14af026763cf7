#pragma once

#include "audio/core/sounds/SoundTypes.h"

namespace Chime {

/// A place in a piece of tracker music, or the extent of each of its units.
struct MusicPosition {
    uint32_t get(TimeUnit unit) const { return unit == kTimeOrder ? order : unit == kTimeRow ? row : pattern; }

    uint32_t order = 0;
    uint32_t row = 0;
    uint32_t pattern = 0;
};

/// What a codec that plays from a score offers besides its samples.
class Music {
public:
    /// The numbers of orders and of patterns, and the rows of the present pattern.
    virtual MusicPosition getTrackerLength() const = 0;
    virtual MusicPosition getTrackerPosition() const = 0;
    /// Starts afresh at an entry of the order list.
    virtual CHIME_RESULT setOrder(uint32_t order) = 0;

    virtual int getChannelCount() const = 0;
    /// From 0 to 1.
    virtual CHIME_RESULT setChannelVolume(int index, float volume) = 0;
    virtual CHIME_RESULT getChannelVolume(int index, float& volume) const = 0;

    /// 2 plays twice as fast at the same pitch, and 0 is silent and stands still.
    virtual void setTempoScale(float scale) = 0;
    virtual float getTempoScale() const = 0;

protected:
    ~Music() = default;
};

}  // namespace Chime
