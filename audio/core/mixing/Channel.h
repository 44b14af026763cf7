#pragma once

#include <memory>

#include "audio/core/mixing/Spatializer.h"
#include "audio/core/sounds/SoundTypes.h"

namespace Chime {

class ChannelGroup;
class DSP;
class Mixer;
class Voice;

/// A handle to one playing of a sound. It may be copied and kept for good: once the sound has ended, or its voice has
/// been taken for another, every call answers `kInvalidHandle` and changes nothing, as on an empty handle.
///
/// The 3D calls answer `kNeeds3D` on a 2D channel. Numbers that are not finite get `kInvalidFloat`; others that are out
/// of range are clamped. A call that fails leaves its results untouched.
class Channel {
public:
    static constexpr int kLeastPriority = 255;
    static constexpr float kMaxDopplerLevel = 5;

    Channel() = default;
    Channel(std::shared_ptr<Mixer> mixer, Voice& voice);

    /// False for an empty handle only; see `isPlaying`.
    explicit operator bool() const { return m_Voice != nullptr; }
    /// Whether the handle is still good. A paused channel counts as playing.
    bool isPlaying() const;

    CHIME_RESULT stop() const;
    CHIME_RESULT setPaused(bool paused) const;
    CHIME_RESULT getPaused(bool& paused) const;
    /// Holds the channel back until the mixer's clock reaches `startClock`, to the frame. At a frequency of 0 and in a
    /// paused group this start draws no nearer. While only the channel is paused it does, so that several can be made
    /// ready for one clock.
    CHIME_RESULT setDelay(uint64_t startClock) const;
    CHIME_RESULT getDelay(uint64_t& startClock) const;
    /// Lets the channel sound as it does now, whatever else is set from here on, until the mixer's clock reaches
    /// `endClock`, to the frame, so that another can take over there. What would not have begun by then stops at once.
    CHIME_RESULT setEnd(uint64_t endClock) const;
    /// Of the units of tracker music, only the order can be set.
    CHIME_RESULT setPosition(uint32_t position, TimeUnit unit) const;
    CHIME_RESULT getPosition(uint32_t& position, TimeUnit unit = kTimeFrames) const;
    /// Changes the loop bits and the 2D or 3D bit, where `mode` has any.
    CHIME_RESULT setMode(CHIME_MODE mode) const;
    CHIME_RESULT setChannelGroup(ChannelGroup& group) const;
    /// Takes an effect from wherever it is, and puts it behind those that the channel has. It hears the sound before
    /// volume and pan, and only until that ends: a tail that is to ring on belongs in a group.
    CHIME_RESULT addDSP(DSP& effect) const;
    /// In hertz; at first the filter is wide open. `kNeedsInitFlag` unless the system gives each channel a lowpass.
    CHIME_RESULT setLowpassCutoff(float cutoff) const;

    /// From 0 to 1.
    CHIME_RESULT setVolume(float volume) const;
    /// In hertz, up to 16 times the output rate. 0 stands still. A sample plays backwards at a negative frequency; a
    /// stream cannot, and stands still.
    CHIME_RESULT setFrequency(float frequency) const;
    CHIME_RESULT setMute(bool mute) const;
    CHIME_RESULT getMute(bool& mute) const;
    /// From -1, left, to 1, right.
    CHIME_RESULT setPan(float pan) const;
    CHIME_RESULT getPan(float& pan) const;
    /// When voices run out, those with the highest number are taken first.
    CHIME_RESULT setPriority(int priority) const;
    CHIME_RESULT getPriority(int& priority) const;
    CHIME_RESULT setUserData(uintptr_t userData) const;
    CHIME_RESULT getUserData(uintptr_t& userData) const;

    // See `Emitter` for the meaning of the 3D settings.

    /// A null `velocity` keeps the present one.
    CHIME_RESULT set3DAttributes(const CHIME_VECTOR& position, const CHIME_VECTOR* velocity) const;
    CHIME_RESULT set3DMinMaxDistance(float minDistance, float maxDistance) const;
    CHIME_RESULT get3DMinMaxDistance(float& minDistance, float& maxDistance) const;
    CHIME_RESULT set3DDopplerLevel(float level) const;
    CHIME_RESULT get3DDopplerLevel(float& level) const;
    CHIME_RESULT set3DConeSettings(const Cone& cone) const;
    CHIME_RESULT get3DConeSettings(Cone& cone) const;
    CHIME_RESULT set3DConeOrientation(const CHIME_VECTOR& orientation) const;
    CHIME_RESULT set3DPanLevel(float level) const;
    CHIME_RESULT set3DSpread(float degrees) const;

private:
    /// Goes on at `frame` once `prepare` has seen to it that the sound can.
    template <class Prepare>
    CHIME_RESULT jump(uint32_t frame, Prepare prepare) const;
    /// Runs `action` on the voice, under the mixer's lock.
    template <class Action>
    CHIME_RESULT withVoice(Action action) const;
    template <class Action>
    CHIME_RESULT withEmitter(Action action) const;
    /// Also places the voice anew.
    template <class Action>
    CHIME_RESULT changeEmitter(Action action) const;

    std::shared_ptr<Mixer> m_Mixer;
    Voice* m_Voice = nullptr;
    uint64_t m_Serial = 0;
};

/// Gives a channel's gain at a distance from the listener; the mixer clamps it to between 0 and 1. It is called on the
/// thread that updates the system or changes the channel, while the mixer runs on. It is not called within
/// `System::lockDSP`: a change made there keeps the last gain until the next update.
using RolloffCallback = float (*)(const Channel& channel, float distance);

}  // namespace Chime
