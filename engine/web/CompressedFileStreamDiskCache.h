#pragma once

#include "base/File.h"
#include "engine/web/Cache.h"
#include "engine/web/CompressedFileStream.h"
#include "engine/web/PackageDirectory.h"

namespace vexil {

/// Writes the files of a body into a temporary folder, which joins the current cache once it is complete.
class CompressedFileStreamDiskCache final : public CompressedFileStream {
public:
    explicit CompressedFileStreamDiskCache(DownloadKey key);
    ~CompressedFileStreamDiskCache() override { CleanUp(); }

private:
    void WriteDecompressed(std::span<const uint8_t> bytes) override;
    void Complete() override;
    /// Removes what an unfinished download wrote. A full disk needs the room at once, for saved games.
    void CleanUp() override;

    /// Reads the directory and creates its files, empty.
    void BeginFiles(std::span<const uint8_t> firstBytes);
    void AppendToFile(const std::string& name, std::span<const uint8_t> bytes);

    DownloadKey m_Key;
    std::shared_ptr<Cache> m_Cache;
    std::string m_Folder;
    File m_LockFile;
    std::optional<PackageDirectory> m_Directory;
    uint64_t m_BytesWritten = 0;
};

}  // namespace vexil
