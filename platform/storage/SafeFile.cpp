/*
 * Writes the new contents to a draft beside the target, forces them to disk and then renames the
 * draft over the target. Until the rename the old file stays untouched. A draft that a crash
 * leaves behind is known by its extension, by which `RemoveDrafts` finds it.
 */
#include "platform/storage/SafeFile.h"

#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "base/Log.h"

namespace vexil {
namespace {

constexpr const char* kDraftExtension = ".tmp";

bool WriteThroughToDisk(const std::string& path, std::string_view contents) {
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (!file) return false;
    // `fwrite` returns 0 for an item of no bytes, which would look like a failure.
    const bool isWritten = contents.empty() || std::fwrite(contents.data(), contents.size(), 1, file) == 1;
    // `fflush` hands the buffer to the system and `fsync` sends it to the disk. Both must come
    // before the rename, or a crash could leave the new name on incomplete contents.
    const bool isOnDisk = isWritten && std::fflush(file) == 0 && fsync(fileno(file)) == 0;
    // `fclose` stands first so that it runs even after a failed write.
    return std::fclose(file) == 0 && isOnDisk;
}

/// Where a symbolic link leads, even if nothing is there yet.
std::string FollowLinks(std::filesystem::path path) {
    constexpr int kMostLinks = 40;  // They may lead round in a circle.
    std::error_code ignored;
    for (int links = 0; links < kMostLinks && std::filesystem::is_symlink(path, ignored); ++links) {
        // A relative link counts from its own folder; an absolute one replaces the whole path.
        path = path.parent_path() / std::filesystem::read_symlink(path, ignored);
    }
    return path;
}

}  // namespace

bool WriteFileAtomically(const std::string& path, std::string_view contents) {
    // Renaming onto a link would replace the link and not the file that it leads to.
    const std::string target = FollowLinks(path);
    // In the target's own folder, because a rename cannot cross file systems.
    const std::string draft = target + ".draft" + kDraftExtension;
    if (WriteThroughToDisk(draft, contents) && std::rename(draft.c_str(), target.c_str()) == 0) return true;

    LogError("Could not write " + path + ": " + std::strerror(errno));
    std::remove(draft.c_str());
    return false;
}

void RemoveDrafts(const std::string& folder) {
    std::error_code ignored;
    for (std::filesystem::directory_iterator entry(folder, ignored), end; entry != end; entry.increment(ignored)) {
        if (entry->path().extension() == kDraftExtension) std::remove(entry->path().c_str());
    }
}

}  // namespace vexil
