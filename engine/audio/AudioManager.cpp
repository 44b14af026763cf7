/*
 * Starts and stops the Chime system, makes sounds and channels on it, and steps the listeners,
 * sources and reverb zones. Sounds played during a frame wait in `m_ScheduledSources`, and
 * channels to be ended in `m_EndingChannels`; `StartScheduledSources` deals with both at one clock
 * value while the mixer is locked. A restart takes components, groups and clips down before the
 * system, then builds them up again in the opposite direction. `SetPause` moves sources between
 * the playing and the paused list.
 */
#include "engine/audio/AudioManager.h"

#include <algorithm>

#include "audio/System.h"
#include "base/Clock.h"
#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioResultText.h"
#include "engine/audio/AudioReverbZone.h"
#include "engine/audio/AudioSource.h"
#include "engine/object/DefineTransfer.h"
#include "engine/settings/PlayerSettings.h"

namespace vexil {
namespace {

constexpr uint32_t kStreamBufferBytes = 64000;
constexpr int kDSPBufferCount = 4;
/// In frames of output, about a quarter of a second: a sound that was ended must not play on while a level loads.
constexpr uint64_t kLongestFarewell = 11025;

template <class T>
void CallAllLoaded(void (T::*method)()) {
    // Goes by ID and looks each object up just before the call, so one that is no longer loaded is
    // skipped.
    for (const InstanceID instance : Object::FindInstanceIDsOfClass(T::kClassID)) {
        if (T* object = ObjectCast<T>(Object::FindLoadedObject(instance))) (object->*method)();
    }
}

Chime::AudioSession GetAudioSession() {
    // The settings may not be loaded yet; until then the game mixes with other audio.
    const bool playsAlone = GetManagerFromContext(kPlayerSettingsIndex) && GetPlayerSettings().overrideIPodMusic;
    return {.category = playsAlone ? Chime::AudioSession::kSoloAmbient : Chime::AudioSession::kAmbient,
            .mixesWithOthers = !playsAlone};
}

}  // namespace

AudioManager::AudioManager()
    : m_DefaultSpeakerMode(Chime::SpeakerMode::kStereo), m_System(std::make_unique<Chime::System>()) {}

AudioManager::~AudioManager() {
    CloseChime();
}

template <class TransferFunction>
void AudioManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Volume, "m_Volume", kMetaSimple);
    transfer.Transfer(m_SpeedOfSound, "m_SpeedOfSound");
    transfer.Transfer(m_DopplerFactor, "Doppler Factor");
    transfer.TransferAs(m_DefaultSpeakerMode, "Default Speaker Mode", "SInt32");
    transfer.Transfer(m_RolloffScale, "Rolloff Scale");
    transfer.Transfer(m_DSPBufferSize, "iOS DSP Buffer Size");
}
VEXIL_DEFINE_TRANSFER(AudioManager)

bool AudioManager::Check(CHIME_RESULT result) {
    // A success leaves the earlier failure in place. The member is atomic because `CreateSound`
    // may run on the loading thread.
    if (result != Chime::kOk) m_LastResult = result;
    return result == Chime::kOk;
}

bool AudioManager::Check(CHIME_RESULT result, const char* message, std::source_location where) {
    if (Check(result)) return true;
    LogError(std::string(message) + AudioResultText(result), 0, where);
    return false;
}

const char* AudioManager::GetLastErrorText() const {
    return m_LastResult == Chime::kOk ? "" : AudioResultText(m_LastResult);
}

void AudioManager::AwakeAfterLoad(AwakeMode) {
    // Only another speaker mode forces a restart. Volume, Doppler and rolloff are applied below at
    // every awakening, while a changed buffer size waits for the next start.
    if (!m_StartedSpeakerMode) {
        InitChime();
    } else if (m_StartedSpeakerMode != m_DefaultSpeakerMode) {
        ReinitChime();
    }
    if (Chime::ChannelGroup* master = m_System->getMasterChannelGroup()) master->setVolume(m_Volume);
    m_System->set3DSettings({.dopplerScale = m_DopplerFactor, .rolloffScale = m_RolloffScale});
}

bool AudioManager::InitChime() {
    // Noted before anything can fail, so a failed start is not tried again at each awakening, and
    // `CloseChime` still cleans up after it.
    m_StartedSpeakerMode = m_DefaultSpeakerMode;
    if (!InitOutput()) return false;
    m_System->setStreamBufferSize(kStreamBufferBytes);
    m_System->setCallback(SystemCallback);
    m_System->set3DRolloffCallback(RolloffCallback);
    return InitChannelGroups();
}

