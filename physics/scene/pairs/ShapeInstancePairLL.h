#pragma once

#include "physics/dynamics/DynManager.h"
#include "physics/foundation/Pose.h"
#include "physics/scene/pairs/ShapeInstancePair.h"

namespace ph {

/// A shape pair whose contacts are generated and solved by a low-level contact manager.
class ShapeInstancePairLL final : public ShapeInstancePair {
public:
    ShapeInstancePairLL(Shape& shape0, Shape& shape1, ActorPair& pair)
        : ShapeInstancePair(shape0, shape1, pair, InteractionType::kLowLevelPair) {}
    ~ShapeInstancePairLL() { releaseManager(); }

    /// Also creates the manager, or replaces it when the pair needs one of another kind.
    void updateState() override;
    void processContacts() override;

private:
    void destroy(InteractionPools& pools) override;
    void writeContacts(ActorPairReport& report) const override;
    void onActorActivityChanged() override;

    DynManagerDesc describeManager();
    void updateManager(const DynManagerDesc& desc);
    void releaseManager();
    void updateManagerActivity();

    std::span<const DynHandle> getContacts() const;
    PhPose getBodyPose(int side) const;
    void applyAnisotropicFriction(DynHandle contact) const;

    DynHandle manager = kDynNoHandle;
    bool managerActive = false;
};

}  // namespace ph
