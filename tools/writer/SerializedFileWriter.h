#pragma once

#include <map>

#include "engine/assets/files/SerializedFileFormat.h"

namespace vexil {

/// Lays out one serialized file, in the current format version, from objects that are bytes already.
class SerializedFileWriter {
public:
    /// Replaces an earlier object of the same path ID.
    void AddObject(int32_t pathID, ClassID classID, std::vector<uint8_t> bytes);

    /// The file ID by which references name `path`; the first call for a path adds it.
    int32_t GetExternalFileID(const std::string& path);

    /// The whole file.
    std::vector<uint8_t> ToBytes() const;

private:
    struct StoredObject {
        ClassID classID;
        std::vector<uint8_t> bytes;
    };

    std::vector<uint8_t> MakeMetadata(const std::vector<ObjectInfo>& table) const;

    std::map<int32_t, StoredObject> m_Objects;
    std::vector<std::string> m_Externals;
};

}  // namespace vexil
