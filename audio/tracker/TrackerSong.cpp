/*
 * Turns a loaded module into samples by running it tick by tick. read renders blocks of float
 * samples and converts them; render calls tick whenever the frames of the last tick are used up,
 * then mixes up to the end of the new one. A tick either begins a row, through beginRow, the
 * format's processRow and chooseFollowingRow, or is left to the format's processTick. The place in
 * the song is kept in state and the clock in m_EndOfTick and m_FramesLeftInTick. Both run
 * forwards, so going back means a restart. The length is found by walking the same ticks unheard.
 */
#include "audio/tracker/TrackerSong.h"

#include <utility>

#include "audio/core/MemoryTracker.h"
#include "audio/core/mixing/Mixer.h"
#include "base/math/Scalar.h"

namespace Chime {
namespace {

// Both the block size given to the mixer and the size of the stack buffer in read, so the two stay
// equal.
constexpr uint32_t kFramesPerRender = 1024;
constexpr float kFewestTicksPerSecond = 0.01f;
/// Some hours of any real song. Pattern loops can be made to run for ever.
constexpr int kMostTicksToWalk = 1 << 20;
/// A longer song is not turned into a sample, which could take gigabytes.
constexpr int kMostSecondsInMemory = 15 * 60;

}  // namespace

TrackerSong::~TrackerSong() = default;

// Opening

CHIME_RESULT TrackerSong::open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) {
    // Two mixer voices for each channel, one for the note that sounds and one for the note that
    // fades. playVoice counts on this numbering.
    m_Mixer = std::make_shared<Mixer>(MixFormat{m_OutputRate, kFramesPerRender}, 2 * kMaxMusicChannels,
                                      Mixer::Destination::kNextMixer);
    CHIME_TRY(m_File.canSeek() ? load(m_Mixer) : kUnsupportedFormat);
    m_Group = std::make_unique<ChannelGroup>(m_Mixer, module.name);
    // Must precede describeOutput, which may walk the song and so run rows that index the
    // channels.
    channels.resize(module.channelCount);

    describeOutput(mode, info.format);
    // Set after the length has been measured. With it set, beginRow would not stop at the end and
    // the walk would run to its limit.
    m_KeepsPlaying = mode & (kModeLoop | kModeLoopBidirectional);
    // The walk for the length leaves the song stopped at its end.
    restart();
    // At 48000 Hz the limit is 43,200,000 frames, and a song of just that length is already
    // refused.
    const bool fits = (mode & kModeStream) || m_WaveInfo.lengthInFrames / m_OutputRate < kMostSecondsInMemory;
    return fits ? kOk : kOutOfMemory;
}

void TrackerSong::describeOutput(CHIME_MODE mode, CHIME_SOUND_FORMAT wantedFormat) {
    m_WaveInfo.name = module.name;
    // A dense song exceeds full scale, which integers would cut off before its volume applies.
    m_WaveInfo.format = getBytesPerSample(wantedFormat) != 0 ? wantedFormat : CHIME_SOUND_FORMAT::kPcmFloat;
    m_WaveInfo.channels = kMixChannels;
    m_WaveInfo.frequency = m_OutputRate;
    m_WaveInfo.blockAlign = m_WaveInfo.getBytesPerFrame();
    m_WaveInfo.lengthInBytes = m_File.getSize();
    m_WaveInfo.lengthInFrames =
        mode & (kModeSample | kModeAccurateLength) ? calculateLength() : CHIME_CODEC_WAVE_INFO::kEndless;
}

// Giving m_Visited its size is what switches on the record of played rows, so that beginRow can
// tell when the song repeats. The tick that finds the end returns before it adds its frames, so
// m_EndOfTick is then the length.
uint32_t TrackerSong::calculateLength() {
    m_Visited.resize(module.orders.size());
    restart();
    for (int ticks = 0; m_IsPlaying && ticks < kMostTicksToWalk; ++ticks) tick(false);
    return m_IsPlaying ? CHIME_CODEC_WAVE_INFO::kEndless
                       : static_cast<uint32_t>(std::min<uint64_t>(m_EndOfTick, UINT32_MAX));
}

