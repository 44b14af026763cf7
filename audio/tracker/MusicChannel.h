#pragma once

#include <optional>

#include "audio/core/mixing/Channel.h"
#include "audio/tracker/TrackerModule.h"

namespace Chime {

/// The note that sounds on a music channel.
struct VirtualChannel {
    static constexpr int kFullFadeout = 1 << 16;
    static constexpr int kCenterOfPanEnvelope = 32;

    int period = 0;  ///< The smaller, the higher.
    int volume = 0;
    int pan = 128;
    uint32_t startOffset = 0;  ///< In frames, for the next start.

    EnvelopeState volumeEnvelope{kFullVolume};
    EnvelopeState panEnvelope{kCenterOfPanEnvelope};
    int fadeout = 1024;
    bool isKeyOff = false;
    uint8_t autoVibratoPosition = 0;
    int autoVibratoSweep = 0;
    int tremoloDelta = 0;  ///< Of the latest tick.

    // Two voices of the song's mixer take turns, so that a note can fade out under the next.
    Channel sounding;
    Channel fading;
    bool usesSecondVoice = false;
};

/// Drives a vibrato or a tremolo.
struct Oscillator {
    static constexpr int kHalfPeriod = 32;

    void set(int newSpeed, int newDepth) {
        if (newSpeed != 0) speed = newSpeed;
        if (newDepth != 0) depth = newDepth;
    }

    void advance() {
        if ((position += speed) >= kHalfPeriod) position -= 2 * kHalfPeriod;
    }

    /// The shapes from 4 on run on through new notes.
    void restart() {
        if (waveform < 4) position = 0;
    }

    int position = 0;  ///< Negative in the second half of its period.
    int speed = 0;
    int depth = 0;
    int waveform = 0;
};

/// One column of the patterns, and all that it remembers from row to row.
struct MusicChannel {
    /// Most effects take a parameter of 0 to mean their last one.
    struct Memories {
        int portaUp = 0, portaDown = 0;
        int finePortaUp = 0, finePortaDown = 0;
        int extraFinePortaUp = 0, extraFinePortaDown = 0;
        int tonePortaSpeed = 0;
        int volumeSlide = 0, fineVolumeSlide = 0, panSlide = 0;
        int sampleOffset = 0;
        int retrigger = 0;
        int tremorOn = 0, tremorOff = 0;
    };

    std::optional<VirtualChannel> voice;  ///< From its first note on.
    float volume = 1;                     ///< The listener's, and no part of the score.

    int instrument = 0;  ///< This and the next count from 0.
    int note = 0;
    int realNote = 0;  ///< With the sample's own transposition.
    int notePeriod = 0;
    int lastEffect = 0;

    Memories memory;
    int tonePortaTarget = 0;
    Oscillator vibrato;
    Oscillator tremolo;
    int tremorCounter = 0;
    int loopRow = 0;
    int loopCount = 0;
};

}  // namespace Chime
