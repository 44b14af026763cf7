#pragma once

#include <array>

#include "physics/foundation/math/Bounds3.h"
#include "physics/scene/UserCallbacks.h"
#include "physics/scene/UserScheduler.h"
#include "physics/scene/materials/MaterialDesc.h"

namespace ph {

class ICoreMirrorManager;

/// The objects through which a scene talks to its user. Any may be null, and none is owned.
struct SceneCallbacks {
    PhUserTriggerReport* triggerReport = nullptr;
    PhUserContactReport* contactReport = nullptr;
    PhUserContactModify* contactModify = nullptr;
    PhUserActorPairFiltering* actorPairFiltering = nullptr;
};

struct SceneDesc {
    PhScene* owner = nullptr;
    PhVec3 gravity{};
    SceneCallbacks callbacks{};
    PhSceneLimits limits{};
    PhBounds3 maxBounds{};  ///< What the octree, the quadtree and the grid divide.
    uint32_t upAxis = 0;
    uint32_t prunerDepth = 5;
    PhPruningStructure staticStructure = PhPruningStructure::kStaticTree;
    PhPruningStructure dynamicStructure = PhPruningStructure::kAutomatic;
    uint32_t rebuildRateHint = 100;
    PhBroadPhaseKind broadPhase = PhBroadPhaseKind::kAutomatic;
    std::array<uint32_t, 2> gridCells{};
    PhMaterialDesc defaultMaterial{};
    bool collisionsEnabled = true;
    bool perPointFriction = false;  ///< As if every actor had `PhActorFlag::kPerPointFriction`.
    bool hardwareScene = false;     ///< Static triangle meshes are loaded page by page. No public scene is one.

    // For the scene of a compartment.
    SceneMode mode = SceneMode::kMain;
    bool restricted = false;                     ///< It goes without continuous collision detection.
    ICoreMirrorManager* externalLink = nullptr;  ///< Its way to the shapes of the main scene.

    /// When given, contact generation and the solver hand their work to it in batches. The results are the same.
    PhUserScheduler* scheduler = nullptr;
    uint32_t solverBatchSize = 192;  ///< Bodies in one such batch.
};

}  // namespace ph
