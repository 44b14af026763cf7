#pragma once

#include <array>
#include <vector>

#include "base/math/Vector3.h"

namespace vexil {

class SourceNode;

/// Refuses a part in which the number `key` asks for so many triangles that no mesh can hold them.
void RequireRoom(float triangles, const SourceNode& part, const char* key);

/// Cross(b - a, c - a) points out of the solid.
using Triangle = std::array<Vector3f, 3>;

/// The triangles of the one shape that a part of a model names, around the origin:
///   ball: [x, y, z]               radii
///   box: [x, y, z]                sizes; `taper` scales its top
///   lathe: [[radius, y], ...]     an outline from the bottom up, turned about y
///   rod: [[x, y, z, radius], ...] a bent tube; radius 0 makes a spike
///   plate: [[x, z], ...]          a convex outline, `thickness` thick
///   facets: [size, cells]         a square of level, uneven triangles that tiles without a seam
/// Round shapes have `sides` sides.
std::vector<Triangle> BuildShape(const SourceNode& part);

}  // namespace vexil
