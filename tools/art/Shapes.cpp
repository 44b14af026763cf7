/*
 * Turns one part of a model description into a list of triangles. BuildShape checks the requested
 * size first, then hands over to the builder for the shape that the part names. The solid shapes
 * all become a stack of rings, which Loft joins into walls and ends, so they depend on its rules
 * for the order of points and rings. Facets, a flat sheet, makes its triangles directly. Both ways
 * pass through AddTriangle, which lets builders collapse a ring to a point without a special case.
 */
#include "tools/art/Shapes.h"

#include <algorithm>

#include "base/Hash.h"
#include "base/math/Quaternion.h"
#include "base/math/XorshiftRandom.h"
#include "engine/mesh/Mesh.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

/// A closed outline that runs from +z toward +x, seen along its axis.
using Ring = std::vector<Vector3f>;

/// Leaves out what has no area, as at the tip of a cone. Small parts have small triangles.
void AddTriangle(std::vector<Triangle>& triangles, const Vector3f& a, const Vector3f& b, const Vector3f& c) {
    // Both sides of the test are lengths to the fourth power, so the outcome does not depend on
    // scale. A right triangle with legs of 0.001 has 1e-12 on the left against 4e-24 on the right,
    // and stays. Three equal points give 0 > 0 and are dropped.
    const float longest = std::max({SqrMagnitude(b - a), SqrMagnitude(c - b), SqrMagnitude(a - c)});
    if (SqrMagnitude(Cross(b - a, c - a)) > 1e-12f * longest * longest) triangles.push_back({a, b, c});
}

/// Skins a stack of rings and closes both ends.
std::vector<Triangle> Loft(const std::vector<Ring>& rings, bool closeEnds = true) {
    // Needs at least one ring, and the same number of points in all of them, since point i is
    // joined to point i of the next ring. Rings must be stacked along their axis, lowest first: in
    // the opposite order the faces would point inward.
    std::vector<Triangle> triangles;
    const size_t sides = rings.front().size();
    for (size_t level = 1; level < rings.size(); ++level) {
        const Ring &below = rings[level - 1], &above = rings[level];
        for (size_t i = 0; i < sides; ++i) {
            const size_t next = (i + 1) % sides;
            AddTriangle(triangles, below[i], below[next], above[next]);
            AddTriangle(triangles, below[i], above[next], above[i]);
        }
    }
    // Each end is a fan from point 0, which suits only a convex ring. The first ring is walked
    // backward so that its face looks down, away from the solid.
    for (size_t i = 2; closeEnds && i < sides; ++i) {
        AddTriangle(triangles, rings.front()[0], rings.front()[i], rings.front()[i - 1]);
        AddTriangle(triangles, rings.back()[0], rings.back()[i - 1], rings.back()[i]);
    }
    return triangles;
}

/// A regular polygon about `axis`. A flat side faces forward, so that every shape is its own mirror image.
Ring Circle(const Vector3f& center, const Vector3f& axis, float radius, int sides) {
    const Quaternionf tilt = FromToRotation(Vector3f::kYAxis, axis);
    Ring ring;
    for (int i = 0; i < sides; ++i) {
        // The half step puts the first and last points evenly on either side of +z. With 4 sides
        // the angles are 45, 135, 225 and 315 degrees, so the side between 315 and 45 faces +z.
        const float angle = 2 * kPi * (static_cast<float>(i) + 0.5f) / static_cast<float>(sides);
        ring.push_back(center + RotateVectorByQuat(tilt, Vector3f{std::sin(angle), 0, std::cos(angle)} * radius));
    }
    return ring;
}

// Callers rely on `minimum`: Lathe takes the first and last row, and Rod the second point, without
// checking again.
std::vector<std::vector<float>> ReadRows(const SourceNode& list, size_t columns, size_t minimum) {
    std::vector<std::vector<float>> rows;
    for (const SourceNode& item : list.Items()) rows.push_back(item.Numbers(columns));
    if (rows.size() < minimum) list.Fail("too few points");
    return rows;
}

// Stacks circles of a unit sphere from the south pole to the north, then stretches them by
// `radii`. 6 sides give 4 bands, with rings at 0, 45, 90, 135 and 180 degrees.
std::vector<Triangle> Ball(const Vector3f& radii, int sides) {
    const int bands = std::max(2, sides / 2 + 1);
    std::vector<Ring> rings;
    for (int band = 0; band <= bands; ++band) {
        const float angle = kPi * static_cast<float>(band) / static_cast<float>(bands);
        // In floats the sine of pi is not quite 0. An exact 0 makes the top ring a single point,
        // so AddTriangle drops its empty triangles.
        const float radius = band == bands ? 0 : std::sin(angle);
        Ring& ring = rings.emplace_back(Circle({0, -std::cos(angle), 0}, Vector3f::kYAxis, radius, sides));
        for (Vector3f& point : ring) point = Scale(point, radii);
    }
    return Loft(rings);
}

std::vector<Triangle> Box(const Vector3f& size, float taper) {
    const auto level = [&](float y, float scale) {
        const float x = size.x * scale / 2, z = size.z * scale / 2;
        // The corners follow the direction of a Ring, from +z past +x. A taper of 0 puts all four
        // on one point and gives a pyramid.
        return Ring{{x, y, z}, {x, y, -z}, {-x, y, -z}, {-x, y, z}};
    };
    return Loft({level(-size.y / 2, 1), level(size.y / 2, taper)});
}

std::vector<Triangle> Lathe(const SourceNode& outline, int sides) {
    const auto rows = ReadRows(outline, 2, 2);
    std::vector<Ring> rings;
    for (const auto& row : rows) rings.push_back(Circle({0, row[1], 0}, Vector3f::kYAxis, row[0], sides));
    // An outline that ends exactly where it began closes on itself, such as [2, 0], [3, 0], [3,
    // 1], [2, 1], [2, 0]. Its end rings coincide, and caps would lie as a disk across the hole.
    const bool isHoop = rows.front() == rows.back();
    return Loft(rings, !isHoop);
}

