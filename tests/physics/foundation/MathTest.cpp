/*
 * Checks the math types against each other, against results known in closed form and against the
 * standard library. Random poses and directions cover the general case, while chosen inputs cover
 * parallel vectors, empty sets, NaN and infinity. The mass and normal tests share a box mesh whose
 * triangles face outward. They reverse it with a flag instead of building a second mesh.
 */
#include <vector>

#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/foundation/math/Frames.h"
#include "physics/foundation/math/MassProperties.h"
#include "physics/foundation/math/Pose.h"
#include "physics/foundation/math/Repeatable.h"
#include "physics/foundation/math/VertexNormals.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

/// A box as twelve outward triangles with 16-bit indices.
struct BoxMesh {
    static constexpr uint16_t kIndices[] = {0, 2, 1, 0, 3, 2, 4, 5, 6, 4, 6, 7, 0, 1, 5, 0, 5, 4,
                                            2, 3, 7, 2, 7, 6, 1, 2, 6, 1, 6, 5, 0, 4, 7, 0, 7, 3};

    // The view points at this box's corners, so the box must outlive it.
    PhSimpleTriangleMesh view(PhFlags<PhMeshFlag> flags = {}) const {
        return {
            8, 12, sizeof(PhVec3), 3 * sizeof(uint16_t), corners.data(), kIndices, flags | PhMeshFlag::k16BitIndices};
    }

    std::array<PhVec3, 8> corners;
};

PhMat33 narrow(const TensorD& tensor) {
    PhMat33 m;
    for (int i = 0; i < 9; ++i) m(i / 3, i % 3) = static_cast<float>(tensor[i / 3][i % 3]);
    return m;
}

TEST(Rotations, QuaternionsMatricesAndPosesAgree) {
    EXPECT_THAT(PhQuat::fromAxisAngle(kAxisZ, kPi / 2).rotate(kAxisX), IsNear(kAxisY));

    RandomGeometry random;
    for (int i = 0; i < 200; ++i) {
        const PhPose a{random.quaternion(), random.point()};
        const PhPose b{random.quaternion(), random.point()};
        const PhVec3 point = random.point();
        // A quaternion and its negative are the same rotation, so only the size of the dot product
        // counts.
        EXPECT_NEAR(std::fabs(dot(PhMat33(a.q).toQuat(), a.q)), 1, 1e-5f);
        EXPECT_THAT((a * b).transform(point), IsNear((a.toMatrix() * b.toMatrix()).transform(point)));
        EXPECT_THAT(a.inverseTimes(b).transform(point), IsNear(a.toMatrix().inverse().transform(b.transform(point))));
        EXPECT_THAT(a.toMatrix().inverseTimes(b.toMatrix()).transform(point),
                    IsNear((a.inverse() * b).transform(point)));
    }
}

TEST(Rotations, FramesBuiltFromVectorsAreRightHanded) {
    RandomGeometry random;
    for (int i = 0; i < 100; ++i) {
        const PhVec3 from = i < 3 ? PhVec3::unitAxis(i) : random.direction();
        const auto [first, second] = PhBuildPerpendicularAxes(from);
        EXPECT_THAT(cross(first, second), IsNear(from));

        // Tipped from the exact opposite by about 0.002 radians. There, as for equal and opposite
        // vectors, the cross product that would give the axis is almost or fully zero.
        const PhVec3 nearlyOpposite = (first * 0.002f - from).unit();
        for (const PhVec3& to : {random.direction(), from, -from, nearlyOpposite}) {
            const PhMat33 rotation = PhRotationBetweenVectors(from, to);
            EXPECT_THAT(rotation * from, IsNear(to));
            // Carrying one vector onto the other does not make a matrix a rotation, so its columns
            // are checked to be orthonormal as well.
            EXPECT_THAT(rotation.transposed() * rotation, IsNear(PhMat33(), 1e-3f));
        }
    }
}

