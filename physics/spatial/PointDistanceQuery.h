#pragma once

#include "physics/spatial/Model.h"

namespace ph::Spatial {

struct ClosestTriangle {
    uint32_t triangle;
    float distance;
    PhVec3 point;
};

/// The triangle closest to a point given in the model's frame; nothing for an empty model.
std::optional<ClosestTriangle> PointDistanceQuery(const PhVec3& point, const BaseModel& model);

}  // namespace ph::Spatial
