/*
 * Finds and loads the YAML sources below one root folder. Relative names are joined to the root
 * before a file is read, and each loaded file gets the folder's constants as variables.
 * Definitions are gathered by listing a subfolder's files, loading them in that order and joining
 * their entries.
 */
#include "tools/builder/ContentFolder.h"

#include "base/FileSystem.h"
#include "base/text/PathNames.h"

namespace vexil {
namespace {

// The set sorts the paths, and the files of a folder are added at the folder's own place among its
// siblings, so the order does not depend on the file system.
void CollectFiles(const std::string& folder, const std::string& extension, std::vector<std::string>& files) {
    std::set<std::string> contents;
    GetFolderContentsAtPath(folder, contents);
    for (const std::string& path : contents) {
        if (IsDirectoryCreated(path)) {
            CollectFiles(path, extension, files);
        } else if (path.ends_with(extension)) {
            files.push_back(path);
        }
    }
}

}  // namespace

std::vector<std::string> ContentFolder::ListFiles(const std::string& subfolder, const std::string& extension) const {
    std::vector<std::string> files;
    CollectFiles(AppendPathName(m_Path, subfolder), extension, files);
    return files;
}

std::string ContentFolder::GetFullPath(const std::string& file) const {
    return IsAbsoluteFilePath(file) ? file : AppendPathName(m_Path, file);
}

SourceNode ContentFolder::Load(const std::string& file) const {
    return SourceNode::Load(GetFullPath(file)).With(m_Constants);
}

SourceNode ContentFolder::LoadNamed(const SourceNode& name) const {
    const std::string file = AppendPathName(m_Path, name.Text());
    if (!IsFileCreated(file)) name.Fail("there is no file '" + name.Text() + "'");
    return Load(file);
}

std::vector<std::pair<std::string, SourceNode>> ContentFolder::LoadDefinitions(const std::string& subfolder) const {
    std::vector<std::pair<std::string, SourceNode>> definitions;
    for (const std::string& file : ListFiles(subfolder, ".yaml")) {
        // A name that two files define is kept twice, in the order of the files.
        for (const auto& definition : Load(file).Entries()) definitions.push_back(definition);
    }
    return definitions;
}

std::string GetFileStem(const std::string& path) {
    return DeletePathNameExtension(GetLastPathNameComponent(path));
}

}  // namespace vexil
