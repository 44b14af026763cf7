#include "tools/art/Sound.h"

#include <algorithm>
#include <sstream>

#include "base/text/Strings.h"
#include "tools/art/Instrument.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

size_t ToSamples(float seconds) {
    return SaturatingCast<uint32_t>(seconds * kSoundSampleRate + 0.5f);
}

/// Refuses what no WAV file could hold, before it is made.
void RequireTime(float seconds, const SourceNode& where, const char* what) {
    constexpr uint32_t kStereoBytesPerSecond = kSoundSampleRate * 2 * sizeof(int16_t);
    if (seconds <= static_cast<float>(UINT32_MAX / kStereoBytesPerSecond)) return;
    where.Fail(Format("%s makes %g seconds of sound, more than a file can hold", what, seconds));
}

/// The sound being made. In a loop, what rings past the end is heard at the start, so there is no seam.
class Tape {
public:
    Tape(float seconds, int channels, bool loops)
        : m_Length(ToSamples(seconds)), m_Channels(channels), m_Loops(loops), m_Samples(m_Length * channels) {}

    /// `pan` runs from -1, left, to 1. The sound has the same power wherever it is.
    void Mix(const std::vector<float>& sound, float startSeconds, float gain, float pan) {
        const float gains[] = {gain * std::sqrt(1 - pan), gain * std::sqrt(1 + pan)};
        size_t at = ToSamples(startSeconds);
        for (const float sample : sound) {
            if (at >= m_Length) {
                if (!m_Loops) return;
                at %= m_Length;
            }
            for (int channel = 0; channel < m_Channels; ++channel) {
                m_Samples[at * m_Channels + channel] += sample * gains[channel];
            }
            ++at;
        }
    }

    /// Whether something that lasts this long is heard all the time.
    bool IsFilledBy(float seconds) const { return m_Loops && ToSamples(seconds) == m_Length; }
    /// Whether a note begins in time, in a voice that enters at `entry`. In a loop it may come after the others' end.
    bool HasRoomAt(float seconds, float entry) const { return ToSamples(seconds - (m_Loops ? entry : 0)) < m_Length; }

    /// Lets a loop begin where it is quietest, as it would click elsewhere.
    void BeginQuietly() {
        size_t quietest = 0;
        for (size_t frame = 1; frame < std::min(m_Length, ToSamples(0.01f)); ++frame) {
            if (GetLevel(frame) < GetLevel(quietest)) quietest = frame;
        }
        BeginAt(quietest);
    }

    /// Struck notes must not lose their beginning. So their loop begins up to 4 ms earlier, in what rings from its end.
    void BeginQuietlyBeforeStart() {
        if (!m_Loops) return;
        constexpr float kInaudible = 0.005f;
        size_t quietest = 0;
        for (size_t lead = 1; lead < std::min(m_Length, ToSamples(0.004f)) && GetLevel(quietest) > kInaudible; ++lead) {
            if (GetLevel(m_Length - lead) < GetLevel(quietest)) quietest = m_Length - lead;
        }
        BeginAt(quietest);
    }

    void Add(const Tape& other) {
        for (size_t i = 0; i < m_Samples.size(); ++i) m_Samples[i] += other.m_Samples[i];
    }

    /// Scales the loudest sample to `peak`, and fades a sound that ends so that it does not click.
    SynthesizedSound Finish(float peak) && {
        float loudest = 1e-6f;
        for (const float sample : m_Samples) loudest = std::max(loudest, std::abs(sample));
        const auto fade = static_cast<float>(std::clamp<size_t>(m_Length / 2, 1, ToSamples(0.02f)));
        for (size_t i = 0; i < m_Samples.size(); ++i) {
            const auto toGo = static_cast<float>(m_Length - 1 - i / m_Channels);
            m_Samples[i] *= peak / loudest * (m_Loops ? 1 : std::min(1.0f, toGo / fade));
        }
        return {m_Channels, std::move(m_Samples)};
    }

private:
    float GetLevel(size_t frame) const {
        return std::max(std::abs(m_Samples[frame * m_Channels]), std::abs(m_Samples[(frame + 1) * m_Channels - 1]));
    }

