/*
 * Plays a sound while it is being decoded, through a ring of chunks. Whoever holds the decoder's
 * mutex, the feeder or a thread that seeks, writes chunks; `read` takes them out for the mixer,
 * and the two sides meet in the counters of chunks written and read. Where both locks are needed,
 * the decoder's is taken before the mixer's. A user stream's callback may release the stream in
 * the middle of decoding, which is then unwound by throwing `Released`, after which no member may
 * be touched.
 */
#include "audio/core/sounds/Stream.h"

#include <utility>

#include "audio/core/MemoryTracker.h"
#include "audio/core/mixing/Mixer.h"
#include "audio/core/sounds/StreamFeeder.h"

namespace Chime {
namespace {

constexpr uint32_t kDefaultChunkFrames = 2048;
constexpr uint32_t kMinChunkFrames = 256;
/// Decoded by whoever seeks, so that playing can start before the feeder has had its turn.
constexpr int kChunksAfterSeek = 3;

uint32_t getChunkFrames(uint32_t decodeBufferSize, uint32_t bytesPerFrame) {
    // A request of 16384 bytes at 4 bytes per frame gives 4096 frames; one of 400 bytes would give
    // 100 and is raised to 256.
    return decodeBufferSize == 0 ? kDefaultChunkFrames : std::max(decodeBufferSize / bytesPerFrame, kMinChunkFrames);
}

}  // namespace

// Marks a read callback in progress on this thread. The entries form a stack through `outer`, as a
// callback may start another stream, whose own callback then runs inside it. Each lives on the
// call stack, so it can still be looked at after its stream is gone.
struct Stream::Reading {
    explicit Reading(const Stream& stream) : stream(&stream), outer(innermost) { innermost = this; }
    ~Reading() { innermost = outer; }

    /// That of `stream` on this thread, or null.
    static Reading* find(const Stream& stream) {
        Reading* reading = innermost;
        while (reading && reading->stream != &stream) reading = reading->outer;
        return reading;
    }

    static thread_local Reading* innermost;

