/*
 * Two strings carry the state between `Open` and `Save`. An empty `m_Path` means that saving is
 * off, and `m_Contents` holds the bytes last read or written, so that unchanged contents cost no
 * write. `Open` has to settle both before the first `Save`.
 */
#include "platform/storage/SavedFile.h"

#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "platform/storage/SafeFile.h"

namespace vexil {
namespace {

bool SetDamagedFileAside(const std::string& path) {
    std::string aside = path + ".damaged";
    // The first damaged copy is "x.damaged", the next "x.damaged2", so an earlier one is not
    // overwritten.
    for (int copy = 2; access(aside.c_str(), F_OK) == 0; ++copy) aside = path + ".damaged" + std::to_string(copy);

    const bool isMoved = std::rename(path.c_str(), aside.c_str()) == 0;
    LogWarning(path + " is damaged and " + (isMoved ? "was moved to " + aside : "is left alone"));
    return isMoved;
}

}  // namespace

void SavedFile::Open(const std::string& path, const std::function<bool(std::string_view)>& load) {
    m_Path = path;
    m_Contents.clear();
    // Only `ENOENT` counts as missing. After other errors the file may well exist, so the read
    // below decides.
    if (path.empty() || (access(path.c_str(), F_OK) != 0 && errno == ENOENT)) return;

    if (!ReadStringFromFile(m_Contents, path)) {
        LogWarning(path + " cannot be read. It is left alone, and nothing will be saved in it this time.");
        m_Path.clear();
    } else if (!load(m_Contents)) {
        m_Contents.clear();
        if (!SetDamagedFileAside(path)) m_Path.clear();
    }
}

bool SavedFile::Save(std::string contents) {
    // With saving off this still reports success.
    if (m_Path.empty() || contents == m_Contents) return true;
    if (!WriteFileAtomically(m_Path, contents)) return false;
    // Only after a successful write; otherwise the next `Save` of the same contents would be
    // skipped.
    m_Contents = std::move(contents);
    return true;
}

}  // namespace vexil
