/*
 * Holds what the kinds of sound have in common: the wave description, the loop, the sync points
 * and the conversion between time units. Construction brings the loop and the sync points into a
 * consistent state, and later changes keep them so. Calls about tracker music go through
 * `lockMusic`, which hands out the music together with its lock, or null for a sound that has
 * none.
 */
#include "audio/core/sounds/Sound.h"

#include <cmath>

#include "audio/core/mixing/Mixer.h"

namespace Chime {
namespace {

constexpr int kImaAdpcmBits = 4;
constexpr uint64_t kMillisecondsPerSecond = 1000;

// Conversions can exceed 32 bits, and a capped answer is less misleading than one that has wrapped
// around.
uint32_t saturate(uint64_t value) {
    return static_cast<uint32_t>(std::min<uint64_t>(value, UINT32_MAX));
}

}  // namespace

// The fold is computed from `m_Wave`, not from the moved-from origin, so `m_Wave` must stay
// declared before `m_Fold` and `m_Mode`.
Sound::Sound(Origin origin)
    : m_Mixer(std::move(origin.mixer)),
      m_Wave(std::move(origin.wave)),
      m_Fold(getStereoFold(m_Wave.channels, m_Wave.channelMask)),
      m_Type(origin.type),
      // The creator's word on looping goes before the file's.
      m_Mode(origin.mode & kLoopModes ? origin.mode : changeMode(origin.mode | kModeLoopOff, m_Wave.mode)),
      m_UserData(origin.userData),
      m_SyncPoints(std::move(origin.syncPoints)),
      m_Tags(std::move(origin.tags)) {
    // The length stays the same here; the call is for its repair of the loop.
    truncate(m_Wave.lengthInFrames);
    renumberSyncPoints();
}

void Sound::truncate(uint32_t frames) {
    m_Wave.lengthInFrames = frames;
    const uint32_t lastFrame = std::max(frames, 1u) - 1;
    m_Wave.loopEnd = std::min(m_Wave.loopEnd, lastFrame);
    // An empty or one-frame loop counts as none and becomes the whole sound. With 1000 frames, a
    // loop of 200 to 1500 is cut to 200 to 999, while 0 to 0 becomes 0 to 999.
    if (m_Wave.loopStart >= m_Wave.loopEnd) {
        m_Wave.loopStart = 0;
        m_Wave.loopEnd = lastFrame;
    }
}

void Sound::stopChannels() {
    m_Mixer->stopVoicesOf(*this);
}

int Sound::getBitsPerSample() const {
    return m_Wave.format == CHIME_SOUND_FORMAT::kImaAdpcm ? kImaAdpcmBits : 8 * getBytesPerSample(m_Wave.format);
}

uint32_t Sound::getLength(TimeUnit unit) const {
    if (isTrackerUnit(unit)) {
        // The lock lives in the binding until the return, so the music cannot change while its
        // length is read.
        const auto [music, lock] = lockMusic();
        return music ? music->getTrackerLength().get(unit) : 0;
    }
    return m_Wave.lengthInFrames == CHIME_CODEC_WAVE_INFO::kEndless ? UINT32_MAX
                                                                    : fromFrames(m_Wave.lengthInFrames, unit);
}

uint32_t Sound::fromFrames(uint32_t frames, TimeUnit unit) const {
    switch (unit) {
        // The product needs 64 bits: in 32 it would overflow after some 97 seconds at 44100 Hz.
        case kTimeMilliseconds: return saturate(uint64_t{frames} * kMillisecondsPerSecond / m_Wave.frequency);
        case kTimePcmBytes: return saturate(uint64_t{frames} * m_Wave.channels * getBitsPerSample() / 8);
        case kTimeRawBytes:
            // Assumes an even spread of the encoded bytes over the frames, so the result is an
            // estimate where the bit rate varies. A length of 0 divides by 1.
            return saturate(uint64_t{frames} * m_Wave.lengthInBytes / std::max(m_Wave.lengthInFrames, 1u));
        default: return frames;
    }
}

uint32_t Sound::toFrames(uint32_t time, TimeUnit unit) const {
    switch (unit) {
        // Rounds down, as does the way back, so a round trip may lose a little: at 44100 Hz, frame
        // 1 is 0 ms, which is frame 0 again.
        case kTimeMilliseconds: return saturate(uint64_t{time} * m_Wave.frequency / kMillisecondsPerSecond);
        case kTimePcmBytes: return saturate(uint64_t{time} * 8 / (m_Wave.channels * getBitsPerSample()));
        case kTimeRawBytes:
            return saturate(uint64_t{time} * m_Wave.lengthInFrames / std::max(m_Wave.lengthInBytes, 1u));
        default: return time;
    }
}

CHIME_RESULT Sound::setLoopPoints(uint32_t start, uint32_t end) {
    // Both ends are inclusive, so a loop of one frame is accepted here.
    if (start > end || end >= m_Wave.lengthInFrames) return kInvalidParameter;
    // Whoever holds the mixer's lock sees both ends change together.
    const std::scoped_lock lock(*m_Mixer);
    m_Wave.loopStart = start;
    m_Wave.loopEnd = end;
    return kOk;
}

CHIME_RESULT Sound::getMusicChannelCount(int& count) const {
    const auto [music, lock] = lockMusic();
    if (!music) return kUnsupportedFormat;
    count = music->getChannelCount();
    return kOk;
}

CHIME_RESULT Sound::setMusicChannelVolume(int index, float volume) {
    const auto [music, lock] = lockMusic();
    return music ? music->setChannelVolume(index, volume) : kUnsupportedFormat;
}

CHIME_RESULT Sound::getMusicChannelVolume(int index, float& volume) const {
    const auto [music, lock] = lockMusic();
    return music ? music->getChannelVolume(index, volume) : kUnsupportedFormat;
}

CHIME_RESULT Sound::setMusicSpeed(float scale) {
    // Checked before the music is looked up, so a NaN gives this answer for any sound.
    if (!std::isfinite(scale)) return kInvalidFloat;
    const auto [music, lock] = lockMusic();
    if (!music) return kUnsupportedFormat;
    music->setTempoScale(scale);
    return kOk;
}

CHIME_RESULT Sound::getMusicSpeed(float& scale) const {
    const auto [music, lock] = lockMusic();
    if (!music) return kUnsupportedFormat;
    scale = music->getTempoScale();
    return kOk;
}

void Sound::addSyncPoint(SyncPoint point) {
    m_SyncPoints.push_back(std::move(point));
    // Points behind the new one get new numbers, so an index kept from before may now mean another
    // point.
    renumberSyncPoints();
}

void Sound::renumberSyncPoints() {
    // Points at the same offset stay in the order they were added. Offsets 500, 100, 500 end up as
    // 100, 500, 500, with the two at 500 numbered 1 and 2 in their old order.
    std::ranges::stable_sort(m_SyncPoints, {}, &SyncPoint::offset);
    for (uint16_t index = 0; SyncPoint & point : m_SyncPoints) point.index = index++;
}

}  // namespace Chime
