/*
 * Reads the table of files at the start of a body: a count, then for each file a terminated name,
 * a start and a length.
 */
#include "engine/web/PackageDirectory.h"

#include "engine/assets/files/FieldCursor.h"

namespace vexil {

std::optional<PackageDirectory> ReadDirectory(std::span<const uint8_t> bytes, size_t totalSize) {
    constexpr size_t kSmallestEntry = 1 + 2 * sizeof(uint32_t);
    FieldCursor cursor(bytes, /*isBigEndian=*/true);
    PackageDirectory directory;
    for (size_t left = cursor.ReadCount(kSmallestEntry); left > 0; --left) {
        const std::string name = cursor.ReadTerminatedText();
        const size_t start = cursor.Read<uint32_t>();
        const size_t end = start + cursor.Read<uint32_t>();
        if (end > totalSize) return std::nullopt;
        // A start of 100 and a length of 50 become 100 to 150. If a name comes twice, the later
        // entry wins.
        directory[name] = {start, end};
    }
    return cursor.Overran() ? std::nullopt : std::optional(std::move(directory));
}

std::vector<std::string> GetFileNames(const PackageDirectory& directory) {
    std::vector<std::string> names;
    for (const auto& [name, file] : directory) names.push_back(name);
    return names;
}

}  // namespace vexil
