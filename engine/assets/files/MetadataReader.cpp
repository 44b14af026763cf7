/*
 * Parses a serialized file's description from both ends: a big-endian header at the start gives
 * the sizes and the version, and the metadata block at the very end holds the rest, in the byte
 * order that its first byte names. One cursor runs through that block, so the fields must be read
 * in exactly this order, leaving out those that the format version lacks. The cursor remembers an
 * overrun, which lets one check cover a group of reads. A failure yields nothing rather than
 * partial metadata.
 */
#include "engine/assets/files/MetadataReader.h"

#include <algorithm>

#include "base/Log.h"
#include "engine/assets/files/FieldCursor.h"
#include "engine/assets/files/StoredLayout.h"
#include "engine/transfer/CacheBase.h"

namespace vexil {
namespace {

// The size with short path IDs: four fields of 4 bytes and two of 2. Long path IDs take 4 bytes
// more, so this is the minimum by which `ReadCount` refuses impossible counts before the table is
// allocated.
constexpr size_t kObjectEntrySize = 20;

std::optional<SerializedFileHeader> ReadHeader(CacheBase& cache, size_t baseOffset) {
    uint8_t bytes[SerializedFileHeader::kStoredSize];
    // The first test keeps the subtraction from wrapping around when the offset lies past the end.
    if (baseOffset > cache.GetFileLength() || cache.GetFileLength() - baseOffset < sizeof(bytes)) return std::nullopt;
    ReadFileCache(cache, bytes, baseOffset, sizeof(bytes));

    FieldCursor cursor(bytes, /*isBigEndian=*/true);
    const SerializedFileHeader header{cursor.Read<uint32_t>(), cursor.Read<uint32_t>(), cursor.Read<uint32_t>()};
    // The file must end exactly where the cache ends, since the metadata is found by counting back
    // from there. The metadata must not be empty, because its first byte is read without a further
    // check.
    const bool sizesFit = baseOffset + header.fileSize == cache.GetFileLength() && header.metadataSize > 0 &&
                          header.metadataSize <= header.fileSize;
    const bool isKnownVersion = header.version != kVersionUnsupported && header.version <= kVersionCurrent;
    return sizesFit && isKnownVersion ? std::optional(header) : std::nullopt;
}

bool CheckTargetPlatform(FieldCursor& cursor) {
    if (cursor.Read<int32_t>() == kSerializedTargetPlatform) return true;
    LogError(
        "The file can not be loaded because it was created for another build target that is not compatible with this "
        "platform.\nPlease make sure to build asset bundles using the build target platform that it is used by.");
    return false;
}

bool ReadObjectTable(FieldCursor& cursor, const SerializedFileHeader& header, std::vector<ObjectInfo>& objects) {
    const bool hasLongPathIDs = header.version >= kVersionWithEngineVersion && cursor.Read<uint32_t>() != 0;
    // Objects must end before the metadata begins: in a file of 1000 bytes with 200 of metadata,
    // an object at 700 may have 100 bytes but not 101. The sum is taken in 64 bits below, as two
    // large 32-bit values would overflow.
    const int64_t dataEnd = std::min<int64_t>(header.fileSize - header.metadataSize, INT32_MAX);

    objects.resize(cursor.ReadCount(kObjectEntrySize));
    for (ObjectInfo& info : objects) {
        info.pathID = hasLongPathIDs ? static_cast<int32_t>(cursor.Read<int64_t>()) : cursor.Read<int32_t>();
        info.byteStart = cursor.Read<int32_t>();
        info.byteSize = cursor.Read<int32_t>();
        cursor.Read<int32_t>();  // The type ID indexes type trees, which the player does not use.
        info.classID = static_cast<ClassID>(cursor.Read<uint16_t>());
        info.isDestroyed = cursor.Read<uint16_t>() != 0;
        if (info.byteStart < 0 || info.byteSize < 0 || int64_t{info.byteStart} + info.byteSize > dataEnd) return false;
    }
    return !cursor.Overran();
}

FileIdentifier ReadExternal(FieldCursor& cursor, uint32_t version) {
    FileIdentifier external;
    if (version >= kVersionWithBufferedPaths) external.bufferedPath = cursor.ReadText();
    if (version >= kVersionWithGuids) {
        for (uint32_t& word : external.guid) word = cursor.Read<uint32_t>();
        external.type = cursor.Read<int32_t>();
    }
    external.pathName = cursor.ReadText();
    return external;
}

bool CheckEngineVersion(const std::string& version, const CacheBase& cache) {
    if (version == kSerializedEngineVersion) return true;
    LogError("Invalid serialized file version. File: \"" + cache.GetPathName() +
             "\". Expected version: " + std::string(kSerializedEngineVersion) + ". Actual version: " + version + ".");
    return false;
}

bool CheckLayouts(const std::string& description, const CacheBase& cache) {
    const std::string changed = FindChangedClass(description);
    if (changed.empty()) return true;
    LogError("The file \"" + cache.GetPathName() +
             "\" can not be loaded because it was built for other stored fields of " + changed +
             ". Build its data again.");
    return false;
}

}  // namespace

std::optional<SerializedFileMetadata> ReadMetadata(CacheBase& cache, size_t baseOffset, EngineVersionCheck check) {
    const std::optional<SerializedFileHeader> header = ReadHeader(cache, baseOffset);
    if (!header) return std::nullopt;
    std::vector<uint8_t> block(header->metadataSize);
    cache.DirectRead(block.data(), cache.GetFileLength() - block.size(), block.size());

    const uint8_t endianness = block.front();
    if (endianness > 1) return std::nullopt;
    SerializedFileMetadata metadata;
    metadata.isBigEndian = endianness == 1;
    FieldCursor cursor(std::span{block}.subspan(1), metadata.isBigEndian);

    if (header->version >= kVersionWithEngineVersion) metadata.engineVersion = cursor.ReadText();
    if (header->version >= kVersionWithTargetPlatform && !CheckTargetPlatform(cursor)) return std::nullopt;
    const bool hasTypeTrees = cursor.Read<uint32_t>() != 0;
    if (hasTypeTrees) {
        LogError("Serialized file contains typetree's but the target can't use them. Will ignore typetrees.");
    }
    if (!ReadObjectTable(cursor, *header, metadata.objects)) return std::nullopt;

    // Decided only after the object table is read, because a file without objects passes whatever
    // its engine version, as does one with type trees.
    const bool versionMatters = check == EngineVersionCheck::kExact && !hasTypeTrees && !metadata.objects.empty();
    if (versionMatters && !CheckEngineVersion(metadata.engineVersion, cache)) return std::nullopt;

    // An external takes at least one byte, so the count cannot exceed what is left of the block.
    for (size_t left = cursor.ReadCount(1); left > 0 && !cursor.Overran(); --left) {
        metadata.externals.push_back(ReadExternal(cursor, header->version));
    }
    if (header->version >= kVersionWithGuids) metadata.trailingText = cursor.ReadText();
    // The overrun is tested first, so that a block cut short is not reported as a changed layout.
    if (cursor.Overran() || !CheckLayouts(metadata.trailingText, cache)) return std::nullopt;
    return metadata;
}

}  // namespace vexil
