#include "platform/storage/UserFolderLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/storage/SafeFile.h"
#include "platform/storage/UserFolders.h"

namespace vexil {

std::unique_ptr<UserFolderLock> UserFolderLock::Acquire() {
    const std::string folder = GetUserDataFolder();
    // A browser that the game starts must not inherit the lock.
    std::unique_ptr<UserFolderLock> lock(new UserFolderLock(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)));
    // A file system without locks is no reason not to play.
    if (flock(lock->m_Folder, LOCK_EX | LOCK_NB) != 0) return errno == EWOULDBLOCK ? nullptr : std::move(lock);
    RemoveDrafts(folder);
    return lock;
}

UserFolderLock::~UserFolderLock() {
    if (m_Folder >= 0) close(m_Folder);
}

}  // namespace vexil
