#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace vexil {

/// Writes an Extended Module whose instruments are all the same.
struct TestModule {
    /// A pattern, a text for each row and in that "C-4 01 40 A21" for each channel, parted by "|": the note ("===" is
    /// key off), the instrument, the volume column and the effect. Dots, and what is left off the end, mean nothing.
    using Pattern = std::vector<std::string>;

    struct Envelope {
        uint8_t type = 0;
        std::vector<uint16_t> points;  ///< Position and value in turn.
        uint8_t sustainPoint = 0, loopStart = 0, loopEnd = 0;
    };

    std::string ToBytes() const;

    /// 32 samples of a sine, so that middle C sounds at 8363 / 32 Hz.
    static std::vector<int16_t> MakeSineCycle();

    std::vector<Pattern> patterns;
    std::vector<uint8_t> orders = {0};
    int16_t restartOrder = 0;
    int16_t channelCount = 1;
    bool hasLinearPeriods = true;
    int16_t speed = 6;
    uint16_t bpm = 125;

    int16_t instrumentCount = 1;
    /// Stored in 8 bits, it keeps only the high bytes. By default a steady half of full scale.
    std::vector<int16_t> sample = std::vector<int16_t>(32, 16384);
    uint8_t sampleType = 0x11;  ///< 16 bits, looped as a whole.
    std::vector<std::vector<int16_t>> moreSamples;
    std::array<uint8_t, 96> sampleOfNote{};
    int8_t finetune = 0;
    int8_t relativeNote = 0;
    uint8_t pan = 128;  ///< From left to right.
    Envelope volumeEnvelope;
    Envelope panEnvelope;
    uint8_t vibrato[4] = {};  ///< Type, sweep, depth and rate.
    uint16_t fadeout = 0;
};

}  // namespace vexil