void TrackerSong::getMemoryUsed(MemoryTracker& tracker) const {
    Codec::getMemoryUsed(tracker);
    for (const Pattern& pattern : module.patterns) {
        tracker.add(&pattern, MemoryTracker::kCodecs, pattern.notes.size() * sizeof(TrackerNote));
    }
    for (const Instrument& instrument : module.instruments) {
        for (const TrackerSample& sample : instrument.samples) {
            if (sample.sound) sample.sound->getMemoryUsed(tracker);
        }
    }
}

// Voices

VirtualChannel& TrackerSong::allocateVoice(int channel) {
    std::optional<VirtualChannel>& voice = channels[channel].voice;
    return voice ? *voice : voice.emplace();
}

// The two mixer voices of a channel take turns: channel 3 has 6 and 7, and while a new note sounds
// on 7 the last one fades on 6.
void TrackerSong::playVoice(int channel, Sample* sample, bool addsEffect, ChannelGroup* group) {
    VirtualChannel& voice = *channels[channel].voice;
    voice.sounding.setVolume(0);
    // The older fade holds the mixer voice that the new note is about to take.
    voice.fading.stop();
    voice.fading = std::exchange(voice.sounding, {});
    if (!sample) return;

    voice.usesSecondVoice = !voice.usesSecondVoice;
    voice.sounding = m_Mixer->playOn(2 * channel + voice.usesSecondVoice, *sample, group ? *group : *m_Group);
    // The offset is used up here, so a later note starts from its beginning unless it is given one
    // of its own.
    if (voice.startOffset != 0) voice.sounding.setPosition(std::exchange(voice.startOffset, 0), kTimeFrames);
    if (addsEffect && !channelEffects.empty()) {
        channelEffects[channel]->reset();
        voice.sounding.addDSP(*channelEffects[channel]);
    }
    // Comes last, when the position and the effect are in place.
    voice.sounding.setPaused(false);
}

void TrackerSong::releaseVoice(int channel) {
    std::optional<VirtualChannel>& voice = channels[channel].voice;
    if (!voice || voice->sounding.isPlaying()) return;
    voice->fading.stop();
    voice.reset();
}

void TrackerSong::stopAllVoices() {
    m_IsPlaying = false;
    state.isFinished = true;
    // Must come before the loop, since releaseVoice leaves a voice alone while its sample plays.
    m_Mixer->stopAllVoices();
    for (int channel = 0; channel < std::ssize(channels); ++channel) releaseVoice(channel);
}

// The course of the song

void TrackerSong::restart() {
    stopAllVoices();
    m_Group = std::make_unique<ChannelGroup>(m_Mixer, module.name);
    // Also takes back the isFinished that stopAllVoices has just set. nextOrder and nextRow are
    // empty, so the first beginRow plays the order and row held here.
    state = {.speed = module.defaultSpeed};
    m_EndOfTick = m_FramesLeftInTick = 0;
    m_FramesDue = 0;
    std::ranges::fill(m_Visited, 0);
    setTempo(module.defaultBPM);

    // The volume is what setChannelVolume was given, so it outlasts a restart; loops, memories and
    // the rest of the channel do not.
    for (MusicChannel& channel : channels) channel = {.volume = channel.volume};
    m_IsPlaying = true;
}

// 125 BPM at a scale of 1 gives 50 ticks a second, which is 960 frames each at 48000 Hz.
void TrackerSong::setTempo(int bpm) {
    m_BPM = std::max(bpm, 1);
    const double ticksPerSecond = m_BPM * 2.0 / 5 * m_TempoScale;
    // Below this the last tick length stays, which also avoids dividing by a scale of 0. The lower
    // bound of one frame lets every tick move the clock.
    if (ticksPerSecond >= kFewestTicksPerSecond) {
        m_FramesPerTick = std::max(m_OutputRate / ticksPerSecond, 1.0);
    }
}

