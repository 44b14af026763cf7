#pragma once

#include "engine/assets/files/SerializedFileTable.h"
#include "engine/transfer/ReferenceResolver.h"

namespace vexil {

/// Translates the references of one open file. Each read has its own, so reads of different files can nest.
class FileReferences final : public ReferenceResolver, public ReferenceEncoder {
public:
    FileReferences(SerializedFileTable& files, Remapper& remapper, FileIndex file)
        : m_Files(files), m_Remapper(remapper), m_File(file) {}

    InstanceID LocalIdentifierToInstanceID(LocalIdentifier identifier) override {
        const std::optional<FileIndex> target = m_Files.ResolveFileID(m_File, identifier.fileID);
        return target && identifier.pathID != 0 ? m_Remapper.GetOrCreateInstanceID({*target, identifier.pathID}) : 0;
    }

    LocalIdentifier InstanceIDToLocalIdentifier(InstanceID id) override {
        const auto stored = m_Remapper.InstanceIDToSerializedObjectIdentifier(id);
        if (!stored) return {};
        return {m_Files.GetOrCreateFileID(m_File, stored->file), stored->pathID};
    }

private:
    SerializedFileTable& m_Files;
    Remapper& m_Remapper;
    FileIndex m_File;
};

}  // namespace vexil
