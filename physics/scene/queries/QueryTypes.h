#pragma once

// What rays and overlap queries take and give.

#include <span>

#include "physics/scene/PublicTypes.h"

namespace ph {

/// Which shapes a query looks at: those of static actors, those of bodies, or both.
enum class PhShapesType : uint32_t { kStatic = 1, kDynamic = 2, kAll = 3 };

/// The fields of a `PhRaycastHit` that are wanted (as a hint) or valid (in the hit).
enum class PhRaycastBit : uint32_t {
    kShape = 0x1,
    kPoint = 0x2,
    kNormal = 0x4,
    kFaceIndex = 0x8,
    kDistance = 0x10,
    kUv = 0x20,
    kFaceNormal = 0x40,
    kMaterial = 0x80,
    kAll = 0xFF,
};
using PhRaycastFlags = PhFlags<PhRaycastBit>;

struct PhRaycastHit {
    PhShape* shape = nullptr;
    PhVec3 point{};
    PhVec3 normal{};
    uint32_t faceIndex = 0;
    float u = 0;  ///< Barycentric coordinates within the face. A height field gives none.
    float v = 0;
    float distance = 0;
    uint32_t internalFaceIndex = 0;
    uint16_t materialIndex = 0;
    PhRaycastFlags flags{};
};

/// How the triangles of one shape are searched.
enum class PhTriangleQueryFlag : uint32_t {
    kWorldSpace = 0x1,    ///< Without it the bounds are in the shape's own frame.
    kFirstContact = 0x2,  ///< One triangle is enough.
};
using PhTriangleQueryFlags = PhFlags<PhTriangleQueryFlag>;

/// The edges of a triangle, by their corners. An edge is active when it is sharp enough to be hit before its faces.
enum class PhTriangleFlag : uint32_t {
    kActiveEdge01 = 0x1,
    kActiveEdge12 = 0x2,
    kActiveEdge20 = 0x4,
    kBoundaryEdge01 = 0x10,
    kBoundaryEdge12 = 0x20,
    kBoundaryEdge20 = 0x40,
};
using PhTriangleFlags = PhFlags<PhTriangleFlag>;

/// Selects the shapes that a query may find.
struct PhQueryFilter {
    PhShapesType shapesType = PhShapesType::kAll;
    uint32_t groups = kAllGroups;              ///< One bit per collision group.
    const PhGroupsMask* groupsMask = nullptr;  ///< When given, it must pass the scene's filter with the shape's mask.
};

/// Receives the hits of a ray in no particular order. It may run further queries and change the scene.
class PhUserRaycastReport {
public:
    virtual ~PhUserRaycastReport() = default;

    /// Returns whether the query should go on.
    virtual bool reportHit(const PhRaycastHit& hit) = 0;
};

/// Receives the results of a query in batches. It may run further queries and change the scene.
template <typename Entity>
class PhUserEntityReport {
public:
    virtual ~PhUserEntityReport() = default;

    /// Returns whether the query should go on.
    virtual bool reportBatch(std::span<const Entity> entities) = 0;
};

/// Where a query puts what it finds. The buffer goes to the report each time it is full and at the end;
/// without a report the query stops when the buffer is full. An empty buffer means batches of 64.
template <typename Entity>
struct PhQueryResults {
    std::span<Entity> buffer{};
    PhUserEntityReport<Entity>* report = nullptr;
};
using PhShapeResults = PhQueryResults<PhShape*>;

}  // namespace ph
