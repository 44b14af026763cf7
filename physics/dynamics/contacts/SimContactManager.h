#pragma once

#include <optional>

#include "physics/dynamics/DynManager.h"
#include "physics/dynamics/bodies/SimBodyShape.h"
#include "physics/dynamics/constraints/SimConstraintBase.h"
#include "physics/dynamics/contacts/SimContactCallback.h"
#include "physics/foundation/LowPrefetch.h"

namespace ph {

struct SimThreadContext;

/// The pull that makes bodies settle.
struct SimGravity {
    explicit SimGravity(const PhVec3& gravity) : strength(gravity.length()), direction(gravity.unit()) {}

    float strength;
    PhVec3 direction;
};

/// A pair of body shapes that may touch: it runs their contact method and lets a callback solve the result.
class SimContactManager final : public SimObject<DynObjectType::kManager>, public SimConstraintBase {
public:
    using SimObject::SimObject;

    /// The manager starts inactive.
    void init(const DynManagerDesc& desc, const SimBodyShape& first, const SimBodyShape& second,
              SimContactCallback& pooledCallback);

    void activate() { active = true; }
    void deactivate();
    void setContactDistance(float distance);

    /// Regenerates the contacts if either shape moved or changed. Returns whether the touch state changed.
    bool update(SimThreadContext& thread, const SimGravity& gravity);

    void buildRows(const SimRowContext& context) override;

    bool isTouching() const { return touching; }

    /// Whether one of the two was just put into the other, which cannot give way. They are parted in this step.
    bool partsAtOnce() const { return entry > 0; }
    /// That presses far harder than any weight. With friction, a falling body that is put into a wall would stick to
    /// it. But one that a joint holds needs the friction, as it cannot just give way.
    bool partsWithoutFriction() const { return partsAtOnce() && isFree(getAtom0()) && isFree(getAtom1()); }

    bool canBothMove() const { return inverseMassOf(getAtom0()) != 0 && inverseMassOf(getAtom1()) != 0; }

    /// Whether the two have just met, or were at a seam before, so that `SimSeam` must see their contacts.
    bool mayBeAtSeam() const { return isNearSeam; }

    /// Whether the load slid into the other from beside when they met. Few have, so it is worth asking first.
    bool hasSlidIn() const { return !slideIn.isZero(); }

    /// Whether the load has come through the other, a mesh, and is not out again.
    bool isLoadBehind() const { return isBehind; }

    /// Whether the pair's contacts push its atoms in this step.
    bool responds() const { return active && touching && !settings.noResponse; }

    /// How fast the two may be parted to correct how deep they are in each other.
    float getMaxPartingSpeed(const SimStepSettings& step) const;

    /// Whether the contact method sees the two shapes in the other order.
    bool isSwapped() const { return method.swapped; }

    SimContactCallback& getCallback() const { return *callback; }

    /// Starts loading what `buildRows` will read.
    void prefetch() const {
        LowPrefetch(this, &pairCache);
        callback->prefetch();
    }

    /// The same for `update`.
    void prefetchShapes() const {
        for (const SimBodyShape* bodyShape : {bodyShape0, bodyShape1}) LowPrefetch(&bodyShape->getShape());
        prefetch();
    }

    /// The material values, distances and dominance factors may change between steps.
    DynManagerDesc settings;

private:
    friend class SimSeam;

    bool generate(SimThreadContext& thread, const SimGravity& gravity);
    bool isSettling(const SimGravity& gravity) const;
    std::optional<LowMotion> findMotion(const SimBodyShape& first, const SimBodyShape& second) const;
    /// Has the contact method begin anew.
    void forgetContacts(const PhVec3& overshoot);
    /// Whether one of the two was put elsewhere since the last step.
    bool wasPut() const { return bodyShape0->wasPut() || bodyShape1->wasPut(); }
    bool isDeep() const;
    static bool isFree(const SimBodyAtom* atom) { return !atom || atom->constraints.empty(); }
    bool hasJumped(const PhVec3& way) const;
    float findEntry() const;
    void notePartedLoad() const;
    /// Which of the two is pushed by the other.
    const SimBodyAtom* getLoad() const;
    const SimBodyShape& getCarrier() const { return getLoad() == getAtom1() ? *bodyShape0 : *bodyShape1; }

    static float inverseMassOf(const SimBodyAtom* atom) { return atom ? atom->inverseMass.mass : 0; }

    const SimBodyShape* bodyShape0 = nullptr;
    const SimBodyShape* bodyShape1 = nullptr;
    SimContactCallback* callback = nullptr;
    LowMethodChoice method;
    SimStamp managerStamp = 0;  ///< Changes up to these two stamps are in the contacts.
    SimStamp dynamicsStamp = 0;
    bool isStale = true;  ///< The contacts are to be generated even if nothing has moved.
    bool active = false;
    bool touching = false;
    bool isNearSeam = false;
    bool isBehind = false;
    float entry = 0;      ///< How far one of the two was just put into the other, which cannot give way.
    float seamDepth = 0;  ///< How deep the load is in the floor at the foot of a ramp, while `SimSeam` lifts it on.
    PhVec3 slideIn;       ///< How the load slid into the other as they met, as seen from that; else 0. For `SimSeam`.
    LowPairCache pairCache;  ///< Last, because it is large and most pairs never look at it.
};

}  // namespace ph
