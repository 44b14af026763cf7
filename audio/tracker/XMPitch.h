#pragma once

#include "audio/tracker/MusicChannel.h"

// Pitch as Extended Modules count it, in periods. Linear ones take 64 to a semitone; the others are inverse
// frequencies.

namespace Chime {

/// `note` counts semitones from the lowest C, and `finetune` 128ths of one. Notes beyond the table take its ends.
int amigaPeriod(int note, int finetune);
int linearPeriod(int note, int finetune);
/// In hertz.
int periodToFrequency(int period, bool isLinear);

/// How far an oscillator swings out just now, from 0 to 255, whichever side it is on. The random shape counts as a
/// sine.
int getSwing(const Oscillator& oscillator);
/// An instrument's own vibrato at its full depth, in 64ths of a period unit.
int getAutoVibrato(const Instrument::Vibrato& vibrato, uint8_t position);

}  // namespace Chime
