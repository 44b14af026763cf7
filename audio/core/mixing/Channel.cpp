/*
 * Turns the calls on a channel handle into changes of a voice that the mixer may be playing at the
 * same time, or may have given to another sound. Access to the voice goes through `withVoice`,
 * which takes the mixer's lock and compares serials before it runs the action. `withEmitter` adds
 * the check for 3D, and `changeEmitter` has the mixer place the voice again. Changes of position
 * go through `jump`, which lets go of the lock while the sound gets ready.
 */
#include "audio/core/mixing/Channel.h"

#include <cmath>
#include <optional>
#include <type_traits>

#include "audio/core/mixing/ChannelGroup.h"
#include "audio/core/mixing/Mixer.h"
#include "base/math/Scalar.h"

namespace Chime {
namespace {

constexpr float kFullCircle = 360;

CHIME_RESULT checkFinite(std::initializer_list<float> values) {
    return std::ranges::all_of(values, [](float value) { return std::isfinite(value); }) ? kOk : kInvalidFloat;
}

CHIME_RESULT checkFinite(const CHIME_VECTOR& vector) {
    return checkFinite({vector.x, vector.y, vector.z});
}

/// An action that cannot fail need not say so.
template <class Action, class Subject>
CHIME_RESULT run(Action& action, Subject& subject) {
    if constexpr (std::is_void_v<decltype(action(subject))>) {
        action(subject);
        return kOk;
    } else {
        return action(subject);
    }
}

}  // namespace

// A voice is used again for other sounds; the serial that it has now marks this one playing.
Channel::Channel(std::shared_ptr<Mixer> mixer, Voice& voice)
    : m_Mixer(std::move(mixer)), m_Voice(&voice), m_Serial(voice.getSerial()) {}

template <class Action>
CHIME_RESULT Channel::withVoice(Action action) const {
    // An empty handle has no mixer to lock either, so this comes first.
    if (!m_Voice) return kInvalidHandle;
    const std::scoped_lock lock(*m_Mixer);
    // Compared under the lock, so that the voice cannot change hands between the check and the
    // action.
    return m_Voice->getSerial() == m_Serial ? run(action, *m_Voice) : kInvalidHandle;
}

template <class Action>
CHIME_RESULT Channel::withEmitter(Action action) const {
    return withVoice([&](Voice& voice) { return voice.is3D() ? run(action, voice.settings.emitter) : kNeeds3D; });
}

template <class Action>
CHIME_RESULT Channel::changeEmitter(Action action) const {
    return withEmitter([&](Emitter& emitter) {
        action(emitter);
        m_Mixer->place(*m_Voice);
    });
}

bool Channel::isPlaying() const {
    // The action is empty: only the check of the handle counts.
    return withVoice([](Voice&) {}) == kOk;
}

CHIME_RESULT Channel::stop() const {
    return withVoice([](Voice& voice) { voice.stop(); });
}

CHIME_RESULT Channel::setPaused(bool paused) const {
    // Placed first, so that its first frames are heard where they belong.
    CHIME_TRY(withVoice([&](Voice& voice) { m_Mixer->place(voice); }));
    // The lock was let go in between, so the handle is checked again, and this step can still
    // answer `kInvalidHandle`.
    return withVoice([&](Voice& voice) { voice.settings.isPaused = paused; });
}

CHIME_RESULT Channel::getPaused(bool& paused) const {
    return withVoice([&](Voice& voice) { paused = voice.settings.isPaused; });
}

CHIME_RESULT Channel::setDelay(uint64_t startClock) const {
    return withVoice([&](Voice& voice) { voice.settings.startClock = startClock; });
}

CHIME_RESULT Channel::getDelay(uint64_t& startClock) const {
    return withVoice([&](Voice& voice) { startClock = voice.settings.startClock; });
}

CHIME_RESULT Channel::setEnd(uint64_t endClock) const {
    return withVoice([&](Voice& voice) { voice.endAt(endClock); });
}

CHIME_RESULT Channel::setPosition(uint32_t position, TimeUnit unit) const {
    Sound* sound = nullptr;
    CHIME_TRY(withVoice([&](Voice& voice) { sound = voice.getSound(); }));
    if (isTrackerUnit(unit)) {
        if (unit != kTimeOrder) return kUnsupportedFormat;
        // An order is not turned into a frame: the sound prepares itself for it, and the voice
        // goes on at frame 0.
        return jump(0, [&] { return sound->prepareOrder(position); });
    }
    const uint32_t frame = sound->toFrames(position, unit);
    // Frame 0 is let through even if the length is 0. Of 48000 frames, 47999 is the last that can
    // be set, and 48000 gets `kInvalidPosition`.
    if (frame != 0 && frame >= sound->getLength(kTimeFrames)) return kInvalidPosition;
    return jump(frame, [&] { return sound->prepareSeek(frame); });
}

template <class Prepare>
CHIME_RESULT Channel::jump(uint32_t frame, Prepare prepare) const {
    // The mixer must not hear the sound while it gets ready.
    CHIME_TRY(withVoice([&](Voice& voice) { voice.holdForJump(true); }));
    const CHIME_RESULT result = prepare();
    // The hold is lifted even when `prepare` has failed; the voice is then not sent anywhere. If
    // the handle has gone stale in the meantime, the caller gets `kInvalidHandle` and not
    // `result`.
    CHIME_TRY(withVoice([&](Voice& voice) {
        voice.holdForJump(false);
        if (result == kOk) voice.jumpTo(frame);
    }));
    return result;
}

CHIME_RESULT Channel::getPosition(uint32_t& position, TimeUnit unit) const {
    return withVoice([&](Voice& voice) {
        const Sound& sound = *voice.getSound();
        // Refused before `position` is written, so that a failure leaves it as it was.
        if (isTrackerUnit(unit) && !sound.isMusic()) return kUnsupportedFormat;
        position =
            isTrackerUnit(unit) ? voice.getMusicPosition().get(unit) : sound.fromFrames(voice.getPosition(), unit);
        return kOk;
    });
}

CHIME_RESULT Channel::setMode(CHIME_MODE mode) const {
    // Noted under the lock but acted on after it, since `setPosition` takes the lock itself and
    // must not hold it while the sound gets ready.
    std::optional<uint32_t> refillFrame;
    CHIME_TRY(withVoice([&](Voice& voice) {
        // The voice's mode is compared before and after the change, instead of with `mode`, which
        // need not hold any loop bits.
        const CHIME_MODE oldMode = voice.getMode();
        voice.setMode(mode);
        // A stream may already have decoded past the end of an inner loop, or round it.
        const bool changesLoop = (oldMode ^ voice.getMode()) & kLoopModes;
        if (changesLoop && (oldMode & kModeStream) && !voice.getSound()->loopsWholly())
            refillFrame = voice.getPosition();
        m_Mixer->place(voice);
    }));
    if (refillFrame) setPosition(*refillFrame, kTimeFrames);
    return kOk;
}

CHIME_RESULT Channel::setChannelGroup(ChannelGroup& group) const {
    // An empty handle skips this test, having no mixer, and is refused by `withVoice`.
    if (m_Mixer && !group.belongsTo(*m_Mixer)) return kInvalidHandle;
    return withVoice([&](Voice& voice) {
        // Must come before `addVoice`, which points the voice's `fadeOuts` at the new group. A
        // voice that the group already holds is not silenced.
        if (!group.holds(voice)) voice.fallSilent();
        group.addVoice(voice);
    });
}

CHIME_RESULT Channel::addDSP(DSP& effect) const {
    if (m_Mixer && !effect.belongsTo(*m_Mixer)) return kInvalidHandle;
    return withVoice([&](Voice& voice) { voice.effects.add(effect); });
}

CHIME_RESULT Channel::setLowpassCutoff(float cutoff) const {
    return withVoice(
        [&](Voice& voice) { return voice.lowpass ? voice.lowpass->setParameter(0, cutoff) : kNeedsInitFlag; });
}

CHIME_RESULT Channel::setVolume(float volume) const {
    CHIME_TRY(checkFinite({volume}));
    return withVoice([&](Voice& voice) { voice.settings.volume = vexil::Clamp01(volume); });
}

CHIME_RESULT Channel::setFrequency(float frequency) const {
    CHIME_TRY(checkFinite({frequency}));
    return withVoice([&](Voice& voice) {
        // For a stream, -44100 becomes 0, while a sample keeps it and plays backwards.
        const bool canReverse = !(voice.getMode() & kModeStream);
        voice.settings.frequency = canReverse ? frequency : std::max(frequency, 0.0f);
    });
}

CHIME_RESULT Channel::setMute(bool mute) const {
    return withVoice([&](Voice& voice) { voice.settings.isMuted = mute; });
}

CHIME_RESULT Channel::getMute(bool& mute) const {
    return withVoice([&](Voice& voice) { mute = voice.settings.isMuted; });
}

CHIME_RESULT Channel::setPan(float pan) const {
    // A NaN would come through the clamp below, as it compares false with both limits.
    CHIME_TRY(checkFinite({pan}));
    return withVoice([&](Voice& voice) { voice.settings.pan = std::clamp(pan, -1.0f, 1.0f); });
}

CHIME_RESULT Channel::getPan(float& pan) const {
    return withVoice([&](Voice& voice) { pan = voice.settings.pan; });
}

CHIME_RESULT Channel::setPriority(int priority) const {
    // 300 becomes 255, among the first to be taken, and -5 becomes 0.
    return withVoice([&](Voice& voice) { voice.settings.priority = std::clamp(priority, 0, kLeastPriority); });
}

CHIME_RESULT Channel::getPriority(int& priority) const {
    return withVoice([&](Voice& voice) { priority = voice.settings.priority; });
}

CHIME_RESULT Channel::setUserData(uintptr_t userData) const {
    return withVoice([&](Voice& voice) { voice.settings.userData = userData; });
}

CHIME_RESULT Channel::getUserData(uintptr_t& userData) const {
    return withVoice([&](Voice& voice) { userData = voice.settings.userData; });
}

CHIME_RESULT Channel::set3DAttributes(const CHIME_VECTOR& position, const CHIME_VECTOR* velocity) const {
    CHIME_TRY(checkFinite(position));
    // Both vectors are checked before either is stored, so a bad velocity does not leave a new
    // position behind.
    if (velocity) CHIME_TRY(checkFinite(*velocity));
    return changeEmitter([&](Emitter& emitter) {
        emitter.position = position;
        if (velocity) emitter.velocity = *velocity;
    });
}

CHIME_RESULT Channel::set3DMinMaxDistance(float minDistance, float maxDistance) const {
    // The negation catches a NaN too, since ordering comparisons with it are false. Equal
    // distances pass.
    if (!(0 <= minDistance && minDistance <= maxDistance)) return kInvalidParameter;
    return changeEmitter([&](Emitter& emitter) {
        emitter.minDistance = minDistance;
        emitter.maxDistance = maxDistance;
    });
}

CHIME_RESULT Channel::get3DMinMaxDistance(float& minDistance, float& maxDistance) const {
    return withEmitter([&](Emitter& emitter) {
        minDistance = emitter.minDistance;
        maxDistance = emitter.maxDistance;
    });
}

CHIME_RESULT Channel::set3DDopplerLevel(float level) const {
    CHIME_TRY(checkFinite({level}));
    return changeEmitter([&](Emitter& emitter) { emitter.dopplerLevel = std::clamp(level, 0.0f, kMaxDopplerLevel); });
}

CHIME_RESULT Channel::get3DDopplerLevel(float& level) const {
    return withEmitter([&](Emitter& emitter) { level = emitter.dopplerLevel; });
}

CHIME_RESULT Channel::set3DConeSettings(const Cone& cone) const {
    CHIME_TRY(checkFinite({cone.insideAngle, cone.outsideAngle, cone.outsideVolume}));
    // Equal angles pass. The angles are stored as given; only the volume is clamped.
    if (cone.insideAngle > cone.outsideAngle) return kInvalidParameter;
    return changeEmitter([&](Emitter& emitter) {
        emitter.cone = {cone.insideAngle, cone.outsideAngle, vexil::Clamp01(cone.outsideVolume)};
    });
}

CHIME_RESULT Channel::get3DConeSettings(Cone& cone) const {
    return withEmitter([&](Emitter& emitter) { cone = emitter.cone; });
}

CHIME_RESULT Channel::set3DConeOrientation(const CHIME_VECTOR& orientation) const {
    CHIME_TRY(checkFinite(orientation));
    // Stored as given, without being brought to length 1 here.
    return changeEmitter([&](Emitter& emitter) { emitter.coneOrientation = orientation; });
}

CHIME_RESULT Channel::set3DPanLevel(float level) const {
    CHIME_TRY(checkFinite({level}));
    return changeEmitter([&](Emitter& emitter) { emitter.panLevel = vexil::Clamp01(level); });
}

CHIME_RESULT Channel::set3DSpread(float degrees) const {
    CHIME_TRY(checkFinite({degrees}));
    // 400 becomes 360 and -10 becomes 0.
    return changeEmitter([&](Emitter& emitter) { emitter.spread = std::clamp(degrees, 0.0f, kFullCircle); });
}

}  // namespace Chime