    void BeginAt(size_t frame) {
        std::ranges::rotate(m_Samples, m_Samples.begin() + static_cast<std::ptrdiff_t>(frame * m_Channels));
    }

    size_t m_Length;  ///< In samples of one channel.
    int m_Channels;
    bool m_Loops;
    std::vector<float> m_Samples;
};

struct Note {
    int step = 0;
    int steps = 1;
    float semitones = 0;  ///< Above the instrument's own pitch.
};

/// The distance of a name such as "C#5" or "Bb2" from the A of 440 Hz; "x" is the instrument's own pitch.
float ParsePitch(const std::string& name, const SourceNode& where) {
    if (name == "x") return 0;
    constexpr std::string_view kScale = "C D EF G A B";
    const size_t degree = kScale.find(name.front());
    const std::string accidental = name.substr(1, name.size() - 2);
    if (degree == kScale.npos || name.back() < '0' || name.back() > '9' ||
        !(accidental.empty() || accidental == "#" || accidental == "b")) {
        where.Fail("'" + name + "' is no note");
    }
    const int shift = accidental == "#" ? 1 : accidental == "b" ? -1 : 0;
    return static_cast<float>(static_cast<int>(degree) - 9 + shift + 12 * (name.back() - '4'));
}

/// One word to a step: a note, a chord joined by "+", "." for a rest or "-" to hold. "|" only marks bars for the eye.
struct Phrase {
    std::vector<Note> notes;
    int steps = 0;

    explicit Phrase(const SourceNode& voice) {
        std::istringstream words(voice.Text("notes", "x"));
        for (std::string word; words >> word;) {
            if (word == "|") continue;
            if (word == "-") {
                for (Note& note : notes) note.steps += note.step + note.steps == steps;
            } else if (word.front() == '+' || word.back() == '+') {
                voice.Fail("'" + word + "' is no note: a chord has no spaces");
            } else if (word != ".") {
                for (const std::string& name : SplitString(word, '+'))
                    notes.push_back({steps, 1, ParsePitch(name, voice)});
            }
            ++steps;
        }
        if (steps == 0) voice.Fail("'notes' is empty");
    }
};

/// How each repeat of a voice's phrase of so many seconds is transposed, in semitones; absent where it is silent.
std::vector<std::optional<float>> ReadRepeats(const SourceNode& voice, float seconds) {
    const auto repeats = voice.Find("repeats");
    if (!repeats) return {0.0f};
    if (repeats->IsScalar()) {
        const int count = std::max(0, repeats->Integer());
        RequireTime(static_cast<float>(count) * seconds, *repeats, "'repeats'");
        return std::vector<std::optional<float>>(count, 0.0f);
    }

    std::vector<std::optional<float>> shifts;
    for (const SourceNode& shift : repeats->Items()) {
        shifts.push_back(shift.IsNull() ? std::nullopt : std::optional(shift.Number()));
    }
    return shifts;
}

