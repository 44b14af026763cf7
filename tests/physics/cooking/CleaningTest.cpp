/*
 * Checks the steps that turn raw triangles into a mesh ready for cooking: merging vertices,
 * dropping empty triangles, parting edges with too many users, removing surfaces buried inside
 * solids, and building render vertices with normals and texture coordinates. The models are built
 * in code, and the result is compared with a list or count worked out separately.
 * dropBuriedSurfaces takes the CleanMesh that consolidate returns, so consolidate runs first. Its
 * faceRemap leads from the remaining triangles back to the source, and is empty when nothing was
 * dropped.
 */
#include <gmock/gmock.h>

#include <set>

#include "physics/cooking/cleaning/BuriedSurfaces.h"
#include "physics/cooking/cleaning/GeoMeshBuilder2.h"
#include "physics/cooking/cleaning/MeshCleaning.h"
#include "physics/cooking/cleaning/VertexReducer.h"
#include "physics/mesh/topology/Adjacencies.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using enum MeshBuilderOption;

TEST(VertexReducer, MergesOnlyWhatIsEqualBitForBit) {
    const PhVec3 vertices[] = {{1, 2, 3}, {0, 0, 0}, {1, 2, 3}, {-0.0f, 0, 0}};
    const auto reduced = VertexReducer<PhVec3>::reduce(vertices);
    EXPECT_EQ(reduced.unique.size(), 3u);
    // Vertices 0 and 2 agree in every bit and share number 2. 0.0f and -0.0f compare equal as
    // floats but differ in the sign bit, so they stay apart as 0 and 1.
    EXPECT_THAT(reduced.remap, ElementsAre(2, 0, 2, 1));
}

TEST(Consolidate, NumbersWhatIsLeftInTheOrderOfFirstUse) {
    // Triangle 0 repeats a corner, triangle 3 does so once the two copies of kAxisY are merged,
    // and triangle 2 has its corners on one line. Only 1 and 4 remain, which leaves vertices 0 and
    // 6 without a user.
    const IndexedMesh source{{PhVec3(9), kAxisX, kAxisY, kAxisZ, kAxisY, kAxisX * 2, kAxisX * 3},
                             {{3, 3, 1}, {3, 2, 1}, {1, 5, 6}, {2, 4, 1}, {4, 5, 1}}};
    const CleanMesh clean = consolidate(source).value();
    EXPECT_THAT(clean.mesh.vertices, ElementsAre(kAxisZ, kAxisY, kAxisX, kAxisX * 2));
    EXPECT_THAT(clean.mesh.triangles, ElementsAre(TriangleIndices{0, 1, 2}, TriangleIndices{1, 3, 2}));
    EXPECT_THAT(clean.faceRemap, ElementsAre(1, 4));
    EXPECT_TRUE(consolidate(clean.mesh)->faceRemap.empty());
}

TEST(SplitNonManifoldEdges, MovesSurplusTrianglesInPairsToVerticesThatStayApart) {
    // Two triangles stay on the edge, and each further pair, or the odd one left over, gets its
    // own copies of both ends. Nine blades make five groups, so four of them add 4 * 2 = 8
    // vertices.
    for (const auto& [count, addedVertices] : {std::pair{4u, 2u}, {9u, 8u}, {20u, 18u}}) {
        IndexedMesh fan{{PhVec3(1), {1, 2, 1}}};
        for (uint32_t blade = 0; blade < count; ++blade) {
            fan.vertices.emplace_back(static_cast<float>(blade), 0, 5);
            fan.triangles.push_back({0, 1, 2 + blade});
        }
        splitNonManifoldEdges(fan, *EdgeList::Build(fan.triangles));
        // consolidate merges vertices that are equal bit for bit, so this count holds only if the
        // copies lie at slightly different places. The distance check below bounds that shift.
        EXPECT_EQ(consolidate(fan)->mesh.vertices.size(), 2 + count + addedVertices);
        EXPECT_TRUE(Adjacencies::CreateDatabase(fan.triangles));
        EXPECT_LT(distance(fan.getTriangle(0).verts[0], PhVec3(1)), 1e-6f);
        EXPECT_EQ(fan.triangles.back()[0], 0u);
    }
}

