#pragma once

#include <memory>
#include <span>

#include "engine/assets/files/SerializedFileFormat.h"
#include "engine/object/Object.h"
#include "engine/transfer/CacheBase.h"
#include "engine/transfer/ResourceImage.h"
#include "engine/transfer/TransferFlags.h"

namespace vexil {

class ReferenceResolver;

/// One open data file: its table stays in memory, its objects are read on demand. Not thread-safe.
class SerializedFile {
public:
    /// Opens a file on disk and the resource images beside it. Null if it is not a serialized file for this player.
    static std::unique_ptr<SerializedFile> InitializeRead(const std::string& path, size_t blockSize, size_t blockCount,
                                                          TransferFlags options = kTransferNone);

    /// Opens the file that runs from `baseOffset` to `totalSize` in the blocks of a web stream, which must outlive it.
    /// `name` is for messages.
    static std::unique_ptr<SerializedFile> InitializeMemoryBlocks(std::span<const uint8_t* const> blocks,
                                                                  size_t totalSize, size_t baseOffset,
                                                                  const std::string& name);

    /// Which object to read, and what to make of it.
    struct ReadRequest {
        int32_t pathID = 0;
        InstanceID instanceID = 0;
        CreationMode creationMode = CreationMode::kDefault;
        bool isPersistent = true;
    };

    /// Reads into `object`, creating it first if it is null. The pointer is set before the read starts, so that
    /// objects which refer to each other can find it. It stays null if the entry is missing or of an unknown class.
    void ReadObject(const ReadRequest& request, ReferenceResolver& resolver, Object*& object);

    /// Whether the entry exists and is not marked destroyed.
    bool IsAvailable(int32_t pathID) const { return FindAvailable(pathID) != nullptr; }

    /// `kUndefined` unless the entry is available.
    ClassID GetClassID(int32_t pathID) const;

    /// Whether the entry is available and of a class that can be created.
    bool IsLoadable(int32_t pathID) const;

    std::vector<int32_t> GetAllLoadablePathIDs() const;
    int32_t GetHighestPathID() const;

    /// Keeps the object from being read again while the file stays open. The file on disk is not touched.
    void MarkObjectDestroyed(int32_t pathID);

    /// Answers the file ID of the new reference.
    int32_t AddExternalRef(FileIdentifier external);

    const std::vector<ObjectInfo>& GetObjects() const { return m_Metadata.objects; }
    const std::vector<FileIdentifier>& GetExternalRefs() const { return m_Metadata.externals; }
    bool IsMemoryBacked() const { return m_IsMemoryBacked; }

private:
    SerializedFile() = default;

    static std::unique_ptr<SerializedFile> FinishInitialize(std::unique_ptr<CacheBase> cache, size_t baseOffset,
                                                            TransferFlags options);
    const ObjectInfo* FindAvailable(int32_t pathID) const;

    std::unique_ptr<CacheBase> m_Cache;
    size_t m_BaseOffset = 0;
    SerializedFileMetadata m_Metadata;
    ResourceImages m_ResourceImages;
    TransferFlags m_Options = kTransferNone;
    bool m_IsMemoryBacked = false;
};

}  // namespace vexil