/// Steady and swelling voices go to the tape `soft`, since nobody hears where in a wave a loop of those begins.
void PlayVoice(const SourceNode& voice, float defaultStep, Tape& tape, Tape& soft) {
    voice.AllowKeys({"wave", "pitch", "glide", "vibrato", "bell", "detune", "cutoff", "highpass", "resonance", "attack",
                     "decay", "release", "volume", "echo", "pan", "at", "step", "notes", "repeats"});
    Instrument instrument(voice);
    const Phrase phrase(voice);
    const float step = voice.Number("step", defaultStep);
    const std::vector<float> echo = voice.Find("echo") ? voice["echo"].Numbers(2) : std::vector{0.0f, 0.0f};
    if (echo[1] >= 1) voice.Fail("an echo must die away");
    const float pan = voice.Number("pan", 0);
    if (std::abs(pan) > 1) voice.Fail("'pan' runs from -1 to 1");

    // A note that is struck, or swells, does so in every turn of a loop.
    bool isSteady = !voice.Find("attack") && !voice.Find("decay");

    constexpr float kSwell = 0.1f;
    const bool swells = voice.Number("attack", 0) >= kSwell;

    const float entry = voice.Number("at", 0);
    float phraseStart = entry;
    const float phraseLength = static_cast<float>(phrase.steps) * step;
    for (const std::optional<float>& shift : ReadRepeats(voice, phraseLength)) {
        for (const Note& note : shift ? phrase.notes : std::vector<Note>{}) {
            const float duration = static_cast<float>(note.steps) * step;
            RequireTime(duration + voice.Number("release", 0), voice, "a note");
            isSteady = isSteady && tape.IsFilledBy(duration);
            const std::vector<float> sound = instrument.Play(note.semitones + *shift, duration, isSteady);
            float start = phraseStart + static_cast<float>(note.step) * step;
            if (!tape.HasRoomAt(start, entry))
                voice.Fail(Format("a note begins after the sound's end, since each step takes %g seconds", step));
            constexpr float kInaudible = 0.01f;
            for (float gain = 1, side = pan; gain > kInaudible; gain *= echo[1], start += echo[0], side = -side) {
                (isSteady || swells ? soft : tape).Mix(sound, start, gain, side);
            }
        }
        phraseStart += phraseLength;
    }
}

}  // namespace

SynthesizedSound SynthesizeSound(const SourceNode& recipe) {
    recipe.AllowKeys({"length", "loop", "peak", "step", "voices"});
    const float length = recipe["length"].Number();
    RequireTime(length, recipe["length"], "'length'");
    if (ToSamples(length) == 0) recipe.Fail("a sound's length must be above 0");

    const std::vector<SourceNode> voices = recipe["voices"].Items();
    const bool isStereo =
        std::ranges::any_of(voices, [](const SourceNode& voice) { return voice.Find("pan").has_value(); });
    Tape tape(length, isStereo ? 2 : 1, recipe.Flag("loop", false));
    Tape soft = tape;
    for (const SourceNode& voice : voices) PlayVoice(voice, recipe.Number("step", length), tape, soft);
    soft.BeginQuietly();
    tape.Add(soft);
    const auto isStruck = [](const SourceNode& voice) { return voice.Find("decay").has_value(); };
    std::ranges::any_of(voices, isStruck) ? tape.BeginQuietlyBeforeStart() : tape.BeginQuietly();
    return std::move(tape).Finish(Clamp01(recipe["peak"].Number()));
}

std::vector<uint8_t> EncodeWav(const SynthesizedSound& sound) {
    const auto& [channels, samples] = sound;
    std::vector<uint8_t> bytes;
    const auto tag = [&](std::string_view text) {
        for (const char c : text) bytes.push_back(c);
    };
    const auto put = [&](size_t value, int size) {
        for (int i = 0; i < size; ++i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
    };

    constexpr int kHeaderAfterSize = 36, kFormatSize = 16, kPcm = 1, kSampleSize = 2;
    tag("RIFF");
    put(kHeaderAfterSize + samples.size() * kSampleSize, 4);
    tag("WAVEfmt ");
    put(kFormatSize, 4);
    put(kPcm, 2);
    put(channels, 2);
    put(kSoundSampleRate, 4);
    put(kSoundSampleRate * channels * kSampleSize, 4);
    put(channels * kSampleSize, 2);
    put(kSampleSize * 8, 2);
    tag("data");
    put(samples.size() * kSampleSize, 4);
    for (const float sample : samples) put(SaturatingCast<int16_t>(std::round(sample * INT16_MAX)), kSampleSize);
    return bytes;
}

}  // namespace vexil