TEST(FloatToInteger, RoundsAsNamedAndSaturates) {
    EXPECT_EQ(PhFloatFloor(-2.5f), -3);
    EXPECT_EQ(PhFloatCeil(-2.5f), -2);
    EXPECT_EQ(PhFloatTruncate(-2.5f), -2);
    // A plain cast of a value outside the range, or of NaN, is undefined in C++, so these results
    // have to be made on purpose.
    EXPECT_EQ(PhFloatCeil(1e20f), INT32_MAX);
    EXPECT_EQ(PhFloatFloor(-1e20f), INT32_MIN);
    EXPECT_EQ(PhFloatTruncate(NAN), 0);
}

TEST(MeshMass, OfACubeMatchesTheTextbook) {
    // The cube spans 0 to 1 and has density 2, hence mass 2. About its centre the inertia is 2 *
    // (1 + 1) / 12 = 1/3. Moving to the origin adds 2 * (0.25 + 0.25) to the diagonal, giving 4/3,
    // and the products become -2 * 0.5 * 0.5 = -0.5.
    const BoxMesh cube{PhBox{PhVec3(0.5f), PhVec3(0.5f)}.corners()};
    const PhMassRecord record = PhMeshMassProperties(cube.view(), 2);
    EXPECT_NEAR(record.mass, 2, 1e-9);
    EXPECT_THAT(record.centerOfMass, IsNear(PhVec3(0.5f)));
    EXPECT_THAT(narrow(record.inertiaAboutCenter), IsNear(PhMat33::fromDiagonal(PhVec3(1.0f / 3))));
    EXPECT_NEAR(record.inertiaAboutOrigin[0][0], 4.0 / 3, 1e-9);
    EXPECT_NEAR(record.inertiaAboutOrigin[0][1], -0.5, 1e-9);
    // Triangles that face inward enclose a negative volume, so the mass changes its sign.
    EXPECT_NEAR(PhMeshMassProperties(cube.view(PhMeshFlag::kFlipNormals), 2).mass, -2, 1e-9);
}

TEST(MeshMass, PrincipalAxesOfATurnedBoxGiveItsMomentsBack) {
    RandomGeometry random;
    for (int i = 0; i < 50; ++i) {
        // Sides of 1, 2 and 3 at density 2 give mass 12, and so the moments 4 + 9 = 13, 1 + 9 = 10
        // and 1 + 4 = 5. The axes may come in any order.
        const BoxMesh box{PhBox{random.point(), {0.5f, 1, 1.5f}, random.rotation()}.corners()};
        const PhMat33 tensor = narrow(PhMeshMassProperties(box.view(), 2).inertiaAboutCenter);
        const auto [moments, rotation] = PhInertiaPrincipalAxes(tensor).value();

        const auto near = [](float value) { return testing::FloatNear(value, 1e-3f); };
        EXPECT_THAT((std::array{moments.x, moments.y, moments.z}),
                    testing::UnorderedElementsAre(near(13), near(10), near(5)));
        EXPECT_THAT(rotateDiagonalTensor(rotation, moments), IsNear(tensor, 1e-3f));
        // A determinant of -1 would be a mirrored frame, which the check above cannot tell from a
        // rotation.
        EXPECT_NEAR(rotation.determinant(), 1, 1e-5f);
    }
    EXPECT_FALSE(PhInertiaPrincipalAxes(PhMat33::fromDiagonal(PhVec3(NAN))));

    // That of a grain: far less than any fixed limit.
    const PhMat33 tiny = rotateDiagonalTensor(random.rotation(), PhVec3(2, 3, 4) * 1e-15f);
    const auto grain = PhInertiaPrincipalAxes(tiny);
    ASSERT_TRUE(grain);
    // Turning a tensor keeps its trace, so the moments must add up to (2 + 3 + 4) * 1e-15.
    EXPECT_NEAR(grain->moments.x + grain->moments.y + grain->moments.z, 9e-15f, 1e-18f);
}

