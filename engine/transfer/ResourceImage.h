#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vexil {

enum class ResourceImageKind { kGpu = 0, kMemory = 1, kStreaming = 2 };

/// A companion file that holds bulk data for the objects of a serialized file.
class ResourceImage {
public:
    /// Reads the whole file, unless it is `streaming`: then its users read it themselves, later.
    ResourceImage(std::string path, bool streaming);

    const std::string& GetPath() const { return m_Path; }
    std::span<const uint8_t> GetData() const { return m_Data; }

private:
    std::string m_Path;
    std::vector<uint8_t> m_Data;
};

/// The images of one serialized file, indexed by `ResourceImageKind`.
using ResourceImages = std::array<std::optional<ResourceImage>, 3>;

/// Opens whichever images lie beside the serialized file at `path`.
ResourceImages OpenResourceImages(const std::string& path);

/// Where the data of a streamed asset lies.
struct StreamingInfo {
    uint32_t offset = 0;
    uint32_t size = 0;
    std::string path;  ///< Empty when the image is missing.
};

}  // namespace vexil
