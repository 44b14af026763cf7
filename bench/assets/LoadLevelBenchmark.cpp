/*
 * Measures loading a level of 10,000 game objects from a file in a temporary folder. The level is
 * built from live objects, written out and destroyed once; then each iteration loads it, checks it
 * and clears it away. The checks and the clearing run with the timer paused.
 */
#include <benchmark/benchmark.h>

#include "engine/assets/PersistentManager.h"
#include "engine/assets/loading/PreloadLevelOperation.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/scene/World.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/support/TestEngine.h"
#include "tools/writer/DataFolderWriter.h"

namespace vexil {
namespace {

constexpr int kGameObjectCount = 10000;
constexpr int kFamilySize = 10;

/// Families of one parent and nine children.
void WriteLevel(TestEngine& engine, const std::string& folder) {
    DataFolderWriter writer;
    Transform* parent = nullptr;
    for (int i = 0; i < kGameObjectCount; ++i) {
        // Objects 0, 10, 20 and so on are parents, and the nine after each become its children,
        // which makes 1,000 families.
        const bool isParent = i % kFamilySize == 0;
        GameObject& gameObject = engine.CreateGameObject("Object " + std::to_string(i), isParent ? nullptr : parent);
        auto* transform = gameObject.FindComponent<Transform>();
        if (isParent) parent = transform;
        writer.Add("level0", gameObject);
        writer.Add("level0", *transform);
    }
    writer.WriteTo(folder);
    // The originals must go, or they would be counted along with the loaded objects in the check
    // of the first iteration.
    DestroyAllGameObjects();
}

/// From the request to the last awakening: opening the file, the loading thread and the main thread's step.
void LoadLevel(benchmark::State& state) {
    const TemporaryFolder folder;
    SetCurrentDirectory(folder.Path());
    // Declared before the engine, so it is destroyed after it.
    PersistentManager persistent;
    TestEngine engine;
    WriteLevel(engine, folder.Path());

    for (auto _ : state) {
        PreloadLevelOperation::LoadLevel("level0", "", 1, LevelLoadMode::kAdditive, true);
        GetPreloadManager().UpdatePreloadingFromPlayerLoop();

        state.PauseTiming();
        // Each game object has one transform, so the count shows whether the whole level arrived.
        if (Object::FindObjectsOfClass(ClassID::kTransform).size() != kGameObjectCount) {
            state.SkipWithError("the level did not load");
        }
        DestroyAllGameObjects();
        // Makes the next iteration open the file again, since opening is part of what is measured.
        persistent.CloseFile("level0");
        state.ResumeTiming();
    }
    DeletePreloadManager();
}

BENCHMARK(LoadLevel)->Name("load_level")->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vexil
