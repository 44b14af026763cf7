/*
 * Plays sounds for a game object: one main channel for the source's clip, and any number of
 * one-shots beside it. Play prepares the main channel and puts the source on the manager's
 * schedule, and StartScheduled later sets the start time and lets it sound; one-shots skip the
 * schedule. m_State tells a stopped source from one that waits to play on awake, is held or is
 * playing, and the pause, resume and activation paths depend on it. Setters store a value and pass
 * it to live channels, while pitch waits for Retune. All channels run through a wet or a dry
 * group, made on first use and dropped with the channels.
 */
#include "engine/audio/AudioSource.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "audio/System.h"
#include "base/Log.h"
#include "base/math/Scalar.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioLowPassFilter.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioResultText.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/DelayedCallManager.h"

namespace vexil {
namespace {

using Chime::Channel;

constexpr float kMaxPitch = 3;
// Keeps the logarithmic rolloff from dividing by zero at the source itself.
constexpr float kLeastDistance = 0.000001f;
constexpr float kDegreesPerTurn = 360;
/// In seconds: long overdue, so that the sound starts before anything else that is due.
constexpr float kPlayOnAwakeDelay = -10;

// One key with flat slopes gives the same value at any distance.
void SetConstant(AnimationCurve& curve, float value) {
    const Keyframe key{0, value, 0, 0};
    curve.Assign({&key, 1});
}

/// A constant must lie between 0 and 1, and no keys at all mean 1.
void RepairLevelCurve(AnimationCurve& curve) {
    // A lone key of 1.7 becomes 1. Curves with two or more keys pass unchanged, whatever their
    // values.
    if (curve.GetKeyCount() <= 1) SetConstant(curve, curve.GetKeyCount() == 0 ? 1 : Clamp01(curve.GetKeys()[0].value));
}

void End(const Channel& channel) {
    if (channel.isPlaying()) GetAudioManager().EndChannel(channel);
}

}  // namespace

void AudioSource::InitializeClass() {
    // A filter that is added while the source has its groups is moved to the wet group at once.
    RegisterMessageMethod<AudioSource, &AudioSource::ApplyFilters>(messages::kOnDidAddComponent);
}

AudioSource::AudioSource() {
    Reset();
}

// Channels carry a pointer to this source as user data, so they must end before it goes, or
// FromChannel would hand out a dangling pointer.
AudioSource::~AudioSource() {
    ReleaseChannels();
}

// Align follows each run of flags, so a new flag belongs before the Align of its run. The cone is
// not stored.
template <class TransferFunction>
void AudioSource::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_AudioClip, "m_audioClip", kMetaKeepOnRemap);
    transfer.Transfer(m_Settings.playOnAwake, "m_PlayOnAwake", kMetaSimple);
    transfer.Align();
    transfer.Transfer(m_Settings.volume, "m_Volume");
    transfer.Transfer(m_Settings.pitch, "m_Pitch");
    transfer.Transfer(m_Settings.loop, "Loop");
    transfer.Transfer(m_Settings.mute, "Mute");
    transfer.Align();
    transfer.Transfer(m_Settings.priority, "Priority");
    transfer.Transfer(m_Settings.dopplerLevel, "DopplerLevel");
    transfer.Transfer(m_Settings.minDistance, "MinDistance");
    transfer.Transfer(m_Settings.maxDistance, "MaxDistance");
    transfer.Transfer(m_Settings.pan, "Pan2D");
    transfer.TransferAs(m_Settings.rolloffMode, "rolloffMode", "SInt32");
    transfer.Transfer(m_Settings.bypassEffects, "BypassEffects");
    transfer.Align();
    transfer.Transfer(m_RolloffCurve, "rolloffCustomCurve");
    transfer.Transfer(m_PanLevelCurve, "panLevelCustomCurve");
    transfer.Transfer(m_SpreadCurve, "spreadCustomCurve");
    // One-shots exist only at run time. Their clips are visited when references are remapped and
    // are left out of every other transfer.
    if constexpr (TransferFunction::kIsRemapping) {
        for (OneShot& oneShot : m_OneShots) transfer.Transfer(oneShot.clip, "clip");
    }
}
VEXIL_DEFINE_TRANSFER(AudioSource)

void AudioSource::Reset() {
    // Changes the fields alone; channels that already sound learn of it through ApplyParameters.
    m_Settings = {};
    SetConstant(m_PanLevelCurve, 1);
    SetConstant(m_SpreadCurve, 0);
}

