/*
 * Turns encoded bytes, a streaming image, a finished download or queued PCM into Chime sounds, and
 * hands out channels on them. The setters replace the source through `ClearSource` and make no
 * sound; `Reload` then calls `CreateSound`, which picks the source and notes whether the result
 * streams. `CreateChannel` plays a sample's one sound as often as asked, while for streams and
 * downloads it seeks an instance whose channel is idle, or makes another. The PCM queue is shared
 * with the sound's read callback, and so has its own mutex.
 */
#include "engine/audio/AudioClip.h"

#include <algorithm>
#include <cmath>

#include "audio/core/MemoryTracker.h"
#include "base/math/Scalar.h"
#include "engine/assets/PersistentManager.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/ClipDownload.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

using Chime::SoundType;

// Looping applies only to the opening: `AudioManager::CreateSound` sets `kModeLoopOff` on the
// finished sound.
constexpr CHIME_MODE kCommonMode = Chime::kModeRolloffCallback | Chime::kModeSoftware | Chime::kModeLoop;
constexpr int kUserStreamFrequency = 22050;
// For mono 16-bit samples this is 2048 samples, or about 93 ms at 22,050 Hz.
constexpr uint32_t kUserStreamDecodeBytes = 4096;
constexpr uint32_t kDownloadDecodeBytes = 16384;

/// The types that can be held as compressed samples. The others are streamed from memory to the same end.
constexpr SoundType kCompressedSampleTypes[] = {
    SoundType::kAiff, SoundType::kSoundBank, SoundType::kIT, SoundType::kMod,          SoundType::kMpeg,
    SoundType::kS3M,  SoundType::kWav,       SoundType::kXM, SoundType::kConsoleAudio,
};

}  // namespace

AudioClip::~AudioClip() {
    // Streams read the other members from their own thread.
    ReleaseSounds();
}

template <class TransferFunction>
bool AudioClip::TransferStreamedResource(TransferFunction& transfer) {
    if constexpr (TransferFunction::kIsReading) {
        // A clip can be read a second time, as by `ReloadForReinit`, so the former source must go.
        // The settings have just been read, and are passed back in to survive.
        ClearSource(m_Settings);
        if (m_Settings.loadKind != LoadKind::kStreamFromFile) return false;
        // Without the image, false sends `Transfer` on to read the bytes into `m_AudioData`.
        if (!transfer.ActivateResourceImage(ResourceImageKind::kStreaming)) return false;

        uint32_t size = 0;
        uint32_t offset = 0;
        transfer.Transfer(size, "ri_size");
        transfer.Transfer(offset, "ri_offset");
        m_Resource = transfer.GetStreamingInfo(offset, size);
        return true;
    }
    return false;
}

template <class TransferFunction>
void AudioClip::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.TransferAs(m_Settings.format, "m_Format", "SInt32", kMetaNotEditable);
    transfer.TransferAs(m_Settings.type, "m_Type", "SInt32", kMetaNotEditable);
    transfer.Transfer(m_Settings.is3D, "m_3D", kMetaNotEditable);
    transfer.Transfer(m_Settings.useHardware, "m_UseHardware", kMetaNotEditable);
    transfer.Align();
    transfer.Transfer(m_Settings.loadKind, "m_Stream", kMetaNotEditable);
    // The choice depends on `loadKind`, so the settings must be transferred first. When writing,
    // the call returns false and the bytes are written instead.
    if (!TransferStreamedResource(transfer)) transfer.Transfer(m_AudioData, "m_AudioData");
    transfer.Align();
}
VEXIL_DEFINE_TRANSFER(AudioClip)

void AudioClip::AwakeAfterLoad(AwakeMode mode) {
    // For a clip loaded on a thread `AwakeAfterThreadedLoad` does this; a second `Reload` would
    // open a stream again.
    if (mode != AwakeMode::kLoadedOnThread) Reload();
}

size_t AudioClip::GetRuntimeMemorySize() const {
    Chime::MemoryTracker tracker;
    for (const Instance& instance : m_Instances) instance.sound->getMemoryUsed(tracker);
    // Capacity counts what the vector really holds, since `clear` in `ClearSource` keeps the
    // allocation.
    return m_AudioData.capacity() + tracker.getTotal();
}

// The sounds go first, because a stream may still be reading the bytes, the file or the download
// that the next lines drop. `settings` may be `m_Settings` itself.
void AudioClip::ClearSource(const Settings& settings) {
    ReleaseSounds();
    m_Settings = settings;
    m_AudioData.clear();
    m_Resource = {};
    m_Download.reset();
    m_HasMadeStream = false;
    m_StreamFrames = 0;
    m_IsUserStream = false;
}

void AudioClip::SetAudioData(const Settings& settings, std::vector<uint8_t> data) {
    ClearSource(settings);
    m_AudioData = std::move(data);
}

