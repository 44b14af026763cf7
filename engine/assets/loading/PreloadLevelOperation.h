#pragma once

#include <string>
#include <vector>

#include "engine/assets/loading/PreloadManagerOperation.h"

namespace vexil {

enum class LevelLoadMode {
    kSingle = 0,    ///< Replaces the scene.
    kAdditive = 1,  ///< Adds to the scene.
    kMainData = 2,  ///< The first level, at start-up.
};

/// Loads a level: first the assets it needs, which awaken a few per frame, then its own objects, which awaken
/// together. If the level's file cannot be read, that is logged and the scene stays as it is.
class PreloadLevelOperation final : public PreloadManagerOperation {
public:
    /// Queues a load. Without a `levelPath` it only loads the assets that the shared-assets file lists.
    static AsyncOperationRef<PreloadLevelOperation> LoadLevel(std::string levelPath, std::string sharedAssetsPath,
                                                              int levelIndex, LevelLoadMode mode,
                                                              bool mustCompleteNextFrame);

    void Perform() override;
    void IntegrateMainThread() override;
    bool HasIntegrateMainThread() const override { return !m_LevelPath.empty(); }
    bool MustCompleteNextFrame() const override { return m_MustCompleteNextFrame; }
    bool WillReplaceScene() const override {
        return m_Mode == LevelLoadMode::kSingle && !m_LevelPath.empty() && !IsDone();
    }

    /// Valid once the operation is done.
    bool HasFailed() const { return m_HasFailed; }

private:
    PreloadLevelOperation() = default;

    void LoadPreloadList();
    bool LoadLevelObjects();

    std::string m_LevelPath;
    std::string m_SharedAssetsPath;
    int m_LevelIndex = -1;
    LevelLoadMode m_Mode = LevelLoadMode::kSingle;
    bool m_MustCompleteNextFrame = false;
    bool m_HasFailed = false;
    std::vector<InstanceID> m_LoadedObjects;  ///< The level managers come first.
    size_t m_LevelManagerCount = 0;
};

}  // namespace vexil
