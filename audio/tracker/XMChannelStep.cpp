/*
 * Carries one channel through one tick, from the note in the pattern to the settings of its mixer
 * voice. playRow picks the instrument and note, then runs the volume column, the effect column and
 * the song commands; playTick advances envelopes and running commands. Both first gather their
 * outcome in the voice, m_PeriodDelta and the flags m_Starts, m_Stops and m_IsWaiting, which
 * updateVoice then turns into calls on the mixer. The step is gone after its tick, so what must
 * last is kept in the channel, its voice or the song's state.
 */
#include "audio/tracker/XMChannelStep.h"

#include "audio/tracker/XMPitch.h"

// Notes, instruments and the way to the mixer. The commands are in XMEffects.cpp.

namespace Chime {
namespace {

// Takes the place of a missing instrument, so that m_Instrument can be used without a check once
// selectSample has run.
const Instrument kNoInstrument;

constexpr int kCenterPan = 128;
/// Half of full scale when the global volume, the fadeout, the note's volume and its envelope are all at their most.
constexpr float kVolumeScale = 0x1p-35f;

}  // namespace

// Looks up the note afresh for each tick, so state.order and state.row must not change within a
// row; jumps go to nextOrder and nextRow instead. What is done to the idle voice is lost with the
// step.
XMChannelStep::XMChannelStep(TrackerSong& song, int channel)
    : m_Song(song),
      m_State(song.state),
      m_Index(channel),
      m_Channel(song.channels[channel]),
      m_Memory(m_Channel.memory),
      m_Note(song.module.getNote(m_State.order, m_State.row, channel)),
      m_Effect{m_Note.effect},
      m_High(m_Note.parameter >> 4),
      m_Low(m_Note.parameter & 15),
      m_Voice(m_Channel.voice ? &*m_Channel.voice : &m_IdleVoice.emplace()) {}

void XMChannelStep::playRow() {
    // A glide belongs to the note that already sounds.
    const bool glides = asksForTonePorta() && m_Channel.voice;
    if (m_Note.instrument != 0 && !glides) m_Channel.instrument = m_Note.instrument - 1;
    if (m_Note.hasPitch() && !glides) m_Channel.note = m_Note.note - 1;
    // Needs the instrument and note chosen above, and comes before everything that reads m_Sample.
    selectSample();

    const std::tuple before(m_Voice->volume, m_Voice->period, m_Voice->pan);
    const bool endsTremolo =
        xm::Effect(m_Channel.lastEffect) == xm::Effect::kTremolo && m_Effect != xm::Effect::kTremolo;
    // The last swing becomes part of the volume: 40 with a swing of -10 goes on as 30.
    if (endsTremolo) m_Voice->volume += m_Voice->tremoloDelta;
    // A tremolo that goes on holds its swing through the first tick, unless the row sets a volume.
    const bool keepsTremolo = m_Effect == xm::Effect::kTremolo && !endsTremolo && m_Note.instrument == 0 &&
                              m_Note.volume == 0 && xm::Effect(m_Channel.lastEffect) == xm::Effect::kTremolo;
    m_Channel.lastEffect = m_Note.effect;
    if (!keepsTremolo) m_Voice->tremoloDelta = 0;

    if (m_Note.hasPitch()) {
        m_Channel.realNote = static_cast<int8_t>(m_Note.note - 1 + m_Sample->relativeNote);
        // In 16 steps, for this note only.
        const int finetune = isExtended(xm::Extended::kSetFinetune) ? 16 * (m_Low - 8) : m_Sample->finetune;
        // Kept even when the row glides, since a tone portamento takes it as its target.
        m_Channel.notePeriod = getPeriod(m_Channel.realNote, finetune);
        if (!glides) takeNote();
    }
    triggerInstrument();
    // Follows takeNote, because a sample offset counts only if a note starts, and follows the
    // volume column, which it may overrule.
    effectRow();
    steerSong();

    if (isExtended(xm::Extended::kNoteDelay) && m_Low != 0) {
        // Undoes what the row did to the last note, which sounds on until extendedTick starts the
        // new one at tick m_Low.
        std::tie(m_Voice->volume, m_Voice->period, m_Voice->pan) = before;
        m_Starts = false;
        m_IsWaiting = true;
    }
    autoVibrato();
    updateVoice();
}

void XMChannelStep::playTick() {
    selectSample();
    m_Voice->tremoloDelta = 0;
    // The last note's voice has had a tick to fade.
    m_Voice->fading.stop();
    m_Voice->fading = {};

    stepEnvelopes();
    volumeColumnTick();
    effectTick();
    // Must follow the effects: vibrato and arpeggio assign m_PeriodDelta, whereas this adds to it.
    autoVibrato();
    updateVoice();
}

void XMChannelStep::selectSample() {
    m_Instrument = &kNoInstrument;
    m_Sample = &m_NoSample;
    if (m_Channel.instrument >= std::ssize(m_Song.module.instruments)) return;

    Instrument& instrument = m_Song.module.instruments[m_Channel.instrument];
    m_Instrument = &instrument;
    const size_t index = instrument.sampleOfNote[m_Channel.note];
    if (index < instrument.samples.size()) m_Sample = &instrument.samples[index];
}

// Moves m_Voice from the idle voice to a real one if the channel had none. The sample itself
// starts later, in updateVoice.
void XMChannelStep::takeNote() {
    m_Voice = &m_Song.allocateVoice(m_Index);
    m_Voice->period = m_Channel.notePeriod;
    m_Starts = true;
}

int XMChannelStep::getPeriod(int realNote, int finetune) const {
    return (m_Song.module.hasLinearPeriods ? linearPeriod : amigaPeriod)(realNote, finetune);
}

void XMChannelStep::triggerInstrument() {
    const bool releasesKey =
        m_Note.note == TrackerNote::kKeyOff || (m_Effect == xm::Effect::kKeyOff && m_Note.parameter == 0);
    if (m_Note.instrument != 0) {
        // An instrument number brings back the sample's volume and pan even without a note. The
        // volume column comes after it and can replace them.
        m_Voice->volume = m_Sample->volume;
        m_Voice->pan = m_Sample->pan;
        // A note that is only released must not strike again.
        if (m_Note.hasPitch() || !releasesKey) restartNote();
    }
    volumeColumnRow();

    // After the volume column, so that a release without an envelope stays silent whatever volume
    // the row sets.
    if (releasesKey) releaseKey();
    stepEnvelopes();
}

void XMChannelStep::restartNote() {
    VirtualChannel& voice = *m_Voice;
    voice.volumeEnvelope = EnvelopeState(kFullVolume);
    voice.panEnvelope = EnvelopeState(VirtualChannel::kCenterOfPanEnvelope);
    voice.fadeout = VirtualChannel::kFullFadeout;
    voice.isKeyOff = false;
    voice.autoVibratoPosition = voice.autoVibratoSweep = 0;
    m_Channel.tremorCounter = 0;
    m_Channel.vibrato.restart();
    m_Channel.tremolo.restart();
}

void XMChannelStep::releaseKey() {
    m_Voice->isKeyOff = true;
    // Without an envelope the note is silenced, until it is given another volume.
    if (!m_Instrument->volumeEnvelope.isOn()) m_Voice->volume = 0;
}

void XMChannelStep::stepEnvelopes() {
    VirtualChannel& voice = *m_Voice;
    voice.volumeEnvelope.step(m_Instrument->volumeEnvelope, voice.isKeyOff);
    voice.panEnvelope.step(m_Instrument->panEnvelope, voice.isKeyOff);
    if (voice.isKeyOff) voice.fadeout = std::max(voice.fadeout - m_Instrument->fadeout, 0);
}

void XMChannelStep::autoVibrato() {
    const Instrument::Vibrato& vibrato = m_Instrument->vibrato;
    int swing = getAutoVibrato(vibrato, m_Voice->autoVibratoPosition);
    // The swing grows in from nothing: with a sweep of 40, the eleventh tick has 10/40 of it.
    if (vibrato.sweep != 0) swing = swing * m_Voice->autoVibratoSweep / vibrato.sweep;
    m_PeriodDelta += swing >> 6;
    m_Voice->autoVibratoSweep = std::min<int>(m_Voice->autoVibratoSweep + 1, vibrato.sweep);
    m_Voice->autoVibratoPosition += vibrato.rate;
}

void XMChannelStep::updateVoice() {
    if (!m_Channel.voice) return;
    VirtualChannel& voice = *m_Voice;
    // Comes before the frequency, volume and pan below, which must reach the new note and not the
    // one that fades.
    if (m_Starts) m_Song.playVoice(m_Index, m_Sample->sound.get());
    if (m_Stops) {
        voice.sounding.stop();
        // An offset left here would be applied to the next note.
        voice.startOffset = 0;
    }

    if (const int period = voice.period + m_PeriodDelta; period != 0) {
        voice.sounding.setFrequency(static_cast<float>(periodToFrequency(period, m_Song.module.hasLinearPeriods)));
    }
    // The last note keeps its volume and pan while the delayed one waits.
    if (m_IsWaiting) return;

    const auto noteVolume = static_cast<float>((voice.volume + voice.tremoloDelta) * voice.volumeEnvelope.getValue());
    voice.sounding.setVolume(noteVolume * m_State.globalVolume * voice.fadeout * kVolumeScale * m_Channel.volume);

    // The envelope swings as far as the nearer side leaves room for.
    const int pan = voice.pan - kCenterPan;
    const int swing = voice.panEnvelope.getValue() - VirtualChannel::kCenterOfPanEnvelope;
    // A pan of 64 lies 64 left of the centre, so an envelope halfway to the right adds 32 and the
    // result is -32/127.
    voice.sounding.setPan((pan + swing * (kCenterPan - std::abs(pan)) / VirtualChannel::kCenterOfPanEnvelope) / 127.0f);
}

}  // namespace Chime
