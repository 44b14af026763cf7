#include "physics/dynamics/solver/blocks/SimLaneBodies.h"

#include <cstring>

namespace ph {
namespace {

constexpr DynInverseMass kImmovable;
/// How much of an impulse that would turn a body is met by its bearings. Were it all, a joint that holds the same axis
/// would make much of rounding errors.
constexpr float kHeldShare = 0.99f;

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
    const auto isHinged = [](const SimSolverSide& side) { return uint32_t{!side.body->hinge.isZero()}; };
    if (sides.largest(isHinged) != 0) holdHinges(sides, {momentX, momentY, momentZ});
    if (sides.largest([](const SimSolverSide& side) { return side.body->frozenTurns; }) != 0) freezeTurns(sides);
}

/// A turn about another axis than that of a body's hinge is held by the hinge.
void SimLaneBodies::holdHinges(const Lanes<SimSolverSide>& sides, const Vec3x4& moments) {
    const Vec3x4 axis = sides.gather([](const SimSolverSide& side) { return side.body->hinge; });
    const Vec3x4 local = rotation.x * axis.x + rotation.y * axis.y + rotation.z * axis.z;
    const Float4 inertia =
        local.x * local.x / moments.x + local.y * local.y / moments.y + local.z * local.z / moments.z;
    const Int4 isHinged = (dot(axis, axis) > 0) & (moments.x > 0) & (moments.y > 0) & (moments.z > 0);
    const Vec3x4 turn = axis * (kHeldShare / inertia);
    const auto hold = [&](Vec3x4& row, Float4 component) {
        row = select(isHinged, row * splat(1 - kHeldShare) + turn * component, row);
    };
    hold(inverseInertia.x, axis.x);
    hold(inverseInertia.y, axis.y);
    hold(inverseInertia.z, axis.z);
}

/// A turn about a frozen axis is held by the body's bearings, which also changes how it turns about the others.
void SimLaneBodies::freezeTurns(const Lanes<SimSolverSide>& sides) {
    constexpr Float4 Vec3x4::* kComponents[] = {&Vec3x4::x, &Vec3x4::y, &Vec3x4::z};
    Vec3x4* const rows[] = {&inverseInertia.x, &inverseInertia.y, &inverseInertia.z};
    for (int axis = 0; axis < 3; ++axis) {
        const Int4 isFrozen =
            sides.gather([axis](const SimSolverSide& side) { return (side.body->frozenTurns >> axis & 1) != 0; });
        const auto component = kComponents[axis];
        const Vec3x4 response = *rows[axis];
        const Float4 ease = response.*component;
        for (Vec3x4* row : rows) {
            const Vec3x4 held = response * (row->*component / ease * kHeldShare);
            *row = select(isFrozen & (ease > 0), *row - held, *row);
        }
    }
}

}  // namespace ph
