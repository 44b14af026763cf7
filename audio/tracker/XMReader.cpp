/*
 * Loads a module in one forward pass: file header, order list, patterns, then each instrument
 * followed by its sample headers and sound data. Every stage relies on the one before, as the
 * checked header sizes the order list and gives the channel count that patterns need. Blocks state
 * their own size, and the reader seeks by it, so longer or shorter variants of a header do not
 * shift what follows. Results go straight into the caller's module and tags, which therefore keep
 * what was read before a failure.
 */
#include "audio/tracker/XMReader.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <string_view>

#include "base/text/Strings.h"

namespace Chime {
namespace {

constexpr int kMaxOrders = 256;
constexpr int kMaxPatterns = 256;
constexpr int kMaxInstruments = 256;
constexpr uint8_t kLastInstrument = 128;
constexpr uint8_t kStoredKeyOff = 97;
constexpr char kEndOfName = 0x1A;
constexpr uint16_t kOldVersions[] = {0x102, 0x103};  ///< They order the file in other ways.

#pragma pack(push, 1)

// Filled directly from the file's bytes, so order, width and packing of the fields are the format
// itself. The same holds for the other packed structs.
struct FileHeader {
    char signature[17];
    char name[20];
    char endOfName;
    char tracker[20];
    uint16_t version;
    uint32_t size;  ///< From this field to the first pattern.
    int16_t orderCount;
    int16_t restartOrder;
    int16_t channelCount;
    uint16_t patternCount;
    int16_t instrumentCount;
    uint16_t flags;
    int16_t speed;
    uint16_t bpm;
};

struct PatternHeader {
    uint32_t size;
    uint8_t packing;
    uint16_t rows;
    uint16_t dataSize;
};

/// A file may store less of it, or more.
struct InstrumentHeader {
    // Indices of envelope points, not times.
    struct Marks {
        uint8_t sustainPoint, loopStart, loopEnd;
    };

    // Counts from this field itself, so readInstrumentHeader reads it alone first and then again
    // with the rest.
    uint32_t size;
    char name[22];
    uint8_t type;
    uint16_t sampleCount;
    uint32_t sampleHeaderSize;
    uint8_t sampleOfNote[kNoteCount];
    // Each for the volume envelope, then for the pan envelope.
    uint16_t points[2][Envelope::kMaxPoints][2];
    uint8_t pointCounts[2];
    Marks marks[2];
    uint8_t types[2];
    // Shared with the player's Instrument, so a change to the layout of that type would shift what
    // is read here.
    Instrument::Vibrato vibrato;
    uint16_t fadeout;
};

struct SampleHeader {
    enum Type : uint8_t { kLoops = 1, kBounces = 2, k16Bit = 0x10, kTwoChannels = 0x20 };
    static constexpr uint8_t kAdpcm = 0xAD;

    // In bytes.
    uint32_t size;
    uint32_t loopStart;
    uint32_t loopSize;

