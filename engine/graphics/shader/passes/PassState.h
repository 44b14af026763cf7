#pragma once

#include "engine/graphics/shader/passes/FixedFunctionState.h"

namespace vexil::ShaderLang {

/// The fixed-function state of a pass, ready to be sent to the device.
class PassState {
public:
    explicit PassState(const FixedFunctionState& state);

    void Apply(const PropertySheet* sheet) const;
    bool IsBlendSupported() const;

    const FixedFunctionState& GetValues() const { return m_Values; }

private:
    void ApplyFog(const PropertySheet* sheet) const;

    FixedFunctionState m_Values;
    const GfxBlendState* m_BlendState;
    const GfxDepthState* m_DepthState;
    const GfxRasterState* m_RasterState;
};

}  // namespace vexil::ShaderLang
