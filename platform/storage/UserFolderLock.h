#pragma once

#include <memory>

namespace vexil {

/// Keeps other running copies out of the user data folder, since each would write back the files as it read them.
class UserFolderLock {
public:
    /// Null if another copy holds it. Removes the drafts that a killed copy left behind.
    static std::unique_ptr<UserFolderLock> Acquire();

    UserFolderLock(const UserFolderLock&) = delete;
    UserFolderLock& operator=(const UserFolderLock&) = delete;
    ~UserFolderLock();

private:
    explicit UserFolderLock(int folder) : m_Folder(folder) {}

    int m_Folder;  ///< A file descriptor; negative if the user has no folder.
};

}  // namespace vexil
