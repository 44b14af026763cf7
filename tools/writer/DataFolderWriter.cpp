/*
 * Gathers live objects under file names and path IDs and writes them out as serialized files.
 * Adding an object records it twice: in the contents of its file, and in a map from instance ID to
 * place. ToBytes writes the objects of one file through an Encoder, which finds the targets of
 * references in that map. So everything referred to has to be added before ToBytes or WriteTo is
 * called.
 */
#include "tools/writer/DataFolderWriter.h"

#include <cerrno>
#include <cstring>
#include <stdexcept>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/assets/TransferUtility.h"
#include "engine/transfer/ReferenceResolver.h"
#include "tools/writer/SerializedFileWriter.h"

namespace vexil {

/// Stores the references of one object.
class DataFolderWriter::Encoder final : public ReferenceEncoder {
public:
    Encoder(const DataFolderWriter& folder, SerializedFileWriter& file, const Object& referrer)
        : m_Places(folder.m_Places), m_File(file), m_Referrer(referrer) {}

    // Answers file ID 0 for a target in the referrer's own file. For another file it asks the
    // writer for an ID, which also enters that file in the writer's list of externals.
    LocalIdentifier InstanceIDToLocalIdentifier(InstanceID id) override {
        if (id == 0) return {};
        const auto target = m_Places.find(id);
        if (target == m_Places.end()) {
            throw std::runtime_error(Object::ToDisplayString(&m_Referrer) + " refers to " +
                                     Object::ToDisplayString(Object::FindLoadedObject(id)) + ", which is in no file");
        }
        const auto& [file, pathID] = target->second;
        const bool isLocal = file == m_Places.at(m_Referrer.GetInstanceID()).file;
        return {isLocal ? 0 : m_File.GetExternalFileID(file), pathID};
    }

private:
    const std::map<InstanceID, Place>& m_Places;
    SerializedFileWriter& m_File;
    const Object& m_Referrer;
};

void DataFolderWriter::Add(const std::string& file, int32_t pathID, Object& object) {
    AddFile(file, pathID);
    if (!m_Files[file].objects.emplace(pathID, &object).second) {
        throw std::runtime_error("path ID " + std::to_string(pathID) + " of " + file + " is taken");
    }
    if (!m_Places.emplace(object.GetInstanceID(), Place{file, pathID}).second) {
        throw std::runtime_error(Object::ToDisplayString(&object) + " is stored twice");
    }
}

int32_t DataFolderWriter::Add(const std::string& file, Object& object) {
    // Continues after the highest path ID used or reserved so far: with 100 reserved, the first
    // object gets 101.
    const int32_t pathID = m_Files[file].lastPathID + 1;
    Add(file, pathID, object);
    return pathID;
}

void DataFolderWriter::AddFile(const std::string& file, int32_t lastReserved) {
    int32_t& lastPathID = m_Files[file].lastPathID;
    // The mark only rises, so a lower explicit ID does not make later ones collide.
    lastPathID = std::max(lastPathID, lastReserved);
}

std::vector<uint8_t> DataFolderWriter::ToBytes(const std::string& file) const {
    SerializedFileWriter writer;
    for (const auto& [pathID, object] : m_Files.at(file).objects) {
        // Writing the objects is what collects the externals, so the writer's own ToBytes has to
        // come last.
        Encoder encoder(*this, writer, *object);
        std::vector<uint8_t> bytes;
        WriteObjectToVector(*object, bytes, &encoder);
        writer.AddObject(pathID, object->GetClassID(), std::move(bytes));
        if (object->GetClassID() == ClassID::kMonoBehaviour) writer.AddScript(object->GetScriptTypeName());
    }
    return writer.ToBytes();
}

void DataFolderWriter::WriteTo(const std::string& folder) const {
    if (!CreateDirectoryRecursive(folder)) throw std::runtime_error("cannot create " + folder);
    for (const auto& [file, contents] : m_Files) {
        // The bytes are complete before the path is touched, so a reference that cannot be stored
        // throws while the former version of this file still exists.
        const std::vector<uint8_t> bytes = ToBytes(file);
        const std::string path =
            AppendPathName(folder, file == kBuiltinResourcesPath ? kBuiltinResourcesFileName : file);
        ReplaceFile(path, bytes.data(), bytes.size());
    }
}

void ReplaceFile(const std::string& path, const void* data, size_t size) {
    if (IsFileCreated(path)) DeleteFileOrDirectory(path);
    if (!WriteBytesToFile(data, size, path))
        throw std::runtime_error("cannot write " + path + ": " + std::strerror(errno));
}

}  // namespace vexil
