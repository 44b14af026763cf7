#pragma once

#include "audio/tracker/TrackerSong.h"
#include "audio/tracker/XMCommands.h"

namespace Chime {

/// One tick of one channel of an Extended Module: carries out the present row's commands, and passes the outcome on to
/// the mixer. It lives for that tick only.
class XMChannelStep {
public:
    XMChannelStep(TrackerSong& song, int channel);

    /// The first tick of the row.
    void playRow();
    /// The part of that which decides the song's course and pace.
    void steerSong();
    /// Each further tick.
    void playTick();

private:
    // Notes and instruments.
    void selectSample();
    void takeNote();
    int getPeriod(int realNote, int finetune) const;
    void triggerInstrument();
    void restartNote();
    void releaseKey();
    void stepEnvelopes();
    void updateVoice();

    // Commands.
    bool isExtended(xm::Extended command) const;
    bool asksForTonePorta() const;
    void volumeColumnRow();
    void volumeColumnTick();
    void effectRow();
    void effectTick();
    void extendedRow();
    void extendedTick();

    // What they do.
    void changeVolume(int change);
    void changePan(int change);
    void changePeriod(int change);
    void tonePortamento();
    void vibrato();
    void tremolo();
    void tremor();
    void autoVibrato();
    void arpeggio();
    void setSampleOffset();
    void retriggerWithVolume();
    void loopPattern();

    TrackerSong& m_Song;
    SongState& m_State;
    const int m_Index;
    MusicChannel& m_Channel;
    MusicChannel::Memories& m_Memory;

    const TrackerNote m_Note;
    const xm::Effect m_Effect;
    const int m_High;  ///< The halves of the effect's parameter.
    const int m_Low;

    std::optional<VirtualChannel> m_IdleVoice;  ///< Takes the commands of a channel that has had no note yet.
    VirtualChannel* m_Voice;
    const Instrument* m_Instrument = nullptr;
    TrackerSample* m_Sample = nullptr;
    TrackerSample m_NoSample;

    int m_PeriodDelta = 0;  ///< For this tick only.
    bool m_Starts = false;
    bool m_Stops = false;
    bool m_IsWaiting = false;  ///< For a delayed note; the last one sounds on as it is.
};

}  // namespace Chime
