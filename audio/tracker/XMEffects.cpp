/*
 * Carries out the commands of the volume and effect columns for XMChannelStep. On a row's first
 * tick the Row methods store parameters and do what happens once; on the later ticks the Tick
 * methods apply what runs on, using the stored parameters. steerSong stands apart because it is
 * also run alone to measure a song, so whatever decides the order, row or duration belongs there.
 * The commands change the voice, the channel's memories and the song's state, and leave the mixer
 * to updateVoice.
 */
#include "audio/tracker/XMChannelStep.h"
#include "audio/tracker/XMPitch.h"

namespace Chime {
namespace {

using xm::Extended;
using xm::VolumeCommand;

constexpr int kRightmostPan = 255;
/// Period units for each unit of a slide's parameter.
constexpr int kSlideUnit = 4;
// Bounds the running slide up. The fine slides go through changePeriod, which has the far wider
// limits below.
constexpr int kShortestSlidPeriod = 56;
/// Far below hearing. It only keeps an endless slide from overflowing.
constexpr int kLongestPeriod = 1 << 24;

/// A parameter of 0 stands for the last one.
int remember(int& memory, int parameter) {
    // The value is also returned, so a caller can store and use it in one expression.
    if (parameter != 0) memory = parameter;
    return memory;
}

/// The high half of a slide's parameter goes up, and only without it the low half down.
int getSlide(int parameter) {
    // 0x52 gives 5 and 0x04 gives -4. In 0x52 the low half is ignored.
    return parameter > 15 ? parameter >> 4 : -parameter;
}

// Scales first, then steps. From a volume of 40, kind 2 gives 38, kind 6 gives 26 and kind 14
// gives 60; kinds 0 and 8 leave it as it is.
int changeForRetrigger(int volume, int kind) {
    constexpr int kSteps[16] = {0, -1, -2, -4, -8, -16, 0, 0, 0, 1, 2, 4, 8, 16, 0, 0};
    constexpr int kSixths[16] = {6, 6, 6, 6, 6, 6, 4, 3, 6, 6, 6, 6, 6, 6, 9, 12};
    return std::clamp(volume * kSixths[kind] / 6 + kSteps[kind], 0, kFullVolume);
}

}  // namespace

bool XMChannelStep::isExtended(Extended command) const {
    return m_Effect == xm::Effect::kExtended && Extended(m_High) == command;
}

bool XMChannelStep::asksForTonePorta() const {
    return m_Effect == xm::Effect::kTonePorta || m_Effect == xm::Effect::kTonePortaAndVolumeSlide ||
           VolumeCommand(m_Note.volume >> 4) == VolumeCommand::kTonePorta;
}

// The volume column

void XMChannelStep::volumeColumnRow() {
    constexpr int kSetsSilence = 0x10;
    const int value = m_Note.volume & 15;
    // The byte 0x30 sets a volume of 32. These bytes match no case of the switch below.
    if (m_Note.volume >= kSetsSilence && m_Note.volume <= kSetsSilence + kFullVolume) {
        m_Voice->volume = m_Note.volume - kSetsSilence;
    }
    switch (VolumeCommand(m_Note.volume >> 4)) {
        using enum VolumeCommand;
        case kSlideDown:
        case kFineDown: return changeVolume(-value);
        case kSlideUp:
        case kFineUp: return changeVolume(value);
        case kVibratoSpeed: m_Channel.vibrato.speed = value; return;
        case kVibrato: m_Channel.vibrato.depth = value; return;
        case kSetPan: m_Voice->pan = value * 16; return;
        case kPanLeft: return changePan(-value);
        case kPanRight: return changePan(value);
        case kTonePorta:
            // Shares its memory with the effect column, in the same units, so a 0 here goes on at
            // whichever speed was set last.
            remember(m_Memory.tonePortaSpeed, value * 16);
            m_Channel.tonePortaTarget = m_Channel.notePeriod;
            return;
    }
}

// The fine slides and the settings are left out on purpose: they act once, on the row's first
// tick.
void XMChannelStep::volumeColumnTick() {
    const int value = m_Note.volume & 15;
    switch (VolumeCommand(m_Note.volume >> 4)) {
        using enum VolumeCommand;
        case kSlideDown: return changeVolume(-value);
        case kSlideUp: return changeVolume(value);
        case kVibrato: return vibrato();
        case kPanLeft: return changePan(-value);
        case kPanRight: return changePan(value);
        case kTonePorta: return tonePortamento();
        default: return;
    }
}

// The effect column

void XMChannelStep::steerSong() {
    constexpr int kLowestBPM = 32;
    constexpr int kRowsToBreakTo = 64;
    const int parameter = m_Note.parameter;
    const int orderCount = static_cast<int>(m_Song.module.orders.size());
    switch (m_Effect) {
        using enum xm::Effect;
        case kJumpToOrder:
            // A jump past the last order counts as the end of the song, and one that keeps playing
            // goes on from order 0.
            m_State.isFinished |= parameter >= orderCount;
            m_State.nextOrder = parameter < orderCount ? parameter : 0;
            m_State.nextRow = 0;
            m_State.hasJumped = true;
            return;
        case kPatternBreak: {
            // The two halves are decimal digits: 0x32 means row 32, not 50. Row 64 and above
            // become row 0.
            const int row = m_High * 10 + m_Low;
            m_State.nextRow = row < kRowsToBreakTo ? row : 0;
            // After a jump in a channel further left, the break changes the row and leaves the
            // chosen order alone.
            if (!m_State.hasJumped) m_State.nextOrder = m_Song.module.getOrderAfter(m_State.order);
            return;
        }
        case kSetSpeed:
            // From 32 on the parameter is a tempo, below that the ticks of a row. A speed of 0
            // keeps the present one.
            if (parameter >= kLowestBPM) return m_Song.setTempo(parameter);
            remember(m_State.speed, parameter);
            return;
        default:
            if (isExtended(Extended::kPatternLoop)) loopPattern();
            // Added to the length of the row: a delay of 2 at speed 6 makes it 6 + 12 = 18 ticks
            // long.
            if (isExtended(Extended::kPatternDelay)) m_State.patternDelayTicks = m_Low * m_State.speed;
    }
}

// The slides only store their parameter here, so they first move on the row's second tick.
void XMChannelStep::effectRow() {
    const int parameter = m_Note.parameter;
    switch (m_Effect) {
        using enum xm::Effect;
        case kPortaUp: remember(m_Memory.portaUp, parameter); return;
        case kPortaDown: remember(m_Memory.portaDown, parameter); return;
        case kTonePorta:
        case kTonePortaAndVolumeSlide:
            // With a volume slide alongside, the parameter belongs to that slide, and the glide
            // goes on at its stored speed.
            remember(m_Effect == kTonePorta ? m_Memory.tonePortaSpeed : m_Memory.volumeSlide, parameter);
            m_Channel.tonePortaTarget = m_Channel.notePeriod;
            return;
        case kVibrato: m_Channel.vibrato.set(m_High, m_Low); return vibrato();
        case kVibratoAndVolumeSlide: remember(m_Memory.volumeSlide, parameter); return vibrato();
        case kTremolo: return m_Channel.tremolo.set(m_High, m_Low);
        case kSetPan: m_Voice->pan = parameter; return;
        case kSampleOffset: return setSampleOffset();
        case kVolumeSlide: remember(m_Memory.volumeSlide, parameter); return;
        case kSetVolume: m_Voice->volume = std::min(parameter, kFullVolume); return;
        case kExtended: return extendedRow();
        case kSetGlobalVolume: m_State.globalVolume = std::min(parameter, kFullVolume); return;
        case kGlobalVolumeSlide: remember(m_State.globalVolumeSlide, parameter); return;
        case kSetEnvelopePosition: return m_Voice->volumeEnvelope.jumpTo(m_Instrument->volumeEnvelope, parameter);
        case kPanSlide: remember(m_Memory.panSlide, parameter); return;
        case kMultiRetrigger: remember(m_Memory.retrigger, parameter); return;
        case kTremor:
            // Both counts are one more than written: 0x31 is heard for 4 ticks and silent for 2.
            if (parameter != 0) m_Memory.tremorOn = m_High + 1, m_Memory.tremorOff = m_Low + 1;
            return tremor();
        case kExtraFinePorta:
            // Without kSlideUnit, so each unit is a quarter of that of a fine slide.
            if (m_High == 1) changePeriod(-remember(m_Memory.extraFinePortaUp, m_Low));
            if (m_High == 2) changePeriod(remember(m_Memory.extraFinePortaDown, m_Low));
            return;
        default: return;
    }
}

void XMChannelStep::extendedRow() {
    switch (Extended(m_High)) {
        using enum Extended;
        // A shorter period is a higher pitch, so sliding up subtracts.
        case kFinePortaUp: return changePeriod(-kSlideUnit * remember(m_Memory.finePortaUp, m_Low));
        case kFinePortaDown: return changePeriod(kSlideUnit * remember(m_Memory.finePortaDown, m_Low));
        case kVibratoWaveform: m_Channel.vibrato.waveform = m_Low; return;
        case kTremoloWaveform: m_Channel.tremolo.waveform = m_Low; return;
        case kSetPan: m_Voice->pan = m_Low * 16; return;
        // Up and down share one memory, so a 0 repeats the last amount in whichever direction this
        // command has.
        case kFineVolumeUp: return changeVolume(remember(m_Memory.fineVolumeSlide, m_Low));
        case kFineVolumeDown: return changeVolume(-remember(m_Memory.fineVolumeSlide, m_Low));
        default: return;
    }
}

void XMChannelStep::effectTick() {
    const int parameter = m_Note.parameter;
    switch (m_Effect) {
        using enum xm::Effect;
        case kArpeggio: return arpeggio();
        case kPortaUp:
            m_Voice->period = std::max(m_Voice->period - kSlideUnit * m_Memory.portaUp, kShortestSlidPeriod);
            return;
        case kPortaDown: return changePeriod(kSlideUnit * m_Memory.portaDown);
        case kTonePorta: return tonePortamento();
        case kVibrato: return vibrato();
        case kTonePortaAndVolumeSlide: tonePortamento(); return changeVolume(getSlide(m_Memory.volumeSlide));
        case kVibratoAndVolumeSlide: vibrato(); return changeVolume(getSlide(m_Memory.volumeSlide));
        case kTremolo: return tremolo();
        case kVolumeSlide: return changeVolume(getSlide(m_Memory.volumeSlide));
        case kExtended: return extendedTick();
        case kGlobalVolumeSlide:
            m_State.globalVolume =
                std::clamp(m_State.globalVolume + getSlide(m_State.globalVolumeSlide), 0, kFullVolume);
            return;
        case kKeyOff:
            // A parameter of 0 has been dealt with on the first tick by triggerInstrument. One
            // that the row's ticks do not reach releases nothing.
            if (m_State.tick == parameter) releaseKey();
            return;
        case kPanSlide: return changePan(getSlide(m_Memory.panSlide));
        case kMultiRetrigger: return retriggerWithVolume();
        case kTremor: return tremor();
        default: return;
    }
}

void XMChannelStep::extendedTick() {
    // Keeps the retrigger below from dividing by 0. A delay of 0 has already played its note on
    // the first tick.
    if (m_Low == 0 && !isExtended(Extended::kNoteCut)) return;
    if (isExtended(Extended::kRetrigger)) m_Starts = m_State.tick % m_Low == 0;
    // The row's first tick has passed, so a cut at 0 falls on the second.
    if (isExtended(Extended::kNoteCut) && m_State.tick == std::max(m_Low, 1)) m_Voice->volume = 0;
    if (isExtended(Extended::kNoteDelay)) {
        // Each tick has a new step, so the waiting must be declared again until the note is due.
        m_IsWaiting = m_State.tick < m_Low;
        if (m_State.tick != m_Low) return;
        // Takes the period stored by playRow, so a row without a note of its own strikes the
        // channel's last note again.
        if (m_Note.note != TrackerNote::kKeyOff) takeNote();
        // Brings in the instrument's volume and the volume column now, as playRow took back their
        // first effect.
        triggerInstrument();
    }
}

// What the commands do

void XMChannelStep::changeVolume(int change) {
    const int volume = m_Voice->volume + change;
    m_Voice->volume = change > 0 ? std::min(volume, kFullVolume) : std::max(volume, 0);
}

void XMChannelStep::changePan(int change) {
    m_Voice->pan = std::clamp(m_Voice->pan + change, 0, kRightmostPan);
}

void XMChannelStep::changePeriod(int change) {
    m_Voice->period = std::clamp(m_Voice->period + change, -kLongestPeriod, kLongestPeriod);
}

void XMChannelStep::tonePortamento() {
    const int step = kSlideUnit * m_Memory.tonePortaSpeed;
    // The change is cut to what is left, so the glide lands on its target: from 1000 to 1010 with
    // a step of 16 it moves by 10 and then rests.
    changePeriod(std::clamp(m_Channel.tonePortaTarget - m_Voice->period, -step, step));
}

void XMChannelStep::vibrato() {
    constexpr int kRandomShape = 3;
    Oscillator& oscillator = m_Channel.vibrato;
    int swing = getSwing(oscillator);
    if ((oscillator.waveform & 3) == kRandomShape) {
        // The seed goes back to its start with each restart of the song, so the same random swings
        // come again.
        m_State.randomSeed = m_State.randomSeed * 214013 + 2531011;
        swing = m_State.randomSeed >> 16 & 255;
    }
    // A depth of 8 with a swing of 255 gives 2040 >> 7 = 15, which is 60 period units.
    const int delta = kSlideUnit * (oscillator.depth * swing >> 7);
    // Kept apart from the voice's period, so the note returns to its pitch when the vibrato ends.
    m_PeriodDelta = oscillator.position < 0 ? delta : -delta;
    // The first tick swings from the position already reached, and the later ones move it on.
    if (m_State.tick != 0) oscillator.advance();
}

void XMChannelStep::tremolo() {
    Oscillator& oscillator = m_Channel.tremolo;
    const int delta = oscillator.depth * getSwing(oscillator) >> 6;
    const int volume = m_Voice->volume;
    // Limited so that volume and swing together stay from 0 to full: at a volume of 60 a swing of
    // 31 is cut to 4.
    m_Voice->tremoloDelta = oscillator.position < 0 ? -std::min(delta, volume) : std::min(delta, kFullVolume - volume);
    oscillator.advance();
}

void XMChannelStep::tremor() {
    // Silences through the swing and leaves the volume itself for when the note is heard again.
    // The counter runs on from row to row until restartNote.
    if (m_Channel.tremorCounter >= m_Memory.tremorOn) m_Voice->tremoloDelta = -m_Voice->volume;
    if (++m_Channel.tremorCounter >= m_Memory.tremorOn + m_Memory.tremorOff) m_Channel.tremorCounter = 0;
}

void XMChannelStep::arpeggio() {
    // Effect 0 without a parameter is an empty effect column.
    if (m_Note.parameter == 0) return;
    // 0x47 plays 4 semitones up on tick 1, 7 up on tick 2 and the note itself on tick 3.
    const int semitones = std::array{0, m_High, m_Low}[m_State.tick % 3];
    // A difference between two periods, so that a note that has slid away keeps its slide under
    // the arpeggio.
    m_PeriodDelta = getPeriod(m_Channel.realNote + semitones, m_Sample->finetune) -
                    getPeriod(m_Channel.realNote, m_Sample->finetune);
}

void XMChannelStep::setSampleOffset() {
    constexpr uint32_t kFramesPerUnit = 256;
    // Remembered even if no note starts, for a later 0 to use. 0x20 skips 8192 frames.
    const uint32_t offset = kFramesPerUnit * remember(m_Memory.sampleOffset, m_Note.parameter);
    if (!m_Starts) return;
    m_Voice->startOffset = offset;
    // An offset at or past the end leaves nothing to play, so the new note is not started and
    // updateVoice stops the last one.
    m_Stops = m_Voice->startOffset >= m_Sample->loopEnd;
    m_Starts &= !m_Stops;
}

void XMChannelStep::retriggerWithVolume() {
    const int interval = m_Memory.retrigger & 15;
    // Counted from the start of the row: an interval of 3 at speed 6 strikes on tick 3 alone.
    if (interval == 0 || m_State.tick % interval != 0) return;
    m_Voice->volume = changeForRetrigger(m_Voice->volume, m_Memory.retrigger >> 4);
    m_Starts = true;
}

void XMChannelStep::loopPattern() {
    if (m_Low == 0) {
        m_Channel.loopRow = m_State.row;
        return;
    }
    // A parameter of 2 counts 2, 1, 0 and jumps back on the first two, so the rows are heard three
    // times.
    m_Channel.loopCount = m_Channel.loopCount == 0 ? m_Low : m_Channel.loopCount - 1;
    if (m_Channel.loopCount == 0) return;
    // With nextOrder left empty, beginRow stays in this order and keeps the loop's row and count.
    m_State.nextRow = m_Channel.loopRow;
    // Otherwise beginRow would take the first repeated row for the end of the song.
    m_Song.forgetVisits(m_Channel.loopRow, m_State.row);
}

}  // namespace Chime
