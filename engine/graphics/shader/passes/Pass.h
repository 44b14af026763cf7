#pragma once

#include <optional>
#include <string>

#include "engine/graphics/device/ChannelAssigns.h"
#include "engine/graphics/shader/ShaderTags.h"

namespace vexil::ShaderLang {

class PropertySheet;

/// For which objects, in which kind of rendering, a pass is drawn: the value of its "LightMode" tag.
enum class LightMode {
    kAlways,
    kVertex,        ///< Objects without a lightmap.
    kVertexLM,      ///< Objects with a plain lightmap.
    kVertexLMRGBM,  ///< Objects with an RGBM-encoded lightmap.
    kForwardBase,
    kForwardAdd,
    kPrePassBase,
    kPrePassFinal,
    kShadowCaster,
    kShadowCollector,
};

/// Finds a mode by its name, in any letter case.
std::optional<LightMode> FindLightMode(std::string_view name);

/// Quality options without which a pass is left out: the value of its "RequireOptions" tag.
enum PassOptions : uint32_t { kPassOptionSoftVegetation = 1 };

/// One step of a sub-shader. Fallbacks and UsePass share passes between shaders.
class Pass {
public:
    virtual ~Pass() = default;

    /// Whether this device can run the pass, given its shader's default properties.
    virtual bool IsSupported(const PropertySheet& defaults) const = 0;
    /// Settles which vertex channels the pass reads, and adds them to `channels`.
    virtual void GetChannels(const PropertySheet& /*defaults*/, ChannelAssigns& /*channels*/) {}
    /// Sets the device up. Gives the bindings to draw with, or null if this pass draws nothing.
    virtual const ChannelAssigns* ApplyPass(const PropertySheet* sheet) const = 0;

    virtual bool UsesLights() const { return false; }
    /// Whether the pass only hides things some way behind the solid parts of its object. It can then come before the
    /// passes that are seen.
    virtual bool OnlyHides() const { return false; }

    /// In upper case; empty if it has none.
    const std::string& GetName() const { return m_Name; }
    LightMode GetLightMode() const { return m_LightMode; }
    uint32_t GetRequiredOptions() const { return m_RequiredOptions; }
    bool IsShadowPass() const {
        return m_LightMode == LightMode::kShadowCaster || m_LightMode == LightMode::kShadowCollector;
    }

protected:
    /// `untaggedMode` is the light mode when the tags name none.
    Pass(std::string name, const ShaderTagMap& tags, LightMode untaggedMode);

private:
    std::string m_Name;
    LightMode m_LightMode;
    uint32_t m_RequiredOptions = 0;
};

}  // namespace vexil::ShaderLang
