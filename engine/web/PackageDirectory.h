#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vexil {

/// Where a file lies in the decompressed body.
struct PackageFile {
    size_t start;
    size_t end;
};

using PackageDirectory = std::map<std::string, PackageFile>;

std::vector<std::string> GetFileNames(const PackageDirectory& directory);

/// Reads the directory from the first bytes of a body. Nothing if they run out, or if a file passes `totalSize`.
std::optional<PackageDirectory> ReadDirectory(std::span<const uint8_t> bytes, size_t totalSize);

}  // namespace vexil
