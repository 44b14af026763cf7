/*
 * Lays out a serialized file as a header, the padded bytes of the objects, and then the metadata
 * that describes them. Objects, script names and external paths are collected first, and ToBytes
 * puts them together. While it appends the objects it notes their positions in a table, from which
 * MakeMetadata writes the description. The header is filled in last, because it holds sizes known
 * only then.
 */
#include "tools/writer/SerializedFileWriter.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "engine/assets/files/StoredLayout.h"
#include "engine/transfer/TransferFlags.h"

namespace vexil {
namespace {

using Bytes = std::vector<uint8_t>;

template <class T>
void Append(Bytes& bytes, T value) {
    // Takes the bytes in the order of the machine, which must be little-endian to match the flag
    // at the start of the metadata.
    for (const uint8_t byte : std::bit_cast<std::array<uint8_t, sizeof(T)>>(value)) bytes.push_back(byte);
}

void AppendText(Bytes& bytes, std::string_view text) {
    bytes.insert(bytes.end(), text.begin(), text.end());
    bytes.push_back(0);
}

void StoreHeader(const SerializedFileHeader& header, Bytes& file) {
    Bytes stored;
    // Unlike the metadata, the header is big-endian: 16 is stored as 00 00 00 10.
    for (const uint32_t word : {header.metadataSize, header.fileSize, header.version}) {
        Append(stored, __builtin_bswap32(word));
    }
    // Overwrites the front of the file, which must already have room for these twelve bytes.
    std::ranges::copy(stored, file.begin());
}

}  // namespace

void SerializedFileWriter::AddObject(int32_t pathID, ClassID classID, Bytes bytes) {
    m_Objects[pathID] = {classID, std::move(bytes)};
}

int32_t SerializedFileWriter::GetExternalFileID(const std::string& path) {
    auto external = std::ranges::find(m_Externals, path);
    if (external == m_Externals.end()) external = m_Externals.insert(external, path);
    // IDs count from 1, since 0 stands for the file itself. They end up inside the bytes of
    // objects, so the order of the list must not change afterwards.
    return static_cast<int32_t>(external - m_Externals.begin()) + 1;
}

Bytes SerializedFileWriter::ToBytes() const {
    // Holds the place of the header, so that positions count from the start of the file.
    Bytes file(SerializedFileHeader::kStoredSize);
    std::vector<ObjectInfo> table;
    for (const auto& [pathID, object] : m_Objects) {
        // The padding inside an object was counted from its start, and is read by its position in the file.
        file.resize(file.size() + GetPaddingAt(file.size()));
        table.push_back(
            {pathID, static_cast<int32_t>(file.size()), static_cast<int32_t>(object.bytes.size()), object.classID});
        file.insert(file.end(), object.bytes.begin(), object.bytes.end());
        // Positions and sizes are stored as signed 32-bit numbers, so the total is checked before
        // the next object takes its start from it.
        if (file.size() > INT32_MAX) {
            throw std::runtime_error(
                "the assets take over 2 GB, which is more than a game can read. Most of that are "
                "pictures, at 4 bytes a pixel.");
        }
    }

    const Bytes metadata = MakeMetadata(table);
    file.insert(file.end(), metadata.begin(), metadata.end());
    StoreHeader({static_cast<uint32_t>(metadata.size()), static_cast<uint32_t>(file.size())}, file);
    return file;
}

Bytes SerializedFileWriter::MakeMetadata(const std::vector<ObjectInfo>& table) const {
    Bytes bytes;
    Append<uint8_t>(bytes, 0);  // Little-endian.
    AppendText(bytes, kSerializedEngineVersion);
    Append(bytes, kSerializedTargetPlatform);
    Append<int32_t>(bytes, 0);  // No type trees.
    Append<int32_t>(bytes, 0);  // 32-bit path IDs.

    Append(bytes, static_cast<int32_t>(table.size()));
    for (const ObjectInfo& info : table) {
        Append(bytes, info.pathID);
        Append(bytes, info.byteStart);
        Append(bytes, info.byteSize);
        Append(bytes, info.classID);  // As the type ID.
        Append(bytes, static_cast<uint16_t>(info.classID));
        Append<uint16_t>(bytes, info.isDestroyed);
    }

    Append(bytes, static_cast<int32_t>(m_Externals.size()));
    // The position in this list is what a file ID refers to.
    for (const std::string& path : m_Externals) {
        const FileIdentifier external{.pathName = path};
        AppendText(bytes, external.bufferedPath);
        Append(bytes, external.guid);
        Append(bytes, external.type);
        AppendText(bytes, external.pathName);
    }
    // A set, so that a class with many objects is described once.
    std::set<ClassID> classes;
    for (const ObjectInfo& info : table) classes.insert(info.classID);
    AppendText(bytes, DescribeStoredLayouts(classes, m_Scripts));
    return bytes;
}

}  // namespace vexil