IndexedMesh indexed(const MeshData& data) {
    return {{data.vertices.begin(), data.vertices.end()}, {data.triangles.begin(), data.triangles.end()}};
}

TEST(DropBuriedSurfaces, LeavesWhatCanBeTouchedOfAHeapOfBlocks) {
    RandomGeometry random;
    for (int heap = 0; heap < 200; ++heap) {
        const float fullness = random.between(0.2f, 1);
        std::set<std::array<int, 3>> blocks{{0, 0, 0}};
        for (int cell = 0; cell < 36; ++cell) {
            if (random.between(0, 1) < fullness) blocks.insert({cell % 4, cell / 4 % 3, cell / 12});
        }
        // Most corners of neighbouring blocks differ by rounding.
        const float size = random.between(0.1f, 2);
        MeshData model;
        std::set<uint32_t> outside;
        for (const auto& [x, y, z] : blocks) {
            const PhVec3 center(static_cast<float>(x), static_cast<float>(y), static_cast<float>(z));
            const size_t first = model.triangles.size();
            model.append(boxMesh(PhVec3(size / 2)).transformed({PhMat33(), center * size}));
            for (size_t triangle = first; triangle < model.triangles.size(); ++triangle) {
                // One step along the normal, in grid units, leads to the cell that the triangle
                // faces. The triangle belongs outside if that cell is empty, even when it is a
                // hollow closed in by other blocks.
                const PhVec3 beyond = center + model.triangle(triangle).unitNormal();
                if (!blocks.contains({static_cast<int>(std::lround(beyond.x)), static_cast<int>(std::lround(beyond.y)),
                                      static_cast<int>(std::lround(beyond.z))}))
                    outside.insert(static_cast<uint32_t>(triangle));
            }
        }
        // The turn has to wait until the outside set is known, because the step above needs
        // normals along the axes of the grid.
        const PhMat33 turn = random.rotation();
        for (PhVec3& vertex : model.vertices) vertex = turn * vertex;

        IndexedMesh mesh = indexed(model);
        // Neighbours compute a common corner from different centres. Without this call,
        // consolidate would keep corners that differ by rounding apart, and touching blocks would
        // not share them.
        joinCorners(mesh);
        CleanMesh clean = consolidate(mesh).value();
        dropBuriedSurfaces(clean);
        std::set<uint32_t> left;
        for (uint32_t triangle = 0; triangle < clean.mesh.triangles.size(); ++triangle)
            left.insert(clean.faceRemap.empty() ? triangle : clean.faceRemap[triangle]);
        ASSERT_EQ(left, outside) << heap;
    }
}

TEST(DropBuriedSurfaces, LeavesTheWallsOfTheRoomBelowAFloor) {
    // Each wall has two sides, and ends at the upper floor. Below it stands on another floor, or on nothing.
    MeshData upper = gridMesh(2);
    MeshData walls{{{1, 0, 0}, {1, 0, 1}, {1, 0, 2}, {1, -1, 0}, {1, -1, 1}, {1, -1, 2}},
                   {{0, 1, 4}, {0, 4, 3}, {1, 2, 5}, {1, 5, 4}, {0, 4, 1}, {0, 3, 4}, {1, 5, 2}, {1, 4, 5}}};
    upper.append(walls);
    MeshData house = upper;
    house.append(gridMesh(2).transformed({PhMat33(), {0, -1, 0}}));
    for (const MeshData* model : {&upper, &house}) {
        CleanMesh clean = consolidate(indexed(*model)).value();
        dropBuriedSurfaces(clean);
        EXPECT_EQ(clean.mesh.triangles.size(), model->triangles.size());
    }
}

