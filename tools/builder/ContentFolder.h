#pragma once

#include <string>
#include <vector>

#include "tools/yaml/SourceNode.h"

namespace vexil {

/// A folder of sources, with one subfolder for each kind.
class ContentFolder {
public:
    /// Its YAML files may use the `constants` as variables.
    ContentFolder(std::string path, SourceNode::Variables constants)
        : m_Path(std::move(path)), m_Constants(std::move(constants)) {}

    const std::string& GetPath() const { return m_Path; }
    /// Of a file that is named by its full path or by its path from this folder.
    std::string GetFullPath(const std::string& file) const;

    /// The full paths of the files with an extension in and below a subfolder, in alphabetical order.
    std::vector<std::string> ListFiles(const std::string& subfolder, const std::string& extension) const;

    SourceNode Load(const std::string& file) const;
    /// Loads the file that a source names by its path from this folder.
    SourceNode LoadNamed(const SourceNode& name) const;

    /// The top-level names and values of all YAML files in and below a subfolder.
    std::vector<std::pair<std::string, SourceNode>> LoadDefinitions(const std::string& subfolder) const;

private:
    std::string m_Path;
    SourceNode::Variables m_Constants;
};

/// A file's name without its folders and its extension.
std::string GetFileStem(const std::string& path);

}  // namespace vexil
