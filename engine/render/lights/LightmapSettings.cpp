/*
 * Holds the level's lightmaps and feeds the right pair to the shaders for each object.
 * AwakeAfterLoad resolves the stored references into texture IDs, which the lookups then read, so
 * it must run after each change to the list. When a level is added, its lightmaps go to the end of
 * the current list, and the indices of its renderers and terrains are shifted by the list's former
 * length to match.
 */
#include "engine/render/lights/LightmapSettings.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/shader/ShaderKeywords.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/BuiltinTextures.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/object/DefineTransfer.h"
#include "engine/object/TextAsset.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scene/ScriptComponentPolicy.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

TextureID GetTextureID(PPtr<Texture2D> reference) {
    const Texture2D* texture = reference.Dereference();
    return texture ? texture->GetMainTextureID() : 0;
}

bool IsTerrain(Component& component) {
    // Must come first, because only a script component is to be asked for its script.
    if (component.GetClassID() != ClassID::kMonoBehaviour) return false;
    const TextAsset* script = GetScriptComponentPolicy()->GetScript(component);
    return script && script->GetInstanceID() == GetBuiltinResourceID(ClassID::kMonoScript, "Terrain");
}

void OffsetLoadedLightmapIndices(std::span<const InstanceID> loadedObjects, int offset) {
    // Nothing would move, so the terrain scripts are not sent a pointless message.
    if (offset == 0) return;
    for (const InstanceID id : loadedObjects) {
        Component* component = PPtr<Component>(id).GetIfLoaded();
        if (Renderer* renderer = ObjectCast<Renderer>(component)) {
            const int index = renderer->GetLightmapIndex();
            // Indices outside the range mean that there is no lightmap and must stay as they are.
            // With an offset of 3, index 1 becomes 4, while 255 stays 255.
            if (index >= 0 && index < LightmapSettings::kMaxLightmaps) renderer->SetLightmapIndex(index + offset);
        } else if (component && IsTerrain(*component)) {
            // A terrain keeps its index in a field of its script.
            GetMessageHandler().HandleMessage(*component, ClassID::kMonoBehaviour,
                                              messages::kShiftLightmapIndex.messageID, MessageData::Integer(offset));
        }
    }
}

}  // namespace

template <class TransferFunction>
void LightmapData::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_Lightmap, "m_Lightmap");
    transfer.Transfer(m_IndirectLightmap, "m_IndirectLightmap");
}

template <class Pass>
void LightmapSettings::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Lightmaps, "m_Lightmaps");
    transfer.Transfer(m_LightmapsMode, "m_LightmapsMode");
    transfer.Transfer(m_UseDualLightmapsInForward, "m_UseDualLightmapsInForward");
    transfer.Align();
}
VEXIL_DEFINE_TRANSFER(LightmapSettings)

void LightmapSettings::AwakeAfterLoad(AwakeMode) {
    // Rebuilt from the start, so that a pair has the same index as its entry in m_Lightmaps even
    // after repeated calls.
    m_TexturePairs.clear();
    for (const LightmapData& data : m_Lightmaps) {
        m_TexturePairs.push_back({GetTextureID(data.m_Lightmap), GetTextureID(data.m_IndirectLightmap)});
    }
}

void LightmapSettings::AppendLightmaps(std::span<const LightmapData> lightmaps) {
    const auto offered = static_cast<int>(lightmaps.size());
    // With 250 present and 10 offered, 4 are accepted. The lower bound of 0 matters once empty
    // places have pushed the list past the limit, where the difference is negative.
    const int accepted = std::clamp(kMaxLightmaps - static_cast<int>(m_Lightmaps.size()), 0, offered);
    if (accepted < offered) {
        LogError(
            Format("Can't append %i lightmaps, since that would exceed the %i lightmaps limit. Appending only %i "
                   "lightmaps. Objects that use lightmaps past that limit won't get proper lightmaps.",
                   offered, kMaxLightmaps, accepted));
    }
    m_Lightmaps.insert(m_Lightmaps.end(), lightmaps.begin(), lightmaps.begin() + accepted);
    // Adds an empty entry for each rejected lightmap. In the example of 250 and 10 the list ends
    // at 260, so a level appended later gets an offset past all indices already handed out.
    m_Lightmaps.resize(m_Lightmaps.size() + offered - accepted);
    AwakeAfterLoad(AwakeMode::kDefault);
}

LightmapSettings::TexturePair LightmapSettings::GetLightmapTexturePair(int index) const {
    const bool exists = index >= 0 && index < kMaxLightmaps && index < std::ssize(m_TexturePairs);
    return exists ? m_TexturePairs[index] : TexturePair();
}

void LightmapSettings::SetupLightmaps(int index, const Vector4f& scaleOffset) const {
    static const ShaderKeywords::Mask kOn = ShaderKeywords::GetBit("LIGHTMAP_ON");
    static const ShaderKeywords::Mask kOff = ShaderKeywords::GetBit("LIGHTMAP_OFF");
    const auto [lightmap, indirect] = GetLightmapTexturePair(index);
    // Both keywords are set before the early return; otherwise an object without a lightmap would
    // inherit the state of the one drawn before it.
    ShaderKeywords::SetEnabled(kOn, lightmap != 0);
    ShaderKeywords::SetEnabled(kOff, lightmap == 0);
    if (lightmap == 0) return;

    ShaderLang::BuiltinShaderParamValues& values = ShaderLang::GetBuiltinParams();
    values.GetTexEnv("vexil_Lightmap").SetTextureRaw(lightmap);
    // Black stands in for a missing indirect map, so that no texture of an earlier object stays
    // bound.
    values.GetTexEnv("vexil_LightmapInd").SetTextureRaw(indirect != 0 ? indirect : GetBlackTextureID());
    values.SetVector("vexil_LightmapST", scaleOffset);
    // The same mapping as the vector, as a matrix: x and y scale, z and w shift. With {0.5, 0.5,
    // 0.25, 0} the coordinate (1, 1) lands on (0.75, 0.5).
    values.SetMatrix(
        "vexil_LightmapMatrix",
        Matrix4x4f().SetScale({scaleOffset.x, scaleOffset.y, 1}).SetPosition({scaleOffset.z, scaleOffset.w, 0}));
}

void MergeAdditiveLevelLightmaps(std::span<const InstanceID> loadedObjects) {
    for (const InstanceID id : loadedObjects) {
        LightmapSettings* loaded = PPtr<LightmapSettings>(id).GetIfLoaded();
        if (!loaded) continue;

        LightmapSettings& current = GetLightmapSettings();
        // Must be read before appending, which makes the list longer.
        const int offset = loaded->GetLightmaps().empty() ? 0 : static_cast<int>(current.GetLightmaps().size());
        if (!loaded->GetLightmaps().empty()) current.AppendLightmaps(loaded->GetLightmaps());
        // Only after appending, since the span passed there points into this object.
        DestroyObjectWithChecks(loaded);
        // Last, because it may run scripts.
        OffsetLoadedLightmapIndices(loadedObjects, offset);
        // Only the first settings object found is merged.
        return;
    }
}

}  // namespace vexil
