/*
 * Reads objects on demand from one data file, on disk or in memory. Both ways of opening end in
 * `FinishInitialize`, which parses the table through the cache and then hands that cache to the
 * new file. Lookups go by path ID through `FindAvailable`, a binary search, so the table must stay
 * in ascending order. Marking an object destroyed changes the same table, which keeps later reads
 * from finding it.
 */
#include "engine/assets/files/SerializedFile.h"

#include <algorithm>

#include "base/Log.h"
#include "engine/assets/files/MetadataReader.h"
#include "engine/transfer/BinaryReadTransfer.h"
#include "engine/transfer/FileCacherRead.h"
#include "engine/transfer/MemoryCacher.h"

namespace vexil {
namespace {

bool CanCreate(ClassID id) {
    const ClassInfo* info = Object::GetClassInfo(id);
    return info && !info->isAbstract;
}

}  // namespace

std::unique_ptr<SerializedFile> SerializedFile::InitializeRead(const std::string& path, size_t blockSize,
                                                               size_t blockCount, TransferFlags options) {
    auto file = FinishInitialize(std::make_unique<FileCacherRead>(path, blockSize, blockCount), 0, options);
    // Null means the metadata was refused, so images are opened only for an accepted file.
    if (file) file->m_ResourceImages = OpenResourceImages(path);
    return file;
}

std::unique_ptr<SerializedFile> SerializedFile::InitializeMemoryBlocks(std::span<const uint8_t* const> blocks,
                                                                       size_t totalSize, size_t baseOffset,
                                                                       const std::string& name) {
    auto file =
        FinishInitialize(std::make_unique<MemoryCacherReadBlocks>(blocks, totalSize, name), baseOffset, kTransferNone);
    // `SerializedFileTable` goes by this flag to leave the file open in `CloseDiskFiles` and to
    // restrict what it may refer to.
    if (file) file->m_IsMemoryBacked = true;
    return file;
}

std::unique_ptr<SerializedFile> SerializedFile::FinishInitialize(std::unique_ptr<CacheBase> cache, size_t baseOffset,
                                                                 TransferFlags options) {
    // Builtin resources are accepted from any engine version; other files must match exactly.
    const auto check = options & kTransferBuiltinResources ? EngineVersionCheck::kAny : EngineVersionCheck::kExact;
    std::optional<SerializedFileMetadata> metadata = ReadMetadata(*cache, baseOffset, check);
    if (!metadata) return nullptr;

    // The constructor is private, so `std::make_unique` cannot call it.
    std::unique_ptr<SerializedFile> file(new SerializedFile);
    file->m_Cache = std::move(cache);
    file->m_BaseOffset = baseOffset;
    file->m_Metadata = std::move(*metadata);
    file->m_Options = options | kTransferPlayerData | kTransferSerializedFile;
    return file;
}

void SerializedFile::ReadObject(const ReadRequest& request, ReferenceResolver& resolver, Object*& object) {
    const ObjectInfo* info = FindAvailable(request.pathID);
    if (!info) return;
    if (!object) object = Object::CreateObjectOfClass(info->classID, request.instanceID, nullptr, request.creationMode);
    if (!object) {
        LogError("Could not produce class with ID " + std::to_string(static_cast<int>(info->classID)));
        return;
    }
    object->SetPersistent(request.isPersistent);

    const bool isOnLoadingThread = request.creationMode == CreationMode::kOtherThread;
    // `byteStart` counts from the start of this file, not of the stream: with a base offset of
    // 4096, an object at 12 is read from 4108.
    const size_t start = m_BaseOffset + static_cast<size_t>(info->byteStart);
    const auto size = static_cast<size_t>(info->byteSize);
    BinaryReadTransfer transfer(*m_Cache, start, size,
                                isOnLoadingThread ? m_Options | kTransferLoadingThread : m_Options, &resolver);
    transfer.SetFileStart(m_BaseOffset);
    transfer.SetResourceImages(m_ResourceImages);
    // No class reads the other byte order: such an object stays as it was created, and is reported below.
    if (!m_Metadata.isBigEndian) object->VirtualTransferRead(transfer);
    // A mismatch is only logged; the object is kept with whatever was read.
    if (transfer.End() - start != size) LogError("position - byteStart != info.byteSize");

    if (m_Options & kTransferBuiltinResources) object->SetHideFlags(kHideFlagsAll);
}

ClassID SerializedFile::GetClassID(int32_t pathID) const {
    const ObjectInfo* info = FindAvailable(pathID);
    return info ? info->classID : ClassID::kUndefined;
}

bool SerializedFile::IsLoadable(int32_t pathID) const {
    return CanCreate(GetClassID(pathID));
}

std::vector<int32_t> SerializedFile::GetAllLoadablePathIDs() const {
    std::vector<int32_t> pathIDs;
    for (const ObjectInfo& info : m_Metadata.objects) {
        if (!info.isDestroyed && CanCreate(info.classID)) pathIDs.push_back(info.pathID);
    }
    return pathIDs;
}

int32_t SerializedFile::GetHighestPathID() const {
    // The table is sorted, so the last entry has the highest ID. Destroyed entries count too.
    return m_Metadata.objects.empty() ? 0 : m_Metadata.objects.back().pathID;
}

void SerializedFile::MarkObjectDestroyed(int32_t pathID) {
    std::vector<ObjectInfo>& objects = m_Metadata.objects;
    auto entry = std::ranges::lower_bound(objects, pathID, {}, &ObjectInfo::pathID);
    // An ID the table lacks gets an empty entry, placed to keep the order: marking 4 among 1, 2
    // and 5 inserts it before 5. The insertion may move the table, so pointers from
    // `FindAvailable` do not survive it.
    if (entry == objects.end() || entry->pathID != pathID) entry = objects.insert(entry, {.pathID = pathID});
    entry->isDestroyed = true;
}

int32_t SerializedFile::AddExternalRef(FileIdentifier external) {
    m_Metadata.externals.push_back(std::move(external));
    // The size after the push is the ID, as IDs of other files start at 1: the third reference
    // gets 3.
    return static_cast<int32_t>(m_Metadata.externals.size());
}

const ObjectInfo* SerializedFile::FindAvailable(int32_t pathID) const {
    const auto entry = std::ranges::lower_bound(m_Metadata.objects, pathID, {}, &ObjectInfo::pathID);
    // The search stops at the first ID not below the one asked for, so equality has to be checked.
    return entry != m_Metadata.objects.end() && entry->pathID == pathID && !entry->isDestroyed ? &*entry : nullptr;
}

}  // namespace vexil
