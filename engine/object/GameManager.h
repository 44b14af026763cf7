#pragma once

#include "engine/object/Object.h"

namespace vexil {

struct SurfaceHit;
struct Vector3f;

/// A service or group of settings that exists once, reached through the manager table.
///
/// The hooks let the player loop and other modules drive the optional managers (physics, network) without knowing
/// their classes.
class GameManager : public Object {
    VEXIL_ABSTRACT_CLASS(GameManager, Object)

public:
    ~GameManager() override;

    const std::string& GetName() const override { return GetClassName(); }

    /// Once per frame while the time scale is zero.
    virtual void ZeroTimeStep() {}
    virtual void BeforeFirstFixedStep() {}
    virtual void FixedStep() {}
    virtual void AfterFixedSteps() {}
    virtual void UpdateAfterAnimation() {}
    virtual void NetworkUpdate() {}
    /// Only in frames that render.
    virtual void BeforeRendererUpdate() {}
    /// The objects of the old level are gone and those of the new one are not yet awake.
    virtual void AfterWorldDestroyed() {}
    virtual void NotifyQuit() {}
    /// Whether a ray with a unit `direction` hits anything in the masked layers within `distance`.
    virtual bool RaycastAny(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layerMask);
    /// The same, and where the ray first does so.
    virtual bool RaycastSurface(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layerMask,
                                SurfaceHit& hit);
};

/// A manager that comes from the main data file and lives for the whole run.
class GlobalGameManager : public GameManager {
    VEXIL_ABSTRACT_CLASS(GlobalGameManager, GameManager)
};

/// A manager that belongs to the loaded level.
class LevelGameManager : public GameManager {
    VEXIL_ABSTRACT_CLASS(LevelGameManager, GameManager)
};

}  // namespace vexil