    uint8_t volume;
    int8_t finetune;
    uint8_t type;
    uint8_t pan;
    int8_t relativeNote;
    uint8_t packing;
    char name[22];
};

#pragma pack(pop)

// A name that fills its field has no terminator, so the length is bounded by the field.
template <size_t kSize>
std::string toText(const char (&field)[kSize]) {
    return {field, strnlen(field, kSize)};
}

/// Notes that the data does not reach stay empty.
void unpackNotes(std::span<const uint8_t> data, std::span<TrackerNote> notes) {
    // A byte with the top bit set is a mask whose low five bits say which fields follow, in the
    // order of the loop below. Thus 0x83, 49, 1 gives note 49 and instrument 1, and leaves the
    // other fields alone. Without that bit, the byte is already the note and all five fields
    // follow, so it is looked at but not consumed.
    constexpr uint8_t kIsPacked = 0x80;
    constexpr uint8_t kAllFields = 0x1F;
    size_t position = 0;
    const auto take = [&]() -> uint8_t { return position < data.size() ? data[position++] : 0; };

    for (TrackerNote& note : notes) {
        if (position == data.size()) return;
        unsigned present = data[position] & kIsPacked ? take() : kAllFields;
        for (uint8_t* field : {&note.note, &note.instrument, &note.volume, &note.effect, &note.parameter}) {
            if (present & 1) *field = take();
            present >>= 1;
        }
        // Of the values without a pitch, only the stored key off keeps a meaning; the others
        // become an empty note.
        if (!note.hasPitch()) note.note = note.note == kStoredKeyOff ? TrackerNote::kKeyOff : 0;
        if (note.instrument > kLastInstrument) note.instrument = 0;
    }
}

CHIME_RESULT readEnvelope(const InstrumentHeader& header, int which, Envelope& envelope) {
    const int count = header.pointCounts[which];
    // An envelope that is off, or too short to have a slope, keeps its defaults. This comes before
    // the upper limit, so an absurd count in an unused envelope does not reject the module.
    if (count < 2 || !(header.types[which] & Envelope::kOn)) return kOk;
    if (count > Envelope::kMaxPoints) return kUnsupportedFormat;

    // With 3 points, a stored index of 9 becomes 2. The count is at least 2 here, so the result is
    // a valid index.
    const auto clampIndex = [&](int index) { return std::min(index, count - 1); };
    const InstrumentHeader::Marks marks = header.marks[which];
    envelope = {.type = header.types[which],
                .pointCount = count,
                .sustainPoint = clampIndex(marks.sustainPoint),
                .loopStart = clampIndex(marks.loopStart),
                .loopEnd = clampIndex(marks.loopEnd)};
    // Carries the latest time forward so that times never decrease: 0, 20, 10 becomes 0, 20, 20.
    uint16_t position = 0;
    for (int i = 0; i < count; ++i) {
        position = std::max(position, uint16_t{header.points[which][i][0]});
        envelope.points[i] = {position, std::min(uint16_t{header.points[which][i][1]}, uint16_t{kFullVolume})};
    }
    return kOk;
}

/// Each stored value is the difference from the one before. All of the left channel is stored before the right, whose
/// sum begins anew.
template <class Word>
void decode(std::span<uint8_t> bytes, int channels) {
    // The words are unsigned so that sums wrap as the format expects: in 8 bits, 200 followed by a
    // difference of 100 gives 44.
    const std::span words(reinterpret_cast<Word*>(bytes.data()), bytes.size() / sizeof(Word));
    // With one channel this is the end, and the second sum below has nothing to do.
    const auto right = words.begin() + static_cast<ptrdiff_t>(words.size() / channels);
    std::partial_sum(words.begin(), right, words.begin());
    std::partial_sum(right, words.end(), right);
    if (channels == 1) return;

    // Interleaving in place would overwrite values still to be read, hence the copy. With 6 words,
    // positions 0 to 5 take words 0, 3, 1, 4, 2, 5.
    const std::vector<Word> sides(words.begin(), words.end());
    for (size_t i = 0; i < words.size(); ++i) words[i] = sides[i % 2 * words.size() / 2 + i / 2];
}

// Holds only references, so it must not outlive the arguments of readXM.
class XMReader {
public:
    XMReader(File& file, const std::shared_ptr<Mixer>& mixer, TrackerModule& module, std::vector<Tag>& tags)
        : m_File(file), m_Mixer(mixer), m_Module(module), m_Tags(tags) {}

