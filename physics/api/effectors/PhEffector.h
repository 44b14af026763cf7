#pragma once

#include "physics/scene/PublicTypes.h"
#include "physics/scene/effectors/SpringAndDamperSettings.h"

namespace ph {

enum class PhEffectorType : uint32_t { kSpringAndDamper = 0 };

struct PhEffectorDesc {
    PhEffectorType type;
    const char* name = nullptr;  ///< Not copied.

    virtual ~PhEffectorDesc() = default;
    /// What is wrong, for a report; null if nothing is.
    virtual const char* findFault() const = 0;
    bool isValid() const { return !findFault(); }
    virtual void setToDefault() = 0;

protected:
    explicit PhEffectorDesc(PhEffectorType kind) : type(kind) {}
};

struct PhSpringAndDamperEffectorDesc : PhEffectorDesc, PhLinearSpring, PhLinearDamper {
    PhActor* body1 = nullptr;  ///< Null, or a static actor, leaves its point fixed in the world.
    PhActor* body2 = nullptr;
    PhVec3 pos1{};  ///< In the world.
    PhVec3 pos2{};

    PhSpringAndDamperEffectorDesc() : PhEffectorDesc(PhEffectorType::kSpringAndDamper) {}

    const char* findFault() const override {
        const PhLinearSpring& spring = *this;
        const PhLinearDamper& damper = *this;
        const bool areNumbers = spring == spring && damper == damper;  // A NaN differs from itself.
        if (!areNumbers) return "The settings of a PhSpringAndDamperEffectorDesc must all be numbers.";
        return pos1.isFinite() && pos2.isFinite() ? nullptr
                                                  : "PhSpringAndDamperEffectorDesc::pos1 and pos2 must be finite.";
    }
    void setToDefault() override { *this = PhSpringAndDamperEffectorDesc(); }
};

/// Pushes bodies at the start of every substep, outside the solver, and wakes none.
class PhEffector {
public:
    virtual PhEffectorType getType() const = 0;
    virtual PhScene& getScene() const = 0;
    /// The text is not copied.
    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    void* userData = nullptr;

protected:
    ~PhEffector() = default;
};

/// A spring and a damper between two points. A point whose actor is released stays where it is. A distance joint with a
/// spring does the same job, and stays stable when it is stiff.
class PhSpringAndDamperEffector : public PhEffector {
public:
    /// Writes the actors, the points where they now are, the spring and the damper.
    virtual void saveToDesc(PhSpringAndDamperEffectorDesc& desc) const = 0;

    virtual void setBodies(PhActor* body1, const PhVec3& pos1, PhActor* body2, const PhVec3& pos2) = 0;
    virtual void setLinearSpring(const PhLinearSpring& spring) = 0;
    virtual PhLinearSpring getLinearSpring() const = 0;
    virtual void setLinearDamper(const PhLinearDamper& damper) = 0;
    virtual PhLinearDamper getLinearDamper() const = 0;

protected:
    ~PhSpringAndDamperEffector() = default;
};

}  // namespace ph
