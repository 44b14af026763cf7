/*
 * Checks that a file is RIFF of the form WAVE, then walks its chunks and notes the format, the
 * frame count, the place of the samples, the labelled cues and the loop. `readChunks` steps from
 * header to header and hands each body to `readChunk`, which for a list leads back to `readChunks`
 * one level deeper. Samples are located, not read. A label finds only cues that were read before
 * it.
 */
#include "audio/codecs/WavChunks.h"

#include <algorithm>
#include <string_view>

namespace Chime {
namespace {

constexpr int kMaxListDepth = 8;
constexpr uint32_t kMaxLabelLength = 255;
constexpr uint32_t kMaxCueCount = 1 << 16;  // There are no more IDs.

struct FourCC {
    bool operator==(std::string_view text) const { return std::string_view(letters, sizeof letters) == text; }

    char letters[4];
};

struct ChunkHeader {
    FourCC id;
    uint32_t size;
};

struct CuePoint {
    uint32_t id, position, chunkID, chunkStart, blockStart;
    int32_t frame;
};

struct SamplerChunk {
    uint32_t manufacturer, product, samplePeriod, rootNote, pitchFraction, smpteFormat, smpteOffset;
    uint32_t loopCount, extraDataSize;
    uint32_t loopID, loopType, loopStart, loopEnd, loopFraction, playCount;
};

// These are filled straight from the file's bytes, so padding would shift the fields.
static_assert(sizeof(WavFormat) == 40 && sizeof(CuePoint) == 24 && sizeof(SamplerChunk) == 60);

class ChunkWalker {
public:
    ChunkWalker(File& file, WavChunks& chunks) : m_File(file), m_Chunks(chunks) {}

    /// Reads the chunks that start between the file's position and `end`. Outside of lists it goes on to the samples.
    CHIME_RESULT readChunks(uint64_t end, int depth) {
        const auto isNeeded = [&](uint64_t position) { return position < end || (depth == 0 && !m_Chunks.dataStart); };
        // The position has 64 bits so that a size of UINT32_MAX carries it past the end instead of
        // wrapping round to chunks already read.
        for (uint64_t position = m_File.tell(); isNeeded(position) && !mustStopAtData();) {
            ChunkHeader header;
            CHIME_TRY(m_File.seek(position));
            CHIME_TRY(m_File.readValue(header));
            // Recorders fill in the sizes when they stop. One that has crashed wrote samples up to the end of the file.
            if (header.id == "data" && header.size == 0 && m_File.tell() >= end) header.size = UINT32_MAX;
            // A list's chunks end with it. The form's own size is too often wrong to cut anything by.
            const uint32_t limit = depth > 0 ? static_cast<uint32_t>(end) : m_File.getSize();
            // For a header that crosses the limit, the subtraction below would wrap round.
            if (m_File.tell() > limit) break;
            CHIME_TRY(readChunk(header.id, std::min(header.size, limit - m_File.tell()), depth));
            // Bodies are padded to an even length: a chunk at 12 with 5 bytes puts the next at 12
            // + 8 + 5 + 1 = 26. The stated size counts here, not the clipped one.
            position += sizeof header + header.size + header.size % 2;
        }
        return kOk;
    }

private:
    // Without seeking there is no way back to samples that were passed, so chunks behind them go
    // unread.
    bool mustStopAtData() const { return m_Chunks.dataStart && !m_File.canSeek(); }

    CHIME_RESULT readChunk(FourCC id, uint32_t size, int depth) {
        if (id == "fmt ") return m_File.read(&m_Chunks.format.emplace(), std::min<uint32_t>(size, sizeof(WavFormat)));
        if (id == "fact") return m_File.read(&m_Chunks.frames, std::min<uint32_t>(size, sizeof m_Chunks.frames));
        if (id == "cue ") return readCues(size);
        if (id == "labl") return readLabel(size);
        if (id == "smpl") return readSampler(size);
        if (id == "LIST") return readList(size, depth);
        if (id == "data" && !m_Chunks.dataStart) {
            m_Chunks.dataStart = m_File.tell();
            m_Chunks.dataSize = size;
        }
        return kOk;
    }

    CHIME_RESULT readList(uint32_t size, int depth) {
        FourCC type;
        if (size < sizeof type || depth == kMaxListDepth) return kOk;
        // Taken before the type is read, because the list's size includes it.
        const uint32_t end = m_File.tell() + size;
        CHIME_TRY(m_File.readValue(type));
        return readChunks(end, depth + 1);
    }

    CHIME_RESULT readCues(uint32_t size) {
        uint32_t count = 0;
        if (size < sizeof count) return kOk;
        CHIME_TRY(m_File.readValue(count));
        // A chunk of 52 bytes yields at most (52 - 4) / 24 = 2 cues, even if it states 1000.
        count = std::min({count, static_cast<uint32_t>((size - sizeof count) / sizeof(CuePoint)), kMaxCueCount});

        if (count != 0) m_Chunks.cues.clear();
        while (count-- > 0) {
            CuePoint cue;
            CHIME_TRY(m_File.readValue(cue));
            m_Chunks.cues.push_back({"", static_cast<uint32_t>(std::max(cue.frame, 0)), static_cast<uint16_t>(cue.id)});
        }
        return kOk;
    }

    CHIME_RESULT readLabel(uint32_t size) {
        uint32_t cueID = 0;
        if (size < sizeof cueID) return kOk;
        CHIME_TRY(m_File.readValue(cueID));
        const auto cue = std::ranges::find(m_Chunks.cues, cueID, &SyncPoint::index);
        if (cue == m_Chunks.cues.end()) return kOk;

        // The spare byte stays zero, so a label of the greatest length is still terminated.
        char text[kMaxLabelLength + 1] = {};
        CHIME_TRY(m_File.read(text, std::min<uint32_t>(size - sizeof cueID, kMaxLabelLength)));
        cue->name = text;
        return kOk;
    }

    CHIME_RESULT readSampler(uint32_t size) {
        SamplerChunk sampler;
        // The fixed fields take 36 bytes and the first loop 24. A chunk without loops may be
        // shorter, and is passed over.
        if (size < sizeof sampler) return kOk;
        CHIME_TRY(m_File.readValue(sampler));
        if (sampler.loopCount == 0) return kOk;
        m_Chunks.loopStart = sampler.loopStart;
        m_Chunks.loopEnd = sampler.loopEnd;
        return kOk;
    }

    File& m_File;
    WavChunks& m_Chunks;
};

}  // namespace

CHIME_RESULT readWavChunks(File& file, WavChunks& chunks) {
    ChunkHeader riff;
    FourCC form;
    CHIME_TRY(file.seek(0));
    CHIME_TRY(file.readValue(riff));
    if (riff.id != "RIFF") return kUnsupportedFormat;
    CHIME_TRY(file.readValue(form));
    if (form != "WAVE") return kUnsupportedFormat;

    const CHIME_RESULT result = ChunkWalker(file, chunks).readChunks(sizeof riff + uint64_t{riff.size}, 0);
    // Running out of file is a normal end of the walk, so success does not promise that a format
    // or samples were found.
    return result == kEndOfFile ? kOk : result;
}

}  // namespace Chime
