/*
 * Turns notes into periods, periods into playing frequencies, and vibrato positions into offsets.
 * A note goes through amigaPeriod or linearPeriod, and periodToFrequency must then be told which
 * of the two it was, as the scales differ. On both, a smaller period means a higher pitch. Nothing
 * here keeps state: the vibrato functions only read the position they are given.
 */
#include "audio/tracker/XMPitch.h"

#include <cmath>
#include <numbers>

namespace Chime {
namespace {

// clang-format off
constexpr int kAmigaPeriods[] = {
    27392, 25856, 24384, 23040, 21696, 20480, 19328, 18240, 17216, 16256, 15360, 14496,
    13696, 12928, 12192, 11520, 10848, 10240,  9664,  9120,  8608,  8128,  7680,  7248,
     6848,  6464,  6096,  5760,  5424,  5120,  4832,  4560,  4304,  4064,  3840,  3624,
     3424,  3232,  3048,  2880,  2712,  2560,  2416,  2280,  2152,  2032,  1920,  1812,
     1712,  1616,  1524,  1440,  1356,  1280,  1208,  1140,  1076,  1016,   960,   906,
      856,   808,   762,   720,   678,   640,   604,   570,   538,   508,   480,   453,
      428,   404,   381,   360,   339,   320,   302,   285,   269,   254,   240,   226,
      214,   202,   190,   180,   170,   160,   151,   143,   135,   127,   120,   113,
      107,   101,    95,    90,    85,    80,    75,    71,    67,    63,    60,    56,
       53,    50,    47,    45,    42,    40,    37,    35,    33,    31,    30,    28,
       26,    25,    23,    22,    21,    20,    18,    17,    16,    15,    15,    14,
};

constexpr int kHalfSine[Oscillator::kHalfPeriod] = {
      0,  24,  49,  74,  97, 120, 141, 161, 180, 197, 212, 224, 235, 244, 250, 253,
    255, 253, 250, 244, 235, 224, 212, 197, 180, 161, 141, 120,  97,  74,  49,  24,
};
// clang-format on

constexpr int kAmigaClock = 14317056;

constexpr int kLinearSemitone = 64;
constexpr int kLinearOctave = 12 * kLinearSemitone;
constexpr int kLinearLowestC = 10 * kLinearOctave;
constexpr int kLinearMiddleC = 6 * kLinearOctave;
constexpr int kMiddleCFrequency = 8363;

int lookUpPeriod(int note) {
    return kAmigaPeriods[std::clamp<int>(note, 0, std::size(kAmigaPeriods) - 1)];
}

}  // namespace

// A negative finetune leans towards the note below and a positive one towards the note above, as
// neighbouring steps differ in size. Note 48 has period 1712 and note 47 has 1812, so a finetune
// of -64 gives 1712 + 50 = 1762. The lowest note has none below it and borrows the step above.
int amigaPeriod(int note, int finetune) {
    const int period = lookUpPeriod(note);
    const int step = finetune < 0 && note > 0 ? period - lookUpPeriod(note - 1) : lookUpPeriod(note + 1) - period;
    return period + finetune * step / 128;
}

// 128 finetune units equal the 64 period units of a semitone, hence the half. Note 48 gives 7680 -
// 3072 = 4608, which stands for 8363 Hz.
int linearPeriod(int note, int finetune) {
    return kLinearLowestC - note * kLinearSemitone - finetune / 2;
}

int periodToFrequency(int period, bool isLinear) {
    period = std::max(period, 1);
    if (!isLinear) return kAmigaClock / period;
    return static_cast<int>(kMiddleCFrequency * std::exp2((kLinearMiddleC - period) / double{kLinearOctave}));
}

int getSwing(const Oscillator& oscillator) {
    enum Shape { kRamp = 1, kSquare = 2 };
    // The mask needs a half period that is a power of two. With 32 steps it also folds the
    // negative half: -32 gives 0 and -1 gives 31.
    const int step = oscillator.position & (Oscillator::kHalfPeriod - 1);
    switch (oscillator.waveform & 3) {
        case kRamp: return oscillator.position < 0 ? 255 - step * 8 : step * 8;
        case kSquare: return 255;
        default: return kHalfSine[step];
    }
}

int getAutoVibrato(const Instrument::Vibrato& vibrato, uint8_t position) {
    enum Shape { kSine, kSquare, kRampDown, kRampUp };
    if (vibrato.depth == 0) return 0;
    switch (vibrato.type) {
        case kSine:
            return vibrato.depth * static_cast<int>(std::lround(64 * std::sin(position * std::numbers::pi / 128)));
        case kSquare: return vibrato.depth * (position < 128 ? 64 : -64);
        // Falls from 0 to -64 at position 127, jumps to 64 at 128 and falls back to 0. The other
        // ramp rises to 64 at 128, then jumps to -64.
        case kRampDown: return vibrato.depth * ((128 - (position + 128) % 256) >> 1);
        case kRampUp: return vibrato.depth * ((128 - (384 - position) % 256) >> 1);
        default: return 0;
    }
}

}  // namespace Chime