TEST(DropBuriedSurfaces, LeavesARoomBetweenASlabItsWallsAndARoof) {
    // The floor, the ceiling and the walls' ends all have the same outline.
    MeshData house = boxMesh({3, 3, 1});
    house.append(boxMesh({2, 2, 1}));
    // Only the corners are kept, 0 to 7 of the outer box and 8 to 15 of the inner one. Each k
    // joins them into an outer side, an inner side and a strip at either end, so the tube has 4 *
    // 4 * 2 = 32 triangles.
    house.triangles.clear();
    for (uint32_t k = 0; k < 4; ++k) {
        const uint32_t next = (k + 1) % 4;
        for (const auto& [a, b, c, d] : {std::array{k, next, 4 + next, 4 + k},
                                         {8 + next, 8 + k, 12 + k, 12 + next},
                                         {next, k, 8 + k, 8 + next},
                                         {4 + k, 4 + next, 12 + next, 12 + k}}) {
            house.triangles.push_back({a, b, c});
            house.triangles.push_back({a, c, d});
        }
    }
    for (const float z : {-2.0f, 2.0f}) house.append(boxMesh({3, 3, 1}).transformed({PhMat33(), {0, 0, z}}));
    CleanMesh clean = consolidate(indexed(house)).value();
    dropBuriedSurfaces(clean);
    EXPECT_EQ(clean.mesh.triangles.size(), house.triangles.size());
}

TEST(DropBuriedSurfaces, LeavesTheTwoSidedWallOfADrumWithOneSidedLids) {
    constexpr uint32_t kSides = 8;
    MeshData drum;
    for (uint32_t k = 0; k < 2 * kSides; ++k) {
        const float angle = 2 * kPi * static_cast<float>(k / 2) / kSides;
        drum.vertices.emplace_back(std::cos(angle), k % 2, std::sin(angle));
    }
    for (uint32_t a = 0; a < 2 * kSides; a += 2) {
        const uint32_t b = (a + 2) % (2 * kSides);
        for (const TriangleIndices& wall :
             {TriangleIndices{a, b, a + 1}, {a, a + 1, b}, {b, b + 1, a + 1}, {b, a + 1, b + 1}})
            drum.triangles.push_back(wall);
        // The lids are fans around vertices 0 and 1. The two sides that touch these vertices would
        // give triangles with a repeated corner, which consolidate drops, and the final count
        // would not match.
        if (a == 0 || b == 0) continue;
        drum.triangles.push_back({0, a, b});
        drum.triangles.push_back({1, b + 1, a + 1});
    }
    CleanMesh clean = consolidate(indexed(drum)).value();
    dropBuriedSurfaces(clean);
    EXPECT_EQ(clean.mesh.triangles.size(), drum.triangles.size());
}

TEST(DropBuriedSurfaces, LeavesWhatSticksOutOfABlock) {
    // Both begin at an upright edge of the block.
    const MeshData beam{{{-1, -1, -1}, {-1, 1, -1}, {3, -1, 2}, {3, 1, 2}, {2, -1, 3}, {2, 1, 3}},
                        {{0, 1, 3}, {0, 3, 2}, {0, 5, 1}, {0, 4, 5}, {2, 3, 5}, {2, 5, 4}, {0, 2, 4}, {1, 5, 3}}};
    const MeshData sheet{{{-1, -1, -1}, {-1, 1, -1}, {3, -1, 2}, {3, 1, 2}}, {{0, 1, 3}, {0, 3, 2}}};
    for (const MeshData& part : {beam, withBothSides(withBothSides(sheet))}) {
        MeshData model = boxMesh(PhVec3(1));
        model.append(part);
        CleanMesh clean = consolidate(indexed(model)).value();
        dropBuriedSurfaces(clean);
        EXPECT_EQ(clean.mesh.triangles.size(), model.triangles.size());
    }
}

TEST(SplitNonManifoldEdges, TearsNeitherSideOfASheetOnWhichAWallStands) {
    MeshData sheet = gridMesh(4);
    for (size_t triangle = 0; triangle < 32; ++triangle) {
        const auto [a, b, c] = sheet.triangles[2 * triangle];
        // Source triangle k stands at 2k, since each one before it has gained a reversed partner.
        // Its corners are copied out before the insertion moves the array.
        sheet.triangles.insert(sheet.triangles.begin() + 2 * triangle + 1, {a, c, b});
    }
    const auto [left, right, top] = TriangleIndices{12, 13, static_cast<uint32_t>(sheet.vertices.size())};
    sheet.vertices.push_back(sheet.vertices[left] + kAxisY);
    sheet.triangles.insert(sheet.triangles.begin(), {left, right, top});
    sheet.triangles.push_back({left, top, right});
    IndexedMesh mesh = indexed(sheet);
    const EdgeList edges = splitNonManifoldEdges(mesh, *EdgeList::Build(mesh.triangles));
    // The sum below is 56 + 56 + 3 + 3 = 118, so the two sides of the sheet share no edge, not
    // even at the rim. An inner edge torn open would count twice and raise it.
    EXPECT_TRUE(edges.isManifold());
    // Each side has 56 edges, of which 16 are at its rim, and each side of the wall has three of its own.
    EXPECT_EQ(edges.getEdges().size(), 118u);
}

