#pragma once

#include <stdlib.h>

#include <string>
#include <string_view>

#include "base/FileSystem.h"

namespace vexil {

/// A new, empty folder that is removed, with all that is in it, when the object ends.
class TemporaryFolder {
public:
    TemporaryFolder() : m_Path(mkdtemp(std::string("/tmp/vexil-XXXXXX").data())) {}
    ~TemporaryFolder() { DeleteFileOrDirectory(m_Path); }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string& Path() const { return m_Path; }
    std::string operator/(const std::string& name) const { return m_Path + "/" + name; }

    /// Creates a file, and the folders on the way to it. Answers its full path.
    std::string Write(const std::string& name, std::string_view contents) const {
        const std::string path = *this / name;
        CreateDirectoryRecursive(path.substr(0, path.rfind('/')));
        WriteBytesToFile(contents.data(), contents.size(), path);
        return path;
    }

private:
    std::string m_Path;
};

}  // namespace vexil
