#pragma once

#include <span>

#include "base/math/Vector4.h"
#include "engine/graphics/device/GfxTypes.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"

namespace vexil {

class Texture2D;

struct LightmapData {
    static const char* GetTypeString() { return "LightmapData"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    PPtr<Texture2D> m_Lightmap;
    PPtr<Texture2D> m_IndirectLightmap{};
};

/// The lightmaps of the level, which renderers refer to by index.
class LightmapSettings final : public LevelGameManager {
    VEXIL_CLASS(LightmapSettings, LevelGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    /// A renderer's index is a byte, and its last two values mean "none".
    static constexpr int kMaxLightmaps = 254;

    struct TexturePair {
        TextureID lightmap = 0;
        TextureID indirect = 0;
    };

    /// Loads the textures.
    void AwakeAfterLoad(AwakeMode mode) override;

    std::span<const LightmapData> GetLightmaps() const { return m_Lightmaps; }
    /// Those past the limit are reported, and their places stay empty.
    void AppendLightmaps(std::span<const LightmapData> lightmaps);

    /// Zeros for an index that has no textures. An object is lightmapped when the first is not 0.
    TexturePair GetLightmapTexturePair(int index) const;
    /// Sets the lightmap keywords and built-in properties for an object.
    void SetupLightmaps(int index, const Vector4f& scaleOffset) const;

private:
    std::vector<LightmapData> m_Lightmaps;
    int32_t m_LightmapsMode = 1;               ///< Stored only.
    bool m_UseDualLightmapsInForward = false;  ///< Stored only.
    std::vector<TexturePair> m_TexturePairs;
};

inline LightmapSettings& GetLightmapSettings() {
    return GetManager<LightmapSettings>(kLightmapSettingsIndex);
}

/// For a level that was added to the scene: appends its lightmaps to the current ones, moves the indices of its
/// renderers along, and destroys its own settings object.
void MergeAdditiveLevelLightmaps(std::span<const InstanceID> loadedObjects);

}  // namespace vexil