TEST(MeshBuilder, SmoothsNormalsWithinSmoothingGroups) {
    const MeshData box = boxMesh(PhVec3(1));
    const auto build = [&](uint32_t groups) {
        GeoMeshBuilder2 builder({.faceCount = 12,
                                 .positions = box.vertices,
                                 .options = {kVertexNormals, kWeightByAngle, kNormalInfo, kFaceNormals}});
        for (uint32_t face = 0; face < 12; ++face)
            builder.addFace({.index = face, .positions = box.triangles[face], .smoothingGroups = groups});
        return std::move(builder).build().value();
    };

    const MeshBuilderResult smooth = build(1);
    ASSERT_EQ(smooth.vertexCount, 8u);
    // A side of the box meets a corner with one angle of 90 degrees or two of 45. Weighting by
    // angle therefore counts its three sides equally, and the normal points straight away from the
    // centre.
    for (size_t vertex = 0; vertex < 8; ++vertex)
        EXPECT_LT(distance(smooth.vertexNormals[vertex], smooth.positions.values[vertex].unit()), 1e-6f);
    // There is one count for each vertex and one face number for each of the 12 * 3 corners. In
    // the flat box below, the last vertex has 1 face, number 11.
    EXPECT_EQ(smooth.normalInfo.size(), 8u + 36);

    const MeshBuilderResult flat = build(0);
    ASSERT_EQ(flat.vertexCount, 36u);
    EXPECT_LT(distance(flat.vertexNormals[flat.topology[5][1]], flat.faceNormals[5]), 1e-6f);
    EXPECT_THAT(std::span(flat.normalInfo).last(2), ElementsAre(1, 11));
}

TEST(MeshBuilder, GroupsFacesByMaterialAndSplitsVerticesAtSeams) {
    const MeshData floor = gridMesh(1);
    const PhVec3 texCoords[] = {{0, 0, 7}, {1, 0, 7}, {0, 0, 8}};
    GeoMeshBuilder2 builder({3, floor.vertices, texCoords, {}, {kIndexedPositions, kRelativeIndices}});
    EXPECT_FALSE(builder.addFace({0, {0, 1, 4}}));
    EXPECT_TRUE(builder.addFace({.index = 0, .positions = {0, 1, 2}, .texCoords = {{0, 0, 0}}, .material = 9}));
    EXPECT_TRUE(builder.addFace({.index = 1, .positions = {0, 2, 3}, .texCoords = {{0, 0, 0}}, .material = 5}));
    EXPECT_TRUE(builder.addFace(
        {.index = 2, .positions = {0, 1, 3}, .texCoords = {{2, 1, 1}}, .material = 5, .reversed = true}));
    EXPECT_FALSE(builder.addFace({3, {0, 1, 2}})) << "full";

    const MeshBuilderResult result = std::move(builder).build().value();
    // Material 5 is sorted before 9 although it was added later, so faces 1 and 2 precede face 0.
    // Relative indices start again at 0 for each material.
    EXPECT_THAT(result.faceRemap, ElementsAre(1, 2, 0));
    EXPECT_THAT(result.materials, ElementsAre(FieldsAre(5, 2, 5, 1), FieldsAre(9, 1, 3, 1)));
    EXPECT_THAT(result.topology,
                ElementsAre(TriangleIndices{0, 1, 2}, TriangleIndices{0, 3, 4}, TriangleIndices{0, 1, 2}));
    // Reversed face 2 runs through positions 0, 3, 1 with texture coordinates 2, 1, 1. Coordinates
    // 2 and 0 differ only in the third component, which is not kept, so position 0 reuses vertex
    // 0. Position 3 now has (1, 0) instead of (0, 0) and needs a second vertex, number 3.
    EXPECT_THAT(result.positions.indices, ElementsAre(0, 2, 3, 3, 1, 0, 1, 2));
    EXPECT_EQ(result.texCoords.values[3], kAxisX);
}

}  // namespace
}  // namespace ph::test