    CHIME_RESULT read() {
        FileHeader header;
        CHIME_TRY(m_File.seek(0));
        CHIME_TRY(m_File.readValue(header));
        CHIME_TRY(takeHeader(header));
        CHIME_TRY(m_File.read(m_Module.orders.data(), header.orderCount));

        // The order list may name patterns that the file does not store. They are empty.
        CHIME_TRY(m_File.seek(offsetof(FileHeader, size) + uint64_t{header.size}));
        // Taking the maximum needs at least one order, which takeHeader has ensured. With 4 stored
        // patterns and a highest order of 7, there are 8 patterns, of which the last 4 stay empty.
        m_Module.patterns.resize(std::max<int>(header.patternCount, std::ranges::max(m_Module.orders) + 1));
        for (int i = 0; i < header.patternCount; ++i) CHIME_TRY(readPattern(m_Module.patterns[i]));

        m_Module.instruments.resize(header.instrumentCount);
        for (int i = 0; i < header.instrumentCount; ++i) {
            // Not passed to CHIME_TRY at once, as that would fail the whole module. An instrument
            // cut off midway ends the loop too, and keeps what it had received.
            const CHIME_RESULT result = readInstrument(i);
            // Some trackers count empty instruments at the end that they do not store.
            if (result == kEndOfFile) break;
            CHIME_TRY(result);
        }
        return kOk;
    }

private:
    // Checks everything before it changes the module. The counts are signed, so huge stored values
    // turn negative and fail the lower bounds.
    CHIME_RESULT takeHeader(const FileHeader& header) {
        const auto isWithin = [](int count, int least, int most) { return count >= least && count <= most; };
        const bool isPossible = toText(header.signature) == "Extended Module: " && header.endOfName == kEndOfName &&
                                isWithin(header.orderCount, 1, kMaxOrders) &&
                                isWithin(header.channelCount, 1, kMaxMusicChannels) &&
                                isWithin(header.patternCount, 0, kMaxPatterns) &&
                                isWithin(header.instrumentCount, 0, kMaxInstruments) && header.speed >= 0;
        if (!isPossible) return kUnsupportedFormat;
        // Tested last, so that a file of another kind is reported as an unsupported format and not
        // as an old version.
        if (std::ranges::count(kOldVersions, header.version) != 0) return kUnsupportedVersion;

        m_Module.name = toText(header.name);
        m_Module.channelCount = header.channelCount;
        m_Module.orders.resize(header.orderCount);
        m_Module.restartOrder = isWithin(header.restartOrder, 0, header.orderCount - 1) ? header.restartOrder : 0;
        m_Module.hasLinearPeriods = header.flags & 1;
        m_Module.defaultSpeed = header.speed;
        m_Module.defaultBPM = header.bpm;
        m_Tags.push_back({Tag::Kind::kCodec, "Number of channels", m_Module.channelCount});
        return kOk;
    }

    CHIME_RESULT readPattern(Pattern& pattern) {
        const uint64_t start = m_File.tell();
        PatternHeader header;
        CHIME_TRY(m_File.readValue(header));
        // A stated size below that of the struct must not lead back into the header.
        CHIME_TRY(m_File.seek(start + std::max<uint32_t>(header.size, sizeof header)));
        if (header.rows < 1 || header.rows > kMaxRows) return kUnsupportedFormat;
        pattern.rows = header.rows;
        // Such a pattern has rows but an empty note list, so users of `notes` must check for that
        // before indexing.
        if (header.dataSize == 0) return kOk;

        std::vector<uint8_t> data(header.dataSize);
        CHIME_TRY(m_File.read(data.data(), header.dataSize));
        pattern.notes.resize(pattern.rows * m_Module.channelCount);
        unpackNotes(data, pattern.notes);
        return kOk;
    }

    /// Fields beyond the header's stated size are 0.
    CHIME_RESULT readInstrumentHeader(InstrumentHeader& header) {
        const uint64_t start = m_File.tell();
        uint32_t size = 0;
        CHIME_TRY(m_File.readValue(size));
        CHIME_TRY(m_File.seek(start));
        header = {};
        // A stated size of 29 ends just after sampleCount. The header was cleared first, so the
        // fields after it are 0.
        CHIME_TRY(m_File.read(&header, std::min({size, uint32_t{sizeof header}, m_File.getBytesLeft()})));
        // Skips fields unknown to the struct. Even a size of 0 moves past the size field, so the
        // next instrument does not start at the same place.
        return m_File.seek(start + std::max<uint32_t>(size, sizeof size));
    }

    CHIME_RESULT readInstrument(int index) {
        InstrumentHeader header;
        CHIME_TRY(readInstrumentHeader(header));
        // The instrument keeps its place in the list, so the numbers in the notes still fit.
        if (header.sampleCount == 0) return kOk;
        Instrument& instrument = m_Module.instruments[index];
        std::ranges::copy(header.sampleOfNote, instrument.sampleOfNote.begin());
        CHIME_TRY(readEnvelope(header, 0, instrument.volumeEnvelope));
        CHIME_TRY(readEnvelope(header, 1, instrument.panEnvelope));
        instrument.vibrato = header.vibrato;
        instrument.fadeout = 2 * header.fadeout;

        // All headers of an instrument precede its sound data, so they are read in a pass of their
        // own.
        std::vector<SampleHeader> sampleHeaders(header.sampleCount);
        for (SampleHeader& sampleHeader : sampleHeaders) CHIME_TRY(m_File.readValue(sampleHeader));
        for (const SampleHeader& sampleHeader : sampleHeaders) {
            // Samples of one instrument share a tag name, as the number is the instrument's, from
            // 0.
            m_Tags.push_back({Tag::Kind::kCodec, vexil::Format("Sample name %d", index), toText(sampleHeader.name)});
            CHIME_TRY(readSample(sampleHeader, instrument.samples.emplace_back()));
        }
        return kOk;
    }

