#pragma once

#include "engine/object/ManagerTable.h"

namespace vexil {

/// The file that holds the global managers and level 0.
inline constexpr const char* kMainDataFileName = "mainData";

/// The levels of the game and the switches it was built with.
class BuildSettings final : public GlobalGameManager {
    VEXIL_CLASS(BuildSettings, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    void AwakeAfterLoad(AwakeMode mode) override;

    int GetLevelCount() const { return static_cast<int>(levels.size()); }
    /// "mainData", "level0", "level1" and so on; empty for an index out of range.
    std::string GetLevelFileName(int index) const;
    /// The level's path without folders and extension; empty for an index out of range.
    std::string GetLevelName(int index) const;
    /// Ignores case; -1 if there is no such level.
    int GetLevelIndex(std::string_view name) const;

    /// The engine version that built the data, as `ParseNumericVersion` packs it.
    uint32_t GetNumericVersion() const;

    std::vector<std::string> levels;  ///< The paths of the scenes, in build order.
    bool hasRenderTexture = true;
    bool hasShadows = true;
    bool enableDynamicBatching = true;
    bool isDebugBuild = true;
    std::string version = "4.7.0";
};

inline BuildSettings& GetBuildSettings() {
    return GetManager<BuildSettings>(kBuildSettingsIndex);
}

}  // namespace vexil
