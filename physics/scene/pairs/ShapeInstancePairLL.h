#pragma once

#include "physics/dynamics/DynManager.h"
#include "physics/scene/pairs/ShapeInstancePair.h"

namespace ph {

/// A shape pair whose contacts are generated and solved by a low-level contact manager.
class ShapeInstancePairLL : public ShapeInstancePair {
public:
    ShapeInstancePairLL(Shape& shape0, Shape& shape1, ActorPair& pair,
                        InteractionType kind = InteractionType::kLowLevelPair)
        : ShapeInstancePair(shape0, shape1, pair, kind) {}
    virtual ~ShapeInstancePairLL();

    /// Also creates the manager, or replaces it when the pair needs one of another kind.
    void updateState() override;
    void processContacts() override;

    /// In this mode the manager hands out its contacts one by one, whatever the pair's settings.
    bool isInNotificationMode() const { return notificationMode; }

protected:
    DynHandle getManager() const { return manager; }
    void setNotificationMode(bool on);

private:
    void destroy(InteractionPools& pools) override;
    void writeContacts(ActorPairReport& report) const override;
    void onActorActivityChanged() override;

    // Around the replacement of the manager.
    virtual void beforeManagerRelease() {}
    virtual void afterManagerCreation() {}

    DynManagerDesc describeManager();
    void updateManager(const DynManagerDesc& desc);
    void replaceManager();
    void updateManagerActivity();

    std::span<const DynHandle> getContacts() const;

    DynHandle manager = kDynNoHandle;
    bool managerActive = false;
    bool notificationMode = false;
};

}  // namespace ph
