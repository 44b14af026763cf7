/*
 * Maps path names to lasting slots and ties each open file to the slots it refers to. A name gets
 * its slot through `InsertPathName`; `OpenSerializedFile` then applies any remap, reads the file
 * and passes it to `Attach`, which turns its external references into slot indices. File IDs are
 * positions in that list, so it must grow in step with the file's own references. Closing empties
 * a slot but does not remove it, so indices held elsewhere stay valid.
 */
#include "engine/assets/files/SerializedFileTable.h"

#include <algorithm>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/assets/BuiltinResourceTable.h"

namespace vexil {
namespace {

constexpr size_t kCacheBlockSize = 16384;

bool LeavesDataFolder(const std::string& path) {
    // The added slashes let one search catch `..` at the start, in the middle or at the end, while
    // a name such as `a..b` passes.
    return IsAbsoluteFilePath(path) || ("/" + path + "/").find("/../") != std::string::npos;
}

}  // namespace

FileIndex SerializedFileTable::InsertPathName(const std::string& path) {
    const auto [entry, isNew] = m_Indices.emplace(ToLowerString(path), static_cast<FileIndex>(m_Slots.size()));
    if (isNew) {
        m_Slots.push_back({.path = path});
    } else if (Slot& slot = GetSlot(entry->second);
               slot.path != path && !IsFileCreated(PathToAbsolutePath(slot.path))) {
        // A file on disk opens only by its own letters, which the first to name it need not have known.
        slot.path = path;
    }
    return entry->second;
}

std::optional<FileIndex> SerializedFileTable::FindPathName(const std::string& path) const {
    const auto entry = m_Indices.find(ToLowerString(path));
    return entry != m_Indices.end() ? std::optional(entry->second) : std::nullopt;
}

bool SerializedFileTable::SetPathRemap(const std::string& path, const std::string& target) {
    if (target.empty()) return m_PathRemaps.erase(ToLowerString(path)) > 0;
    return m_PathRemaps.emplace(ToLowerString(path), target).second;
}

std::string SerializedFileTable::AddDownload(std::span<const std::string> names) {
    std::string prefix;
    const auto isTaken = [&](const std::string& name) {
        const std::optional<FileIndex> index = FindPathName(prefix + name);
        return index && GetSlot(*index).download;
    };
    // The names are tried bare first, then under `download 2/`, `download 3/` and so on, until no
    // download holds one of them. The lambda sees each new prefix because it captures by
    // reference.
    for (int number = 2; std::ranges::any_of(names, isTaken); ++number) prefix = Format("download %d/", number);
    ++m_LastDownload;
    for (const std::string& name : names) GetSlot(InsertPathName(prefix + name)).download = {m_LastDownload, prefix};
    return prefix;
}

void SerializedFileTable::RemoveDownloadedFile(const std::string& path) {
    const std::optional<FileIndex> index = FindPathName(path);
    if (!index) return;
    Close(*index);
    SetPathRemap(path, {});
    GetSlot(*index).download.reset();
}

SerializedFile* SerializedFileTable::OpenSerializedFile(FileIndex index) {
    Slot& slot = GetSlot(index);
    if (slot.file || slot.path.empty()) return slot.file.get();

    const std::string lowerPath = ToLowerString(slot.path);
    const auto remap = m_PathRemaps.find(lowerPath);
    const std::string realPath = PathToAbsolutePath(remap != m_PathRemaps.end() ? remap->second : slot.path);
    // Only a failed read is remembered, by real path: a missing file is looked for again each
    // time, and a remap to another target gets a fresh try.
    if (realPath == slot.unreadablePath || !IsFileCreated(realPath)) return nullptr;

    const TransferFlags options = lowerPath == kBuiltinResourcesPath ? kTransferBuiltinResources : kTransferNone;
    if (auto file = SerializedFile::InitializeRead(realPath, kCacheBlockSize, m_CacheBlockCount, options)) {
        Attach(index, std::move(file));
    } else {
        slot.unreadablePath = realPath;
        LogError("The file '" + realPath + "' is not a valid data file.");
    }
    return slot.file.get();
}

void SerializedFileTable::Attach(FileIndex index, std::unique_ptr<SerializedFile> file) {
    Slot& slot = GetSlot(index);
    slot.file = std::move(file);
    // File ID 0 is the file itself, which puts external n at position n.
    slot.referredFiles = {index};
    const bool mayBeDownload = slot.file->IsMemoryBacked() || m_PathRemaps.contains(ToLowerString(slot.path));
    for (const FileIdentifier& external : slot.file->GetExternalRefs()) {
        // A download may refer to the game's data and to other downloads, never to the rest of the disk.
        const bool isRefused = mayBeDownload && LeavesDataFolder(external.pathName);
        // A refused reference still takes its place, or the file IDs after it would shift by one.
        // Looking up a name can add slots while `slot` is in use; a deque keeps such references
        // valid.
        slot.referredFiles.push_back(isRefused ? std::nullopt
                                               : std::optional(FindReferredFile(slot, external.pathName)));
    }
}

FileIndex SerializedFileTable::FindReferredFile(const Slot& referrer, const std::string& name) {
    if (referrer.download) {
        const std::optional<FileIndex> sibling = FindPathName(referrer.download->prefix + name);
        const auto& download = sibling ? GetSlot(*sibling).download : std::nullopt;
        // The number must match too, because with an empty prefix the name can lead to a file of
        // another download.
        if (download && download->number == referrer.download->number) return *sibling;
    }
    const FileIndex index = InsertPathName(name);
    GetSlot(index).isShared = true;
    return index;
}

void SerializedFileTable::Close(FileIndex index) {
    GetSlot(index).file.reset();
    GetSlot(index).referredFiles.clear();
    GetSlot(index).unreadablePath.clear();
}

size_t SerializedFileTable::CloseDiskFiles() {
    const size_t openBefore = GetOpenFileCount();
    for (const auto& [path, index] : m_Indices) {
        // Slots without an open file are closed too, which clears `unreadablePath` and lets them
        // be tried again.
        if (const SerializedFile* file = GetOpenFile(index); !file || !file->IsMemoryBacked()) Close(index);
    }
    return openBefore - GetOpenFileCount();
}

size_t SerializedFileTable::GetOpenFileCount() const {
    return static_cast<size_t>(std::ranges::count_if(m_Slots, [](const Slot& slot) { return slot.file != nullptr; }));
}

std::optional<FileIndex> SerializedFileTable::ResolveFileID(FileIndex referrer, int32_t fileID) const {
    const auto& referredFiles = GetSlot(referrer).referredFiles;
    // A negative ID becomes a huge position and so fails the range check.
    const auto position = static_cast<size_t>(fileID);
    return position < referredFiles.size() ? referredFiles[position] : std::nullopt;
}

int32_t SerializedFileTable::GetOrCreateFileID(FileIndex referrer, FileIndex target) {
    Slot& slot = GetSlot(referrer);
    const auto known = std::ranges::find(slot.referredFiles, std::optional(target));
    if (known != slot.referredFiles.end()) return static_cast<int32_t>(known - slot.referredFiles.begin());
    slot.referredFiles.emplace_back(target);
    // Both lists grow by one: with two references known, the new one takes position 3, and
    // `AddExternalRef` answers 3 as well.
    return slot.file->AddExternalRef({.pathName = GetPathName(target)});
}

}  // namespace vexil
