#pragma once

#include "physics/api/SceneDescriptor.h"

namespace ph {

/// Only a compartment of rigid bodies simulates anything.
enum class PhCompartmentType : int32_t { kRigidBody = 0, kFluid = 1, kCloth = 2 };

/// There are no devices: whichever is asked for, a compartment runs on a thread of its own.
enum class PhDeviceCode : uint32_t {
    kFirstDevice = 0,
    kCpu = 0xFFFF0000,
    kAnyDevice = 0xFFFF0001,  ///< Reads back as `kFirstDevice`.
};

enum class PhCompartmentFlag : uint32_t {
    kSleepNotification = 0x1,    ///< The scene's `PhUserNotify` hears of its actors too.
    kContinuousCollision = 0x2,  ///< Takes the place of `PhParameter::kContinuousCollision`.
    kRestrictedScene = 0x4,      ///< It goes without continuous collision detection. Cannot be changed later.
    kInheritSettings = 0x8,      ///< The two above are ignored, for the SDK's parameter and the scene's flag.
};
using PhCompartmentFlags = PhFlags<PhCompartmentFlag>;

struct CompartmentDescriptor {
    PhCompartmentType type = PhCompartmentType::kRigidBody;
    PhDeviceCode deviceCode = PhDeviceCode::kCpu;
    /// The edge of the cubes in which the main scene is mirrored; best several times the size of the largest body.
    float gridHashCellSize = 100;
    uint32_t gridHashTablePower = 8;  ///< Below 32. It is kept, but the table of cells sizes itself.
    PhCompartmentFlags flags{PhCompartmentFlag::kSleepNotification, PhCompartmentFlag::kInheritSettings};
    uint32_t threadPriority = SceneDescriptor::kNormalThreadPriority;  ///< A wish, as for the scene's threads.
    float timeScale = 1;

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const {
        constexpr uint32_t kTablePowerLimit = 32;
        const bool isKnownDevice = deviceCode == PhDeviceCode::kFirstDevice || deviceCode == PhDeviceCode::kCpu ||
                                   deviceCode == PhDeviceCode::kAnyDevice;
        if (type < PhCompartmentType::kRigidBody || type > PhCompartmentType::kCloth)
            return "CompartmentDescriptor::type is not known.";
        if (!isKnownDevice) return "CompartmentDescriptor::deviceCode is not known.";
        if (!(gridHashCellSize > 0 && std::isfinite(gridHashCellSize)))
            return "CompartmentDescriptor::gridHashCellSize must be positive.";
        if (gridHashTablePower >= kTablePowerLimit)
            return "CompartmentDescriptor::gridHashTablePower must be below 32.";
        return timeScale >= 0 ? nullptr : "CompartmentDescriptor::timeScale must not be negative.";
    }
    bool isValid() const { return !findFault(); }
};

/// A part of a scene that is simulated beside the rest, on another thread and at a pace of its own. Its bodies feel
/// the scene's actors, two steps after they come near, but those do not feel them; nor do two compartments meet.
/// Settings, reports, counts and queries are the scene's. It lives as long as its scene.
///
/// So in frames of 33 ms, fast bodies in a place where it had none before may pass through the ground. A body without
/// gravity that hangs in the same cell of the grid keeps the ground there.
///
/// The callbacks that run inside its step run on its thread, where the scene is not writable and its queries find only
/// the compartment's own shapes. They may ask about those, and about the main scene's shapes that are near enough to
/// have a copy. Any other question that needs a lock, such as a sweep of the scene, is skipped with a report. A
/// callback of the main scene's step that changes something in a compartment waits for the end of that one's step.
class PhCompartment {
public:
    virtual PhCompartmentType getType() const = 0;
    virtual PhDeviceCode getDeviceCode() const = 0;
    virtual float getGridHashCellSize() const = 0;
    virtual uint32_t getGridHashTablePower() const = 0;

    /// Leaves the flags and the thread priority as they are.
    virtual bool saveToDesc(CompartmentDescriptor& desc) const = 0;

    virtual void setFlags(PhCompartmentFlags flags) = 0;
    virtual PhCompartmentFlags getFlags() const = 0;

    /// Multiplies the length of its substeps. With 0 it stands still, and the scene does not fetch its results.
    virtual void setTimeScale(float scale) = 0;
    virtual float getTimeScale() const = 0;

    /// It starts with `PhTimeStepMethod::kInherit`, under which it takes, and answers with, the scene's timing.
    virtual void setTiming(float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method) = 0;
    virtual PhSceneTiming getTiming() const = 0;

    /// Its results are there when the scene's whole step has finished. False before the first step.
    virtual bool checkResults(bool block = false) = 0;
    /// Delivers them, unless the scene's `fetchResults` has.
    virtual bool fetchResults(bool block = false) = 0;

protected:
    ~PhCompartment() = default;
};

}  // namespace ph
