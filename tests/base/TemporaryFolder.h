#pragma once

#include <stdlib.h>

#include <stdexcept>
#include <string>
#include <string_view>

#include "base/FileSystem.h"

namespace vexil {

/// A new, empty folder that is removed, with all that is in it, when the object ends.
class TemporaryFolder {
public:
    TemporaryFolder() {
        const char* parent = getenv("TMPDIR");
        m_Path = std::string(parent ? parent : "/tmp") + "/vexil-XXXXXX";
        if (!mkdtemp(m_Path.data())) throw std::runtime_error("cannot create " + m_Path);
    }
    ~TemporaryFolder() {
        DeleteFileOrDirectory(m_Path);
        if (m_TakesThoseOfChildren) setenv("TMPDIR", m_Path.substr(0, m_Path.rfind('/')).c_str(), true);
    }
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

    /// Makes the folders of later child processes a part of this one, as a child that is ended leaves its own behind.
    void TakeThoseOfChildren() {
        m_TakesThoseOfChildren = true;
        setenv("TMPDIR", m_Path.c_str(), true);
    }

private:
    std::string m_Path;
    bool m_TakesThoseOfChildren = false;
};

}  // namespace vexil
