#pragma once

#include <string>
#include <vector>

#include "audio/core/sounds/Sample.h"
#include "audio/tracker/Envelope.h"

namespace Chime {

inline constexpr int kMaxMusicChannels = 64;
inline constexpr int kMaxRows = 256;
inline constexpr int kNoteCount = 96;
inline constexpr int kFullVolume = 64;

/// What one row tells one channel. 0 means nothing, in each field but the parameter.
struct TrackerNote {
    static constexpr uint8_t kKeyOff = 255;

    bool hasPitch() const { return note >= 1 && note <= kNoteCount; }

    uint8_t note = 0;
    uint8_t instrument = 0;  ///< Counted from 1.
    uint8_t volume = 0;      ///< The command of the volume column.
    uint8_t effect = 0;
    uint8_t parameter = 0;
};

struct Pattern {
    int rows = 64;
    PoolVector<TrackerNote> notes;  ///< Row by row; none at all in an empty pattern.
};

struct TrackerSample {
    std::unique_ptr<Sample> sound;  ///< Null for a silent one.
    int volume = 0;
    int pan = 0;           ///< From 0 to 255.
    uint32_t loopEnd = 0;  ///< One past the last frame of the loop, or of the sample.
    int relativeNote = 0;
    int finetune = 0;  ///< In 128ths of a semitone.
};

struct Instrument {
    /// Applied to all its notes.
    struct Vibrato {
        uint8_t type;
        uint8_t sweep;  ///< Ticks until it has its full depth.
        uint8_t depth;
        uint8_t rate;
    };

    std::vector<TrackerSample> samples;
    std::array<uint8_t, kNoteCount> sampleOfNote{};
    Envelope volumeEnvelope;
    Envelope panEnvelope;
    Vibrato vibrato{};
    int fadeout = 0;  ///< Taken off 65,536 at each tick after the key is off.
};

/// A score with its instruments. The song plays the patterns in the order of a list, a row every few ticks.
struct TrackerModule {
    const Pattern& getPatternAt(int order) const { return patterns[orders[order]]; }
    int getOrderAfter(int order) const { return order + 1 < std::ssize(orders) ? order + 1 : restartOrder; }

    TrackerNote getNote(int order, int row, int channel) const {
        const PoolVector<TrackerNote>& notes = getPatternAt(order).notes;
        return notes.empty() ? TrackerNote() : notes[row * channelCount + channel];
    }

    std::string name;
    int channelCount = 0;
    std::vector<uint8_t> orders;  ///< Never empty, and each names a pattern that exists.
    int restartOrder = 0;
    std::vector<Pattern> patterns;
    std::vector<Instrument> instruments;
    bool hasLinearPeriods = false;
    int defaultSpeed = 6;  ///< Ticks to a row.
    int defaultBPM = 125;
};

}  // namespace Chime
