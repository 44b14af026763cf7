#pragma once

#include <array>

#include "engine/object/GameManager.h"

namespace vexil {

/// The built-in tags. A game's own are numbered from `kFirstUserTag`.
enum Tag : int {
    kUndefinedTag = -1,
    kUntagged = 0,
    kRespawnTag = 1,
    kFinishTag = 2,
    kEditorOnlyTag = 3,
    kMainCameraTag = 5,
    kPlayerTag = 6,
    kGameControllerTag = 7,
    kFirstUserTag = 20000,
    kLastUserTag = 30000,
};

/// The built-in layers. A game names those from `kFirstUserLayer` on.
enum Layer : int {
    kDefaultLayer = 0,
    kTransparentFXLayer = 1,
    kIgnoreRaycastLayer = 2,
    kWaterLayer = 4,
    kFirstUserLayer = 8,
};

constexpr int kLayerCount = 32;

/// Stores and loads the names of tags and layers. The names themselves are process-wide, so the built-in ones exist
/// before any data is read.
class TagManager final : public GlobalGameManager {
    VEXIL_CLASS(TagManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    /// Forgets all names but the built-in ones.
    static void RegisterDefaultTagsAndLayers();
    /// Empty for an unknown tag.
    static const std::string& TagToString(int tag);
    /// Empty for an unnamed layer.
    static const std::string& LayerToString(int layer);
};

/// A name or a number that is taken keeps its first meaning, and the clash is logged.
void RegisterTag(int tag, const std::string& name);
void RegisterLayer(int layer, const std::string& name);

/// `kUndefinedTag` for an unknown name.
int StringToTag(std::string_view name);

}  // namespace vexil
