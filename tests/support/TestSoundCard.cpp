/*
 * Puts itself between the program and SDL by defining some of SDL's functions again. While a card
 * exists, they answer from its fields and record what was asked; otherwise they hand the call on
 * to the real ones. Sound still runs through SDL, but through its disk driver, which SDL picks
 * from the environment when its audio starts. The card therefore has to exist before that.
 */
#include "tests/support/TestSoundCard.h"

#include <SDL_audio.h>
#include <SDL_stdinc.h>
#include <dlfcn.h>

#include <cstdlib>

namespace vexil {
namespace {

// Null while no card lives. There can be one card at a time.
TestSoundCard* gCard;

// RTLD_NEXT looks behind this program's own definitions. Without it a function would find itself
// and call itself forever.
template <class Function>
Function* FindInSDL(const char* name) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

TestSoundCard::TestSoundCard() {
    // Kept only if it was set, so that the destructor can tell a driver to restore from a variable
    // to remove.
    if (const char* driver = getenv("SDL_AUDIODRIVER")) m_FormerDriver = driver;
    setenv("SDL_AUDIODRIVER", "disk", true);
    setenv("SDL_DISKAUDIOFILE", GetOutputPath().c_str(), true);
    // Two milliseconds between buffers, in place of the time that a buffer would last.
    setenv("SDL_DISKAUDIODELAY", "2", true);
    gCard = this;
}

TestSoundCard::~TestSoundCard() {
    gCard = nullptr;
    m_FormerDriver ? setenv("SDL_AUDIODRIVER", m_FormerDriver->c_str(), true) : unsetenv("SDL_AUDIODRIVER");
}

}  // namespace vexil

using vexil::FindInSDL;
using vexil::gCard;

int SDL_GetNumAudioDevices(int isCapture) {
    return gCard ? gCard->deviceCount : FindInSDL<decltype(SDL_GetNumAudioDevices)>(__func__)(isCapture);
}

const char* SDL_GetAudioDeviceName(int index, int isCapture) {
    // The caller gets a pointer into this string, so it outlives the call, but the next call
    // overwrites it.
    static std::string name;
    if (!gCard) return FindInSDL<decltype(SDL_GetAudioDeviceName)>(__func__)(index, isCapture);
    name = std::to_string(index);
    return name.c_str();
}

int SDL_GetDefaultAudioInfo(char** name, SDL_AudioSpec* format, int isCapture) {
    if (!gCard) return FindInSDL<decltype(SDL_GetDefaultAudioInfo)>(__func__)(name, format, isCapture);
    // SDL's callers release the name with SDL_free, so it has to come from SDL's allocator.
    if (name) *name = SDL_strdup(std::to_string(gCard->defaultDevice).c_str());
    *format = {.channels = static_cast<Uint8>(gCard->speakerCount)};
    return 0;
}

SDL_AudioDeviceID SDL_OpenAudioDevice(const char* name, int isCapture, const SDL_AudioSpec* wanted,
                                      SDL_AudioSpec* obtained, int allowedChanges) {
    if (gCard) {
        // 0 is SDL's sign of failure. A refused call leaves the counts and the last opened device
        // as they were.
        if (gCard->refusesToOpen) return 0;
        ++gCard->timesOpened;
        ++gCard->openDevices;
        gCard->isUnplugged = false;
        gCard->openedDevice = name ? name : "";
        gCard->openedChannels = wanted->channels;
        gCard->openedBufferFrames = wanted->samples;
    }
    // The disk driver knows nothing of devices called "0" or "1", so it is asked for its default
    // one.
    return FindInSDL<decltype(SDL_OpenAudioDevice)>(__func__)(gCard ? nullptr : name, isCapture, wanted, obtained,
                                                              allowedChanges);
}

void SDL_CloseAudioDevice(SDL_AudioDeviceID device) {
    if (gCard) --gCard->openDevices;
    FindInSDL<decltype(SDL_CloseAudioDevice)>(__func__)(device);
}

SDL_AudioStatus SDL_GetAudioDeviceStatus(SDL_AudioDeviceID device) {
    // The real device runs on and would report that it plays.
    if (gCard && gCard->isUnplugged) return SDL_AUDIO_STOPPED;
    return FindInSDL<decltype(SDL_GetAudioDeviceStatus)>(__func__)(device);
}
