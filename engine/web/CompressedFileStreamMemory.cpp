/*
 * Keeps a decompressed body in blocks of fixed size, so that finished files can be read while the
 * rest arrives. The writer fills a block before the base class raises the decompressed size, and
 * readers go by that size.
 */
#include "engine/web/CompressedFileStreamMemory.h"

#include <algorithm>

#include "base/Log.h"
#include "engine/transfer/MemoryCacher.h"
#include "engine/web/WebStreamErrors.h"

namespace vexil {

constexpr size_t kBlockSize = MemoryCacherReadBlocks::kBlockSize;

CompressedFileStreamMemory::~CompressedFileStreamMemory() {
    // Blocks that were not reached are null, which `delete[]` ignores.
    for (const uint8_t* block : m_Blocks) delete[] block;
}

void CompressedFileStreamMemory::WriteDecompressed(std::span<const uint8_t> bytes) {
    try {
        // The full length at once, as readers hold pointers into this array. The extra entry
        // covers the part of a block at the end.
        if (m_Blocks.empty()) m_Blocks.resize(GetTotalSize() / kBlockSize + 1);
    } catch (const std::bad_alloc&) {
        PrintConsole("Could not allocate decompress buffer blocks array (size %zu)\n", GetTotalSize());
        return Fail(web_errors::kBadBody);
    }

    for (size_t position = GetDecompressedSize(); !bytes.empty();) {
        uint8_t*& block = m_Blocks[position / kBlockSize];
        if (!block) block = new (std::nothrow) uint8_t[kBlockSize];
        if (!block) {
            PrintConsole("Could not allocate small decompress buffer block (size %zu)\n", kBlockSize);
            return Fail(web_errors::kBadBody);
        }
        // A piece that starts 10 bytes before the end of a block leaves 10 there and goes on in
        // the next.
        const size_t count = std::min(bytes.size(), kBlockSize - position % kBlockSize);
        std::ranges::copy(bytes.first(count), block + position % kBlockSize);
        bytes = bytes.subspan(count);
        position += count;
    }
}

void CompressedFileStreamMemory::Complete() {
    if (!ParseDirectory()) Fail(web_errors::kBadDirectory);
}

std::optional<PackageDirectory> CompressedFileStreamMemory::ParseDirectory() const {
    const size_t size = GetDecompressedSize();
    if (size == 0) return std::nullopt;
    // Only the first block is read, so the directory must fit in it.
    return ReadDirectory({m_Blocks.front(), std::min(size, kBlockSize)}, GetTotalSize());
}

std::span<const uint8_t* const> CompressedFileStreamMemory::GetBlocks(const PackageFile& file) const {
    // Rounded up: an end of `kBlockSize` needs one block, one byte more needs two.
    return {m_Blocks.data(), (file.end + kBlockSize - 1) / kBlockSize};
}

}  // namespace vexil