TEST(VertexNormals, WeighFacesByAngleNotByTriangleCount) {
    const BoxMesh box{PhBox{{}, PhVec3(1)}.corners()};
    std::array<PhVec3, 8> normals;
    ASSERT_TRUE(PhSmoothVertexNormals(box.view(PhMeshFlag::kFlipNormals), normals));
    // At a corner, a face may have one triangle with 90 degrees or two with 45. Weighing by angle
    // counts both the same, so the three faces balance and the normal lies along the diagonal.
    for (size_t i = 0; i < normals.size(); ++i) EXPECT_THAT(normals[i], IsNear(box.corners[i].unit()));

    PhSimpleTriangleMesh oneFace = box.view();
    oneFace.numTriangles = 1;
    ASSERT_TRUE(PhSmoothVertexNormals(oneFace, normals));
    EXPECT_THAT(normals[0], IsNear(kAxisZ));
    // The single triangle does not use vertex 7, which then gets the y axis instead of a zero
    // vector.
    EXPECT_THAT(normals[7], IsNear(kAxisY));
    // Seven places cannot hold the normals of eight vertices.
    EXPECT_FALSE(PhSmoothVertexNormals(oneFace, std::span(normals).first(7)));
}

TEST(BoundingSpheres, HoldEveryPointAndTheMinimalOneIsTight) {
    EXPECT_FALSE(PhBestBoundingSphere({}));

    RandomGeometry random;
    for (int trial = 0; trial < 50; ++trial) {
        // A regular tetrahedron on the unit sphere fixes the answer; the other points lie inside.
        const PhMat34 pose = random.pose();
        std::vector<PhVec3> points;
        // Points in this cube are at most 0.87 from the centre, inside the unit sphere.
        for (int i = 0; i < 40; ++i) points.push_back(pose.transform(random.vector(-0.5f, 0.5f)));
        for (const PhVec3& corner : {PhVec3(1, 1, 1), PhVec3(1, -1, -1), PhVec3(-1, 1, -1), PhVec3(-1, -1, 1)}) {
            // The size grows from 40 to 43 over the loop, so the corners land in slots with the
            // remainders 0, 1, 2 and 3 by 4. None can overwrite an earlier one, wherever the
            // random part puts it.
            points[random.below(10) * 4 + points.size() % 4] = pose.transform(corner.unit());
            points.push_back(pose.t);
        }

        const auto [best, method] = PhBestBoundingSphere(points).value();
        EXPECT_EQ(method, BoundingSphereMethod::kMinimal);
        EXPECT_THAT(best.center, IsNear(pose.t, 1e-3f));
        EXPECT_NEAR(best.radius, 1, 1e-3f);
        const PhSphere rough = PhApproximateSphere(points);
        for (const PhVec3& point : points) EXPECT_LE(distance(point, rough.center), rough.radius + 1e-5f);
    }
}

TEST(BoundingSpheres, MergeToTheSmallestSphereAroundBoth) {
    // Along x the spheres cover -1 to 1 and 3 to 9. The smallest sphere around both spans -1 to 9,
    // so its centre is at 4 and its radius is 5.
    const PhSphere merged = PhSphereEnclosingSpheres({{0, 0, 0}, 1}, {{6, 0, 0}, 3});
    EXPECT_THAT(merged.center, IsNear({4, 0, 0}));
    EXPECT_FLOAT_EQ(merged.radius, 5);
    // The second sphere ends at x = 3, inside the first, which reaches 5, so the first must come
    // back with its centre unchanged.
    EXPECT_EQ(PhSphereEnclosingSpheres({{1, 0, 0}, 4}, {{2, 0, 0}, 1}).center, kAxisX);
}

TEST(RepeatableMath, APowerIsAsExactAsAFloatAllows) {
    RandomGeometry random;
    for (int i = 0; i < 10'000; ++i) {
        const float share = random.between(0.01f, 1);
        // Drawing the logarithm spreads the exponents evenly over their magnitudes, from about
        // 0.00005 to 400.
        const float exponent = std::exp(random.between(-10, 6));
        ASSERT_FLOAT_EQ(powerOfShare(share, exponent), static_cast<float>(std::pow(double{share}, exponent)))
            << share << " " << exponent;
    }
    EXPECT_EQ(powerOfShare(0.3f, 0), 1);
    // A share of exactly 1 stays 1 under any power, while a smaller share vanishes at infinity.
    EXPECT_EQ(powerOfShare(1, INFINITY), 1);
    EXPECT_EQ(powerOfShare(0.3f, INFINITY), 0);
}

}  // namespace
}  // namespace ph::test
