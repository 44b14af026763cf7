/*
 * Integrates mass, centre and inertia over a closed mesh, and finds the principal axes of an
 * inertia tensor. Each face adds a signed tetrahedron to running integrals, which are then
 * mirrored, shifted to the centre of mass and turned into inertia tensors. The principal axes come
 * from a separate path that rotates a symmetric matrix until its off-diagonal part is negligible.
 * Both paths calculate in double precision and narrow just some of their results to float.
 */
#include "physics/foundation/math/MassProperties.h"

namespace ph {
namespace {

using VectorD = std::array<double, 3>;

VectorD widen(const PhVec3& v) {
    return {v.x, v.y, v.z};
}

/// The integrals of 1, p and p * transpose(p) over a solid.
struct VolumeIntegrals {
    double volume = 0;
    VectorD first{};
    TensorD second{};  ///< Only on and above the diagonal.

    /// Adds the signed tetrahedron between the origin and a face. Parts outside the solid cancel out.
    void addFace(const PhTriangle& face) {
        const VectorD a = widen(face.verts[0]);
        const VectorD b = widen(face.verts[1]);
        const VectorD c = widen(face.verts[2]);
        const VectorD sum{a[0] + b[0] + c[0], a[1] + b[1] + c[1], a[2] + b[2] + c[2]};
        // A sixth of the triple product dot(a, cross(b, c)), whose sign follows the winding of the
        // face.
        const double share = (a[0] * (b[1] * c[2] - b[2] * c[1]) + a[1] * (b[2] * c[0] - b[0] * c[2]) +
                              a[2] * (b[0] * c[1] - b[1] * c[0])) /
                             6;
        volume += share;
        for (int i = 0; i < 3; ++i) {
            // The centroid of the tetrahedron is a quarter of the sum, as its fourth corner is the
            // origin.
            first[i] += share * sum[i] / 4;
            for (int j = i; j < 3; ++j) {
                // For the corners (1, 0, 0), (0, 1, 0) and (0, 0, 1) the share is 1/6, so
                // second[0][0] grows by 1/6 * 2 / 20 = 1/60 and second[0][1] by 1/120.
                second[i][j] += share * (a[i] * a[j] + b[i] * b[j] + c[i] * c[j] + sum[i] * sum[j]) / 20;
            }
        }
    }
};

TensorD inertiaFromSecondMoments(const TensorD& second, double density) {
    const double trace = second[0][0] + second[1][1] + second[2][2];
    TensorD inertia;
    for (int i = 0; i < 3; ++i) {
        // On the diagonal this leaves the other two moments, such as yy + zz for the x axis; off
        // it, the products change sign.
        for (int j = 0; j < 3; ++j) inertia[i][j] = density * ((i == j ? trace : 0) - second[i][j]);
    }
    return inertia;
}

double squaresAboveDiagonal(const TensorD& a) {
    return a[0][1] * a[0][1] + a[0][2] * a[0][2] + a[1][2] * a[1][2];
}

/// The Jacobi rotation that clears a[p][q]. The rows of `vectors` collect the rotations.
void clearOffDiagonal(TensorD& a, TensorD& vectors, int p, int q) {
    // Nothing to clear, and the next step would divide by zero.
    if (a[p][q] == 0) return;

    const double theta = (a[q][q] - a[p][p]) / (2 * a[p][q]);
    const double root = std::sqrt(1 + theta * theta);
    // Taking the root with the sign of theta gives the smaller angle, at most 45 degrees, and
    // avoids cancellation. Equal diagonal entries of 2 with 1 beside them give theta 0 and tangent
    // 1, and the diagonal becomes 1 and 3.
    const double tangent = 1 / (theta >= 0 ? theta + root : theta - root);
    const double cosine = 1 / std::sqrt(1 + tangent * tangent);
    const double sine = tangent * cosine;
    const auto turn = [&](double& u, double& v) {
        const double formerU = u;
        u = cosine * formerU - sine * v;
        v = cosine * v + sine * formerU;
    };

    a[p][p] -= tangent * a[p][q];
    a[q][q] += tangent * a[p][q];
    a[p][q] = a[q][p] = 0;
    // The indices 0, 1 and 2 add up to 3, so this is the one that is neither p nor q.
    const int other = 3 - p - q;
    turn(a[p][other], a[q][other]);
    a[other][p] = a[p][other];
    a[other][q] = a[q][other];
    for (int i = 0; i < 3; ++i) turn(vectors[p][i], vectors[q][i]);
}

/// Cyclic Jacobi iteration. Leaves the eigenvalues on the diagonal of `a` and returns the eigenvectors as rows.
std::optional<TensorD> PhJacobiEigen(TensorD& a) {
    constexpr int kMaxSweeps = 100;
    constexpr double kRelativeTolerance = 1e-12;
    const double diagonalSquares = a[0][0] * a[0][0] + a[1][1] * a[1][1] + a[2][2] * a[2][2];
    // The bracket is half the sum of all squared elements, which rotations preserve, so the
    // tolerance scales with the tensor.
    const double threshold = (squaresAboveDiagonal(a) + 0.5 * diagonalSquares) * kRelativeTolerance;

    TensorD vectors{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    for (int sweep = 0; sweep < kMaxSweeps; ++sweep) {
        // Clearing one element can refill another, hence the repeated sweeps. A NaN never passes
        // this test and ends in an empty result.
        if (squaresAboveDiagonal(a) < threshold) return vectors;
        clearOffDiagonal(a, vectors, 0, 1);
        clearOffDiagonal(a, vectors, 0, 2);
        clearOffDiagonal(a, vectors, 1, 2);
    }
    return std::nullopt;
}

}  // namespace

PhMassRecord PhMeshMassProperties(const PhSimpleTriangleMesh& mesh, float density) {
    VolumeIntegrals integrals;
    for (uint32_t i = 0; i < mesh.numTriangles; ++i) integrals.addFace(mesh.getTriangle(i));

    PhMassRecord record;
    TensorD& second = integrals.second;
    // The faces filled just the upper half, and the shift and both inertia tensors read the full
    // matrix.
    second[1][0] = second[0][1];
    second[2][0] = second[0][2];
    second[2][1] = second[1][2];
    TensorD secondAboutCenter = second;
    // With zero volume there is no centre to divide out, and both inertia tensors come out equal.
    for (int i = 0; i < 3 && integrals.volume != 0; ++i) {
        const double center = integrals.first[i] / integrals.volume;
        record.centerOfMass[i] = static_cast<float>(center);
        // The parallel axis shift: subtracts first[i] * first[j] / volume.
        for (int j = 0; j < 3; ++j) secondAboutCenter[i][j] -= center * integrals.first[j];
    }
    record.mass = density * integrals.volume;
    record.inertiaAboutOrigin = inertiaFromSecondMoments(second, density);
    record.inertiaAboutCenter = inertiaFromSecondMoments(secondAboutCenter, density);
    return record;
}

std::optional<PrincipalAxes> PhInertiaPrincipalAxes(const PhMat33& tensor) {
    TensorD matrix{widen(tensor.rows[0]), widen(tensor.rows[1]), widen(tensor.rows[2])};
    const std::optional<TensorD> vectors = PhJacobiEigen(matrix);
    if (!vectors) return std::nullopt;

    PrincipalAxes axes;
    for (int i = 0; i < 3; ++i) {
        axes.moments[i] = static_cast<float>(matrix[i][i]);
        // Row i of the eigenvectors becomes column i, matching moment i. The moments are not
        // sorted. The vectors start as the identity and are only rotated, so the axes stay
        // right-handed.
        for (int j = 0; j < 3; ++j) axes.rotation(j, i) = static_cast<float>((*vectors)[i][j]);
    }
    return axes;
}

}  // namespace ph