// Works on the present order, so it must be called while the looping row is being played.
void TrackerSong::forgetVisits(int firstRow, int lastRow) {
    for (int row = firstRow; row <= lastRow && !m_Visited.empty(); ++row) m_Visited[state.order].reset(row);
}

bool TrackerSong::beginRow() {
    if (state.nextOrder) {
        // A loop lies within its pattern.
        for (MusicChannel& channel : channels) channel.loopRow = channel.loopCount = 0;
    }
    // Taking the values out makes a jump count once. With no nextOrder the song stays in its
    // order.
    const int order = std::exchange(state.nextOrder, {}).value_or(state.order);
    int row = std::exchange(state.nextRow, {}).value_or(state.row);
    // A break to row 40 of a pattern with 32 rows starts that pattern at row 0.
    if (row >= module.getPatternAt(order).rows) row = 0;

    // A jump past the last order or a speed of 0 may have set isFinished already; the song then
    // ends here, before the next row is played.
    if (!m_Visited.empty() && m_Visited[order][row]) state.isFinished = true;
    if (state.isFinished && !m_KeepsPlaying) {
        stopAllVoices();
        return false;
    }
    if (!m_Visited.empty()) m_Visited[order].set(row);
    state.order = order;
    state.row = row;
    state.hasJumped = false;
    return true;
}

// Runs after the row's commands, whose choice of a row wins. Otherwise row 63 of 64 is followed by
// row 0 of the next order.
void TrackerSong::chooseFollowingRow() {
    if (state.nextRow) return;
    state.nextRow = state.row + 1;
    if (*state.nextRow < module.getPatternAt(state.order).rows) return;
    state.nextRow = 0;
    state.nextOrder = module.getOrderAfter(state.order);
}

void TrackerSong::tick(bool isHeard) {
    if (!m_IsPlaying) return;
    if (state.tick == 0) {
        if (!beginRow()) return;
        processRow(isHeard);
        chooseFollowingRow();
    } else if (isHeard) {
        processTick();
    }

    // The tick stays at 0, so the next call begins a row and beginRow stops the song there, unless
    // it is to keep playing.
    if (state.speed == 0) {
        state.isFinished = true;
    } else if (++state.tick >= state.speed + state.patternDelayTicks) {
        state.tick = state.patternDelayTicks = 0;
    }
    // The fraction of a frame that a tick leaves over goes to the next, so that the song keeps time with others.
    m_FramesDue += m_FramesPerTick;
    // Taken after the row's commands, so a new tempo already holds for this tick. At 44100 Hz and
    // 130 BPM a tick is 848.08 frames, so about one in thirteen gets 849 instead of 848.
    m_FramesLeftInTick = static_cast<uint32_t>(m_FramesDue);
    m_FramesDue -= m_FramesLeftInTick;
    m_EndOfTick += m_FramesLeftInTick;
}

// Reading

void TrackerSong::render(std::span<float> samples) {
    // At a scale of 0 the song stands still where it is, and the buffer is filled with silence
    // below.
    while (!samples.empty() && m_TempoScale != 0) {
        if (m_FramesLeftInTick == 0) tick(true);
        // A song that has stopped has only the fading of its last notes to give.
        const size_t frames =
            std::min<size_t>(samples.size() / kMixChannels, m_IsPlaying ? m_FramesLeftInTick : SIZE_MAX);
        m_Mixer->mix(samples.first(frames * kMixChannels));
        samples = samples.subspan(frames * kMixChannels);
        if (m_IsPlaying) m_FramesLeftInTick -= static_cast<uint32_t>(frames);
    }
    std::ranges::fill(samples, 0.0f);
}

CHIME_RESULT TrackerSong::read(void* buffer, uint32_t size, uint32_t& bytesRead) {
    const uint32_t bytesPerFrame = m_WaveInfo.getBytesPerFrame();
    auto* output = static_cast<uint8_t*>(buffer);
    for (uint32_t left = size / bytesPerFrame; left > 0;) {
        // A request for 3000 frames is rendered as 1024, 1024 and 952.
        const uint32_t frames = std::min(left, kFramesPerRender);
        float samples[kFramesPerRender * kMixChannels];
        render({samples, frames * kMixChannels});
        convertFromFloat(samples, frames * kMixChannels, m_WaveInfo.format, output);
        output += frames * bytesPerFrame;
        left -= frames;
    }
    bytesRead = size;
    return kOk;
}

