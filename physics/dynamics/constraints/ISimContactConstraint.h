#pragma once

#include <array>
#include <cstdint>

#include "physics/dynamics/DynContactConstraint.h"

namespace ph {

/// The features (such as triangles) of the two shapes that a contact lies on.
using SimContactFeatures = std::array<uint32_t, 2>;

/// A contact point as the `DynContactConstraint` functions see it, whoever made it.
class ISimContactConstraint {
public:
    virtual const DynContactProperties& getProperties() const = 0;

    /// Null when the contact cannot be changed.
    virtual DynContactProperties* editProperties() = 0;

    /// What the last solve applied to side 0, in the contact frame.
    virtual PhVec3 getAccumulatedImpulse() const = 0;

    virtual SimContactFeatures getFeatures() const = 0;

protected:
    ~ISimContactConstraint() = default;
};

}  // namespace ph
