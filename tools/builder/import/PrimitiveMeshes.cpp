/*
 * Builds the primitive meshes from code and stores them as drafts in the asset library. Surfaces
 * are made by AddGrid, which asks a callback for a point at each grid corner and joins the corners
 * with triangles. AddSquare gives it flat points, and AddLathe those of an outline turned about
 * the y axis. The Make functions combine these into whole shapes, which go through
 * MeshData::StoreIn into the library.
 */
#include "tools/builder/import/PrimitiveMeshes.h"

#include <cmath>

#include "base/math/Scalar.h"
#include "tools/builder/AssetLibrary.h"
#include "tools/builder/import/MeshData.h"

namespace vexil {
namespace {

constexpr float kRadius = 0.5f;
// One side spans 15 degrees, and one ring of a hemisphere 11.25 degrees.
constexpr int kSides = 24;
constexpr int kRingsPerHemisphere = 8;

struct SurfacePoint {
    Vector3f position;
    Vector3f normal;
    Vector2f uv;
};

/// Adds `columns` by `rows` cells. Seen from the front, columns run to the right and rows upwards.
void AddGrid(MeshData& mesh, int columns, int rows, const auto& getPoint) {
    // Corners are numbered from behind the vertices already present, so that one mesh can take
    // several grids, such as the six faces of the cube.
    const size_t first = mesh.positions.size();
    for (int row = 0; row <= rows; ++row) {
        for (int column = 0; column <= columns; ++column) {
            const SurfacePoint point = getPoint(column, row);
            mesh.positions.push_back(point.position);
            mesh.normals.push_back(point.normal);
            mesh.uvs.push_back(point.uv);
        }
    }

    // Indices have 16 bits, so a mesh must stay within 65536 vertices. The largest here is the
    // capsule, with 18 rows of 25, or 450.
    const auto index = [&](int column, int row) { return static_cast<uint16_t>(first + row * (columns + 1) + column); };
    const auto addTriangle = [&](uint16_t a, uint16_t b, uint16_t c) {
        const Vector3f& origin = mesh.positions[a];
        // At a pole a whole row of corners falls on one point, and rows that repeat a ring
        // coincide, so some triangles shrink to nothing. They are dropped, while their vertices
        // stay.
        const bool hasArea = Magnitude(Cross(mesh.positions[b] - origin, mesh.positions[c] - origin)) > 1e-6f;
        if (hasArea) mesh.indices.insert(mesh.indices.end(), {a, b, c});
    };
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            // Going up first and then right makes the cross product of the edges point to the
            // front, as MeshData demands of its triangles.
            addTriangle(index(x, y), index(x, y + 1), index(x + 1, y + 1));
            addTriangle(index(x, y), index(x + 1, y + 1), index(x + 1, y));
        }
    }
}

void AddSquare(MeshData& mesh, const Vector3f& centre, const Vector3f& normal, const Vector3f& up, float side,
               int cells) {
    // With normal +y and up +z this gives +x, so the picture is not mirrored when seen from the
    // front.
    const Vector3f right = Cross(normal, up);
    AddGrid(mesh, cells, cells, [&](int column, int row) {
        const Vector2f uv{float(column) / float(cells), float(row) / float(cells)};
        // For side 10, uv 0 lands 5 before the centre and uv 1 lands 5 beyond it.
        return SurfacePoint{centre + (right * (uv.x - 0.5f) + up * (uv.y - 0.5f)) * side, normal, uv};
    });
}

/// A point of an outline that is turned about y. `latitude` is the tilt of its normal, in radians.
struct OutlinePoint {
    float radius;
    float y;
    float latitude;
    float v;
};

/// The outline runs from the bottom up.
void AddLathe(MeshData& mesh, const std::vector<OutlinePoint>& outline) {
    // The first and last columns share their places but have u 0 and 1, so the picture closes
    // without running backwards through the last side.
    AddGrid(mesh, kSides, static_cast<int>(outline.size()) - 1, [&](int column, int row) {
        const OutlinePoint& point = outline[static_cast<size_t>(row)];
        const float u = float(column) / kSides;
        const Vector3f outwards{std::cos(2 * kPi * u), 0, std::sin(2 * kPi * u)};
        return SurfacePoint{outwards * point.radius + Vector3f::kYAxis * point.y,
                            outwards * std::cos(point.latitude) + Vector3f::kYAxis * std::sin(point.latitude),
                            {u, point.v}};
    });
}

