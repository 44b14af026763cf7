#pragma once

#include <optional>

#include "engine/graphics/shader/RenderQueue.h"
#include "engine/graphics/shader/SubShader.h"
#include "engine/graphics/shader/properties/PropertySheet.h"
#include "engine/object/ClassID.h"

namespace vexil::ShaderLang {

/// A compiled shader: the sub-shaders that this device can run, best first, and the defaults of its properties.
class IntShader {
public:
    /// There must be at least one sub-shader. `referencedShaders` are the shader objects it was built from.
    IntShader(std::vector<SubShader> subShaders, PropertySheet defaults, std::vector<InstanceID> referencedShaders);

    /// Sub-shaders above the limit are passed over; without one, the global limit holds.
    void SetMaximumLOD(std::optional<int> lod);

    const std::vector<SubShader>& GetSubShaders() const { return m_SubShaders; }
    /// The first sub-shader that serves a path; absent if objects on that path are not drawn.
    std::optional<int> GetSubShaderIndex(ShaderPath path) const { return m_PathSubShaders[path]; }
    /// The value that the first sub-shader gives a tag or, unless `firstOnly`, the first that has it; else kNone.
    ShaderTagID GetTag(ShaderTagID key, bool firstOnly) const;

    const PropertySheet& GetDefaultProperties() const { return m_Defaults; }
    int GetRenderQueue() const { return m_RenderQueue; }
    bool IgnoresProjector() const { return m_IgnoresProjector; }
    const std::vector<InstanceID>& GetReferencedShaders() const { return m_ReferencedShaders; }

private:
    void ReadTags();

    std::vector<SubShader> m_SubShaders;
    std::array<std::optional<int>, kShaderPathCount> m_PathSubShaders;
    PropertySheet m_Defaults;
    int m_RenderQueue = kGeometryQueue;
    bool m_IgnoresProjector = false;
    std::vector<InstanceID> m_ReferencedShaders;
};

}  // namespace vexil::ShaderLang
