/*
 * Interns property names as integer IDs and turns IDs back into text. One process-wide registry
 * maps each text to an ID that holds a kind and an index. The built-in names are entered when the
 * registry is constructed, so a later Intern of such a name finds its built-in ID; an unknown name
 * becomes a user name with the next sequence number. Going back, built-in names are read from the
 * constant tables without a lock, and user names from the registry under its mutex.
 */
#include "engine/graphics/shader/properties/FastPropertyName.h"

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "engine/graphics/shader/properties/BuiltinShaderParams.h"

namespace vexil {
namespace {

using Kind = FastPropertyName::Kind;

/// Second names of built-in matrices.
constexpr std::pair<std::string_view, BuiltinMatrix> kMatrixAliases[] = {
    {"vexil_World2Shadow", BuiltinMatrix("_World2Shadow")},
    {"vexil_World2Shadow1", BuiltinMatrix("_World2Shadow1")},
    {"vexil_World2Shadow2", BuiltinMatrix("_World2Shadow2")},
    {"vexil_World2Shadow3", BuiltinMatrix("_World2Shadow3")},
};

int32_t MakeID(Kind kind, size_t index) {
    // "_World2Shadow" is matrix 2 and kBuiltinMatrix is 2, so its ID has the bits 0x80000002. For
    // user names the kind is 0 and the ID equals the sequence number. An index must stay below
    // 2^30 or it would spill into the kind.
    return static_cast<int32_t>(static_cast<uint32_t>(kind) << FastPropertyName::kKindShift | index);
}

/// Locked because materials read on the loading thread intern names while the main thread runs frames.
class PropertyNameRegistry {
public:
    PropertyNameRegistry() {
        AddBuiltins(Kind::kBuiltinVector, kBuiltinVectorNames);
        AddBuiltins(Kind::kBuiltinMatrix, kBuiltinMatrixNames);
        AddBuiltins(Kind::kBuiltinTexture, kBuiltinTextureNames);
        // An alias shares the ID of the main name, so GetPropertyNameString gives "_World2Shadow"
        // for "vexil_World2Shadow".
        for (const auto& [alias, matrix] : kMatrixAliases)
            m_IDs.emplace(alias, MakeID(Kind::kBuiltinMatrix, matrix.index));
    }

    int32_t Intern(std::string_view name) {
        const std::lock_guard lock(m_Mutex);
        auto entry = m_IDs.find(name);
        if (entry == m_IDs.end()) {
            entry = m_IDs.emplace(name, MakeID(Kind::kUser, m_UserNames.size())).first;
            // The view must be of the map's key, not of the caller's text, which may soon be gone.
            // Map nodes do not move, so it stays valid as long as the entry is never erased.
            m_UserNames.push_back(entry->first);
        }
        return entry->second;
    }

    std::string_view GetUserName(size_t index) {
        // Needed even for reading, since an Intern on another thread may reallocate the vector.
        const std::lock_guard lock(m_Mutex);
        return m_UserNames[index];
    }

private:
    void AddBuiltins(Kind kind, const auto& names) {
        for (size_t i = 0; i < names.size(); ++i) m_IDs.emplace(names[i], MakeID(kind, i));
    }

    std::mutex m_Mutex;
    // The transparent comparison lets find() take a string_view without building a string.
    std::map<std::string, int32_t, std::less<>> m_IDs;
    std::vector<std::string_view> m_UserNames;  ///< Views of the keys above, by sequence number.
};

PropertyNameRegistry& GetRegistry() {
    static PropertyNameRegistry registry;
    return registry;
}

}  // namespace

void FastPropertyName::Init(std::string_view name) {
    m_ID = GetRegistry().Intern(name);
}

std::string_view GetPropertyNameString(FastPropertyName name) {
    if (name.Is(Kind::kUser)) return GetRegistry().GetUserName(name.GetIndex());
    if (name.Is(Kind::kBuiltinVector)) return kBuiltinVectorNames[name.GetIndex()];
    if (name.Is(Kind::kBuiltinMatrix)) return kBuiltinMatrixNames[name.GetIndex()];
    if (name.Is(Kind::kBuiltinTexture)) return kBuiltinTextureNames[name.GetIndex()];
    return "<noninit>";
}

}  // namespace vexil
