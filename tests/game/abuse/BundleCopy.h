#pragma once

#include <map>
#include <vector>

#include "engine/assets/files/SerializedFile.h"
#include "tests/base/TemporaryFolder.h"

namespace vexil {

/// The game's data in a temporary folder, with large sounds and textures cut short: they are most of a load.
/// Starts the managed runtime, which outlives the copy, from the original.
class BundleCopy {
public:
    BundleCopy();

    const std::string& GetPath() const { return m_Folder.Path(); }

    /// By the path of their file.
    const std::map<std::string, std::vector<ObjectInfo>>& GetObjects() const { return m_Objects; }

private:
    TemporaryFolder m_Folder;
    std::map<std::string, std::vector<ObjectInfo>> m_Objects;
};

/// Writes `bytes` over a part of a file, and answers what stood there.
std::string ExchangeBytes(const std::string& path, size_t position, const std::string& bytes);

}  // namespace vexil
