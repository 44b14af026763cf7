/*
 * Holds a sound in memory and delivers stretches of it as floats to any playhead. `read` asks
 * `findRun` how far the playhead can go before it must wrap, turn or stop, has `fetch` convert
 * that stretch in forward order, and flips it for backward play. The compressed kind replaces the
 * size calculations and `fetch`, and keeps its decoded block in the playhead, so channels that
 * share a sample do not disturb each other.
 */
#include "audio/core/sounds/Sample.h"

#include "audio/core/MemoryTracker.h"
#include "audio/core/mixing/Mixer.h"
#include "audio/core/sounds/Codec.h"
#include "audio/core/sounds/ImaAdpcm.h"

namespace Chime {
namespace {

constexpr uint32_t kFramesPerLoadStep = 1 << 20;

bool isGoingBackwards(const Playhead& playhead) {
    // A reversed sound on its way back from a bounce runs forwards again, so the two flags cancel
    // out.
    return playhead.isReversed != playhead.isReturning;
}

void reverseFrames(float* samples, uint32_t frames, int channels) {
    // This flips the channels within each frame too: L0 R0 L1 R1 becomes R1 L1 R0 L0. The swaps
    // below put left and right back in order.
    std::reverse(samples, samples + frames * channels);
    if (channels == 1) return;
    for (uint32_t frame = 0; frame < frames; ++frame) std::swap(samples[2 * frame], samples[2 * frame + 1]);
}

}  // namespace

CHIME_RESULT Sample::load(Codec& codec) {
    // The length comes from a header, so memory is taken only as the samples really arrive.
    const uint64_t expectedSize = getBytesOfFrames(m_Wave.lengthInFrames);
    CHIME_RESULT result = kOk;
    while (result == kOk && m_Data.size() < expectedSize) {
        const size_t filled = m_Data.size();
        const auto step = static_cast<uint32_t>(std::min(getBytesOfFrames(kFramesPerLoadStep), expectedSize - filled));
        uint32_t bytesRead = 0;
        // No more than it will hold, or all of a long piece would be copied once again at the end.
        if (filled + step > m_Data.capacity()) m_Data.reserve(std::min(2 * (filled + step), expectedSize));
        m_Data.resize(filled + step);
        result = codec.readBuffered(m_Data.data() + filled, step, bytesRead);
        // Drops the part that was not filled, so that the size counts just the bytes that arrived,
        // even when the read failed.
        m_Data.resize(filled + bytesRead);
    }
    if (result != kOk && result != kEndOfFile) return result;

    m_Data.shrink_to_fit();
    // An incomplete last frame or block does not count. The header's length still limits the
    // result, since a last compressed block may hold more: 1000 frames in blocks of 505 take two
    // blocks, which have room for 1010.
    truncate(static_cast<uint32_t>(std::min<uint64_t>(getFramesInBytes(m_Data.size()), m_Wave.lengthInFrames)));
    return kOk;
}

void Sample::allocate() {
    m_Data.assign(getBytesOfFrames(m_Wave.lengthInFrames), 0);
}

void Sample::getMemoryUsed(MemoryTracker& tracker) const {
    tracker.add(this, MemoryTracker::kSamples, m_Data.capacity());
}

CHIME_RESULT Sample::lock(uint32_t offset, uint32_t size, std::span<uint8_t>& bytes) {
    if (m_Borrowed) return kBadCommand;
    if (offset > m_Data.size()) return kInvalidParameter;
    // The lock covers the flag and is released on return. After that, `read` stays off the bytes
    // because the flag is set.
    const std::scoped_lock lock(*m_Mixer);
    if (m_IsLocked) return kAlreadyLocked;
    m_IsLocked = true;
    // Of 1000 bytes, 400 at offset 900 come out as 100, and an offset of 1000 gives an empty span.
    bytes = std::span(m_Data).subspan(offset, std::min<size_t>(size, m_Data.size() - offset));
    return kOk;
}

void Sample::unlock() {
    const std::scoped_lock lock(*m_Mixer);
    m_IsLocked = false;
}

uint32_t Sample::findRun(Playhead& playhead) const {
    const bool bounces = (playhead.mode & kModeLoopBidirectional) != 0;
    const bool loops = bounces || (playhead.mode & kModeLoop);
    const int64_t first = loops ? m_Wave.loopStart : 0;
    // Both ends are inclusive: `loopEnd` is the last frame that is played.
    const int64_t last = loops ? m_Wave.loopEnd : int64_t{m_Wave.lengthInFrames} - 1;
    if (m_Wave.lengthInFrames == 0) return 0;

    const bool wasGoingBackwards = isGoingBackwards(playhead);
    if (wasGoingBackwards ? playhead.frame < first : playhead.frame > last) {
        if (!loops) return 0;
        if (bounces) playhead.isReturning = !playhead.isReturning;
        // With a loop from 10 to 19, a playhead that has reached 20 goes to 10, or when bouncing
        // to 19, which is thus heard twice. Either way the new run is 10 frames.
        playhead.frame = isGoingBackwards(playhead) ? last : first;
    }

    // A change of direction can find the playhead one step outside the sound.
    playhead.frame = std::clamp<int64_t>(playhead.frame, 0, m_Wave.lengthInFrames - 1);
    // The playhead's own frame counts, hence the 1. Going forwards from 0 into a loop that ends at
    // 19, the run is 20, so what comes before the loop is played once.
    return static_cast<uint32_t>(1 + (isGoingBackwards(playhead) ? playhead.frame - first : last - playhead.frame));
}

bool Sample::hasLeftLoop(const Playhead& playhead) const {
    if (!(playhead.mode & (kModeLoop | kModeLoopBidirectional))) return false;
    // One step outside, it has come to the end of a pass.
    return isGoingBackwards(playhead) ? playhead.frame + 1 < m_Wave.loopStart
                                      : playhead.frame > int64_t{m_Wave.loopEnd} + 1;
}

uint32_t Sample::read(Playhead& playhead, float* output, uint32_t frames) {
    const int channels = getMixChannelCount();
    uint32_t done = 0;
    while (done < frames) {
        const uint32_t run = std::min(findRun(playhead), frames - done);
        // The sound is over or empty, and the caller gets fewer frames than it asked for.
        if (run == 0) break;

        const bool backwards = isGoingBackwards(playhead);
        float* destination = output + done * channels;
        // The playhead moves on through the silence, so playback keeps its timing while the bytes
        // are locked.
        if (m_IsLocked) {
            std::fill_n(destination, run * channels, 0.0f);
        } else {
            // Going backwards from frame 19 with a run of 5, this fetches 15 to 19, which are then
            // reversed. The playhead ends at 14.
            fetch(playhead, static_cast<uint32_t>(backwards ? playhead.frame + 1 - run : playhead.frame), run,
                  destination);
        }
        if (backwards) reverseFrames(destination, run, channels);
        playhead.frame += backwards ? -int64_t{run} : run;
        done += run;
    }
    return done;
}

void Sample::fetch(Playhead&, uint32_t firstFrame, uint32_t frames, float* output) const {
    const uint8_t* data = m_Borrowed ? m_Borrowed : m_Data.data();
    convertToFloat(data + getBytesOfFrames(firstFrame), m_Wave.format, m_Wave.channels, frames, output, m_Fold);
}

void CompressedSample::attach(Playhead& playhead) {
    playhead.decodedBlock.resize(m_Wave.framesPerBlock * m_Wave.channels);
    // Nothing counts as decoded yet, so the first `fetch` cannot take old contents of the buffer
    // for a block of this sound.
    playhead.decodedBlockIndex = Playhead::kNoBlock;
}

uint64_t CompressedSample::getBytesOfFrames(uint64_t frames) const {
    // Rounds up to whole blocks, as a block cannot be decoded in part: at 505 frames per block,
    // 506 frames take two. The reverse below rounds down, so a block that is cut short is left
    // out.
    return (frames + m_Wave.framesPerBlock - 1) / m_Wave.framesPerBlock * m_Wave.blockAlign;
}

uint64_t CompressedSample::getFramesInBytes(uint64_t bytes) const {
    return bytes / m_Wave.blockAlign * m_Wave.framesPerBlock;
}

void CompressedSample::fetch(Playhead& playhead, uint32_t firstFrame, uint32_t frames, float* output) const {
    const int channels = m_Wave.channels;
    std::vector<int16_t>& decoded = playhead.decodedBlock;
    for (uint32_t frame = firstFrame; frame < firstFrame + frames;) {
        const uint32_t blockIndex = frame / m_Wave.framesPerBlock;
        if (playhead.decodedBlockIndex != blockIndex) {
            // Set before decoding, so a corrupt block is tried once and its silence is then reused
            // like any other block.
            playhead.decodedBlockIndex = blockIndex;
            const uint8_t* block = m_Data.data() + size_t{blockIndex} * m_Wave.blockAlign;
            if (decodeImaBlock(block, channels, m_Wave.framesPerBlock, decoded.data()) != kOk) {
                // Decoding may have written some channels before it met a bad header, so the whole
                // block is cleared.
                std::ranges::fill(decoded, 0);
            }
        }
        const uint32_t offset = frame % m_Wave.framesPerBlock;
        // With 505 frames per block, 100 frames from 450 on come as 55 from the first block and 45
        // from the next.
        const uint32_t count = std::min(m_Wave.framesPerBlock - offset, firstFrame + frames - frame);
        convertToFloat(&decoded[offset * channels], CHIME_SOUND_FORMAT::kPcm16, channels, count,
                       output + (frame - firstFrame) * channels);
        frame += count;
    }
}

}  // namespace Chime