void AudioSource::CheckConsistency() {
    // Clamped here because SetPitch limits only user streams. The other values go through their
    // setters, which hold the limits.
    m_Settings.pitch = std::clamp(m_Settings.pitch, -kMaxPitch, kMaxPitch);
    SetVolume(m_Settings.volume);
    SetPriority(m_Settings.priority);
    SetDopplerLevel(m_Settings.dopplerLevel);
    SetDistances(m_Settings.minDistance, m_Settings.maxDistance);
    RepairLevelCurve(m_PanLevelCurve);
    RepairLevelCurve(m_SpreadCurve);
}

void AudioSource::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // Switched off as well as stopped, it plays when it is switched on.
    if (m_State == State::kStopped && !IsAddedToManager()) m_State = State::kWaiting;
    // Channels may already be sounding when new data arrives, so each setting is passed on again.
    ApplyParameters();
    if (IsActive() && mode != AwakeMode::kDefault) ResetVelocity();
}

void AudioSource::Deactivate(DeactivateOperation operation) {
    // A source that survives a level load plays on through it.
    if (operation == DeactivateOperation::kLevelLoad) return;
    // Leaving the manager ends the channels and sets the state to waiting, so that the source can
    // play on awake again when it returns.
    Super::Deactivate(operation);
    RemoveFromManager();
}

void AudioSource::AddToManager() {
    // A script that awakens first may have played or stopped it.
    if (m_State == State::kStopped || m_Channel.isPlaying()) return;
    m_State = State::kWaiting;
    // The start is put off rather than made here, so that scripts can still play or stop the
    // source first. The callback therefore checks the state again.
    GetDelayedCallManager().ScheduleCall(PlayOnAwakeCallback, this, kPlayOnAwakeDelay, nullptr, 0, nullptr,
                                         kCallAfterUpdate | kCallAtFrameStart);
}

void AudioSource::RemoveFromManager() {
    // This also takes the source off the start schedule, which would otherwise start a channel
    // that is gone.
    ReleaseChannels();
    m_State = State::kWaiting;
    m_PlayingNode.RemoveFromList();
}

void AudioSource::PlayOnAwakeCallback(Object* object, void*) {
    auto& source = static_cast<AudioSource&>(*object);
    if (source.m_State != State::kWaiting || !source.IsAddedToManager()) return;
    // Set before Play, which may return early without a clip. Left waiting, the source would go on
    // reporting that it plays, as IsPlaying counts a source that is due to play on awake.
    source.m_State = State::kStopped;
    if (source.m_Settings.playOnAwake) source.Play();
}

// Playing.

AudioSource* AudioSource::FromChannel(const Channel& channel) {
    // Stays 0, and so gives a null source, if the channel supplies no user data.
    uintptr_t source = 0;
    channel.getUserData(source);
    return reinterpret_cast<AudioSource*>(source);
}

// The main channel is passed even when it is empty, so an action must not assume that there is a
// sound behind it.
template <class Action>
void AudioSource::ForEachChannel(Action action) {
    action(m_Channel);
    for (const OneShot& oneShot : m_OneShots) action(oneShot.channel);
}

// Gives a new channel all the settings of the source before it is heard. The frequency is the
// clip's own rate, which the pitch multiplies: 44100 at pitch 2 plays at 88200.
void AudioSource::Adopt(const Channel& channel, float frequency, float volumeScale) {
    AssignChannelGroups();
    std::unique_lock lock = GetAudioManager().GetSystem().lockDSP();
    channel.setUserData(reinterpret_cast<uintptr_t>(this));
    channel.set3DConeSettings(m_Settings.cone);
    channel.setPriority(m_Settings.priority);
    channel.set3DDopplerLevel(m_Settings.dopplerLevel);
    channel.set3DMinMaxDistance(GetMinDistance(), GetMaxDistance());
    channel.setPan(m_Settings.pan);
    channel.setFrequency(m_Settings.pitch * frequency);
    channel.setVolume(m_Settings.volume * volumeScale);
    channel.setMute(m_Settings.mute);
    // Without a group, as when its creation failed, the channel stays in the one it has.
    if (Chime::ChannelGroup* group = (m_Settings.bypassEffects ? m_DryGroup : m_WetGroup).get())
        channel.setChannelGroup(*group);
    // Assigning an empty lock releases the DSP lock, so that the component and curve lookups in
    // Place do not run under it.
    lock = {};
    Place(channel);
}

