#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "base/Clock.h"
#include "engine/scene/lifetime/Levels.h"
#include "tests/base/CapturedLog.h"
#include "tests/support/Probe.h"
#include "tests/support/TestBundle.h"

namespace vexil {

/// The whole player with a driven clock, but without a window or a script runtime.
class PlayerFixture : public testing::Test {
protected:
    using Author = std::function<void(BundleAuthor&)>;

    ~PlayerFixture() override;

    /// Level 0 "Title" holds "hero" with a child "sword", and "lamp". Level 1 "Stage" holds "enemy", which uses an
    /// asset.
    static void AuthorGame(BundleAuthor& bundle);
    static Probe& FindProbe(const char* name);

    /// Writes a new data folder.
    void Build(const Author& author);
    /// The stages of start-up that come before the first level.
    bool StartEngine();
    /// Builds and runs all stages of start-up.
    bool Start(const Author& author = AuthorGame);

    void RunFrame(double seconds = 0.02);
    void ChangeLevel(int index, LevelLoadMode mode = LevelLoadMode::kSingle);

    CapturedLog m_Log;
    ManualClock m_Clock;
    std::optional<TestBundle> m_Bundle;
};

}  // namespace vexil