    const Stream* stream;  ///< Null once it is released.
    Reading* const outer;
};

thread_local Stream::Reading* Stream::Reading::innermost = nullptr;

Stream::Stream(Origin origin, std::unique_ptr<File> file, std::unique_ptr<Codec> codec,
               const CHIME_CREATESOUNDEXINFO& info, std::shared_ptr<StreamFeeder> feeder)
    : Sound(std::move(origin)),
      m_Feeder(std::move(feeder)),
      m_File(std::move(file)),
      m_Codec(std::move(codec)),
      m_PcmRead(info.pcmRead) {
    // Music waits on no file, and a short ring lets changes to it be heard sooner.
    const uint32_t chunkFrames = isMusic() ? std::max(m_Mixer->getFormat().blockFrames / 2, kMinChunkFrames)
                                           : getChunkFrames(info.decodeBufferSize, m_Wave.getBytesPerFrame());
    // Holds one chunk as the codec delivers it, with all its channels. The ring below holds it
    // after folding, with one or two.
    m_Pcm.resize(chunkFrames * m_Wave.getBytesPerFrame());
    for (Chunk& chunk : m_Ring) chunk.samples.resize(chunkFrames * getMixChannelCount());
    // Comes last, since the feeder may begin to decode as soon as it knows the stream.
    m_Feeder->add(*this);
}

Stream::~Stream() {
    // Tells a running `fill` to stop after its current chunk. Channels and feeder are then
    // detached while the ring and the codec still exist.
    m_IsReleased = true;
    stopChannels();
    m_Feeder->remove(*this);
    // Inside its own callback, this thread already holds the decoder's mutex, and waiting for it
    // would never end. Clearing the entry makes `readPcm` throw once the callback returns.
    if (Reading* reading = Reading::find(*this)) {
        reading->stream = nullptr;
    } else {
        // A thread that is decoding still needs the decoder.
        const std::scoped_lock lock(*m_DecoderMutex);
    }
}

bool Stream::isInCallback() {
    return Reading::innermost != nullptr;
}

bool Stream::isBusy() const {
    return Reading::find(*this) != nullptr;
}

template <class Action>
CHIME_RESULT Stream::withDecoder(Action action) {
    // From within the callback the mutex is already held further up this same thread, so locking
    // it again must be avoided.
    if (isBusy()) return kNotReady;
    // This copy keeps the mutex alive if the action's callback releases the stream. It is declared
    // before the lock, so the unlocking happens first.
    const std::shared_ptr mutex = m_DecoderMutex;
    const std::scoped_lock lock(*mutex);
    try {
        return action();
    } catch (Released) {
        return kInvalidHandle;
    }
}

Sound::LockedMusic Stream::lockMusic() const {
    Music* music = m_Codec->getMusic();
    return music ? LockedMusic{music, std::unique_lock(*m_DecoderMutex)} : LockedMusic{};
}

void Stream::getMemoryUsed(MemoryTracker& tracker) const {
    tracker.add(this, MemoryTracker::kSamples, m_Pcm.size() + kChunkCount * m_Ring[0].samples.size() * sizeof(float));
    m_Codec->getMemoryUsed(tracker);
}

CHIME_RESULT Stream::setLoopPoints(uint32_t start, uint32_t end) {
    // Decoding reads the loop points without the mixer's lock, so changing them takes the
    // decoder's as well.
    return withDecoder([&] { return Sound::setLoopPoints(start, end); });
}

std::optional<Stream::Turn> Stream::takeTurn() {
    // Does not wait: if another thread is decoding or seeking, the caller can move on to other
    // streams.
    std::unique_lock lock(*m_DecoderMutex, std::try_to_lock);
    if (!lock || !canDecode()) return {};
    return Turn{this, m_DecoderMutex, std::move(lock)};
}

void Stream::fill() {
    try {
        while (!m_IsReleased && decodeChunk()) {
        }
    } catch (Released) {
    }
}

CHIME_RESULT Stream::readPcm(uint32_t size, uint32_t& bytesRead) {
    // For a user stream this settles how many bytes to ask for, and the callback then writes them
    // into the same buffer.
    const CHIME_RESULT result = m_Codec->readBuffered(m_Pcm.data(), size, bytesRead);
    if (getType() != SoundType::kUser || !m_PcmRead || result != kOk) return result;

    const Reading reading(*this);
    const CHIME_RESULT supplied = m_PcmRead(*this, m_Pcm.data(), bytesRead);
    // Must come before any use of a member. `reading` is a local, so it can be asked even if the
    // stream no longer exists.
    if (!reading.stream) throw Released();
    // A callback that fails or is not ready has supplied nothing, whatever size was asked for.
    if (supplied != kOk) bytesRead = 0;
    return supplied;
}

bool Stream::decodeChunk() {
    if (!canDecode()) return false;

    // Like a sample, a stream that finds itself beyond its loop goes straight back to it.
    const bool hasLeftLoop = m_IsLooping && m_DecodeFrame > m_Wave.loopEnd;
    const bool hasJumped = hasLeftLoop && m_Codec->seek(m_Wave.loopStart) == kOk;
    if (hasJumped) m_DecodeFrame = m_Wave.loopStart;

    Chunk& chunk = m_Ring[m_ChunksWritten % kChunkCount];
    chunk.isCut = hasJumped;
    chunk.firstFrame = m_DecodeFrame;
    chunk.frames = 0;
    // Means that the chunk does not wrap, until a second pass is added below.
    chunk.loopEnd = UINT32_MAX;
    // Nothing was ready. The counter has not moved, so the mixer does not see this chunk, and the
    // same slot is tried again next time.
    if (!decodePass(chunk)) return false;
    // A loop may be so short that the mixer would get through the whole ring before it is filled again.
    const uint64_t loopLength = uint64_t{m_Wave.loopEnd} + 1 - m_Wave.loopStart;
    // Adds whole passes while they fit. With room for 2048 frames and a loop from 100 to 599, a
    // chunk that starts at 0 grows to 600, 1100 and 1600 frames, and another 500 would be too
    // many.
    while (m_IsLooping && chunk.endsPass && !chunk.isLast && chunk.frames + loopLength <= getChunkCapacity()) {
        chunk.loopStart = m_Wave.loopStart;
        chunk.loopEnd = m_Wave.loopEnd;
        if (!decodePass(chunk)) break;
    }
    m_IsActive = !chunk.isLast;
    // Publishes the chunk to the mixer, so it must be filled in completely by now.
    ++m_ChunksWritten;
    return true;
}

bool Stream::decodePass(Chunk& chunk) {
    const uint32_t bytesPerFrame = m_Wave.getBytesPerFrame();
    const bool staysInLoop = m_IsLooping && m_DecodeFrame <= m_Wave.loopEnd;
    // One past the last frame of this pass: the end of the loop if playback is in it, or else the
    // end of the sound.
    const uint32_t passEnd = std::min(staysInLoop ? m_Wave.loopEnd + 1 : UINT32_MAX, m_Wave.lengthInFrames);
    const uint32_t wanted = std::min(getChunkCapacity() - chunk.frames, passEnd - m_DecodeFrame);
    uint32_t bytesRead = 0;
    const CHIME_RESULT result = readPcm(wanted * bytesPerFrame, bytesRead);
    // Nothing has been changed yet, so the same pass can be tried again later. If some bytes did
    // come, they are used.
    if (result == kNotReady && bytesRead == 0) return false;

    const uint32_t frames = bytesRead / bytesPerFrame;
    if (const Music* music = m_Codec->getMusic()) chunk.music = music->getTrackerPosition();
    convertToFloat(m_Pcm.data(), m_Wave.format, m_Wave.channels, frames,
                   chunk.samples.data() + chunk.frames * getMixChannelCount(), m_Fold);
    chunk.frames += frames;
    m_DecodeFrame += frames;
    // After a day, an endless stream runs out of numbers, but not of sound.
    if (m_DecodeFrame == CHIME_CODEC_WAVE_INFO::kEndless) m_DecodeFrame = 0;
    // A failure ends the pass too, which covers a file that holds less than it claims.
    chunk.endsPass = m_DecodeFrame == passEnd || (result != kOk && result != kNotReady);

    // The channel may start looping at any moment, so the next pass is always decoded if there can be one.
    chunk.isLast = chunk.endsPass && (m_DecodeFrame <= m_Wave.loopStart || m_Codec->seek(m_Wave.loopStart) != kOk);
    // The test for `isLast` has already moved the codec to the loop's start, and this brings the
    // count into line. A pass that never got beyond that start is the last, or an empty loop would
    // go round for ever.
    if (chunk.endsPass) m_DecodeFrame = m_Wave.loopStart;
    return true;
}

uint32_t Stream::Chunk::getFrame(uint32_t offset) const {
    const uint64_t frame = uint64_t{firstFrame} + offset;
    // Up to the end of the first pass, frames simply count on. With a first frame of 0 and a loop
    // from 100 to 599, offset 1200 wraps to 100 + 1100 % 500 = 200.
    if (frame <= uint64_t{loopEnd} + 1) return static_cast<uint32_t>(frame);
    return static_cast<uint32_t>(loopStart + (frame - loopStart) % (uint64_t{loopEnd} + 1 - loopStart));
}

/// Seeking again would drop what a user stream's creator has already handed over.
bool Stream::isAlreadyAt(uint32_t frame) const {
    // With no chunk read yet, slot 0 still holds the first one written. The caller holds the
    // mixer's lock, because `read` moves these counters.
    const bool isUnread = m_ChunksRead == 0 && m_ChunksWritten > 0 && m_ReadOffset == 0;
    // After `prepareOrder` the frames count from an order, so equal numbers would not mean the
    // same place.
    return loopsWholly() && isUnread && !m_CountsFromOrder && m_Ring[0].firstFrame == frame;
}

CHIME_RESULT Stream::prepareSeek(uint32_t frame) {
    return withDecoder([&] {
        {
            const std::scoped_lock mixerLock(*m_Mixer);
            if (isAlreadyAt(frame)) return kOk;
        }
        // The mixer is unlocked again, as this may wait on a file. If it fails, the ring keeps
        // what it had.
        CHIME_TRY(m_Codec->seek(frame));
        m_CountsFromOrder = false;
        refill(frame);
        return kOk;
    });
}

CHIME_RESULT Stream::prepareOrder(uint32_t order) {
    return withDecoder([&] {
        Music* music = m_Codec->getMusic();
        CHIME_TRY(music ? music->setOrder(order) : kUnsupportedFormat);
        m_CountsFromOrder = true;
        refill(0);
        return kOk;
    });
}

// The caller holds the decoder's lock and has already moved the codec to where `frame` counts
// from.
void Stream::refill(uint32_t frame) {
    m_DecodeFrame = frame;
    m_IsActive = true;
    {
        const std::scoped_lock mixerLock(*m_Mixer);
        // `read` uses these under the mixer's lock, so they are reset together. Decoding below
        // runs without it, so that mixing is not held up.
        m_ChunksWritten = m_ChunksRead = m_ReadOffset = 0;
        m_IsStarved = false;
        m_Splice = {};
    }
    // At the default size this is 6144 frames, or 128 ms at 48000 Hz. A chunk that is not ready is
    // left to the feeder.
    for (int i = 0; i < kChunksAfterSeek; ++i) decodeChunk();
}

uint32_t Stream::read(Playhead& playhead, float* output, uint32_t frames) {
    const int channels = getMixChannelCount();
    uint32_t done = 0;
    while (done < frames && m_ChunksRead != m_ChunksWritten) {
        const Chunk& chunk = m_Ring[m_ChunksRead % kChunkCount];
        const uint32_t count = std::min(frames - done, chunk.frames - m_ReadOffset);
        std::copy_n(chunk.samples.data() + m_ReadOffset * channels, count * channels, output + done * channels);
        if (count > 0) {
            // Joins after a gap, or after a jump back into the loop, are reported as cuts. The gap
            // is thereby settled, so the flag is cleared in the same step.
            const bool isCut = std::exchange(m_IsStarved, false) || (chunk.isCut && m_ReadOffset == 0);
            m_Splice.process(output + done * channels, count, channels, isCut);
        }
        done += count;
        m_ReadOffset += count;
        playhead.frame = chunk.getFrame(m_ReadOffset);
        playhead.music = chunk.music;
        if (m_ReadOffset < chunk.frames) break;

        // The chunk stays current, so later calls copy 0 frames and return 0. If looping is
        // switched on meanwhile and this chunk is not the last, they carry on with the next pass,
        // which is decoded in advance.
        if (chunk.isLast || (chunk.endsPass && !m_IsLooping)) return done;
        m_ReadOffset = 0;
        // Gives the slot back to the decoder, so `chunk` must not be used after this.
        ++m_ChunksRead;
    }
    if (done == frames) return frames;

    // The decoder is late, but the sound is not over. If 200 of 512 frames were there, the other
    // 312 are silent and the answer is still 512, as fewer would end the voice.
    std::fill(output + done * channels, output + frames * channels, 0.0f);
    const bool wasHeard = !m_Splice.isSilent();
    // Only the first gap after something audible is a cut. Silence before the first chunk, or a
    // gap that goes on, is not.
    m_Splice.process(output + done * channels, frames - done, channels, wasHeard && !m_IsStarved);
    m_IsStarved |= wasHeard;
    return frames;
}

}  // namespace Chime
