#pragma once

#include <deque>
#include <map>
#include <memory>

#include "engine/assets/Remapper.h"
#include "engine/assets/files/SerializedFile.h"

namespace vexil {

/// Numbers path names, ignoring case, and opens their files on demand. An index stays valid when its file is closed.
/// Not thread-safe.
class SerializedFileTable {
public:
    /// Each open file keeps `cacheBlockCount` blocks of 16 KB.
    explicit SerializedFileTable(size_t cacheBlockCount) : m_CacheBlockCount(cacheBlockCount) {}

    FileIndex InsertPathName(const std::string& path);
    std::optional<FileIndex> FindPathName(const std::string& path) const;

    /// As it was first given, unless the file on disk turned out to be written otherwise.
    const std::string& GetPathName(FileIndex index) const { return GetSlot(index).path; }

    /// Makes `path` stand for the file at `target`. The first remap of a path holds; an empty target removes it.
    /// Answers whether anything changed.
    bool SetPathRemap(const std::string& path, const std::string& target);

    /// Takes in the files of a download, which find each other before any other file. Answers what their paths start
    /// with: nothing, unless another download has one of the names.
    std::string AddDownload(std::span<const std::string> names);

    /// Closes a download's file, and frees its path for another.
    void RemoveDownloadedFile(const std::string& path);

    /// Whether files of another origin refer to this one by its name, and no download has that name for its path now.
    bool IsMissingShare(FileIndex index) const { return GetSlot(index).isShared && !GetSlot(index).download; }

    /// Null if the file is missing or cannot be read. One that cannot is logged, and not tried again until it is
    /// closed.
    SerializedFile* OpenSerializedFile(FileIndex index);

    /// Null unless the file is open already.
    SerializedFile* GetOpenFile(FileIndex index) const { return GetSlot(index).file.get(); }

    /// Puts a file opened elsewhere in place of whatever the slot held.
    void Attach(FileIndex index, std::unique_ptr<SerializedFile> file);

    void Close(FileIndex index);

    /// Closes the files that can be opened again from disk, and answers how many.
    size_t CloseDiskFiles();
    size_t GetOpenFileCount() const;

    /// The file that `fileID` names in the references of the open file `referrer`.
    std::optional<FileIndex> ResolveFileID(FileIndex referrer, int32_t fileID) const;

    /// The file ID by which the open file `referrer` names `target`; a new external reference if it had none.
    int32_t GetOrCreateFileID(FileIndex referrer, FileIndex target);

private:
    struct Download {
        int number;
        std::string prefix;  ///< What `AddDownload` answered.
    };

    struct Slot {
        std::string path;
        std::unique_ptr<SerializedFile> file{};
        std::vector<std::optional<FileIndex>> referredFiles{};  ///< By file ID; 0 is the file itself.
        std::string unreadablePath{};                           ///< The file on disk that failed to open.
        std::optional<Download> download{};                     ///< Which it is of, if any.
        bool isShared = false;                                  ///< Others than its own download refer to it.
    };

    FileIndex FindReferredFile(const Slot& referrer, const std::string& name);

    Slot& GetSlot(FileIndex index) { return m_Slots[static_cast<size_t>(index)]; }
    const Slot& GetSlot(FileIndex index) const { return m_Slots[static_cast<size_t>(index)]; }

    size_t m_CacheBlockCount;
    std::deque<Slot> m_Slots;
    std::map<std::string, FileIndex> m_Indices;       ///< By lower-case path.
    std::map<std::string, std::string> m_PathRemaps;  ///< By lower-case path.
    int m_LastDownload = 0;
};

}  // namespace vexil
