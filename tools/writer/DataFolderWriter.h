#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/object/Object.h"

namespace vexil {

/// Stores live objects in a set of serialized files, with their references to each other.
///
/// The objects must stay alive until they are written. Failures throw `std::runtime_error`.
class DataFolderWriter {
public:
    /// Puts an object in `file` under the given path ID.
    void Add(const std::string& file, int32_t pathID, Object& object);

    /// Puts an object after those already in `file`, and answers its path ID.
    int32_t Add(const std::string& file, Object& object);

    /// Makes `file` exist even if it stays empty, and keeps path IDs up to `lastReserved` for explicit use.
    void AddFile(const std::string& file, int32_t lastReserved = 0);

    /// The bytes of one file. Every object that it refers to must have been added to some file.
    std::vector<uint8_t> ToBytes(const std::string& file) const;

    /// Writes all files, creating the folder if needed. `kBuiltinResourcesPath` gets its name in the data folder.
    void WriteTo(const std::string& folder) const;

private:
    class Encoder;

    struct FileContents {
        std::map<int32_t, Object*> objects;  ///< By path ID.
        int32_t lastPathID = 0;
    };

    struct Place {
        std::string file;
        int32_t pathID;
    };

    std::map<std::string, FileContents> m_Files;
    std::map<InstanceID, Place> m_Places;
};

/// A game that is running keeps the former file, which it may have mapped. Throws `std::runtime_error`.
void ReplaceFile(const std::string& path, const void* data, size_t size);

}  // namespace vexil
