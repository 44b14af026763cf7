#pragma once

#include <vector>

#include "engine/web/CompressedFileStream.h"
#include "engine/web/PackageDirectory.h"

namespace vexil {

/// Keeps the body in blocks that never move, so that its files are read in place while later ones still arrive.
class CompressedFileStreamMemory final : public CompressedFileStream {
public:
    ~CompressedFileStreamMemory() override;

    /// All files, also those still to come. Nothing while the directory is not complete, or if it is damaged. Any
    /// thread.
    std::optional<PackageDirectory> ParseDirectory() const;

    /// The blocks from the start of the body to the end of a complete file.
    std::span<const uint8_t* const> GetBlocks(const PackageFile& file) const;

private:
    void WriteDecompressed(std::span<const uint8_t> bytes) override;
    void Complete() override;

    /// Sized once, before the first byte counts as decompressed. A block is allocated when it is reached.
    std::vector<uint8_t*> m_Blocks;
};

}  // namespace vexil
