/*
 * Gives each test a folder for sources, a folder for the built game and a captured log. `Play`
 * writes the level, builds, starts the engine in its two steps and calls `PlayerLoop` once, so all
 * other sources must be there before it.
 */
#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "engine/player/Player.h"
#include "engine/player/PlayerLoop.h"
#include "engine/scene/Transform.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/support/OffscreenGraphics.h"
#include "tools/builder/DataBuilder.h"

namespace vexil {

/// Builds the sources that a test writes, and starts the real player on the result.
class BuilderFixture : public testing::Test {
protected:
    BuilderFixture() { SetProject(""); }

    ~BuilderFixture() override {
        // `Play` fills `m_Graphics` only once the engine has started, so it also tells whether
        // there is a player to shut down.
        if (m_Graphics) PlayerShutdown();
    }

    /// A project with the one level "levels/Main.yaml", and further `settings`.
    void SetProject(const std::string& settings) {
        content.Write("project.yaml", "levels: [levels/Main.yaml]\n" + settings);
    }

    std::set<std::string> Build(const TemporaryFolder& into) {
        return BuildData({content.Path(), RESOURCES_FOLDER, MANAGED_FOLDER, into / kDataFolderName},
                         {"BuilderTestScripts"});
    }

    void Play(const std::string& level) {
        content.Write("levels/Main.yaml", level);
        Build(bundle);
        ASSERT_TRUE(PlayerInitEngineNoGraphics(bundle / kDataFolderName, bundle.Path()));
        m_Graphics.emplace(16, 16);
        // Drops what the start logged, so that tests read only what the level causes.
        log.Clear();
        ASSERT_TRUE(PlayerInitEngineGraphics() && PlayerLoadFirstLevel());
        PlayerLoop();
    }

    TemporaryFolder content;
    TemporaryFolder bundle;
    CapturedLog log;

private:
    std::optional<OffscreenGraphics> m_Graphics;
};

}  // namespace vexil
