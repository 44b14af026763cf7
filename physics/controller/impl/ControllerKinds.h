/*
 * Declares the box and capsule controllers, which join a public interface to the shared
 * `Controller`. Both sides derive from `PhController`, and the shared base implements the common
 * part of it. The size getters return the size last asked for, which the volume may not have
 * reached yet.
 */
#pragma once

#include "physics/controller/impl/Controller.h"

namespace ph {

class BoxController final : public PhBoxController, public Controller {
public:
    BoxController(CharacterControllerManager& owner, PhScene& world, const PhBoxControllerDesc& desc);

    PhVec3 getExtents() const override { return getSize().extents; }
    bool setExtents(const PhVec3& extents) override;
};

class CapsuleController final : public PhCapsuleController, public Controller {
public:
    CapsuleController(CharacterControllerManager& owner, PhScene& world, const PhCapsuleControllerDesc& desc);

    float getRadius() const override { return getSize().radius; }
    // The height goes along unchanged, because the base takes a capsule's size as a whole.
    bool setRadius(float radius) override { return resize("setRadius", radius, getSize().height); }
    float getHeight() const override { return getSize().height; }
    bool setHeight(float height) override { return resize("setHeight", getSize().radius, height); }
    PhClimbingMode getClimbingMode() const override { return climbingMode; }
    bool setClimbingMode(PhClimbingMode mode) override;

private:
    // `operation` is the name of the public setter, for the message of a refusal.
    bool resize(const char* operation, float radius, float height);

    PhClimbingMode climbingMode;
};

}  // namespace ph
