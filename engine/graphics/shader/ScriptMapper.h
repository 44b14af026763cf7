#pragma once

#include <map>

#include "engine/graphics/shader/Shader.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// The shaders that can be found by name. A game's main data must list every shader that a Fallback or a UsePass
/// names.
class ScriptMapper final : public GlobalGameManager {
    VEXIL_CLASS(ScriptMapper, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    /// Being listed does not keep a shader loaded.
    bool IgnoresReferenceTracking() const override { return true; }

    void AddShader(PPtr<Shader> shader, std::string_view name) { m_Shaders.m_ObjectToName[shader] = name; }
    bool RemoveShader(const Shader& shader) { return m_Shaders.m_ObjectToName.erase(&shader) > 0; }

    /// Loads the shader if need be. A game's own shader wins over a built-in one of the same name. Shader texts
    /// may also use the older names of common shaders (`kLegacyNames`).
    Shader* FindShader(std::string_view name) const;

private:
    struct NameToObjectMap {
        static const char* GetTypeString() { return "NameToObjectMap"; }
        void Transfer(auto& transfer) { transfer.Transfer(m_ObjectToName, "m_ObjectToName"); }

        std::map<PPtr<Shader>, std::string> m_ObjectToName;
    };

    Shader* FindShaderNamed(std::string_view name) const;

    NameToObjectMap m_Shaders;
};

/// Null before the global managers are loaded and after they are gone.
inline ScriptMapper* GetScriptMapper() {
    return static_cast<ScriptMapper*>(GetManagerFromContext(kScriptMapperIndex));
}

inline Shader* FindShader(std::string_view name) {
    return GetScriptMapper() ? GetScriptMapper()->FindShader(name) : nullptr;
}

}  // namespace vexil
