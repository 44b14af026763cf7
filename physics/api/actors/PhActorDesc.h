#pragma once

#include <vector>

#include "physics/api/shapes/PhShapeDesc.h"

namespace ph {

class PhCompartment;

/// What makes an actor dynamic.
struct BodyDescriptor {
    static constexpr uint32_t kMaxSolverIterations = 255;

    PhMat34 massLocalPose{};    ///< The centre of mass and the principal axes, in the actor's frame.
    PhVec3 massSpaceInertia{};  ///< All zero: this and `massLocalPose` are computed from the shapes.
    float mass = 0;             ///< Zero: computed from the actor's density.
    PhVec3 linearVelocity{};
    PhVec3 angularVelocity{};
    float wakeUpCounter = kWakeInterval;  ///< Seconds of rest until it may sleep; zero creates it asleep.
    float linearDamping = 0;              ///< The share of its speed that a body loses per second; 0 for none.
    float angularDamping = 0;             ///< The same for its spin.
    /// In rad/s. Zero or less: `PhParameter::kMaxAngularVelocity`. That is 7 unless you change it, about one turn a
    /// second, so a ball with a radius of 10 cm rolls no faster than 0.7 m/s. Give a wheel more.
    float maxAngularVelocity = -1;
    float CCDMotionThreshold = 0;  ///< In m/s: only above this, continuous collision looks at the body.
    PhBodyFlags flags{};           ///< By default it is simulated, and falls.
    /// In m/s and rad/s: slower than both, a body may fall asleep. Zero or less: the SDK's defaults. A body that is
    /// never to sleep is told so by `PhActor::setSleepLinearVelocity(0)`.
    float sleepLinearVelocity = -1;
    float sleepAngularVelocity = -1;
    uint32_t solverIterationCount = 4;  ///< From 1 to `kMaxSolverIterations`.
    float sleepEnergyThreshold = -1;    ///< Negative: the SDK's default.
    float sleepDamping = 0;             ///< Brakes the body while it dozes off; 0 does not.
    /// The impulse of one substep from which its contacts make the "above threshold" reports; by default none does. An
    /// impact may be spread over several substeps, of which the hardest then has about half of its impulse.
    float contactReportThreshold = kMaxFloat;

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const;
    bool isValid() const { return !findFault(); }
};

enum class PhActorDescType : uint32_t {
    kShapeless = 0,       ///< `shapes` is ignored, and nothing is asked of the mass.
    kShapeList = 1,       ///< Warns about a static actor with several shapes.
    kQuietShapeList = 2,  ///< Does not.
};

/// A static actor needs a shape. A dynamic one gets its mass in one of three ways: from `density`; from `body->mass`,
/// with the inertia computed; or from the mass and inertia of `body`, which is the only way when all shapes are
/// triggers.
struct PhActorDesc {
    PhMat34 globalPose{};                  ///< By default at the origin.
    const BodyDescriptor* body = nullptr;  ///< Null for a static actor.
    float density = 0;                     ///< Zero: `body` gives the mass.
    PhActorFlags flags{};
    uint16_t group = 0;           ///< Selects the flags of `PhScene::setActorGroupPairFlags`.
    uint16_t dominanceGroup = 0;  ///< Below `kGroupCount`; 0 for a static actor.
    PhContactPairFlags contactReportFlags{};
    uint16_t forceFieldMaterial = 0;  ///< See `PhScene::setForceFieldScale`.
    void* userData = nullptr;
    const char* name = nullptr;            ///< Not copied.
    PhCompartment* compartment = nullptr;  ///< One of the scene's, for rigid bodies; null for the scene itself.
    PhActorDescType type = PhActorDescType::kShapeList;
    std::vector<const PhShapeDesc*> shapes{};

    bool hasShapeList() const {
        return type == PhActorDescType::kShapeList || type == PhActorDescType::kQuietShapeList;
    }
    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const;
    bool isValid() const { return !findFault(); }
};

}  // namespace ph
