#include "audio/System.h"

#include <utility>

#include "audio/codecs/BuiltinCodecs.h"
#include "audio/core/sounds/Stream.h"
#include "audio/core/sounds/StreamFeeder.h"
#include "audio/effects/BuiltinEffects.h"
#include "base/Clock.h"

namespace Chime {
namespace {

constexpr uint32_t kMaxBlockFrames = 8192;
constexpr int kMostBuffers = 8;
constexpr double kSecondsBetweenDeviceChecks = 1;

}  // namespace

System::System() : m_Effects(getBuiltinEffects()) {
    m_Factory.codecs = getBuiltinCodecs();
}

CHIME_RESULT System::setOutput(OutputType type) {
    if (m_Mixer) return kAlreadyInitialized;
    m_OutputType = type;
    return kOk;
}

CHIME_RESULT System::setSpeakerMode(SpeakerMode mode) {
    if (m_Mixer) return kAlreadyInitialized;
    if (mode < SpeakerMode::kRaw || mode > SpeakerMode::kMatrixSurround) return kInvalidSpeaker;
    m_Format.speakers = mode;
    m_Format.channels = getSpeakerCount(mode);
    return kOk;
}

CHIME_RESULT System::setDSPBufferSize(uint32_t frames, int count) {
    if (m_Mixer) return kAlreadyInitialized;
    if (frames == 0 || frames > kMaxBlockFrames) return kInvalidParameter;
    if (count < DeviceOutput::kFewestBuffers || count > kMostBuffers) return kInvalidParameter;
    m_Format.blockFrames = frames;
    m_BufferCount = count;
    return kOk;
}

CHIME_RESULT System::init(int maxChannels, uint32_t flags, const AudioSession& session) {
    if (m_Mixer) return kAlreadyInitialized;
    if (maxChannels <= 0) return kInvalidParameter;

    m_Session = session;
    m_Mixer = std::make_shared<Mixer>(m_Format, maxChannels, Mixer::Destination::kSpeakers);
    if (flags & (kInitChannelLowpass | kInitChannelLowpassVariant)) CHIME_TRY(createVoiceLowpasses(maxChannels));
    m_Mixer->setSpace(m_Space, m_Rolloff);
    m_MasterGroup = std::make_unique<ChannelGroup>(m_Mixer, "Master");

    const std::scoped_lock lock(m_FactoryMutex);
    m_Factory.mixer = m_Mixer;
    m_Factory.streams = std::make_shared<StreamFeeder>();
    if (m_OutputType == OutputType::kDevice && getDevice().open(m_Driver, *m_Mixer, m_BufferCount) == kOk) {
        m_KnownDriverCount = getNumDrivers();
        m_Factory.streams->startThreads();
    } else {
        m_NoSound.emplace(*m_Mixer, *m_Factory.streams);
    }
    return kOk;
}

CHIME_RESULT System::createVoiceLowpasses(int count) {
    std::vector<std::unique_ptr<DSP>> lowpasses(count);
    for (std::unique_ptr<DSP>& lowpass : lowpasses) {
        if (createDSPByType(CHIME_DSP_TYPE::kLowpassSimple, lowpass) == kOk) continue;
        m_Mixer.reset();
        return kOutOfMemory;
    }
    m_VoiceLowpasses = std::move(lowpasses);
    m_Mixer->setVoiceLowpasses(m_VoiceLowpasses);
    return kOk;
}

void System::close() {
    if (!m_Mixer) return;
    // The caller of a callback still needs all that is about to go.
    m_ClosesAfterUpdate = m_IsUpdating || Stream::isInCallback();
    if (m_ClosesAfterUpdate) return;
    m_Device.reset();
    m_NoSound.reset();
    m_Factory.streams->stopThreads();
    m_Mixer->stopAllVoices();
    m_Mixer->setVoiceLowpasses({});
    m_VoiceLowpasses.clear();
    m_Mixer->setReverb(nullptr, false);
    m_ReverbEffect.reset();
    m_Reverbs.clear();
    m_MasterGroup.reset();
    m_Mixer.reset();

    const std::scoped_lock lock(m_FactoryMutex);
    m_Factory.mixer.reset();
    m_Factory.streams.reset();
}

DeviceOutput& System::getDevice() {
    return m_Device ? *m_Device : m_Device.emplace();
}

int System::getNumDrivers() {
    return getDevice().getDriverCount();
}

CHIME_RESULT System::setDriver(int driver) {
    if (driver < 0 || driver >= getNumDrivers()) return kInvalidParameter;
    if (m_Mixer && !m_NoSound) CHIME_TRY(getDevice().open(driver, *m_Mixer, m_BufferCount));
    m_Driver = driver;
    return kOk;
}

CHIME_RESULT System::getDriverCaps(int driver, SpeakerMode& speakers) {
    const bool hasDevice = m_OutputType == OutputType::kDevice;
    if (hasDevice && (driver < 0 || driver >= getNumDrivers())) return kInvalidParameter;
    speakers = hasDevice ? getDevice().getSpeakerMode(driver) : SpeakerMode::kStereo;
    return kOk;
}

void System::setStreamBufferSize(uint32_t bytes) {
    const std::scoped_lock lock(m_FactoryMutex);
    m_Factory.fileBlockSize = bytes;
}

void System::set3DSettings(const SpaceSettings& settings) {
    m_Space = settings;
    if (m_Mixer) m_Mixer->setSpace(m_Space, m_Rolloff);
}

void System::set3DRolloffCallback(RolloffCallback callback) {
    m_Rolloff = callback;
    if (m_Mixer) m_Mixer->setSpace(m_Space, m_Rolloff);
}

void System::registerCodec(const CHIME_CODEC_PLUGIN_DESC& codec) {
    const std::scoped_lock lock(m_FactoryMutex);
    m_Factory.codecs.insert(m_Factory.codecs.begin(), codec);
}

CHIME_RESULT System::update() {
    if (!m_Mixer) return kNotInitialized;
    m_IsUpdating = true;
    m_Mixer->placeAll();
    if (m_ReverbEffect) updateReverb();
    if (m_NoSound) {
        m_NoSound->update();
    } else {
        watchDeviceList();
    }
    m_IsUpdating = false;
    if (m_ClosesAfterUpdate) close();
    return kOk;
}

void System::updateReverb() {
    const std::unique_lock lock = lockDSP();
    const bool isInRoom = blendReverbs(m_Reverbs, m_Mixer->getListener().position, *m_ReverbEffect);
    m_Mixer->setReverb(m_ReverbEffect.get(), isInRoom);
}

void System::watchDeviceList() {
    const double now = vexil::TimeSinceLaunch();
    if (now - m_LastDeviceCheck < kSecondsBetweenDeviceChecks) return;
    m_LastDeviceCheck = now;

    const int count = getNumDrivers();
    if (std::exchange(m_KnownDriverCount, count) != count && m_Callback) {
        m_Callback(*this, SystemEvent::kDeviceListChanged);
    }
    // The list may look the same if another has taken its place.
    if (getDevice().isLost()) setDriver(0);
}

CHIME_RESULT System::createSound(const void* nameOrData, CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info,
                                 std::unique_ptr<Sound>& sound) {
    std::unique_lock lock(m_FactoryMutex);
    const SoundFactory factory = m_Factory;
    lock.unlock();
    return factory.mixer ? factory.create(nameOrData, mode, info, sound) : kNotInitialized;
}

CHIME_RESULT System::createChannelGroup(std::string name, std::unique_ptr<ChannelGroup>& group) {
    if (!m_Mixer) return kNotInitialized;
    group = std::make_unique<ChannelGroup>(m_Mixer, std::move(name));
    return kOk;
}

CHIME_RESULT System::createDSPByType(CHIME_DSP_TYPE type, std::unique_ptr<DSP>& effect) {
    if (!m_Mixer) return kNotInitialized;
    const auto description = std::ranges::find(m_Effects, type, &CHIME_DSP_PLUGIN_DESC::type);
    if (description == m_Effects.end()) return kMissingPlugin;
    try {
        effect = std::make_unique<DSP>(m_Mixer, *description);
    } catch (const std::bad_alloc&) {
        return kOutOfMemory;
    }
    return kOk;
}

CHIME_RESULT System::createReverb(std::unique_ptr<Reverb>& reverb) {
    if (!m_ReverbEffect) CHIME_TRY(createDSPByType(CHIME_DSP_TYPE::kSFXReverb, m_ReverbEffect));
    reverb = std::make_unique<Reverb>();
    m_Reverbs.push_back(reverb->node);
    return kOk;
}

CHIME_RESULT System::playSound(Sound& sound, bool paused, Channel& channel) {
    if (!m_Mixer) return kNotInitialized;
    if (sound.isBusy()) return kNotReady;
    channel.stop();
    return m_Mixer->play(sound, *m_MasterGroup, paused, channel);
}

CHIME_RESULT System::set3DListenerAttributes(const Listener& listener) {
    if (!m_Mixer) return kNotInitialized;
    m_Mixer->setListener(listener);
    return kOk;
}

Listener System::get3DListenerAttributes() const {
    // Only the driving thread writes the listener.
    return m_Mixer ? m_Mixer->getListener() : Listener{};
}

int System::getChannelsPlaying() const {
    return m_Mixer ? m_Mixer->countPlayingVoices() : 0;
}

uint64_t System::getDSPClock() const {
    return m_Mixer ? m_Mixer->getClock() : 0;
}

uint64_t System::getSteadyClock() {
    const bool hasDevice = m_Mixer && !m_NoSound;
    const uint32_t framesAhead = hasDevice ? DeviceOutput::getBufferFrames(m_Format, m_BufferCount) : 0;
    return m_SteadyClock.read(vexil::TimeSinceLaunch(), getDSPClock(), framesAhead);
}

std::unique_lock<Mixer> System::lockDSP() {
    return m_Mixer ? std::unique_lock(*m_Mixer) : std::unique_lock<Mixer>();
}

}  // namespace Chime
