/*
 * Wraps a C stream and caches its position, so that a seek happens only when the wanted position
 * differs or is unknown. Reads and positioned writes go through Seek, while plain writes continue
 * where the stream stands. Any failed transfer forgets the position, which forces the next Seek to
 * be a real one.
 */
#include "base/File.h"

#include <sys/file.h>

#include <chrono>
#include <thread>
#include <utility>

#include "base/FileSystem.h"
#include "base/Log.h"

namespace vexil {
namespace {

constexpr int kOpenAttempts = 5;
constexpr std::chrono::milliseconds kRetryDelay{200};

}  // namespace

std::FILE* OpenFileWithMode(const std::string& path, File::Mode mode) {
    // With "e", as a browser that the game starts must not inherit a lock.
    constexpr const char* kStreamModes[] = {"rbe", "wbe", "r+be", "abe"};
    // Indexed by Mode, so the table must keep the order of its values.
    return std::fopen(PathToAbsolutePath(path).c_str(), kStreamModes[static_cast<int>(mode)]);
}

bool File::Open(const std::string& path, Mode mode, unsigned flags) {
    Close();
    m_Path = path;
    m_Stream = OpenFileWithMode(path, mode);
    // The first attempt was made above, so a failing call sleeps four times and blocks for at
    // least 0.8 s.
    for (int attempt = 1; !m_Stream && (flags & kRetry) && attempt < kOpenAttempts; ++attempt) {
        std::this_thread::sleep_for(kRetryDelay);
        m_Stream = OpenFileWithMode(path, mode);
    }
    if (!m_Stream) {
        if (!(flags & kSilent)) LogError("Failed to open file at path: " + path);
        return false;
    }
    m_Position = mode == Mode::kAppend ? static_cast<size_t>(ftello(m_Stream)) : 0;
    return true;
}

bool File::Close() {
    // The pointer is dropped even if fclose fails, as the stream may not be used afterwards.
    // Having nothing open counts as success.
    const bool succeeded = !m_Stream || std::fclose(std::exchange(m_Stream, nullptr)) == 0;
    if (!succeeded) LogError("Closing file " + m_Path);
    m_Path.clear();
    return succeeded;
}

size_t File::Read(size_t position, void* destination, size_t count) {
    // A C stream must seek when it turns from writing to reading, or back.
    if (std::exchange(m_WasWriting, false)) m_Position.reset();
    if (!CheckOpen("Reading") || !Seek(position) || count == 0) return 0;
    const size_t bytesRead = std::fread(destination, 1, count, m_Stream);
    // A short read without an error is the end of the file, and its bytes still count.
    if (bytesRead < count && std::ferror(m_Stream)) {
        std::clearerr(m_Stream);
        m_Position.reset();
        return 0;
    }
    *m_Position += bytesRead;
    return bytesRead;
}

bool File::Write(size_t position, const void* data, size_t count) {
    return CheckOpen("Writing") && Seek(position) && Write(data, count);
}

bool File::Write(const void* data, size_t count) {
    if (!CheckOpen("Writing")) return false;
    // Moves nowhere: the seek itself is what permits the turn to writing. Later writes in a row
    // skip it.
    if (!std::exchange(m_WasWriting, true)) fseeko(m_Stream, 0, SEEK_CUR);
    if (count > 0 && std::fwrite(data, 1, count, m_Stream) != count) {
        // Part of the data may have been written, so the position is no longer known.
        m_Position.reset();
        return false;
    }
    if (m_Position) *m_Position += count;
    return true;
}

bool File::Lock(LockMode mode, bool block) {
    // Lets Lock pass the enum's values straight to flock.
    static_assert(int(LockMode::kShared) == LOCK_SH && int(LockMode::kExclusive) == LOCK_EX &&
                  int(LockMode::kUnlock) == LOCK_UN);
    return m_Stream && flock(fileno(m_Stream), static_cast<int>(mode) | (block ? 0 : LOCK_NB)) == 0;
}

bool File::CheckOpen(const char* operation) const {
    if (!m_Stream) LogError(std::string(operation) + " failed because the file was not opened");
    return m_Stream != nullptr;
}

bool File::Seek(size_t position) {
    // An unknown position is unequal to every number, so it always leads to a seek.
    if (m_Position != position) {
        const bool moved = fseeko(m_Stream, static_cast<off_t>(position), SEEK_SET) == 0;
        m_Position = moved ? std::optional(position) : std::nullopt;
    }
    return m_Position.has_value();
}

}  // namespace vexil