    CHIME_RESULT readSample(const SampleHeader& header, TrackerSample& sample) {
        sample = {.volume = std::min<int>(header.volume, kFullVolume),
                  .pan = header.pan,
                  .relativeNote = header.relativeNote,
                  .finetune = header.finetune};
        if (header.packing == SampleHeader::kAdpcm) return kMissingPlugin;
        // Comes from the stated size and not from what is read, so that the next sample is found
        // even if this one is skipped or has bytes left over. The sum is made in 64 bits, where it
        // cannot wrap.
        const uint64_t end = uint64_t{m_File.tell()} + header.size;
        const uint32_t bytes = std::min(uint32_t{header.size}, m_File.getBytesLeft());
        const uint32_t width = header.type & SampleHeader::k16Bit ? 2 : 1;
        const int channels = header.type & SampleHeader::kTwoChannels ? 2 : 1;
        // Whole frames only: 10 bytes of 16-bit stereo make 2 frames. With less than one frame the
        // sample stays in the list without a sound.
        if (bytes >= width * channels) CHIME_TRY(readSound(bytes / width / channels, width, channels, sample.sound));
        if (sample.sound) setLoop(header, width * channels, sample);
        return m_File.seek(end);
    }

    CHIME_RESULT readSound(uint32_t frames, uint32_t width, int channels, std::unique_ptr<Sample>& sound) {
        const CHIME_CODEC_WAVE_INFO wave{.format = width == 2 ? CHIME_SOUND_FORMAT::kPcm16 : CHIME_SOUND_FORMAT::kPcm8,
                                         .channels = channels,
                                         .frequency = 44100,
                                         .lengthInFrames = frames};
        sound = std::make_unique<Sample>(
            Sound::Origin{.mixer = m_Mixer, .type = SoundType::kUser, .mode = kMode2D | kModeLoopOff, .wave = wave});
        sound->allocate();

        std::span<uint8_t> bytes;
        CHIME_TRY(sound->lock(0, frames * width * channels, bytes));
        CHIME_TRY(m_File.read(bytes.data(), static_cast<uint32_t>(bytes.size())));
        // No codec decodes these.
        const bool isCompressed = bytes.size() >= 8 && std::memcmp(&bytes[4], "OggS", 4) == 0;
        // Decoding rewrites the bytes in place, so it must come after the signature test and
        // before the unlock.
        width == 2 ? decode<uint16_t>(bytes, channels) : decode<uint8_t>(bytes, channels);
        sound->unlock();
        // Still a success: this sample has no sound, but the rest of the module loads.
        if (isCompressed) sound.reset();
        return kOk;
    }

    static void setLoop(const SampleHeader& header, uint32_t bytesPerFrame, TrackerSample& sample) {
        const uint32_t frames = sample.sound->getLength(kTimeFrames);
        const uint32_t start = header.loopStart / bytesPerFrame;
        const uint64_t size = header.loopSize / bytesPerFrame;
        // `size` has 64 bits so that the sum cannot wrap. In 16-bit mono, a loop start of 200 and
        // size of 1000 bytes give frames 100 to 600, cut to 400 if the sound ends there.
        const auto end = static_cast<uint32_t>(std::min<uint64_t>(start + size, frames));

        // A loop that is empty or starts past the end of the sound is dropped.
        const bool loops = (header.type & (SampleHeader::kLoops | SampleHeader::kBounces)) && start < end;
        sample.loopEnd = loops ? end : frames;
        if (!loops) return;
        // If both loop bits are set, bouncing wins.
        sample.sound->setMode(header.type & SampleHeader::kBounces ? kModeLoopBidirectional : kModeLoop);
        // `end` is exclusive but the loop points name the last frame, so 100 to 400 is passed as
        // 100 and 399. As start < end, this cannot go below the start.
        sample.sound->setLoopPoints(start, end - 1);
    }

    File& m_File;
    const std::shared_ptr<Mixer>& m_Mixer;
    TrackerModule& m_Module;
    std::vector<Tag>& m_Tags;
};

}  // namespace

CHIME_RESULT readXM(File& file, const std::shared_ptr<Mixer>& mixer, TrackerModule& module, std::vector<Tag>& tags) {
    return XMReader(file, mixer, module, tags).read();
}

}  // namespace Chime
