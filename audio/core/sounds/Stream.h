#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <optional>

#include "audio/core/mixing/Fade.h"
#include "audio/core/sounds/Codec.h"
#include "audio/core/sounds/Sound.h"

namespace Chime {

class StreamFeeder;

/// A sound that is decoded a little ahead of its playing. It plays forwards only, and on one channel at a time.
///
/// The feeder writes chunks into a ring and the mixer reads them; neither waits for the other. A mixer that finds the
/// ring empty fades to silence, and back once there is more.
class Stream final : public Sound {
public:
    /// `codec` is open on `file`.
    Stream(Origin origin, std::unique_ptr<File> file, std::unique_ptr<Codec> codec, const CHIME_CREATESOUNDEXINFO& info,
           std::shared_ptr<StreamFeeder> feeder);
    ~Stream() override;

    /// The right to decode, which one thread has at a time.
    struct Turn {
        Stream* stream;
        std::shared_ptr<std::mutex> mutex;
        std::unique_lock<std::mutex> lock;
    };

    /// Nothing if there is nothing to decode just now, or someone else is at it.
    std::optional<Turn> takeTurn();
    /// For whoever has the turn: decodes until the ring is full or somebody waits to release the stream.
    void fill();
    /// Whether a read callback is running on this thread.
    static bool isInCallback();

    CHIME_RESULT setLoopPoints(uint32_t start, uint32_t end) override;
    void getMemoryUsed(MemoryTracker& tracker) const override;

    void followMode(CHIME_MODE mode) override { m_IsLooping = (mode & (kModeLoop | kModeLoopBidirectional)) != 0; }
    CHIME_RESULT prepareSeek(uint32_t frame) override;
    CHIME_RESULT prepareOrder(uint32_t order) override;
    bool isBusy() const override;
    bool isMusic() const override { return m_Codec->getMusic() != nullptr; }
    uint32_t read(Playhead& playhead, float* output, uint32_t frames) override;

private:
    static constexpr uint32_t kChunkCount = 16;

    struct Chunk {
        /// The place in the sound of what lies `offset` frames into the chunk.
        uint32_t getFrame(uint32_t offset) const;

        PoolVector<float> samples;
        uint32_t firstFrame = 0;
        uint32_t frames = 0;
        // Of a loop so short that the chunk goes round it several times.
        uint32_t loopStart = 0;
        uint32_t loopEnd = UINT32_MAX;
        MusicPosition music;
        bool isCut = false;     ///< It does not follow on from the chunk before.
        bool endsPass = false;  ///< The next chunk is the start of the loop, for a channel that loops.
        bool isLast = false;    ///< Nothing can follow.
    };

    /// A read callback that has not returned.
    struct Reading;
    /// Thrown past a decoder that is no more.
    struct Released {};

    LockedMusic lockMusic() const override;
    /// Runs `action` with the decoder locked, unless this very thread is decoding.
    template <class Action>
    CHIME_RESULT withDecoder(Action action);
    /// Whether the stream has not ended and there is room in the ring.
    bool canDecode() const { return m_IsActive && m_ChunksWritten - m_ChunksRead < kChunkCount; }
    /// Drops what was decoded, for a codec that is now at `frame`.
    void refill(uint32_t frame);
    /// False if there is no room or nothing to decode just now.
    bool decodeChunk();
    /// Adds to the chunk up to the end of the loop or the sound. False if there was nothing.
    bool decodePass(Chunk& chunk);
    uint32_t getChunkCapacity() const { return static_cast<uint32_t>(m_Pcm.size()) / m_Wave.getBytesPerFrame(); }
    CHIME_RESULT readPcm(uint32_t size, uint32_t& bytesRead);
    bool isAlreadyAt(uint32_t frame) const;

    std::shared_ptr<StreamFeeder> m_Feeder;
    std::atomic<bool> m_IsLooping = false;
    std::atomic<bool> m_IsReleased = false;

    /// Guards this group. Taken before the mixer's lock, and never by the mixer. Whoever holds it shares it, since a
    /// read callback may release the stream.
    const std::shared_ptr<std::mutex> m_DecoderMutex = std::make_shared<std::mutex>();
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

    // Under the mixer's lock.
    uint32_t m_ReadOffset = 0;  ///< Frames taken from the oldest chunk.
    bool m_IsStarved = false;   ///< In mid-sound.
    Splice m_Splice;
};

}  // namespace Chime
