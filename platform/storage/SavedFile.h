#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vexil {

/// A file of the user's that is read once and then replaced whole. It never overwrites what it could not read.
class SavedFile {
public:
    /// Hands the contents, if there are any, to `load`. What that refuses is damaged, and is set aside. With an empty
    /// path, or a file that cannot be read or set aside, nothing will be saved.
    void Open(const std::string& path, const std::function<bool(std::string_view)>& load);

    /// Returns once the contents are on disk; at once if they are there already. False, with an error logged, if
    /// that fails.
    bool Save(std::string contents);

private:
    std::string m_Path;
    std::string m_Contents;
};

}  // namespace vexil