void AudioSource::Play(uint64_t delay) {
    // Comes first, so that one-shots held by Pause go on even if the source has no clip.
    ResumeOneShots();
    AudioClip* clip = GetAudioClip();
    if (!clip || !clip->EnsureLoaded()) return;

    // A held sound that is still alive goes on where it was, with the delay that HoldChannels
    // saved; the delay passed in is ignored. In any other state the old channel ends and the clip
    // starts afresh.
    if (m_State != State::kHeld || !m_Channel.isPlaying()) {
        EndChannel();
        m_Channel = clip->CreateChannel();
        if (!m_Channel) return;
        Adopt(m_Channel, static_cast<float>(clip->GetFrequency()), 1);
        // Adopt used the pitch as stored. This limits it for a user stream and marks it, so that
        // Retune sets the frequency again.
        SetPitch(m_Settings.pitch);
        SetLoop(m_Settings.loop);
        m_ScheduledDelay = delay;
    }
    m_State = State::kPlaying;
    GetAudioManager().ScheduleSourceStart(m_ScheduledNode);
}

void AudioSource::StartScheduled(uint64_t clock) {
    // The sum stops at the largest clock value instead of wrapping. With the clock 10 short of it
    // and a delay of 50, only 10 is added; a wrapped sum would be 39, long past.
    m_Channel.setDelay(clock + std::min(m_ScheduledDelay, UINT64_MAX - clock));
    // A source that was paused between Play and its start keeps its place but stays silent.
    m_Channel.setPaused(m_State == State::kHeld);
    GetAudioManager().AddSource(m_PlayingNode);
}

void AudioSource::PlayOneShot(AudioClip& clip, float volumeScale) {
    const Channel channel = clip.CreateChannel();
    if (!channel) return;
    // Each one-shot keeps its own rate and volume scale, since later changes of pitch and volume
    // must be multiplied by them. fmax turns a negative scale or a NaN into 0.
    m_OneShots.push_back({channel, &clip, static_cast<float>(clip.GetFrequency()), std::fmax(volumeScale, 0.0f)});
    Adopt(channel, m_OneShots.back().frequency, m_OneShots.back().volumeScale);
    // The start time must be set before the channel is released from its pause.
    channel.setDelay(GetAudioManager().GetStartClock());
    // A sound that a script plays as the player pauses is heard when it goes on.
    if (!GetAudioManager().IsPaused()) channel.setPaused(false);
    GetAudioManager().AddSource(m_PlayingNode);
}

void AudioSource::ResumeOneShots() {
    if (GetAudioManager().IsPaused()) return;
    for (const OneShot& oneShot : m_OneShots) oneShot.channel.setPaused(false);
}

void AudioSource::HoldChannels() {
    AudioManager& manager = GetAudioManager();
    const std::unique_lock lock = manager.GetSystem().lockDSP();
    // A start that is still to come draws no nearer meanwhile.
    if (m_State == State::kPlaying && !m_ScheduledNode.IsInList()) {
        uint64_t startClock = 0;
        m_Channel.getDelay(startClock);
        const uint64_t holdClock = manager.GetHoldClock();
        // Saves what is left of the delay. With a start at 5000 and both clocks at 3000, 2000
        // remain; with a start at 1000 the sound has begun and 0 remain. The hold clock must not
        // exceed the larger value, as the difference is unsigned.
        m_ScheduledDelay = std::max(startClock, manager.GetSystem().getDSPClock()) - holdClock;
    }
    ForEachChannel([](const Channel& channel) { channel.setPaused(true); });
}

void AudioSource::Pause() {
    HoldChannels();
    // Set last, because HoldChannels saves the remaining delay only while the state is still
    // playing.
    m_State = State::kHeld;
}

bool AudioSource::PauseWithPlayer() {
    const auto sounds = [](const OneShot& oneShot) {
        // Starts as true, so a channel that gives no answer counts as silent.
        bool isPaused = true;
        oneShot.channel.getPaused(isPaused);
        return !isPaused;
    };
    if (!IsPlaying() && std::ranges::none_of(m_OneShots, sounds)) return false;
    // The state is left alone, unlike in Pause. That is how ResumeWithPlayer tells sounds the
    // player paused from those a script holds.
    HoldChannels();
    return true;
}

void AudioSource::ResumeWithPlayer() {
    ResumeOneShots();
    GetAudioManager().AddSource(m_PlayingNode);
    if (IsPlaying()) GetAudioManager().ScheduleSourceStart(m_ScheduledNode);
}

void AudioSource::Stop() {
    ReleaseChannels();
    // A source that is off plays when it is switched on.
    m_State = IsActive() && GetEnabled() ? State::kStopped : State::kWaiting;
}

