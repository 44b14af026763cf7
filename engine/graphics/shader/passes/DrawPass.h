/*
 * Declares the pass that keeps its own copy of the parsed state, so the ParserPass is needed only
 * during construction. Support is checked against the default properties, whereas applying uses
 * the sheet of the object drawn.
 */
#pragma once

#include <vector>

#include "engine/graphics/shader/passes/Pass.h"
#include "engine/graphics/shader/passes/PassState.h"
#include "engine/graphics/shader/passes/TextureStage.h"

namespace vexil {
class ShaderErrors;
}

namespace vexil::ShaderLang {

struct ParserPass;

/// A pass that draws its object once, with fixed-function state and one texture stage for each texture unit it uses.
class DrawPass final : public Pass {
public:
    DrawPass(const ParserPass& parsed, ShaderErrors& errors);

    bool IsSupported(const PropertySheet& defaults) const override;
    // Not const: it writes default or expanded bindings into m_Channels before merging them into
    // `channels`.
    void GetChannels(const PropertySheet& defaults, ChannelAssigns& channels) override;
    // The result points to m_Channels and is valid only as long as the pass exists.
    const ChannelAssigns* ApplyPass(const PropertySheet* sheet) const override;

    bool UsesLights() const override { return m_State.GetValues().lighting; }
    bool OnlyHides() const override;

private:
    int GetStageCount() const;
    void BindDefaultChannels(const PropertySheet& defaults);
    void ExpandAllTexCoords(const PropertySheet& defaults);
    void ApplyTextureStages(const PropertySheet* sheet) const;

    PassState m_State;
    std::vector<TextureStage> m_Stages;
    ChannelAssigns m_Channels;
    // Set by the constructor and never cleared, so one unsupported program rules out the pass for
    // good.
    bool m_HasUnsupportedProgram = false;
};

}  // namespace vexil::ShaderLang
