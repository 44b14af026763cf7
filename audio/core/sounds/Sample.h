#pragma once

#include <span>

#include "audio/core/MemoryPool.h"
#include "audio/core/sounds/Sound.h"

namespace Chime {

class Codec;

/// A sound that is wholly in memory. Any number of channels can play it at once, in either direction.
class Sample : public Sound {
public:
    explicit Sample(Origin origin) : Sound(std::move(origin)) {}
    ~Sample() override { stopChannels(); }

    /// Decodes all of a file. Of one that is cut short, it keeps what is there.
    CHIME_RESULT load(Codec& codec);
    /// Fills the whole length with silence.
    void allocate();
    /// Plays the whole length from bytes that must outlive the sound, and that it will not `lock`.
    void pointTo(const uint8_t* bytes) { m_Borrowed = bytes; }

    /// Opens up to `size` stored bytes at `offset` for reading and writing. Channels hear silence until `unlock`, so
    /// whoever records into what is playing holds `System::lockDSP` meanwhile.
    CHIME_RESULT lock(uint32_t offset, uint32_t size, std::span<uint8_t>& bytes);
    void unlock();

    void getMemoryUsed(MemoryTracker& tracker) const override;
    bool hasLeftLoop(const Playhead& playhead) const override;
    uint32_t read(Playhead& playhead, float* output, uint32_t frames) override;

protected:
    /// Converts consecutive frames, all of which exist.
    virtual void fetch(Playhead& playhead, uint32_t firstFrame, uint32_t frames, float* output) const;
    virtual uint64_t getBytesOfFrames(uint64_t frames) const { return frames * m_Wave.getBytesPerFrame(); }
    virtual uint64_t getFramesInBytes(uint64_t bytes) const { return bytes / m_Wave.getBytesPerFrame(); }

    PoolVector<uint8_t> m_Data;

private:
    /// Frames from the playhead to the next end of the loop or the sound, after wrapping or turning if it is at one.
    uint32_t findRun(Playhead& playhead) const;

    const uint8_t* m_Borrowed = nullptr;  ///< In place of `m_Data`.
    bool m_IsLocked = false;
};

/// A sample that stays IMA ADPCM, a quarter of the size, and is decoded a block at a time while it plays.
class CompressedSample final : public Sample {
public:
    using Sample::Sample;
    ~CompressedSample() override { stopChannels(); }

    void attach(Playhead& playhead) override;

private:
    void fetch(Playhead& playhead, uint32_t firstFrame, uint32_t frames, float* output) const override;
    uint64_t getBytesOfFrames(uint64_t frames) const override;
    uint64_t getFramesInBytes(uint64_t bytes) const override;
};

}  // namespace Chime