void AudioSource::EndChannel() {
    End(m_Channel);
    m_Channel = {};
}

void AudioSource::ReleaseChannels() {
    EndChannel();
    for (const OneShot& oneShot : m_OneShots) End(oneShot.channel);
    m_OneShots.clear();
    // The groups go after the channels that play in them. AssignChannelGroups makes new ones for
    // the next sound.
    m_WetGroup.reset();
    m_DryGroup.reset();
    m_ScheduledNode.RemoveFromList();
}

void AudioSource::Cleanup() {
    Stop();
    ReleaseFilterDSPs();
}

bool AudioSource::IsPlaying() const {
    // A source that is about to play on awake already counts as playing, so scripts see no gap
    // before the delayed call.
    if (m_State == State::kWaiting) return IsAddedToManager() && m_Settings.playOnAwake && GetAudioClip();
    return m_State == State::kPlaying && m_Channel.isPlaying();
}

// Settings.

void AudioSource::ApplyParameters() {
    SetCone(m_Settings.cone);
    SetPriority(m_Settings.priority);
    SetDopplerLevel(m_Settings.dopplerLevel);
    SetDistances(m_Settings.minDistance, m_Settings.maxDistance);
    SetPan(m_Settings.pan);
    SetPitch(m_Settings.pitch);
    SetVolume(m_Settings.volume);
    SetLoop(m_Settings.loop);
    SetMute(m_Settings.mute);
    SetBypassEffects(m_Settings.bypassEffects);
}

AudioClip* AudioSource::GetAudioClip() const {
    return m_AudioClip.Dereference();
}

void AudioSource::SetAudioClip(AudioClip* clip) {
    if (m_AudioClip == PPtr<AudioClip>(clip)) return;
    // One-shots play on, since they hold clips of their own. The state may remain playing, but
    // IsPlaying also asks the channel and so returns false.
    EndChannel();
    m_AudioClip = clip;
}

void AudioSource::SetVolume(float volume) {
    // A script's 0 / 0 must not be heard at full volume.
    m_Settings.volume = Clamp01(std::fmax(volume, 0.0f));
    m_Channel.setVolume(m_Settings.volume);
    // A one-shot with scale 0.4 on a source at volume 0.5 plays at 0.2.
    for (const OneShot& oneShot : m_OneShots) oneShot.channel.setVolume(m_Settings.volume * oneShot.volumeScale);
}

void AudioSource::SetPitch(float pitch) {
    const AudioClip* clip = GetAudioClip();
    // A user stream cannot run backwards, so its pitch starts at 0.
    m_Settings.pitch = clip && clip->IsUserStream() ? std::clamp(pitch, 0.0f, kMaxPitch) : pitch;
    m_IsRetuned = true;
}

void AudioSource::Retune() {
    // Reads and clears the mark in one step, so several pitch changes between two calls cost one
    // update.
    if (!std::exchange(m_IsRetuned, false)) return;
    const AudioClip* clip = m_Channel.isPlaying() ? GetAudioClip() : nullptr;
    if (clip) m_Channel.setFrequency(m_Settings.pitch * static_cast<float>(clip->GetFrequency()));
    for (const OneShot& oneShot : m_OneShots) oneShot.channel.setFrequency(m_Settings.pitch * oneShot.frequency);
}

void AudioSource::SetLoop(bool loop) {
    m_Settings.loop = loop;
    // One-shots are left out: looping belongs to the main channel.
    m_Channel.setMode(loop ? Chime::kModeLoop : Chime::kModeLoopOff);
}

void AudioSource::SetMute(bool mute) {
    m_Settings.mute = mute;
    ForEachChannel([&](const Channel& channel) { channel.setMute(mute); });
}

void AudioSource::SetPriority(int priority) {
    m_Settings.priority = std::clamp(priority, 0, Channel::kLeastPriority);
    ForEachChannel([&](const Channel& channel) { channel.setPriority(priority); });
}

void AudioSource::SetPan(float pan) {
    m_Settings.pan = std::clamp(pan, -1.0f, 1.0f);
    ForEachChannel([&](const Channel& channel) { channel.setPan(pan); });
}

void AudioSource::SetDopplerLevel(float level) {
    m_Settings.dopplerLevel = std::clamp(level, 0.0f, Channel::kMaxDopplerLevel);
    ForEachChannel([&](const Channel& channel) { channel.set3DDopplerLevel(level); });
}

