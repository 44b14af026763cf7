/*
 * Plays the mixer through an SDL device, whose callback asks for samples on a thread of SDL's own.
 * Driver numbers put the default device first, so they are translated to SDL's list indices before
 * a name or format is looked up. The audio subsystem is held from construction to destruction, and
 * at most one device is kept open in between.
 */
#include "audio/output/DeviceOutput.h"

#include <SDL.h>

#include <string_view>
#include <utility>

#include "audio/core/mixing/Mixer.h"

namespace Chime {
namespace {

// `size` counts bytes: 4096 of them are 1024 samples, or 512 stereo frames.
void pullBlock(void* mixer, Uint8* bytes, int size) {
    static_cast<Mixer*>(mixer)->mix({reinterpret_cast<float*>(bytes), size / sizeof(float)});
}

/// The place in SDL's list of any driver but 0. That one is the default device, which may stand anywhere there.
int getListIndex(int driver) {
    // Index 0 is taken for the default if no name matches, which is why the search can begin at 1.
    int defaultIndex = 0;
    char* defaultName = nullptr;
    SDL_AudioSpec format{};
    // Some hosts do not tell which it is.
    if (SDL_GetDefaultAudioInfo(&defaultName, &format, SDL_FALSE) == 0 && defaultName) {
        for (int index = 1; index < SDL_GetNumAudioDevices(SDL_FALSE); ++index) {
            const char* name = SDL_GetAudioDeviceName(index, SDL_FALSE);
            if (name && std::string_view(name) == defaultName) defaultIndex = index;
        }
    }
    // SDL hands over ownership of the name. Freeing null does nothing.
    SDL_free(defaultName);
    // Devices up to the default's place move down by one to make room for driver 0. With the
    // default at index 2, drivers 1, 2 and 3 are indices 0, 1 and 3.
    return driver <= defaultIndex ? driver - 1 : driver;
}

}  // namespace

DeviceOutput::DeviceOutput() : m_IsAvailable(SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {}

DeviceOutput::~DeviceOutput() {
    // The device must be closed before its subsystem is shut down.
    close();
    if (m_IsAvailable) SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

int DeviceOutput::getDriverCount() const {
    // SDL's own silent device keeps time less exactly than the no-sound output does.
    if (!m_IsAvailable || SDL_GetCurrentAudioDriver() == std::string_view("dummy")) return 0;
    const int count = SDL_GetNumAudioDevices(SDL_FALSE);
    return count < 0 ? 1 : count;  // Some hosts have a default device and no list.
}

SpeakerMode DeviceOutput::getSpeakerMode(int driver) const {
    SDL_AudioSpec format{};
    const int status = driver == 0 ? SDL_GetDefaultAudioInfo(nullptr, &format, SDL_FALSE)
                                   : SDL_GetAudioDeviceSpec(getListIndex(driver), SDL_FALSE, &format);
    // The widest comes first, since a device with enough channels for 7.1 would also pass the
    // later tests. A failed query ends in stereo.
    for (const SpeakerMode mode : {SpeakerMode::k7Point1, SpeakerMode::k5Point1, SpeakerMode::kQuad}) {
        if (status == 0 && format.channels >= getSpeakerCount(mode)) return mode;
    }
    return SpeakerMode::kStereo;
}

CHIME_RESULT DeviceOutput::open(int driver, Mixer& mixer, int bufferCount) {
    SDL_AudioSpec format{};
    format.freq = mixer.getFormat().rate;
    format.format = AUDIO_F32SYS;
    format.channels = static_cast<Uint8>(mixer.getFormat().channels);
    format.samples = static_cast<Uint16>(getBufferFrames(mixer.getFormat(), bufferCount));
    format.callback = pullBlock;
    format.userdata = &mixer;

    const char* name = driver == 0 ? nullptr : SDL_GetAudioDeviceName(getListIndex(driver), SDL_FALSE);
    // With no changes allowed, SDL converts to what the device needs, and the callback gets just
    // the format asked for.
    const SDL_AudioDeviceID device = SDL_OpenAudioDevice(name, SDL_FALSE, &format, nullptr, 0);
    if (device == 0) return kOutputFailed;

    close();
    m_Device = device;
    // SDL opens devices paused, so no block is pulled before this.
    SDL_PauseAudioDevice(m_Device, SDL_FALSE);
    return kOk;
}

bool DeviceOutput::isLost() const {
    // SDL also calls an unknown device stopped, so a closed output has to be ruled out first.
    return m_Device != 0 && SDL_GetAudioDeviceStatus(m_Device) == SDL_AUDIO_STOPPED;
}

uint32_t DeviceOutput::getBufferFrames(const MixFormat& format, int bufferCount) {
    // Multiplying first keeps odd counts exact: 3 blocks of 1024 frames give 1536.
    return format.blockFrames * bufferCount / kFewestBuffers;
}

void DeviceOutput::close() {
    if (m_Device != 0) SDL_CloseAudioDevice(std::exchange(m_Device, 0));
}

}  // namespace Chime