bool AudioManager::InitOutput() {
    // A device keeps its own time, and so could not follow a driven clock.
    const bool hasDevice = !IsClockDriven() && m_System->getNumDrivers() > 0;
    const Chime::OutputType output = hasDevice ? Chime::OutputType::kDevice : Chime::OutputType::kNoSound;
    if (!Check(m_System->setOutput(output), "Chime failed to initialize nosound device... ")) return false;

    // Ends up as the driver's mode, or as the default one if that comes earlier in the
    // enumeration. A default beyond the driver's reach is thus lowered to what it can do.
    Chime::SpeakerMode speakers = Chime::SpeakerMode::kStereo;
    if (!Check(m_System->getDriverCaps(m_System->getDriver(), speakers),
               "Chime failed to get driver capabilities ... "))
        return false;
    // Matrix-encoded surround travels on two channels, so every driver can carry it.
    if (m_DefaultSpeakerMode < speakers || m_DefaultSpeakerMode == Chime::SpeakerMode::kMatrixSurround) {
        speakers = m_DefaultSpeakerMode;
    }
    // A refused speaker mode is only logged, whereas the other failures here abort the start.
    if (!Check(m_System->setSpeakerMode(speakers))) {
        LogWarning(std::string("Chime failed to set speaker mode ... ") + GetLastErrorText());
    }

    // Size 0 makes no call and counts as success, so `init` still runs.
    const CHIME_RESULT buffering =
        m_DSPBufferSize != 0 ? m_System->setDSPBufferSize(m_DSPBufferSize, kDSPBufferCount) : Chime::kOk;
    return Check(buffering, "Chime failed to set DSP Buffer size ... ") &&
           Check(m_System->init(kChannelCount, Chime::kInitNormal, GetAudioSession()),
                 "Chime failed to initialize ... ");
}

bool AudioManager::InitChannelGroups() {
    // Dereferenced unchecked, so this may run only after `InitOutput` has succeeded.
    Chime::ChannelGroup& master = *m_System->getMasterChannelGroup();
    master.setVolume(m_Volume);
    for (std::unique_ptr<Chime::ChannelGroup>* group : {&m_DryParentGroup, &m_WetParentGroup}) {
        if (!Check(m_System->createChannelGroup({}, *group), "Chime failed to setup channel groups ... ")) return false;
        master.addGroup(**group);
    }
    return true;
}

// The order follows who uses what. Sources let go of their channels, listeners of the effects in
// the wet group and zones of their reverbs before the groups go; then the clips release their
// sounds, and only then is the system closed. The channels and the clock reading left over belong
// to the closed mixer.
void AudioManager::CloseChime() {
    if (!m_StartedSpeakerMode) return;
    CallAllLoaded(&AudioSource::Cleanup);
    // The class is spelled out because the method is inherited: its pointer has the base class's
    // type, from which `T` would be deduced wrongly.
    CallAllLoaded<AudioListener>(&AudioListener::ReleaseFilterDSPs);
    CallAllLoaded(&AudioReverbZone::ReleaseReverb);
    m_DryParentGroup.reset();
    m_WetParentGroup.reset();
    CallAllLoaded(&AudioClip::ReleaseSounds);
    m_System->close();
    m_EndingChannels.clear();
    m_StartClock.reset();
}

// The filters need the new wet group, so they follow `InitChime`. If that failed, `ApplyFilters`
// finds no group and does nothing.
void AudioManager::ReinitChime() {
    CloseChime();
    InitChime();
    CallAllLoaded(&AudioClip::ReloadForReinit);
    for (AudioListener& listener : m_Listeners) listener.ApplyFilters();
    for (AudioReverbZone& zone : m_ReverbZones) zone.CreateReverb();
}

CHIME_RESULT AudioManager::SystemCallback(Chime::System& system, Chime::SystemEvent event) {
    // With no driver left there is nothing to switch to, and the event is passed over.
    if (event != Chime::SystemEvent::kDeviceListChanged || system.getNumDrivers() == 0) return Chime::kOk;
    const CHIME_RESULT result = system.setDriver(0);
    if (result != Chime::kOk) {
        LogError(Format("Chime failed to initialize default device...(%s)", AudioResultText(result)));
    }
    return result;
}

float AudioManager::RolloffCallback(const Chime::Channel& channel, float distance) {
    const AudioSource* source = AudioSource::FromChannel(channel);
    // A channel that belongs to no source is silent.
    return source ? source->GetRolloffGain(distance, GetAudioManager().m_RolloffScale) : 0;
}

std::unique_ptr<Chime::Sound> AudioManager::CreateSound(const void* nameOrData, CHIME_MODE mode,
                                                        const CHIME_CREATESOUNDEXINFO& info) {
    std::unique_ptr<Chime::Sound> sound;
    // Clips open their sounds with `kModeLoop`; from here on looping is up to each channel.
    if (Check(m_System->createSound(nameOrData, mode, info, sound))) sound->setMode(Chime::kModeLoopOff);
    return sound;
}

// `info` is a copy, since the type and the decoder policy are changed for streams.
std::unique_ptr<Chime::Sound> AudioManager::CreateSound(const void* pathOrData, CHIME_MODE mode,
                                                        CHIME_CREATESOUNDEXINFO info, bool useHardware) {
    // A file that the host's decoder declines goes on to the other codecs, the MPEG one among them.
    if (mode & Chime::kModeStream) {
        if (info.suggestedType == Chime::SoundType::kMpeg) info.suggestedType = Chime::SoundType::kAudioQueue;
        info.decoderPolicy =
            useHardware ? Chime::DecoderPolicy::kHardwareWhenFree : Chime::DecoderPolicy::kSoftwareOnly;
    }
    return CreateSound(pathOrData, mode, info);
}

