#pragma once

#include <map>
#include <set>

#include "engine/assets/files/SerializedFileFormat.h"

namespace vexil {

/// Lays out one serialized file, in the current format version, from objects that are bytes already.
class SerializedFileWriter {
public:
    /// Replaces an earlier object of the same path ID.
    void AddObject(int32_t pathID, ClassID classID, std::vector<uint8_t> bytes);

    /// Makes the file tell for which fields of a script class it was built.
    void AddScript(const std::string& className) { m_Scripts.insert(className); }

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
    std::set<std::string> m_Scripts;
    std::vector<std::string> m_Externals;
};

}  // namespace vexil