std::vector<Triangle> Rod(const SourceNode& path, int sides) {
    const auto rows = ReadRows(path, 4, 2);
    const auto point = [&](size_t i) { return Vector3f{rows[i][0], rows[i][1], rows[i][2]}; };

    // Each ring is the one before it turned by the bend between them, so the tube never twists.
    Vector3f axis = point(1) - point(0);
    // Spokes of length 1 about the origin. They keep that length while they turn, and the radius
    // is applied only to the copies, so a radius of 0 does not spoil the rings after it.
    Ring section = Circle({}, axis, 1, sides);
    std::vector<Ring> rings;
    for (size_t i = 0; i < rows.size(); ++i) {
        // An inner ring faces along the line between its neighbours, which halves the bend:
        // through (0, 0, 0), (0, 1, 0) and (1, 1, 0) the middle one faces (1, 1, 0). An end has
        // one neighbour and uses its own segment.
        const Vector3f direction = point(std::min(i + 1, rows.size() - 1)) - point(i == 0 ? 0 : i - 1);
        const Quaternionf bend = FromToRotation(axis, direction);
        axis = direction;
        Ring& ring = rings.emplace_back();
        for (Vector3f& spoke : section) {
            spoke = RotateVectorByQuat(bend, spoke);
            ring.push_back(point(i) + spoke * rows[i][3]);
        }
    }
    return Loft(rings);
}

// The outline has to run from +z toward +x like any Ring, because Loft takes the outward side from
// that order.
std::vector<Triangle> Plate(const SourceNode& outline, float thickness) {
    Ring bottom;
    for (const auto& row : ReadRows(outline, 2, 3)) bottom.push_back({row[0], -thickness / 2, row[1]});
    Ring top = bottom;
    for (Vector3f& point : top) point.y += thickness;
    return Loft({bottom, top});
}

std::vector<Triangle> Facets(float size, int cells) {
    // A corner's offset depends only on its place in the repeating grid, so opposite edges match.
    const auto corner = [=](int column, int row) {
        constexpr float kJitter = 0.3f;
        // The seed wraps but the position below does not. With 4 cells, column 4 gets the offsets
        // of column 0 and lies exactly `size` further on. Quads that share a corner also compute
        // the same point, so no gaps open.
        XorshiftRandom random(HashInteger(column % cells * cells + row % cells));
        const float x = static_cast<float>(column) + random.RangeFloat(-kJitter, kJitter);
        const float z = static_cast<float>(row) + random.RangeFloat(-kJitter, kJitter);
        return (Vector3f{x, 0, z} / static_cast<float>(cells) - Vector3f{0.5f, 0, 0.5f}) * size;
    };

    std::vector<Triangle> triangles;
    for (int row = 0; row < cells; ++row) {
        for (int column = 0; column < cells; ++column) {
            // Going along z before x makes the triangles face up.
            Ring quad{corner(column, row), corner(column, row + 1), corner(column + 1, row + 1),
                      corner(column + 1, row)};
            // Cut along the shorter diagonal.
            if (SqrMagnitude(quad[2] - quad[0]) > SqrMagnitude(quad[3] - quad[1])) {
                // Moving every corner up one place keeps the winding, while the cut from 0 to 2
                // now joins the former corners 1 and 3.
                std::ranges::rotate(quad, quad.begin() + 1);
            }
            AddTriangle(triangles, quad[0], quad[1], quad[2]);
            AddTriangle(triangles, quad[0], quad[2], quad[3]);
        }
    }
    return triangles;
}

}  // namespace

void RequireRoom(float triangles, const SourceNode& part, const char* key) {
    // Flat faces have less than two triangles to a corner.
    constexpr float kMost = 2 * Mesh::kMaxVertexCount;
    // Written as a negation so that NaN, which fails every comparison, is refused too.
    if (!(triangles <= kMost)) part[key].Fail(std::string("'") + key + "' makes too many triangles for one mesh");
}

std::vector<Triangle> BuildShape(const SourceNode& part) {
    const int sides = part.Integer("sides", part.Find("rod") ? 4 : 6);
    if (sides < 3) part.Fail("a shape needs at least 3 sides");
    const auto ball = part.Find("ball");
    // A ball has at most sides * sides triangles: with 6 sides, two bands of 12 and two of 6 at
    // the poles make 36. Multiplying as floats avoids integer overflow for a huge number.
    RequireRoom(static_cast<float>(sides) * static_cast<float>(ball ? sides : 1), part, "sides");

    if (ball) return Ball(ball->Vector(), sides);
    if (const auto box = part.Find("box")) return Box(box->Vector(), part.Number("taper", 1));
    if (const auto lathe = part.Find("lathe")) return Lathe(*lathe, sides);
    if (const auto rod = part.Find("rod")) return Rod(*rod, sides);
    if (const auto plate = part.Find("plate")) return Plate(*plate, part.Number("thickness", 0.5f));
    if (const auto facets = part.Find("facets")) {
        const std::vector<float> measures = facets->Numbers(2);
        // Two triangles to a cell, so 10 cells make 200. This comes before the rounding, so that a
        // number too large for an int is refused first.
        RequireRoom(2 * measures[1] * measures[1], part, "facets");
        return Facets(measures[0], RoundToInt(measures[1]));
    }
    // Nothing is returned here, so this relies on Fail not coming back.
    part.Fail("a part needs a shape: ball, box, lathe, rod, plate or facets");
}

}  // namespace vexil