MeshData MakeCube() {
    MeshData mesh;
    for (const Vector3f& axis : {Vector3f::kXAxis, Vector3f::kYAxis, Vector3f::kZAxis}) {
        // Up must not be parallel to the normal, or the cross product in AddSquare would vanish.
        const Vector3f up = axis == Vector3f::kYAxis ? Vector3f::kZAxis : Vector3f::kYAxis;
        for (const Vector3f& normal : {axis, -axis}) AddSquare(mesh, normal * 0.5f, normal, up, 1, 1);
    }
    return mesh;
}

MeshData MakePlane(float side, int cells) {
    MeshData mesh;
    AddSquare(mesh, Vector3f::kZero, Vector3f::kYAxis, Vector3f::kZAxis, side, cells);
    return mesh;
}

/// Two hemispheres whose centres lie `gap` apart. A picture's rows follow the latitude, as those of a world map do.
MeshData MakeCapsule(float gap) {
    std::vector<OutlinePoint> outline;
    // Both halves bring their own equator. With a gap the two rings span the straight wall;
    // without one they coincide and the cells between them are dropped.
    for (const int half : {-1, 1}) {
        for (int ring = 0; ring <= kRingsPerHemisphere; ++ring) {
            const float latitude = kPi / 2 * (float(ring) / kRingsPerHemisphere - float(half < 0));
            // With gap 1 the poles get v 0 and 1, and the equators 0.25 and 0.75.
            const float v = 0.5f + (kRadius * latitude / (kPi / 2) + float(half) * gap / 2) / (2 * kRadius + gap);
            outline.push_back(
                {kRadius * std::cos(latitude), kRadius * std::sin(latitude) + float(half) * gap / 2, latitude, v});
        }
    }
    MeshData mesh;
    AddLathe(mesh, outline);
    return mesh;
}

MeshData MakeCylinder() {
    constexpr float kUp = kPi / 2;
    MeshData mesh;
    // Each rim stands twice, once with the normal of the end and once with that of the wall, which
    // keeps the edge sharp.
    AddLathe(mesh, {{0, -1, -kUp, 0},
                    {kRadius, -1, -kUp, 0},
                    {kRadius, -1, 0, 0},
                    {kRadius, 1, 0, 1},
                    {kRadius, 1, kUp, 1},
                    {0, 1, kUp, 1}});
    // Coins, clocks and wheels show the whole picture on both ends, as a cube does on its sides.
    for (size_t i = 0; i < mesh.uvs.size(); ++i) {
        const Vector3f& position = mesh.positions[i];
        // Wall normals have y 0 and keep their uv. On the bottom x is mirrored, so that the
        // picture reads rightly from below: the rim at x 0.5 gets u 1 on top and u 0 beneath.
        if (mesh.normals[i].y != 0) mesh.uvs[i] = {0.5f + position.x * mesh.normals[i].y, 0.5f + position.z};
    }
    return mesh;
}

}  // namespace

void AddPrimitiveMeshes(AssetLibrary& assets) {
    const std::pair<const char*, MeshData> meshes[] = {{"Cube", MakeCube()},
                                                       {"New-Sphere", MakeCapsule(0)},
                                                       {"New-Capsule", MakeCapsule(1)},
                                                       {"New-Cylinder", MakeCylinder()},
                                                       {"New-Plane", MakePlane(10, 10)}};
    for (const auto& [name, mesh] : meshes) mesh.StoreIn(assets.Add(ClassID::kMesh, name, __FILE__));
}

void AddQuadMesh(AssetLibrary& assets) {
    MeshData quad = MakePlane(1, 1);
    // One colour per vertex, here four.
    quad.colors.assign(quad.positions.size(), ColorRGBA32::kWhite);
    quad.StoreIn(assets.Add(ClassID::kMesh, "Quad", __FILE__));
}

}  // namespace vexil
