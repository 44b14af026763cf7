/*
 * Cuts a decompressed body into its files as the pieces arrive, and hands the finished folder to
 * the cache. The constructor makes and locks a temporary folder, the first piece brings the
 * directory, and later pieces are appended to the files that they touch. The information file is
 * written last, just before the move.
 */
#include "engine/web/CompressedFileStreamDiskCache.h"

#include <algorithm>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "engine/assets/PersistentManager.h"
#include "engine/web/CacheFolders.h"
#include "engine/web/WebStreamErrors.h"

namespace vexil {

CompressedFileStreamDiskCache::CompressedFileStreamDiskCache(DownloadKey key)
    : m_Key(std::move(key)), m_Cache(GetCachingManager().currentCache) {
    // Without a cache the folder name stays empty, and the stream fails below.
    if (m_Cache) m_Folder = NewTemporaryCacheFolder();
    if (m_Folder.empty() || !m_LockFile.Open(AppendPathName(m_Folder, kCacheLockFileName), File::Mode::kWrite) ||
        !m_LockFile.Lock(File::LockMode::kExclusive, /*block=*/false)) {
        Fail(web_errors::kCannotWriteFile);
    }
}

void CompressedFileStreamDiskCache::CleanUp() {
    // Called by both `Finish` and the destructor; the second call finds no folder and does
    // nothing.
    if (IsDirectoryCreated(m_Folder) && !m_Folder.empty()) DeleteFileOrDirectory(m_Folder);
}

void CompressedFileStreamDiskCache::BeginFiles(std::span<const uint8_t> firstBytes) {
    m_Directory = ReadDirectory(firstBytes, GetTotalSize());
    if (!m_Directory) return Fail(web_errors::kBadDirectory);
    if (!FindNameOfGameFile(GetFileNames(*m_Directory)).empty()) return Fail(web_errors::kTakenName);

    // Files may overlap, and so take more room than the body.
    uint64_t sizeOfFiles = 0;
    for (const auto& [name, file] : *m_Directory) sizeOfFiles += file.end - file.start;
    // Files at 0 to 80 and 20 to 100 of a 100-byte body take 160 bytes. This only asks; `MoveIn`
    // makes the room.
    if (!m_Cache->CanFreeSpace(std::max<uint64_t>(GetTotalSize(), sizeOfFiles))) return Fail(web_errors::kCacheIsFull);

    for (const auto& [name, file] : *m_Directory) {
        if (!IsCacheFileName(name)) return Fail(web_errors::kCannotWriteFile);
        // A file of length 0 gets no bytes later, so it would otherwise not exist.
        AppendToFile(name, {});
    }
}

void CompressedFileStreamDiskCache::AppendToFile(const std::string& name, std::span<const uint8_t> bytes) {
    File file;
    const bool isWritten = file.Open(AppendPathName(m_Folder, name), File::Mode::kAppend, File::kSilent) &&
                           (bytes.empty() || file.Write(bytes.data(), bytes.size())) && file.Close();
    if (!isWritten) Fail(web_errors::kCannotWriteFile);
    // Also counted after a failure, which does no harm: the sum is used only in `Complete`, which
    // an error prevents.
    m_BytesWritten += bytes.size();
}

void CompressedFileStreamDiskCache::WriteDecompressed(std::span<const uint8_t> bytes) {
    const size_t position = GetDecompressedSize();
    if (position == 0) BeginFiles(bytes);
    if (GetError()) return;

    for (const auto& [name, file] : *m_Directory) {
        const size_t start = std::max(file.start, position);
        const size_t end = std::min(file.end, position + bytes.size());
        // With 500 bytes at position 1000, a file from 1200 to 2000 gets 300 bytes, from offset
        // 200 of the piece.
        if (start < end) AppendToFile(name, bytes.subspan(start - position, end - start));
    }
}

void CompressedFileStreamDiskCache::Complete() {
    // A body of length 0 completes without a single write, and so without a directory.
    if (!m_Directory) return Fail(web_errors::kBadDirectory);
    const size_t infoSize = WriteCacheInfoFile(m_Folder, GetFileNames(*m_Directory));
    if (infoSize == 0) return Fail(web_errors::kCannotWriteInfo);

    const char* error = m_Cache->MoveIn(m_Folder, m_Key, m_BytesWritten + infoSize);
    if (error) return Fail(error);
    // Held until now, or another instance could take the folder for an abandoned one.
    const std::string folder = m_Cache->GetFolder(m_Key);
    DeleteFileOrDirectory(AppendPathName(folder, kCacheLockFileName));
    m_LockFile.Close();
    PrintConsole("%s cached to %s\n", m_Key.name.c_str(), folder.c_str());
}

}  // namespace vexil
