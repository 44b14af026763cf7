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
    float linearDamping = 0;
    float angularDamping = 0;
    float maxAngularVelocity = -1;  ///< Zero or less: the SDK's default, as for the two sleep velocities.
    float CCDMotionThreshold = 0;
    PhBodyFlags flags{};
    float sleepLinearVelocity = -1;
    float sleepAngularVelocity = -1;
    uint32_t solverIterationCount = 4;  ///< From 1 to `kMaxSolverIterations`.
    float sleepEnergyThreshold = -1;    ///< Negative: the SDK's default.
    float sleepDamping = 0;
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
    PhMat34 globalPose{};
    const BodyDescriptor* body = nullptr;  ///< Null for a static actor.
    float density = 0;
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
