#pragma once

#include <array>
#include <atomic>
#include <mutex>

#include "audio/core/sounds/Codec.h"
#include "audio/core/sounds/Sound.h"

namespace Chime {

class StreamFeeder;

/// A sound that is decoded a little ahead of its playing. It plays forwards only, and on one channel at a time.
///
/// The feeder writes chunks into a ring and the mixer reads them; neither waits for the other. A mixer that finds the
/// ring empty plays silence.
class Stream final : public Sound {
public:
    /// `codec` is open on `file`.
    Stream(Origin origin, std::unique_ptr<File> file, std::unique_ptr<Codec> codec, const CHIME_CREATESOUNDEXINFO& info,
           std::shared_ptr<StreamFeeder> feeder);
    ~Stream() override;

    /// Decodes until the ring is full.
    void fill();

    CHIME_RESULT setLoopPoints(uint32_t start, uint32_t end) override;
    void getMemoryUsed(MemoryTracker& tracker) const override;

    void followMode(CHIME_MODE mode) override { m_IsLooping = (mode & (kModeLoop | kModeLoopBidirectional)) != 0; }
    CHIME_RESULT prepareSeek(uint32_t frame) override;
    CHIME_RESULT prepareOrder(uint32_t order) override;
    bool isMusic() const override { return m_Codec->getMusic() != nullptr; }
    uint32_t read(Playhead& playhead, float* output, uint32_t frames) override;

private:
    static constexpr uint32_t kChunkCount = 16;

    struct Chunk {
        PoolVector<float> samples;
        uint32_t firstFrame = 0;
        uint32_t frames = 0;
        MusicPosition music;
        bool endsPass = false;  ///< What follows is the start of the loop, for a channel that loops.
        bool isLast = false;    ///< Nothing can follow.
    };

    LockedMusic lockMusic() const override { return {m_Codec->getMusic(), std::unique_lock(m_DecoderMutex)}; }
    /// Drops what was decoded, for a codec that is now at `frame`.
    void refill(uint32_t frame);
    /// False if there is no room or nothing to decode just now.
    bool decodeChunk();
    CHIME_RESULT readPcm(uint32_t size, uint32_t& bytesRead);
    bool isAlreadyAt(uint32_t frame) const;

    std::shared_ptr<StreamFeeder> m_Feeder;
    std::atomic<bool> m_IsLooping = false;

    mutable std::mutex m_DecoderMutex;  ///< Guards this group. Taken before the mixer's lock, and never by the mixer.
    std::unique_ptr<File> m_File;
    std::unique_ptr<Codec> m_Codec;
    PCMReadCallback m_PcmRead;
    PoolVector<uint8_t> m_Pcm;
    uint32_t m_DecodeFrame = 0;
    bool m_IsActive = false;         ///< From a seek to the last chunk.
    bool m_CountsFromOrder = false;  ///< Frame 0 is not the start of the piece.

    std::array<Chunk, kChunkCount> m_Ring;
    std::atomic<uint32_t> m_ChunksWritten = 0;
    std::atomic<uint32_t> m_ChunksRead = 0;
    uint32_t m_ReadOffset = 0;  ///< Frames taken from the oldest chunk. Under the mixer's lock.
};

}  // namespace Chime