Chime::Channel AudioManager::PlaySound(Chime::Sound* sound) {
    Chime::Channel channel;
    // A null sound is recorded as a failure like any other, so `GetLastErrorText` has something to
    // say. `true` starts the channel paused, which lets the caller set it up before it is heard.
    Check(sound ? m_System->playSound(*sound, true, channel) : Chime::kInvalidParameter);
    return channel;
}

// With the ears now at x = 10, the source at 12 and the sound engine's ears still at 7, the result
// is 9: again 2 away from the ears.
Vector3f AudioManager::PlaceBesideEars(const Vector3f& position) const {
    const AudioListener* listener = GetListener();
    if (!listener) return position;
    // In this order, a source at the ears stays exactly there.
    return position - listener->GetWorldPosition() + m_System->get3DListenerAttributes().position;
}

void AudioManager::SetListenerAttributes(const Vector3f& position, const Vector3f& velocity, const Vector3f& up,
                                         const Vector3f& forward) {
    // Forward goes before up here, the reverse of the parameters.
    m_System->set3DListenerAttributes({position, velocity, forward, up});
}

uint64_t AudioManager::GetStartClock() {
    // The first call in a frame fixes the value for all later ones, until `StartScheduledSources`
    // resets it.
    if (!m_StartClock) m_StartClock = m_System->getSteadyClock();
    return *m_StartClock;
}

uint64_t AudioManager::GetHoldClock() {
    if (!m_HoldClock) m_HoldClock = m_System->getDSPClock();
    return *m_HoldClock;
}

void AudioManager::EndChannel(const Chime::Channel& channel) {
    // The end set here is a fallback. At clock 100,000 it is 111,025; if the next start comes at
    // 100,800, `EndChannelsAt` moves it there. A channel that refuses an end is not remembered.
    if (channel.setEnd(m_System->getDSPClock() + kLongestFarewell) == Chime::kOk) m_EndingChannels.push_back(channel);
}

void AudioManager::EndChannelsAt(uint64_t clock) {
    for (const Chime::Channel& channel : m_EndingChannels) channel.setEnd(clock);
    m_EndingChannels.clear();
}

void AudioManager::StartScheduledSources() {
    // A hold counts for one frame only, so it is dropped even while the player is paused.
    // Scheduled sources, by contrast, stay in their list until a call after the pause.
    m_HoldClock.reset();
    // A script may pause the player in mid-frame, as by showing a movie. Its new sounds are heard afterwards.
    if (m_IsPaused) return m_StartClock.reset();
    // Keeps the mixer from moving on between the reading of the clock and the last start.
    const std::unique_lock lock = m_System->lockDSP();
    // A long frame may have let the start go by. Delays count from the actual one, since an intro must play to its end
    // before the loop that is to follow.
    const uint64_t clock = std::max(GetStartClock(), m_System->getDSPClock());
    // Old channels end at the very value at which new ones start, so a replacement joins without a
    // gap or an overlap.
    EndChannelsAt(clock);
    for (AudioSource& source : m_ScheduledSources) source.StartScheduled(clock);
    m_ScheduledSources.clear();
    for (AudioSource& source : m_PlayingSources) source.Retune();
    m_StartClock.reset();
}

void AudioManager::AfterFixedSteps() {
    for (AudioListener& listener : m_Listeners) listener.AfterFixedSteps();
    for (AudioSource& source : m_PlayingSources) source.AfterFixedSteps();
}

// Listeners go before sources, whose place is reckoned from the ears. The system comes last, so
// that it takes in all the changes of this frame.
void AudioManager::Update() {
    StartScheduledSources();
    for (AudioListener& listener : m_Listeners) listener.Update();
    for (AudioSource& source : m_PlayingSources) source.Update();
    for (AudioReverbZone& zone : m_ReverbZones) zone.Update();
    m_System->update();
}

void AudioManager::SetPause(PlayerState state) {
    // Set before the walk, because `AddSource` chooses its list by it.
    m_IsPaused = state == PlayerState::kPaused;
    // Without a device, the time of the pause passes only now, and held sounds must not be late by it.
    if (!m_IsPaused) m_System->update();
    // Sounds that are to follow one another must stop at the same moment.
    const std::unique_lock lock = m_IsPaused ? m_System->lockDSP() : std::unique_lock<Chime::Mixer>();
    EndChannelsAt(0);
    // Both walks move the source that they are at to another list.
    List<AudioSource>& sources = m_IsPaused ? m_PlayingSources : m_PausedSources;
    for (auto next = sources.begin(); next != sources.end();) {
        auto current = next;
        ++next;
        if (!m_IsPaused) {
            current->ResumeWithPlayer();
        } else if (current->PauseWithPlayer()) {
            // A source that returns false stays in the playing list, so the walk on resuming
            // passes it by.
            m_PausedSources.push_back(current.GetNode());
        }
    }
}

}  // namespace vexil
