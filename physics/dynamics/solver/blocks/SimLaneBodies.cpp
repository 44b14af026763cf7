#include "physics/dynamics/solver/blocks/SimLaneBodies.h"

#include <cstring>

namespace ph {
namespace {

constexpr DynInverseMass kImmovable;

/// rotation * diag(moments) * transpose(rotation), which is symmetric.
SimLaneMatrix rotateDiagonalTensor(const SimLaneMatrix& rotation, const Vec3x4& moments) {
    const auto scaled = [&](const Vec3x4& v) { return Vec3x4{v.x * moments.x, v.y * moments.y, v.z * moments.z}; };
    const Vec3x4 x = rotation * scaled(rotation.x);
    const Vec3x4 y = rotation * scaled(rotation.y);
    const Vec3x4 z = rotation * scaled(rotation.z);
    return {x, {x.y, y.y, y.z}, {x.z, y.z, z.z}};
}

/// Four consecutive floats of objects that consist of nothing else, beginning with number `first`.
template <class T>
inline std::array<Float4, 4> gatherFloats(const Lanes<T>& objects, size_t first) {
    return objects.gatherEach([first](const T& object) {
        Float4 values;
        std::memcpy(&values, reinterpret_cast<const std::byte*>(&object) + first * sizeof(float), sizeof(values));
        return values;
    });
}

}  // namespace

SimLaneBodies::SimLaneBodies(const Lanes<SimSolverSide>& sides) {
    static_assert(sizeof(PhMat34) == 3 * sizeof(Float4) && sizeof(DynInverseMass) == sizeof(Float4));

    const auto frames = sides.follow([](const SimSolverSide& side) -> auto& { return SimFrameOf(side.atom); });
    const auto [xx, xy, xz, yx] = gatherFloats(frames, 0);
    const auto [yy, yz, zx, zy] = gatherFloats(frames, 4);
    const auto [zz, x, y, z] = gatherFloats(frames, 8);
    rotation = {{xx, xy, xz}, {yx, yy, yz}, {zx, zy, zz}};
    position = {x, y, z};

    const auto inverseMasses = sides.follow(
        [](const SimSolverSide& side) -> auto& { return side.isPushed ? side.body->inverseMass : kImmovable; });
    const auto [mass, momentX, momentY, momentZ] = gatherFloats(inverseMasses, 0);
    inverseMass = mass;
    inverseInertia = rotateDiagonalTensor(rotation, {momentX, momentY, momentZ});
}

}  // namespace ph
