#include "platform/storage/SafeFile.h"

#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "base/Log.h"

namespace vexil {
namespace {

bool WriteThroughToDisk(const std::string& path, std::string_view contents) {
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (!file) return false;
    const bool isWritten = contents.empty() || std::fwrite(contents.data(), contents.size(), 1, file) == 1;
    const bool isOnDisk = isWritten && std::fflush(file) == 0 && fsync(fileno(file)) == 0;
    return std::fclose(file) == 0 && isOnDisk;
}

}  // namespace

bool WriteFileAtomically(const std::string& path, std::string_view contents) {
    // Named after the process, so that two running copies never write into the same draft.
    const std::string draft = path + "." + std::to_string(getpid()) + ".tmp";
    if (WriteThroughToDisk(draft, contents) && std::rename(draft.c_str(), path.c_str()) == 0) return true;

    LogError("Could not write " + path + ": " + std::strerror(errno));
    std::remove(draft.c_str());
    return false;
}

bool SetDamagedFileAside(const std::string& path) {
    std::string aside = path + ".damaged";
    for (int copy = 2; access(aside.c_str(), F_OK) == 0; ++copy) aside = path + ".damaged" + std::to_string(copy);

    const bool isMoved = std::rename(path.c_str(), aside.c_str()) == 0;
    LogWarning(path + " is damaged and " + (isMoved ? "was moved to " + aside : "is left alone"));
    return isMoved;
}

}  // namespace vexil
