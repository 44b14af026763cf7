#pragma once

#include "base/Clock.h"
#include "engine/object/UseClass.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Transform.h"
#include "tests/base/CapturedLog.h"

namespace vexil {

/// The engine core with default managers, a driven clock and a captured log: no data folder, window or script runtime.
/// It runs for as long as it exists, and takes every object with it. At most one may exist.
///
///     TestEngine engine{[] { UseClass<Light>(); }};
///     Light& light = engine.Spawn<Light>();
///     engine.RunFrames(3);
class TestEngine {
public:
    static constexpr double kFrameSeconds = 0.02;

    /// `useClasses` adds to the classes of the scene and the settings. Each registered manager class gets a manager.
    explicit TestEngine(const std::function<void()>& useClasses = {});
    ~TestEngine();

    /// An active game object with a transform.
    GameObject& CreateGameObject(std::string_view name = "Test", Transform* parent = nullptr);

    /// A component on a new game object.
    template <class T>
    T& Spawn(std::string_view name = "Test", Transform* parent = nullptr) {
        GameObject& gameObject = CreateGameObject(name, parent);
        T* present = gameObject.FindComponent<T>();
        return present ? *present : *AddComponent<T>(gameObject);
    }

    /// Runs frames as the player does, with `steps`. The first has time 0, and the second advances by 0.02 s whatever
    /// `seconds` is.
    void RunFrames(int count = 1, double seconds = kFrameSeconds);

    CapturedLog log;
    ManualClock clock;
    FrameSteps steps{.draw = [] {}};
};

}  // namespace vexil