void AudioClip::SetStreamedResource(const Settings& settings, StreamingInfo resource) {
    ClearSource(settings);
    m_Resource = std::move(resource);
}

void AudioClip::SetDownload(const Settings& settings, std::shared_ptr<ClipDownload> download) {
    ClearSource(settings);
    m_Download = std::move(download);
}

void AudioClip::SetUserStream(bool is3D) {
    ClearSource({.format = CHIME_SOUND_FORMAT::kPcm16, .is3D = is3D});
    m_IsUserStream = true;
}

void AudioClip::QueuePCM(std::span<const int16_t> samples) {
    const std::scoped_lock lock(m_PCMQueueMutex);
    m_PCMQueue.insert(m_PCMQueue.end(), samples.begin(), samples.end());
}

bool AudioClip::PopQueuedPCM(std::span<int16_t> destination) {
    const std::scoped_lock lock(m_PCMQueueMutex);
    // With 2000 samples queued and 2048 wanted, nothing is taken, and the 2000 wait for a later
    // call.
    if (m_PCMQueue.size() < destination.size()) return false;
    const auto end = m_PCMQueue.begin() + std::ssize(destination);
    std::copy(m_PCMQueue.begin(), end, destination.begin());
    m_PCMQueue.erase(m_PCMQueue.begin(), end);
    return true;
}

CHIME_RESULT AudioClip::PCMReadCallback(Chime::Sound& sound, void* buffer, uint32_t bytes) {
    // `CreateUserSound` stored `this` there, so the clip must outlive its sound.
    auto& clip = *static_cast<AudioClip*>(sound.getUserData());
    return clip.PopQueuedPCM({static_cast<int16_t*>(buffer), bytes / sizeof(int16_t)}) ? Chime::kOk : Chime::kNotReady;
}

// A path wins over everything else. Without one, `kCompressedInMemory` keeps a listed type such as
// `kMpeg` as a compressed sample and streams another, such as `kRaw`, from memory; the other load
// kinds just open the bytes in memory.
CHIME_MODE AudioClip::GetMode() const {
    const CHIME_MODE mode = kCommonMode | Chime::kModeMpegSearch | GetSpaceMode();
    if (!m_Resource.path.empty()) return mode | Chime::kModeStream;
    if (m_Settings.loadKind != LoadKind::kCompressedInMemory) return mode | Chime::kModeMemory;
    const bool canStayCompressed = std::ranges::count(kCompressedSampleTypes, m_Settings.type) != 0;
    return mode | Chime::kModeMemory | (canStayCompressed ? Chime::kModeCompressedSample : Chime::kModeStream);
}

CHIME_CREATESOUNDEXINFO AudioClip::FillCreateInfo() const {
    CHIME_CREATESOUNDEXINFO info;
    info.suggestedType = m_Settings.type;
    info.format = m_Settings.format;
    info.defaultFrequency = m_Frequency;
    info.channels = m_Channels;
    info.length = m_Resource.path.empty() ? static_cast<uint32_t>(m_AudioData.size()) : m_Resource.size;
    info.fileOffset = m_Resource.offset;
    // 0 for the clip's first sound; further instances get the count that `CreateSound` took from
    // it.
    info.knownFrames = m_StreamFrames;
    return info;
}

std::unique_ptr<Chime::Sound> AudioClip::CreateSoundWithCallbacks() {
    // Until then each `CreateChannel` fails, and the next one tries again through `EnsureLoaded`.
    if (m_Download->GetProgress() != 1) return nullptr;
    CHIME_CREATESOUNDEXINFO info = FillCreateInfo();
    info.decodeBufferSize = kDownloadDecodeBytes;
    info.userData = m_Download.get();
    info.file = GetDownloadCallbacks();

    CHIME_MODE mode = kCommonMode | Chime::kModeStream | GetSpaceMode();
    mode |= m_Settings.type == SoundType::kMpeg ? Chime::kModeMpegSearch : Chime::kModeIgnoreTags;
    if (m_Settings.type == SoundType::kRaw) mode |= Chime::kModeRaw;
    // The download is only a handle here, which the callbacks read through. This overload leaves
    // the type alone, whereas the one with `useHardware` would redirect an MPEG stream to the
    // host's decoder.
    return GetAudioManager().CreateSound(m_Download.get(), mode, info);
}

std::unique_ptr<Chime::Sound> AudioClip::CreateUserSound() {
    CHIME_CREATESOUNDEXINFO info;
    info.channels = 1;
    info.defaultFrequency = kUserStreamFrequency;
    info.format = CHIME_SOUND_FORMAT::kPcm16;
    info.decodeBufferSize = kUserStreamDecodeBytes;
    info.pcmRead = PCMReadCallback;
    info.userData = this;
    const CHIME_MODE mode = kCommonMode | Chime::kModeUser | Chime::kModeStream | Chime::kModeIgnoreTags;
    return GetAudioManager().CreateSound(nullptr, mode | GetSpaceMode(), info);
}

