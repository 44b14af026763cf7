#pragma once

#include <array>
#include <optional>

#include "physics/foundation/math/Mat33.h"
#include "physics/foundation/math/SimpleTriangleMesh.h"

namespace ph {

using TensorD = std::array<std::array<double, 3>, 3>;

struct PhMassRecord {
    PhVec3 centerOfMass;
    double mass = 0;  ///< Negative when the triangles face inward.
    TensorD inertiaAboutOrigin{};
    TensorD inertiaAboutCenter{};
};

/// The mass properties of the solid inside a closed mesh.
PhMassRecord PhMeshMassProperties(const PhSimpleTriangleMesh& mesh, float density);

/// A symmetric tensor as `rotateDiagonalTensor(rotation, moments)`.
struct PrincipalAxes {
    PhVec3 moments{1, 1, 1};
    PhMat33 rotation{};  ///< Its columns are the axes.
};

/// Diagonalises an inertia tensor; nothing when the iteration does not converge.
std::optional<PrincipalAxes> PhInertiaPrincipalAxes(const PhMat33& tensor);

}  // namespace ph
