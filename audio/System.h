#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "audio/Reverb.h"
#include "audio/core/mixing/Channel.h"
#include "audio/core/mixing/ChannelGroup.h"
#include "audio/core/mixing/DSP.h"
#include "audio/core/mixing/Mixer.h"
#include "audio/core/sounds/SoundFactory.h"
#include "audio/output/DeviceOutput.h"
#include "audio/output/NoSoundOutput.h"
#include "audio/output/SteadyClock.h"

namespace Chime {

enum class OutputType { kDevice = 0, kNoSound = 2 };

/// Either gives each channel a simple lowpass of its own; see `Channel::setLowpassCutoff`.
enum InitFlags : uint32_t { kInitNormal = 0, kInitChannelLowpass = 0x8, kInitChannelLowpassVariant = 0x10 };

/// How the sound should share a phone with other applications. Desktop hosts always mix, and ignore it.
struct AudioSession {
    enum Category : uint32_t { kAmbient = 1, kSoloAmbient = 2 };

    Category category = kAmbient;
    bool overridesSpeakerRoute = false;
    bool mixesWithOthers = true;
};

enum class SystemEvent { kDeviceListChanged = 0 };

/// The sound engine. Choose the output, call `init`, make sounds and play them, and call `update` once a frame.
///
/// One thread drives a system and all that it makes, except that any thread may call `createSound`. What it makes
/// belongs to the caller; after `close` those objects are of no more use, but remain safe to call and release.
/// Calls that need a running system answer `kNotInitialized`, and those that set one up `kAlreadyInitialized`.
class System {
public:
    /// Runs within `update`.
    using Callback = CHIME_RESULT (*)(System& system, SystemEvent event);

    /// Knows the built-in codecs and effects.
    System();
    ~System() { close(); }

    // Set-up.

    CHIME_RESULT setOutput(OutputType type);
    /// The host folds the channels down for a device that has fewer speakers.
    CHIME_RESULT setSpeakerMode(SpeakerMode mode);
    /// Sets the mixer's block; a shorter one costs more. A device is kept `count` blocks ahead, from 2 to 8: fewer are
    /// heard sooner, and more outlast a longer stall.
    CHIME_RESULT setDSPBufferSize(uint32_t frames, int count);
    /// A device that will not open is replaced by the no-sound output.
    CHIME_RESULT init(int maxChannels, uint32_t flags = kInitNormal, const AudioSession& session = {});
    /// Stops all channels and threads. The system can be set up and started again. A callback that calls this has it
    /// done once `update` is over.
    void close();

    // Settings that may change at any time.

    /// Driver 0 is the host's default device. To play on two at once, such as a DJ's headphones, take two systems.
    int getNumDrivers();
    int getDriver() const { return m_Driver; }
    CHIME_RESULT setDriver(int driver);
    /// The best mode that a driver has the speakers for. It is stereo where the host does not tell, and for the
    /// no-sound output.
    CHIME_RESULT getDriverCaps(int driver, SpeakerMode& speakers);
    /// Bytes that sounds created from now on read from disk, or ask of their callbacks, at a time.
    void setStreamBufferSize(uint32_t bytes);
    void setCallback(Callback callback) { m_Callback = callback; }
    void set3DSettings(const SpaceSettings& settings);
    /// For sounds created with `kModeRolloffCallback`.
    void set3DRolloffCallback(RolloffCallback callback);
    /// It is asked before the codecs that are known already.
    void registerCodec(const CHIME_CODEC_PLUGIN_DESC& codec);
    void registerDSP(const CHIME_DSP_PLUGIN_DESC& effect) { m_Effects.push_back(effect); }

    const MixFormat& getSoftwareFormat() const { return m_Format; }
    SpeakerMode getSpeakerMode() const { return m_Format.speakers; }
    const AudioSession& getSession() const { return m_Session; }

    // A running system.

    /// Places the 3D channels, blends the reverbs, watches the device list and drives the no-sound output.
    CHIME_RESULT update();

    /// `nameOrData` is a path, or with `kModeMemory` the bytes of a file, which a sound created with `kModeStream`
    /// goes on reading. `kUnsupportedFormat` if no codec accepts them.
    CHIME_RESULT createSound(const void* nameOrData, CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info,
                             std::unique_ptr<Sound>& sound);
    CHIME_RESULT createChannelGroup(std::string name, std::unique_ptr<ChannelGroup>& group);
    CHIME_RESULT createDSPByType(CHIME_DSP_TYPE type, std::unique_ptr<DSP>& effect);
    /// All reverbs are blended into one, which the 3D channels feed. Changes apply at the next `update`.
    CHIME_RESULT createReverb(std::unique_ptr<Reverb>& reverb);

    /// Starts a channel in the master group. If `channel` is still playing something, that stops. The first moment of a
    /// stream is decoded before this returns, as by `Channel::setPosition`, so its caller waits for a slow file.
    CHIME_RESULT playSound(Sound& sound, bool paused, Channel& channel);
    CHIME_RESULT set3DListenerAttributes(const Listener& listener);

    /// Null unless the system is running.
    ChannelGroup* getMasterChannelGroup() const { return m_MasterGroup.get(); }
    /// Null unless the system is running without a device.
    NoSoundOutput* getNoSoundOutput() { return m_NoSound ? &*m_NoSound : nullptr; }
    int getChannelsPlaying() const;
    /// Frames mixed since `init`. What is to join a playing sound on its beat counts from here, by that channel's
    /// position: read both within `lockDSP`.
    uint64_t getDSPClock() const;
    /// The clock that `setDelay` should count from, so that sounds keep the intervals at which they are started. A
    /// device asks for whole blocks, and this clock runs on evenly within the next one; otherwise both are the same.
    uint64_t getSteadyClock();
    Listener get3DListenerAttributes() const;

    /// Holds the mixer still for as long as the result lives, so that several changes are heard together.
    [[nodiscard]] std::unique_lock<Mixer> lockDSP();

private:
    DeviceOutput& getDevice();
    CHIME_RESULT createVoiceLowpasses(int count);
    void updateReverb();
    void watchDeviceList();

    OutputType m_OutputType = OutputType::kDevice;
    int m_Driver = 0;
    int m_BufferCount = DeviceOutput::kFewestBuffers;
    MixFormat m_Format;
    AudioSession m_Session;
    SpaceSettings m_Space;
    RolloffCallback m_Rolloff = nullptr;
    Callback m_Callback = nullptr;
    std::vector<CHIME_DSP_PLUGIN_DESC> m_Effects;
    bool m_IsUpdating = false;
    std::atomic<bool> m_ClosesAfterUpdate = false;

    std::mutex m_FactoryMutex;  ///< Held to change the factory, and by other threads to read it.
    SoundFactory m_Factory;

    std::shared_ptr<Mixer> m_Mixer;  ///< Null unless the system is running.
    std::unique_ptr<ChannelGroup> m_MasterGroup;
    std::vector<std::unique_ptr<DSP>> m_VoiceLowpasses;
    vexil::List<Reverb> m_Reverbs;
    std::unique_ptr<DSP> m_ReverbEffect;  ///< Made with the first reverb.
    std::optional<NoSoundOutput> m_NoSound;
    std::optional<DeviceOutput> m_Device;  ///< The host's sound system is left alone until it is asked for.
    SteadyClock m_SteadyClock{m_Format.rate};
    int m_KnownDriverCount = 0;
    double m_LastDeviceCheck = 0;  ///< In seconds.
};

}  // namespace Chime