std::unique_ptr<Chime::Sound> AudioClip::CreateSound() {
    if (m_Download) return CreateSoundWithCallbacks();
    if (m_IsUserStream) return CreateUserSound();
    if (m_Resource.path.empty() && m_AudioData.empty()) return nullptr;

    // The same pointer means a path or bytes. `GetMode` tests the path too, so that its flags
    // agree with this choice.
    const void* source =
        m_Resource.path.empty() ? static_cast<const void*>(m_AudioData.data()) : m_Resource.path.c_str();
    std::unique_ptr sound = GetAudioManager().CreateSound(source, GetMode(), FillCreateInfo(), m_Settings.useHardware);
    if (!sound) return nullptr;
    // The sound is asked, not the settings, since it may stream without having been told to.
    m_HasMadeStream = sound->getMode() & Chime::kModeStream;
    m_StreamFrames = sound->getLength(Chime::kTimeFrames);
    // A copy keeps them, because no file has it.
    if (!m_HasMadeStream && IsPersistent()) m_AudioData = std::vector<uint8_t>();
    return sound;
}

// The values outlast the sound, so they can still be asked for when a hardware stream is not kept.
void AudioClip::ReadFormat(const Chime::Sound& sound) {
    m_Frequency = SaturatingCast<int>(sound.getDefaultFrequency());
    m_Channels = sound.getChannelCount();
    m_Bits = sound.getBitsPerSample();
}

bool AudioClip::Reload() {
    // Once the bytes are freed, the sound is the only copy.
    if (!m_Instances.empty() && !HasCustomSource() && !IsStreamed()) return true;

    ReleaseSounds();
    m_StreamFrames = 0;
    std::unique_ptr<Chime::Sound> sound = CreateSound();
    if (!sound) return false;
    // This must come before the sound is moved away or dropped.
    ReadFormat(*sound);

    // A hardware decoder is too scarce to be held while nothing plays.
    if (!IsStreamed() || !m_Settings.useHardware) m_Instances.push_back({std::move(sound), {}});
    // True even if the hardware stream was dropped: it has been shown to open, and
    // `AcquireStreamChannel` opens it anew.
    return true;
}

// A clip with its own data passes without a sound; `CreateChannel` then reports the failure.
bool AudioClip::EnsureLoaded() {
    return !HasCustomSource() || !m_Instances.empty() || Reload();
}

// A persistent clip whose bytes were freed has no source left and must be read again. `CloseChime`
// has already released the sounds, so `Reload` does not return early.
void AudioClip::ReloadForReinit() {
    const bool hasSource = HasCustomSource() || HasAudioData() || !m_Resource.path.empty();
    if (!hasSource && IsPersistent()) AccessPersistentManager().ReloadFromDisk(*this);
    Reload();
}

void AudioClip::ReleaseSounds() {
    m_Instances.clear();
}

Chime::Channel AudioClip::CreateChannel() {
    if (!EnsureLoaded()) return {};
    Chime::Sound* sound = m_Instances.empty() ? nullptr : m_Instances.front().sound.get();
    return IsStreamed() || m_Download ? AcquireStreamChannel() : GetAudioManager().PlaySound(sound);
}

Chime::Channel AudioClip::AcquireStreamChannel() {
    // Frees the decoder before another is asked for, which also cuts off the present playing.
    if (IsStreamed() && m_Settings.useHardware) ReleaseSounds();

    // Three overlapping plays need three instances; a fourth, after one of them has ended, reuses
    // that one.
    auto idle =
        std::ranges::find_if(m_Instances, [](const Instance& instance) { return !instance.channel.isPlaying(); });
    if (idle == m_Instances.end()) {
        std::unique_ptr<Chime::Sound> sound = CreateSound();
        if (!sound) return {};
        // `idle` is the end here, so the clip's own sound stays first.
        idle = m_Instances.insert(idle, {std::move(sound), {}});
    }
    idle->channel = GetAudioManager().PlaySound(idle->sound.get());
    return idle->channel;
}

float AudioClip::GetLength() const {
    if (m_Instances.empty()) return 0;
    const uint32_t frames = m_Instances.front().sound->getLength(Chime::kTimeFrames);
    if (m_IsUserStream || frames == UINT32_MAX) return 0;
    // Scripts work out from it, in whole samples, when to start the next clip. So the length is never short.
    const double seconds = static_cast<double>(frames) / m_Frequency;
    // Rounding to float may go down. 30870 frames at 44,100 Hz are 0.7 s, but the nearest float is
    // about 0.69999999, which truncates to 30869 frames. The next float up gives 30870.
    const auto length = static_cast<float>(seconds);
    return length < seconds ? std::nextafter(length, HUGE_VALF) : length;
}

}  // namespace vexil
