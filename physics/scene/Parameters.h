#pragma once

#include <array>
#include <cstdint>

namespace ph {

/// The settings that all scenes share. Numbers up to 102 that have no name here are stored and have no effect.
enum class PhParameter : uint32_t {
    kSkinWidth = 1,                           ///< For shapes that give none, in metres.
    kDefaultSleepLinearVelocitySquared = 2,   ///< For bodies that give none.
    kDefaultSleepAngularVelocitySquared = 3,  ///< For bodies that give none.
    kBounceThreshold = 4,                     ///< Contacts bounce when they approach faster (more negative), m/s.
    kDynamicFrictionScale = 5,
    kStaticFrictionScale = 6,
    kMaxAngularVelocity = 7,   ///< For bodies that give none, in rad/s: 7 at first.
    kContinuousCollision = 8,  ///< Whether bodies with skeletons are stopped at shapes in their way.
    kVisualizationScale = 9,   ///< Multiplies the sizes below; 0 switches all debug drawing off.
    kVisualizeWorldAxes = 10,
    kVisualizeBodyAxes = 11,
    kVisualizeBodyInertia = 12,
    kVisualizeBodyLinearVelocity = 13,
    kVisualizeBodyAngularVelocity = 14,
    kVisualizeArticulations = 22,
    kVisualizeJointFrames = 27,
    kVisualizeJointAxes = 28,
    kVisualizeJointLimits = 29,
    kVisualizeContactPoint = 33,
    kVisualizeContactNormal = 34,
    kVisualizeContactError = 35,
    kVisualizeContactForce = 36,
    kVisualizeActorAxes = 37,
    kVisualizeShapeBounds = 38,
    kVisualizeShapes = 39,
    kVisualizeShapeAxes = 40,
    kVisualizeCompoundBounds = 41,
    kVisualizeVertexNormals = 42,
    kVisualizeFaceNormals = 43,
    kVisualizeActiveEdges = 44,
    kVisualizeShapeSpheres = 45,
    kVisualizeCCDTests = 50,
    kVisualizeCCDSkeletons = 51,
    kShareForcesOverPairs = 68,        ///< Has no effect: every body feels its whole weight.
    kFilterJointedPairs = 69,          ///< Bodies that a joint ties together do not collide, unless it says so.
    kTriggerTriggerReports = 70,       ///< Whether two triggers report each other.
    kContinuousCollisionEpsilon = 73,  ///< The gap that continuous collision leaves, in metres.
    kSweepCacheMargin = 76,            ///< How far around an actor its sweep cache reaches.
    kDefaultSleepEnergy = 77,
    kVisualizeForceFields = 91,
    kAsynchronousMeshCreation = 96,
    kForceFieldKernelEpsilon = 97,  ///< Handed to the force-field kernels of the user.
    kCompliantSprings = 98,         ///< Read when a scene is created, like the next two.
    kDropPairsByChain = 99,
    kDrivesAtOwnAnchors = 100,
};

/// The values of all parameters. It has no lock: it is changed only while no scene steps.
class ParameterTable {
public:
    static constexpr uint32_t kCount = 103;

    ParameterTable() { reset(); }

    /// Restores the defaults.
    void reset();

    /// Refuses and reports an unknown parameter or a value outside its range.
    bool set(PhParameter parameter, float value);

    /// Reports an unknown parameter and answers 0.
    float get(PhParameter parameter) const;

    /// For the library's own use, with a named parameter.
    float operator[](PhParameter parameter) const { return values[static_cast<uint32_t>(parameter)]; }
    bool isOn(PhParameter parameter) const { return (*this)[parameter] != 0; }

    /// The size of one kind of debug drawing, with the overall scale applied.
    float getDrawingSize(PhParameter kind) const { return (*this)[PhParameter::kVisualizationScale] * (*this)[kind]; }

    /// Whether contacts must be gathered for one of the contact drawings.
    bool drawsContacts() const;

    /// Rises with every `reset` and `set`, so that a scene can tell when to apply the values again.
    uint32_t getChangeCount() const { return changeCount; }

private:
    std::array<float, kCount> values{};
    uint32_t changeCount = 0;
};

/// The one table of the process.
inline ParameterTable sdkParameters;

}  // namespace ph
