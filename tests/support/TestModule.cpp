/*
 * Builds the bytes of an XM music file from a short description. The pieces are appended to one
 * string in the order of the format: the song header, the patterns, then for each instrument its
 * header, its sample headers and its sample data. Numbers go out in the host's byte order, which
 * has to be little-endian as the format is. A reader finds each block by the sizes of those before
 * it, so one field of the wrong width shifts what follows.
 */
#include "tests/support/TestModule.h"

#include <cmath>

namespace vexil {
namespace {

// The type of each argument decides how many bytes it takes, which is why callers cast or brace
// their numbers: uint16_t{0} adds two bytes, a plain 0 would add four.
template <class... Numbers>
void Put(std::string& bytes, Numbers... numbers) {
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
}

std::string Padded(std::string text, size_t size, char padding = 0) {
    text.resize(size, padding);
    return text;
}

uint8_t ParseDigits(const std::string& digits, int base) {
    return digits[0] == '.' ? 0 : std::stoi(digits, nullptr, base);
}

uint8_t ParseNote(const std::string& name) {
    if (name == "..." || name == "===") return name == "===" ? 97 : 0;
    // C-4 is found at 0 and gives 1 + 0 + 48 = 49; D#4 is found at 6 and gives 1 + 3 + 48 = 52.
    // That leaves 0 for no note.
    return 1 + std::string("C-C#D-D#E-F-F#G-G#A-A#B-").find(name.substr(0, 2)) / 2 + 12 * (name[2] - '0');
}

/// A full note is stored plainly, any other packed.
void PutNote(std::string& bytes, const std::string& text) {
    const std::string cell = Padded(text, 13, '.');
    const uint8_t fields[] = {ParseNote(cell.substr(0, 3)), ParseDigits(cell.substr(4, 2), 16),
                              ParseDigits(cell.substr(7, 2), 16), ParseDigits(cell.substr(10, 1), 36),
                              ParseDigits(cell.substr(11, 2), 16)};
    // Bit i says that field i follows, and the top bit tells this byte from a note. "C-4 01"
    // becomes 0x83, 49, 1, and an empty cell is 0x80 alone. With all five fields the mask would be
    // 0x9F and is left out.
    uint8_t present = 0x80;
    for (int i = 0; i < 5; ++i) present |= (fields[i] != 0) << i;
    if (present != 0x9F) Put(bytes, present);
    for (const uint8_t field : fields) {
        if (field != 0) Put(bytes, field);
    }
}

void PutPattern(std::string& bytes, const TestModule::Pattern& rows, int channelCount) {
    std::string notes;
    for (std::string row : rows) {
        for (int channel = 0; channel < channelCount; ++channel) {
            // Without a bar the cell is the rest of the row. The erase then empties the row, and
            // the channels that remain get empty cells.
            const size_t end = std::min(row.find('|'), row.size());
            PutNote(notes, row.substr(0, end));
            row.erase(0, end + 1);
        }
    }
    Put(bytes, uint32_t{9}, uint8_t{0}, static_cast<uint16_t>(rows.size()), static_cast<uint16_t>(notes.size()));
    bytes += notes;
}

void PutInstrument(std::string& bytes, const TestModule& module) {
    constexpr uint32_t kSize = 263;
    std::string header;
    Put(header, kSize);
    header += Padded("Instrument", 23);
    Put(header, static_cast<uint16_t>(1 + module.moreSamples.size()), uint32_t{40}, module.sampleOfNote);

    const TestModule::Envelope* envelopes[] = {&module.volumeEnvelope, &module.panEnvelope};
    // The format groups by field, not by envelope, so each field has a loop of its own. There is
    // room for 12 points of two numbers, and zeros fill what is not used.
    for (const auto* envelope : envelopes) {
        for (size_t i = 0; i < 24; ++i) Put(header, i < envelope->points.size() ? envelope->points[i] : uint16_t{0});
    }
    for (const auto* envelope : envelopes) Put(header, static_cast<uint8_t>(envelope->points.size() / 2));
    for (const auto* envelope : envelopes) Put(header, envelope->sustainPoint, envelope->loopStart, envelope->loopEnd);
    for (const auto* envelope : envelopes) Put(header, envelope->type);
    for (const uint8_t setting : module.vibrato) Put(header, setting);
    Put(header, module.fadeout);
    bytes += Padded(header, kSize);
}

void PutSamples(std::string& bytes, const TestModule& module) {
    std::vector<std::vector<int16_t>> samples = {module.sample};
    samples.insert(samples.end(), module.moreSamples.begin(), module.moreSamples.end());
    // The headers of all samples come before the data of the first, so the data waits here.
    std::string data;
    for (const std::vector<int16_t>& sample : samples) {
        const size_t start = data.size();
        const size_t sideLength = sample.size() / (module.sampleType & 0x20 ? 2 : 1);
        for (size_t i = 0; i < sample.size(); ++i) {
            const int value = sample[i];
            // Samples are stored as differences. The two sides of a stereo sample lie one after
            // the other, and each starts again from 0. In 8 bits the high bytes are subtracted,
            // not the full values: from 255 to 256 the step is 1.
            const int before = i % sideLength == 0 ? 0 : sample[i - 1];
            module.sampleType & 0x10 ? Put(data, static_cast<int16_t>(value - before))
                                     : Put(data, static_cast<int8_t>((value >> 8) - (before >> 8)));
        }
        const auto size = static_cast<uint32_t>(data.size() - start);
        Put(bytes, size, uint32_t{0}, size, uint8_t{64}, module.finetune, module.sampleType, module.pan,
            module.relativeNote, uint8_t{0});
        bytes += Padded("Sample", 22);
    }
    bytes += data;
}

}  // namespace

std::string TestModule::ToBytes() const {
    std::string bytes = Padded("Extended Module: Test", 37) + Padded("\x1A", 21) + "\x04\x01";
    // The 276 bytes count from this number itself: 4 for it, 16 for the eight fields and 256 for
    // the orders.
    Put(bytes, uint32_t{276}, static_cast<int16_t>(orders.size()), restartOrder, channelCount,
        static_cast<uint16_t>(patterns.size()), instrumentCount, uint16_t{hasLinearPeriods}, speed, bpm);
    bytes += Padded({orders.begin(), orders.end()}, 256);
    for (const Pattern& pattern : patterns) PutPattern(bytes, pattern, channelCount);
    for (int i = 0; i < instrumentCount; ++i) {
        PutInstrument(bytes, *this);
        PutSamples(bytes, *this);
    }
    return bytes;
}

std::vector<int16_t> TestModule::MakeSineCycle() {
    std::vector<int16_t> cycle;
    for (int i = 0; i < 32; ++i) cycle.push_back(static_cast<int16_t>(16384 * std::sin(M_PI * i / 16)));
    return cycle;
}

}  // namespace vexil