CHIME_RESULT TrackerSong::setPosition(uint32_t frame) {
    // The difference is the frame that render has reached. The song cannot run backwards, so an
    // earlier target is reached from the start.
    if (frame == 0 || frame < m_EndOfTick - m_FramesLeftInTick) restart();
    // Asked after a possible restart, which puts m_EndOfTick at 0, so that a step back counts as
    // leaving the tick.
    const bool staysInTick = frame != 0 && frame <= m_EndOfTick;
    for (int ticks = 0; m_IsPlaying && m_EndOfTick < frame; ++ticks) {
        if (ticks == kMostTicksToWalk) return kCannotSeek;
        tick(true);
    }
    // If the tick ends at 2880 and frame 2000 is wanted, 880 frames are left. A target right at
    // the end leaves 0, and render begins the next tick.
    if (m_IsPlaying) m_FramesLeftInTick = static_cast<uint32_t>(m_EndOfTick - frame);
    // The notes that were passed on the way would all sound from their beginnings.
    if (!staysInTick) fallSilent();
    return kOk;
}

void TrackerSong::fallSilent() {
    m_Mixer->stopAllVoices();
    float fading[kFadeFrames * kMixChannels];
    // This mix is thrown away; it only uses up the fades of the stopped voices.
    m_Mixer->mix(fading);
}

// Controls

CHIME_RESULT TrackerSong::setOrder(uint32_t order) {
    if (order >= module.orders.size()) return kInvalidParameter;
    restart();
    fallSilent();
    // Must follow restart, which goes back to order 0. The next tick begins this order at row 0,
    // with the module's default speed and tempo.
    state.order = static_cast<int>(order);
    return kOk;
}

// The pattern count is one more than the highest pattern number in the orders, so the order list
// must not be empty.
MusicPosition TrackerSong::getTrackerLength() const {
    return {.order = static_cast<uint32_t>(module.orders.size()),
            .row = static_cast<uint32_t>(module.getPatternAt(state.order).rows),
            .pattern = std::ranges::max(module.orders) + 1u};
}

MusicPosition TrackerSong::getTrackerPosition() const {
    return {static_cast<uint32_t>(state.order), static_cast<uint32_t>(state.row), module.orders[state.order]};
}

CHIME_RESULT TrackerSong::setChannelVolume(int index, float volume) {
    // Written as a negated range so that a volume that is not a number is refused too.
    if (index < 0 || index >= getChannelCount() || !(volume >= 0 && volume <= 1)) return kInvalidParameter;
    channels[index].volume = volume;
    return kOk;
}

CHIME_RESULT TrackerSong::getChannelVolume(int index, float& volume) const {
    if (index < 0 || index >= getChannelCount()) return kInvalidParameter;
    volume = channels[index].volume;
    return kOk;
}

void TrackerSong::setTempoScale(float scale) {
    m_TempoScale = scale;
    // Works out the tick length again from the same BPM. The tick under way keeps the length it
    // has.
    setTempo(m_BPM);
}

TrackerSongChannel TrackerSong::getSongChannel() {
    return TrackerSongChannel(*this);
}

// Entries 0 to 7 rise from the untuned 8363, and 8 to 15 are the lowered tunings, from 7895 up to
// 8280. A value above 15 counts as 0.
int TrackerSong::finetuneToRate(uint8_t finetune) {
    constexpr int kRates[] = {8363, 8413, 8463, 8529, 8581, 8651, 8723, 8757,
                              7895, 7941, 7985, 8046, 8107, 8169, 8232, 8280};
    return kRates[finetune < std::size(kRates) ? finetune : 0];
}

}  // namespace Chime
