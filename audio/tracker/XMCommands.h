#pragma once

#include <cstdint>

namespace Chime::xm {

/// Trackers write the numbers from 10 on as the letters from A.
enum class Effect : uint8_t {
    kArpeggio = 0,
    kPortaUp = 1,
    kPortaDown = 2,
    kTonePorta = 3,
    kVibrato = 4,
    kTonePortaAndVolumeSlide = 5,
    kVibratoAndVolumeSlide = 6,
    kTremolo = 7,
    kSetPan = 8,
    kSampleOffset = 9,
    kVolumeSlide = 10,
    kJumpToOrder = 11,
    kSetVolume = 12,
    kPatternBreak = 13,
    kExtended = 14,
    kSetSpeed = 15,
    kSetGlobalVolume = 16,
    kGlobalVolumeSlide = 17,
    kKeyOff = 20,
    kSetEnvelopePosition = 21,
    kPanSlide = 25,
    kMultiRetrigger = 27,
    kTremor = 29,
    kExtraFinePorta = 33,
};

/// The high half of the parameter of `Effect::kExtended`.
enum class Extended : uint8_t {
    kFinePortaUp = 1,
    kFinePortaDown = 2,
    kVibratoWaveform = 4,
    kSetFinetune = 5,
    kPatternLoop = 6,
    kTremoloWaveform = 7,
    kSetPan = 8,
    kRetrigger = 9,
    kFineVolumeUp = 10,
    kFineVolumeDown = 11,
    kNoteCut = 12,
    kNoteDelay = 13,
    kPatternDelay = 14,
};

/// The high half of the volume column. The bytes from 0x10 to 0x50 set the volume.
enum class VolumeCommand : uint8_t {
    kSlideDown = 6,
    kSlideUp = 7,
    kFineDown = 8,
    kFineUp = 9,
    kVibratoSpeed = 10,
    kVibrato = 11,
    kSetPan = 12,
    kPanLeft = 13,
    kPanRight = 14,
    kTonePorta = 15,
};

}  // namespace Chime::xm
