/*
 * Turns a parsed pass into the state, texture stages and vertex channels that are sent to the
 * device when it is drawn. The constructor copies the parsed data and checks the programs;
 * IsSupported then compares the stages with what the hardware can do. GetChannels completes
 * m_Channels in place, and ApplyPass hands out that same object, so the default bindings are there
 * only once GetChannels has run.
 */
#include "engine/graphics/shader/passes/DrawPass.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/shader/language/ParserRecords.h"
#include "engine/graphics/shader/passes/Program.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"

namespace vexil::ShaderLang {
namespace {

// A texture without a slot in the defaults counts as supported, as there is no dimension to check.
bool IsStageSupported(const TextureStage& stage, const PropertySheet& defaults) {
    if (!stage.colorCombiner.IsSupported() || !stage.alphaCombiner.IsSupported()) return false;
    const TexEnv* slot = FindTexEnv(&defaults, stage.texture);
    return !slot || gGraphicsCaps.Supports(slot->GetDimension());
}

}  // namespace

DrawPass::DrawPass(const ParserPass& parsed, ShaderErrors& errors)
    : Pass(parsed.state.name, parsed.state.tags,
           parsed.state.render.lighting ? LightMode::kVertex : LightMode::kAlways),
      m_State(parsed.state.render),
      m_Stages(parsed.stages),
      m_Channels(parsed.state.channels) {
    for (const auto* parsedProgram : {&parsed.programs.vertex, &parsed.programs.fragment}) {
        if (!*parsedProgram) continue;
        // The program lives only for this step: its channels are merged, or the flag is set, and
        // nothing else of it is kept.
        const Program program(**parsedProgram, errors);
        if (program.IsSupported()) {
            program.MergeChannels(m_Channels);
        } else {
            m_HasUnsupportedProgram = true;
        }
    }
}

bool DrawPass::IsSupported(const PropertySheet& defaults) const {
    // Counts m_Stages itself, because GetStageCount is already cut down to the number of units and
    // would always pass.
    return !m_HasUnsupportedProgram && m_State.IsBlendSupported() &&
           std::ssize(m_Stages) <= gGraphicsCaps.textureUnitCount &&
           std::ranges::all_of(m_Stages, [&](const TextureStage& stage) { return IsStageSupported(stage, defaults); });
}

// An unsupported shadow pass stays in its sub-shader, and may have more stages than there are units.
int DrawPass::GetStageCount() const {
    return std::min(static_cast<int>(m_Stages.size()), gGraphicsCaps.textureUnitCount);
}

void DrawPass::GetChannels(const PropertySheet& defaults, ChannelAssigns& channels) {
    if (m_Channels.IsEmpty()) {
        BindDefaultChannels(defaults);
    } else if (m_Channels.GetSource(kTargetAllTexCoords) != kChannelNone) {
        ExpandAllTexCoords(defaults);
    }
    channels.MergeFrom(m_Channels);
}

// Binds only what the stages will read. Plain stages all share the first set of coordinates: with
// two of them, units 0 and 1 both get kChannelTexCoord0. Reflection and normal modes need normals
// instead, and a missing slot is treated as having no generation.
void DrawPass::BindDefaultChannels(const PropertySheet& defaults) {
    m_Channels.Bind(kChannelPosition, kTargetVertex);
    if (m_State.GetValues().lighting) m_Channels.Bind(kChannelNormal, kTargetNormal);
    if (m_State.GetValues().colorMaterial != ColorMaterialMode::kOff) m_Channels.Bind(kChannelColor, kTargetColor);

    for (int unit = 0; unit < GetStageCount(); ++unit) {
        const TexEnv* slot = FindTexEnv(&defaults, m_Stages[unit].texture);
        switch (slot ? slot->GetTexGen() : TexGenMode::kNone) {
            case TexGenMode::kSphereMap:
            case TexGenMode::kCubeReflect:
            case TexGenMode::kCubeNormal: m_Channels.Bind(kChannelNormal, kTargetNormal); break;
            case TexGenMode::kObjectLinear: break;
            case TexGenMode::kNone:
            case TexGenMode::kEyeLinear: m_Channels.Bind(kChannelTexCoord0, TexCoordTarget(unit)); break;
        }
    }
}

// Gives the source of the "all units" target to each stage in use whose slot generates no
// coordinates; unlike in BindDefaultChannels, a stage without a slot gets nothing. The target is
// unbound last, since it is only a placeholder and must not be merged into the caller's channels.
void DrawPass::ExpandAllTexCoords(const PropertySheet& defaults) {
    const VertexChannel source = m_Channels.GetSource(kTargetAllTexCoords);
    for (int unit = 0; unit < GetStageCount(); ++unit) {
        const TexEnv* slot = defaults.GetTexEnv(m_Stages[unit].texture);
        if (slot && slot->GetTexGen() == TexGenMode::kNone) m_Channels.Bind(source, TexCoordTarget(unit));
    }
    m_Channels.Unbind(kTargetAllTexCoords);
}

const ChannelAssigns* DrawPass::ApplyPass(const PropertySheet* sheet) const {
    m_State.Apply(sheet);
    ApplyTextureStages(sheet);
    return &m_Channels;
}

bool DrawPass::OnlyHides() const {
    const FixedFunctionState& state = m_State.GetValues();
    return state.blend.colorMask == 0 && state.blend.alphaTest != CompareFunction::kDisabled &&
           state.raster.depthBias > 0;
}

void DrawPass::ApplyTextureStages(const PropertySheet* sheet) const {
    GfxDevice& device = GetGfxDevice();
    for (int unit = 0; unit < GetStageCount(); ++unit) {
        const TextureStage& stage = m_Stages[unit];
        GetTextureProperty(sheet, stage.texture).ApplyToUnit(unit, sheet, stage.matrix);
        // Without a constant colour in the stage, the unit's colour is not set here.
        if (stage.constantColor) device.SetTextureConstantColor(unit, ToColor(stage.constantColor->Get(sheet)));
        device.SetTextureCombiners(unit, stage.colorCombiner, stage.alphaCombiner);
    }
    // The count is also the index of the first unit that this pass leaves unused: two stages take
    // units 0 and 1 and pass 2.
    device.DisableTextureUnits(GetStageCount());
}

}  // namespace vexil::ShaderLang
