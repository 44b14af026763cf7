#pragma once

#include <array>

#include "physics/foundation/Allocator.h"
#include "physics/scene/compartments/MirrorInterfaces.h"

namespace ph {

/// Divides the world into cubes, and makes a region of each one that a simulated body of its scene reaches into.
class RigidSceneZoner final : public ICoreMirrorManagerClient {
public:
    /// A body that reaches into more cells is reported and gets none: each costs a volume in the main scene.
    static constexpr uint32_t kMaxCellsPerBody = 4096;

    RigidSceneZoner(Scene& compartmentScene, float edge, ICoreMirrorManager& mirrorTarget)
        : scene(compartmentScene), cellSize(edge), target(mirrorTarget) {}

    Scene& getScene() const override { return scene; }

    /// After a step of `elapsed` seconds: adds and removes regions, by where the bodies will get before the copies in
    /// a new region are there.
    void update(float elapsed);

private:
    using Cell = std::array<int64_t, 3>;

    Cell cellAt(const PhVec3& point) const;
    PhBounds3 boundsOf(const Cell& cell) const;
    void findTouchedCells(float lead);
    /// False, without touching any, when there are too many.
    bool touchCells(const PhBounds3& bounds);

    Scene& scene;
    float cellSize;
    ICoreMirrorManager& target;

    // Both are sorted.
    PhArray<Cell> reported;
    PhArray<Cell> touched;
    bool hasWarned = false;
};

}  // namespace ph
