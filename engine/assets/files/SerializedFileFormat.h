#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/ClassID.h"

// A serialized file is a 12-byte header, the bytes of its objects and, at its end, a metadata block that lists the
// objects and the other files they refer to.

namespace vexil {

/// The engine version that data files must have been built with.
inline constexpr std::string_view kSerializedEngineVersion = "9.4.0k2";
inline constexpr int32_t kSerializedTargetPlatform = 9;

/// Format versions, named after what they added.
enum SerializedFileVersion : uint32_t {
    kVersionUnsupported = 1,
    kVersionWithGuids = 5,
    kVersionWithBufferedPaths = 6,
    kVersionWithEngineVersion = 7,
    kVersionWithTargetPlatform = 8,
    kVersionCurrent = kVersionWithTargetPlatform,
};

/// Stored big-endian, whatever the byte order of the rest.
struct SerializedFileHeader {
    static constexpr size_t kStoredSize = 12;

    uint32_t metadataSize = 0;
    uint32_t fileSize = 0;  ///< Header, objects and metadata together.
    uint32_t version = kVersionCurrent;
};

/// One entry of the object table.
struct ObjectInfo {
    int32_t pathID = 0;
    int32_t byteStart = 0;  ///< From the start of the file.
    int32_t byteSize = 0;
    ClassID classID = ClassID::kObject;
    bool isDestroyed = false;
};

/// Another file that references point into. Only `pathName` has a meaning to the player.
struct FileIdentifier {
    std::string pathName{};
    std::string bufferedPath{};
    std::array<uint32_t, 4> guid{};
    int32_t type = 0;
};

struct SerializedFileMetadata {
    bool isBigEndian = false;
    std::string engineVersion;
    std::vector<ObjectInfo> objects;        ///< In ascending path-ID order.
    std::vector<FileIdentifier> externals;  ///< File ID n names `externals[n - 1]`.
    std::string trailingText;               ///< See `DescribeStoredLayouts`.
};

}  // namespace vexil
