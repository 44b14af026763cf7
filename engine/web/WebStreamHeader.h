#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vexil {

/// The uncompressed start of a package.
struct WebStreamHeader {
    static constexpr uint8_t kSignature[] = "VexilWeb";
    /// A header that goes on for longer is invalid.
    static constexpr size_t kLongestSize = 131072;
    enum class ParseResult { kParsed = 0, kIncomplete = 1, kInvalid = 2 };

    /// How many bytes of the body it takes until a level is complete.
    struct Level {
        uint32_t compressedEnd;
        uint32_t decompressedEnd;
    };

    /// Fills the header in from the bytes received so far.
    ParseResult Parse(std::span<const uint8_t> bytes);

    uint32_t formatVersion = 0;
    std::string packageVersion;
    std::string engineVersion;
    uint32_t size = 0;          ///< Where the body starts.
    uint32_t levelsNeeded = 0;  ///< For the stream to count as ready.
    std::vector<Level> levels;
    uint32_t reserved[2] = {};
};

}  // namespace vexil
