#pragma once

#include <cstddef>
#include <cstdio>
#include <optional>
#include <string>

namespace vexil {

/// An open file that remembers its position, so that sequential reads do not seek. Closes itself.
class File {
public:
    enum class Mode { kRead = 0, kWrite = 1, kReadWrite = 2, kAppend = 3 };
    enum class LockMode { kShared = 1, kExclusive = 2, kUnlock = 8 };

    /// Flags of `Open`.
    static constexpr unsigned kSilent = 0x1;  ///< Do not log a failure.
    static constexpr unsigned kRetry = 0x2;   ///< Try five times, 0.2 s apart.

    File() = default;
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File() { Close(); }

    /// A relative path starts at the base folder (`SetCurrentDirectory`).
    bool Open(const std::string& path, Mode mode, unsigned flags = 0);

    /// False if buffered data could not be written.
    bool Close();

    /// Answers the number of bytes read: fewer than `count` at the end of the file, 0 on an error.
    size_t Read(size_t position, void* destination, size_t count);

    bool Write(size_t position, const void* data, size_t count);

    /// Writes at the current position.
    bool Write(const void* data, size_t count);

    /// Takes or drops an advisory lock on the whole file. Without `block` the request does not wait.
    bool Lock(LockMode mode, bool block);

private:
    bool CheckOpen(const char* operation) const;
    bool Seek(size_t position);

    std::FILE* m_Stream = nullptr;
    std::optional<size_t> m_Position;  ///< Unknown after a failure.
    std::string m_Path;
    bool m_WasWriting = false;
};

/// Opens a C stream, which the caller closes; null on failure.
std::FILE* OpenFileWithMode(const std::string& path, File::Mode mode);

}  // namespace vexil
