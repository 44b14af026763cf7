#include "engine/web/CompressedFileStream.h"

#include <lzma.h>

#include <algorithm>
#include <cstring>

#include "engine/web/WebStreamErrors.h"

namespace vexil {
namespace {

constexpr size_t kOutputBufferSize = 262144;

// Real packages shrink to a tenth or so, and plain drawings to a thousandth. A package that unpacks to more than this
// is made to fill the memory.
constexpr size_t kLargestBody = size_t{1} << 30;
constexpr size_t kUncheckedSize = size_t{32} << 20;
constexpr size_t kMostExpansion = 2000;

#pragma pack(push, 1)
/// Little-endian, as is the host.
struct LzmaHeader {
    uint8_t literalBits;
    uint32_t dictionarySize;
    uint32_t totalSize;
    uint32_t totalSizeHigh;
};
#pragma pack(pop)

}  // namespace

struct CompressedFileStream::Decoder {
    ~Decoder() { lzma_end(&stream); }

    lzma_stream stream = LZMA_STREAM_INIT;
    uint8_t output[kOutputBufferSize];
};

CompressedFileStream::CompressedFileStream() = default;
CompressedFileStream::~CompressedFileStream() = default;

void CompressedFileStream::Fail(const char* error) {
    const char* none = nullptr;
    m_Error.compare_exchange_strong(none, error);
}

bool CompressedFileStream::StartDecoder(std::span<const uint8_t> bytes) {
    LzmaHeader header;
    if (bytes.size() < sizeof header) return false;
    std::memcpy(&header, bytes.data(), sizeof header);
    if (header.totalSize > kLargestBody) return Fail(web_errors::kTooLarge), false;
    header.totalSizeHigh = 0;
    // No match reaches further back than the body is long, whatever the header asks for.
    if (header.dictionarySize > header.totalSize) header.dictionarySize = header.totalSize;
    m_TotalSize = header.totalSize;

    m_Decoder = std::make_unique<Decoder>();
    lzma_stream& stream = m_Decoder->stream;
    if (lzma_alone_decoder(&stream, UINT64_MAX) != LZMA_OK) return false;
    stream.next_in = reinterpret_cast<const uint8_t*>(&header);
    stream.avail_in = sizeof header;
    stream.next_out = m_Decoder->output;
    stream.avail_out = kOutputBufferSize;
    return lzma_code(&stream, LZMA_RUN) == LZMA_OK;
}

void CompressedFileStream::Feed(std::span<const uint8_t> bytes) {
    if (m_Error) return;
    if (!m_Decoder) {
        if (!StartDecoder(bytes)) return Fail(web_errors::kBadProperties);
        bytes = bytes.subspan(sizeof(LzmaHeader));
    }

    m_CompressedSize += bytes.size();
    const size_t limit = kUncheckedSize + kMostExpansion * m_CompressedSize;
    lzma_stream& stream = m_Decoder->stream;
    stream.next_in = bytes.data();
    stream.avail_in = bytes.size();
    // A full buffer may have left output behind, even when all input is used up.
    for (bool mayHaveMore = !bytes.empty(); mayHaveMore && !m_Error && m_DecompressedSize < m_TotalSize;) {
        const size_t room = std::min(kOutputBufferSize, m_TotalSize - m_DecompressedSize);
        stream.next_out = m_Decoder->output;
        stream.avail_out = room;
        const lzma_ret result = lzma_code(&stream, LZMA_RUN);
        if (result != LZMA_OK && result != LZMA_STREAM_END && result != LZMA_BUF_ERROR) {
            return Fail(web_errors::kBadBody);
        }
        if (const size_t produced = room - stream.avail_out) {
            WriteDecompressed({m_Decoder->output, produced});
            if (!m_Error) m_DecompressedSize += produced;
            if (m_DecompressedSize > limit) return Fail(web_errors::kTooLarge);
        }
        mayHaveMore = stream.avail_out == 0;
    }
}

void CompressedFileStream::Finish() {
    if (!m_Decoder || m_DecompressedSize != m_TotalSize) Fail(web_errors::kBadLength);
    if (!m_Error) Complete();
    CleanUp();
    m_Decoder.reset();
}

}  // namespace vexil