void AudioSource::SetCone(const Chime::Cone& cone) {
    m_Settings.cone = cone;
    ForEachChannel([&](const Channel& channel) { channel.set3DConeSettings(cone); });
    m_Channel.get3DConeSettings(m_Settings.cone);
}

void AudioSource::SetDistances(float minDistance, float maxDistance) {
    m_Settings.minDistance = std::max(minDistance, 0.0f);
    // Uses the minimum just stored, so 20 and 5 become 20 and 20.
    m_Settings.maxDistance = std::max(maxDistance, m_Settings.minDistance);
    ForEachChannel([&](const Channel& channel) { channel.set3DMinMaxDistance(GetMinDistance(), GetMaxDistance()); });
}

// Groups and filters.

void AudioSource::AssignChannelGroups() {
    // The wet group is made last and stands for both.
    if (m_WetGroup) return;
    const AudioManager& manager = GetAudioManager();
    const auto create = [&](const char* name, std::unique_ptr<Chime::ChannelGroup>& group,
                            Chime::ChannelGroup* parent) {
        CHIME_RESULT result = manager.GetSystem().createChannelGroup(name, group);
        // Only a group that was created may be dereferenced here; either failure ends in the same
        // log entry.
        if (result == Chime::kOk) result = parent->addGroup(*group);
        if (result != Chime::kOk) LogError(AudioResultText(result), GetInstanceID());
    };
    create("Dry Group", m_DryGroup, manager.GetDryParentGroup());
    create("Wet Group", m_WetGroup, manager.GetWetParentGroup());
    ApplyFilters();
}

void AudioSource::ApplyFilters() {
    if (m_WetGroup) MoveFiltersTo(*m_WetGroup);
}

void AudioSource::SetBypassEffects(bool bypass) {
    m_Settings.bypassEffects = bypass;
    Chime::ChannelGroup* group = (bypass ? m_DryGroup : m_WetGroup).get();
    // Filters sit on the wet group alone, so moving the channels to the dry one bypasses them
    // without a restart. Before the first sound there is no group, and Adopt chooses later.
    if (group) ForEachChannel([&](const Channel& channel) { channel.setChannelGroup(*group); });
}

// Space.

float AudioSource::GetRolloffGain(float distance, float rolloffScale) const {
    const float near = m_Settings.minDistance;
    const float far = m_Settings.maxDistance;
    switch (m_Settings.rolloffMode) {
        case RolloffMode::kLogarithmic:
            // The scale stretches only the part beyond the minimum. With a minimum of 2, a scale
            // of 0.5 and a distance of 10, the distance becomes 6 and the gain 2 / 6.
            distance = near + rolloffScale * (distance - near);
            return near / std::max(distance, kLeastDistance);
        // Halfway from 10 to 20 the gain is 0.5. Equal distances would divide by zero, so they
        // give 1.
        case RolloffMode::kLinear: return far > near ? (far - distance) / (far - near) : 1;
        case RolloffMode::kCustom: return m_RolloffCurve.EvaluateClamp(distance);
    }
    // Reached only by a mode outside the enumeration, which stored data could hold.
    return 1;
}

void AudioSource::UpdateChannels() {
    // Finished one-shots go first, so that they neither get placed nor keep an otherwise silent
    // source busy.
    std::erase_if(m_OneShots, [](const OneShot& oneShot) { return !oneShot.channel.isPlaying(); });
    if (!m_OneShots.empty() || IsPlaying()) ForEachChannel([&](const Channel& channel) { Place(channel); });
}

void AudioSource::Place(const Channel& channel) {
    const Vector3f position = GetWorldPosition();
    const Vector3f velocity = GetVelocity();
    channel.set3DConeOrientation(GetWorldDirection(Vector3f::kZAxis));
    // A sound that is played in mid-frame may be heard before the sound engine learns that the ears have moved as well.
    channel.set3DAttributes(GetAudioManager().PlaceBesideEars(position), &velocity);

    const AudioListener* listener = GetAudioManager().GetListener();
    // Without a listener there is no distance to measure, and pan level and spread keep their last
    // values.
    if (!listener) return;
    const float distance = Magnitude(position - listener->GetWorldPosition());
    channel.set3DPanLevel(m_PanLevelCurve.EvaluateClamp(distance));
    // The curve holds fractions of a full turn: 0.25 spreads the sound over 90 degrees.
    channel.set3DSpread(m_SpreadCurve.EvaluateClamp(distance) * kDegreesPerTurn);
    if (auto* filter = FindComponent<AudioLowPassFilter>()) filter->FollowDistance(distance);
}

}  // namespace vexil
