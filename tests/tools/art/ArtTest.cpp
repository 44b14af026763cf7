/*
 * Tests the tools that turn written descriptions into models, pictures, fonts and sounds. Most
 * tests write a short source as text, run it through the tool and measure the result by a quantity
 * that can be worked out by hand, such as a volume, a pixel's colour or the number of cycles in a
 * second. That leaves the tools free to order their vertices or samples as they like. Mistakes in
 * a source are expected as a SourceError, and the tests look for a part of its message.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <ctime>
#include <numeric>
#include <span>
#include <string_view>

#include "base/math/AABB.h"
#include "base/math/Matrix4x4.h"
#include "base/text/Strings.h"
#include "tests/base/MathMatchers.h"
#include "tests/base/TemporaryFolder.h"
#include "tools/art/FontBaker.h"
#include "tools/art/Model.h"
#include "tools/art/Picture.h"
#include "tools/art/Sound.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

// The file name matters, since the tests of mistakes look for it in the messages. The palette is
// the same for all models here and has no "blue", which one of those tests relies on.
Model ParseModel(const std::string& text) {
    return BuildModel(SourceNode::Parse(text, "model.yaml"),
                      SourceNode::Parse("{red: '#ff0000', lime: '#00ff00', sky: '#0000ff'}", "palette.yaml"));
}

/// By the divergence theorem: right only for a closed surface whose faces all look outward.
float Volume(const Model& model) {
    // Each three vertices form a triangle, and the triple product is six times the signed volume
    // between it and the origin. Over a closed surface the parts outside the shape cancel. A face
    // that looks inward counts with the wrong sign and spoils the sum.
    float volume = 0;
    for (size_t i = 0; i < model.vertices.size(); i += 3) {
        volume +=
            Dot(model.vertices[i].position, Cross(model.vertices[i + 1].position, model.vertices[i + 2].position));
    }
    return volume / 6;
}

TEST(Model, ShapesAreClosedAndFaceOutward) {
    // The volumes follow from geometry. The tapered box has ends of 9 and 2.25 and a height of 2:
    // 2 / 3 * (9 + 4.5 + 2.25) = 10.5. A rod with four sides and radius 1 has a section of 2, and
    // at length 5 a volume of 10. In the bent rod the ring at the bend leans by 45 degrees, so
    // each leg of 4 narrows from a section of pi to pi * sqrt(0.5). Negative sizes and reversed
    // outlines turn faces over, which the builder has to undo.
    const std::pair<std::string, float> cases[] = {
        {"box: [1, 2, 3], turn: [10, 20, 30]", 6},
        {"box: 1, mirror: true, ring: 3, row: [2, 5, 0, 0]", 12},
        {"box: 1, size: [-1, 1, 1], mirror: true", 2},
        {"box: 1, size: [3, -1, 1]", 3},
        {"box: [3, 2, 3], taper: 0.5", 10.5f},
        {"lathe: [[0, 3], [1, 0]], sides: 128", kPi},
        {"ball: 1, sides: 128", 4 * kPi / 3},
        {"lathe: [[1, 0], [0, 3]], sides: 128", kPi},
        {"rod: [[0, 0, 0, 1], [0, -3, 4, 1]], sides: 4", 10},
        {"rod: [[0, 0, 0, 1], [0, 3, 0, 0]], sides: 4", 2},
        {"rod: [[0, 0, 0, 1], [0, 4, 0, 1], [4, 4, 0, 1]], sides: 128", 4 * kPi * (1 + std::sqrt(0.5f))},
        {"plate: [[0, 0], [2, 0], [0, 2]], thickness: 1", 2},
        {"plate: [[0, 0], [0, 2], [2, 0]], thickness: 1", 2},
        {"lathe: [[0.01, 0], [0.01, 0.02]], sides: 128, size: 100", 2 * kPi},
        {"facets: [3, 2]", 12},  // A sheet counts as the pyramid between it and the origin.
        {"facets: [3, 2], size: [-1, 1, 1]", 12},
        {"facets: [3, 2], row: [2, 0, 3, 0]", 12 + 21},
    };
    for (const auto& [shape, volume] : cases) {
        // The part stands away from the origin on purpose. A closed shape keeps its volume there,
        // while a missing or reversed face adds an amount that depends on the place. For the open
        // sheet that amount is the result: side 3 at height 4 gives 9 * 4 / 3 = 12, and its copy
        // at height 7 gives 21.
        EXPECT_NEAR(Volume(ParseModel("parts: [{color: red, at: [3, 4, 5], " + shape + "}]")), volume, 0.02f) << shape;
    }
    // If its corners came apart, it would depend on the place.
    const std::string rock = "parts: [{color: red, ball: 3, rough: 0.5, at: ";
    EXPECT_NEAR(Volume(ParseModel(rock + "[90, 50, 0]}]")), Volume(ParseModel(rock + "0}]")), 0.1f);
    // A smooth ball of radius 3 has a volume of about 113. The rough one must differ clearly, or
    // the comparison above would pass with no roughness at all.
    EXPECT_GT(std::abs(Volume(ParseModel(rock + "0}]")) - Volume(ParseModel("parts: [{color: red, ball: 3}]"))), 1);
    // A ring is open where it ends in its beginning: two lids there would hide its hole.
    const Model ring = ParseModel("parts: [{color: red, sides: 6, lathe: [[2, 0], [3, 0], [3, 1], [2, 1], [2, 0]]}]");
    // Six sides, four edges in the outline, two triangles for each and three corners for each
    // triangle make 144. Lids would add to that.
    EXPECT_EQ(ring.vertices.size(), 6u * 4 * 2 * 3);
}

MinMaxBox GetBounds(const Model& model) {
    MinMaxBox bounds;
    for (const Model::Vertex& vertex : model.vertices) bounds.Encapsulate(vertex.position);
    return bounds;
}

TEST(Model, RoundShapesTurnASideForwardAndARingGoesAllTheWayRound) {
    const float slant = std::sqrt(0.5f);
    // With six sides, the corners are at 0, 60 and 120 degrees and so on. The shape then reaches 1
    // along x but only sqrt(0.75) along z, where a flat side looks forward. With four sides the
    // corners lie on the diagonals, at sqrt(0.5) on both axes. The last case sets four flat boxes
    // at a distance of 5 around the y axis, so both x and z reach 5.
    const std::pair<std::string, Vector3f> cases[] = {
        {"lathe: [[1, 0], [1, 1]]", {1, 1, std::sqrt(0.75f)}},
        {"lathe: [[1, 0], [1, 1]], sides: 4", {slant, 1, slant}},
        {"rod: [[0, 0, 0, 1], [0, 1, 0, 1]]", {slant, 1, slant}},
        {"box: [2, 2, 0], at: [0, 0, 5], ring: 4", {5, 1, 5}},
    };
    for (const auto& [shape, corner] : cases) {
        const MinMaxBox bounds = GetBounds(ParseModel("parts: [{color: red, " + shape + "}]"));
        EXPECT_TRUE(IsNear(bounds.m_Max, corner)) << shape;
        // The shapes are symmetric in x and z but not in y, so the lower bound in y is compared
        // with itself and thus left open.
        EXPECT_TRUE(IsNear(bounds.m_Min, {-corner.x, bounds.m_Min.y, -corner.z})) << shape;
    }
}

TEST(Model, ARightLimbBringsItsLeftOneAndEveryClipPosesBoth) {
    // The source names only right limbs. Places are given in the space of the model, not of the
    // parent: the leg at (2, 1, 0) under a body at (0, 3, 0) is 2 below it. The foot has no clip
    // of its own and only has to be mirrored with the leg.
    const Model model = ParseModel(R"(
        bones:
          Body: {at: [0, 3, 0]}
          LegR: {parent: Body, at: [2, 1, 0], turn: [0, 30, 0]}
          FootR: {parent: LegR, at: [2, 0, 1]}
        parts: [{bone: LegR, color: red, box: 1, at: [2, 1, 0]}]
        clips:
          Walk:
            length: 1
            loop: true
            bones: {LegR: {move: [[1, 0, 5], [1, 0, 2], [1, 0, -5], [1, 0, -2]], alternate: true}}
          Idle: {length: 1, bones: {}}
          Kick: {length: 1, bones: {LegR: {turn: [[10, 20, 30]]}}})");

    const int left = model.FindBone("LegL");
    EXPECT_EQ(model.GetBonePath(left), "Body/LegL");
    EXPECT_TRUE(IsNear(model.GetRestMatrix(left).GetPosition(), {-2, 1, 0}));
    EXPECT_TRUE(IsNear(model.GetRestMatrix(model.FindBone("FootL")).GetPosition(), {-2, 0, 1}));
    // A box is 36 vertices: six faces of two triangles each. The one part given for the right leg
    // must appear again for the left one.
    EXPECT_EQ(std::ranges::count(model.vertices, left, &Model::Vertex::bone), 36);
    for (const Model::Vertex& vertex : model.vertices) EXPECT_EQ(vertex.bone == left, vertex.position.x < 0);
    // The left leg rests at (-2, -2, 0) from the body. The move (1, 0, 5) is mirrored to (-1, 0,
    // 5), which gives (-3, -2, 5). Because the limbs alternate, the left one starts half a loop
    // later, with the third key. The first key is repeated at the end to close the loop, so four
    // keys become five.
    EXPECT_EQ(model.clips[0].tracks[1].positions,
              (std::vector<Vector3f>{{-3, -2, -5}, {-3, -2, -2}, {-3, -2, 5}, {-3, -2, 2}, {-3, -2, -5}}));
    // This clip names no bone. The leg still gets its rest pose in it, because another clip moves
    // the leg and something has to bring it back.
    EXPECT_EQ(model.clips[1].tracks[1].positions, (std::vector<Vector3f>{{-2, -2, 0}, {-2, -2, 0}}));
    EXPECT_EQ(model.clips[1].tracks[1].rotations, std::vector(2, model.bones[left].rotation));

    const std::vector<Model::Track>& kick = model.clips[2].tracks;
    EXPECT_EQ(kick[0].rotations.size(), 2u) << "a curve of one key would do nothing";
    // A mirrored rotation does to a mirrored vector what the rotation does to the vector itself.
    // Comparing the results this way needs no knowledge of how the angles are combined.
    const Vector3f toe = RotateVectorByQuat(kick[0].rotations[0], {1, 2, 3});
    EXPECT_TRUE(IsNear(RotateVectorByQuat(kick[1].rotations[0], {-1, 2, 3}), {-toe.x, toe.y, toe.z}));
}

// Without words of its own the left arm would mirror the right one, rest at x = -2 and stay
// unturned. Both orders of the two names are tried, since a mirrored copy made later could
// overwrite what the left arm had already been given.
TEST(Model, ALeftLimbThatHasWordsOfItsOwnFollowsThem) {
    for (const std::string clip :
         {"ArmL: {turn: [0, 0, 90]}, ArmR: {turn: [0, 0, 0]}", "ArmR: {turn: [0, 0, 0]}, ArmL: {turn: [0, 0, 90]}"}) {
        const Model model = ParseModel(
            "bones: {ArmR: {at: [2, 1, 0]}, ArmL: {at: [-5, 1, 0]}}\n"
            "parts: [{color: red, box: 1}]\n"
            "clips: {Wave: {length: 1, bones: {" +
            clip + "}}}");
        EXPECT_EQ(model.bones.size(), 2u);
        EXPECT_EQ(model.bones[1].position, (Vector3f{-5, 1, 0}));
        EXPECT_EQ(model.clips[0].tracks[0].rotations[0], Quaternionf()) << clip;
        // A quarter turn about z takes the x axis to the y axis.
        EXPECT_TRUE(IsNear(RotateVectorByQuat(model.clips[0].tracks[1].rotations[0], Vector3f::kXAxis), {0, 1, 0}))
            << clip;
    }
}

TEST(Model, AWheelTurnsOnAndItsLampIsLitFromEverySide) {
    const Model model = ParseModel(R"(
        bones: {Wheel: {at: [0, 0, 0]}}
        parts: [{color: red, box: 1, glow: true}]
        clips: {Spin: {length: 1, loop: true, bones: {Wheel: {turn: [[0, 0, 0], [0, 0, 120], [0, 0, 240]]}}}})");
    const std::vector<Quaternionf>& turns = model.clips[0].tracks[0].rotations;
    ASSERT_EQ(turns.size(), 4u);
    // A quaternion and its negative are the same rotation, but blending from one to the other goes
    // by the sign of their product. Keys 120 degrees apart have a product of 0.5. From 240 back to
    // 0 the plain values give -0.5, so the closing key must be negated or the wheel would spin
    // backwards there.
    for (size_t i = 1; i < turns.size(); ++i) EXPECT_GT(Dot(turns[i - 1], turns[i]), 0) << "the short way to " << i;
    // With one normal for all faces, the lamp has the same brightness on each of them.
    for (const Model::Vertex& vertex : model.vertices) EXPECT_EQ(vertex.normal, Vector3f::kYAxis);
}

TEST(Model, EachFaceTakesAShadeBetweenNeighboursInItsList) {
    const Model model = ParseModel("parts: [{color: [red, lime, '#0000ff'], ball: 1, sides: 16}]");
    float red = 0, blue = 0;
    for (const Model::Vertex& vertex : model.vertices) {
        // A shade lies between two neighbours in the list. Red and blue are not neighbours, so a
        // face that has some of both would be wrong. The sum may miss 255 by what rounding takes
        // away.
        ASSERT_EQ(std::min(vertex.color.r, vertex.color.b), 0);
        ASSERT_NEAR(vertex.color.r + vertex.color.g + vertex.color.b, 255, 2);
        red += vertex.color.r;
        blue += vertex.color.b;
    }
    // On the way from one to the next, each of the two ends has a quarter.
    for (const float sum : {red, blue}) EXPECT_NEAR(sum / model.vertices.size(), 64, 20);
}

TEST(Model, PartsAreScatteredOverTheirFieldEachInItsOwnWay) {
    const std::string stones = "{color: red, box: 0.01, scatter: [50, 8, 2]}";
    // The same part is written twice. If scattering depended on the text of a part alone, the
    // second would fall exactly onto the first. The field is 8 by 2 around the origin, so the
    // stones stay within 4 and 1, apart from their own small size. With 50 of them some come close
    // to the edge, which gives the lower limits.
    const Model model = ParseModel("parts: [" + stones + ", " + stones + "]");
    const MinMaxBox field = GetBounds(model);
    EXPECT_THAT(field.m_Max.x, testing::AllOf(testing::Gt(3), testing::Lt(4.1f)));
    EXPECT_THAT(field.m_Max.z, testing::AllOf(testing::Gt(0.7f), testing::Lt(1.1f)));
    EXPECT_FALSE(IsNear(model.vertices.front().position, model.vertices[model.vertices.size() / 2].position));
    // Neighbours differ in size and in where they look.
    const Model::Vertex *stone = model.vertices.data(), *next = stone + 36;
    // The stones have 36 vertices each, so the same edge can be compared in both. Its length tells
    // the size whatever the turn, and the normal of the same face tells the turn whatever the
    // size.
    EXPECT_GT(
        std::abs(Magnitude(stone[1].position - stone->position) / Magnitude(next[1].position - next->position) - 1),
        0.01f);
    EXPECT_FALSE(IsNear(stone->normal, next->normal));
}

TEST(Model, AHalfTurnGoesTheWayOfItsAngles) {
    // At 180 degrees both ways round are equally short, and the product of the quaternions is
    // about 0, so rounding would choose the direction. The angles have to decide. The later cases
    // check that this still holds after an earlier key has been negated: from 0 to 200 the short
    // way runs backwards, and the step from 200 to 380 must still pass 290.
    for (const auto& [turns, degreesHalfWay] : {std::pair{"[0, 0, 0], [0, 180, 0]", 90},
                                                {"[0, 180, 0], [0, 0, 0]", 90},
                                                {"[0, 0, 0], [0, -180, 0]", -90},
                                                {"[0, 0, 0], [0, 180, 0], [0, 360, 0]", 270},
                                                {"[0, 0, 0], [0, 200, 0], [0, 300, 0]", 250},
                                                {"[0, 0, 0], [0, 200, 0], [0, 380, 0]", 290}}) {
        const Model model = ParseModel(std::string("bones: {Door: {at: [0, 0, 0]}}\nparts: [{color: red, box: 1}]\n") +
                                       "clips: {Open: {length: 1, bones: {Door: {turn: [" + turns + "]}}}}");
        const std::vector<Quaternionf>& keys = model.clips[0].tracks[0].rotations;
        // The normalized sum of two quaternions is the rotation halfway between them. The last two
        // keys are used, as the earlier ones only prepare the case.
        const Quaternionf halfWay = NormalizeQuaternion(keys[keys.size() - 2] + keys.back());
        const float angle = degreesHalfWay * Deg2Rad(1);
        EXPECT_TRUE(IsNear(RotateVectorByQuat(halfWay, Vector3f::kZAxis), {std::sin(angle), 0, std::cos(angle)}))
            << turns;
    }
}

TEST(Model, AMistakeIsReportedWithItsLine) {
    // The limits on copies and sides must hold for products too: 9000 in a ring and 9000 scattered
    // are each allowed alone, but together make 81 million. Turns of 9 and 369 degrees are the
    // same rotation, so a curve through them would stand still, which is reported rather than
    // played.
    for (const auto& [part, message] : {std::pair{"box: 1, color: blue", "model.yaml:2: the palette has no colour"},
                                        {"box: 1, color: red, colour: red", "model.yaml:2: unknown key 'colour'"},
                                        {"box: [1, 2], color: red", "model.yaml:2: expected 3 numbers"},
                                        {"box: 1, color: red, bone: Tail", "model.yaml:2: no bone 'Tail'"},
                                        {"box: 1, color: red}\nclips:\n  Nod: {length: 1, bones: {}, events: {Yes: 2}",
                                         "model.yaml:4: the event is not within the clip"},
                                        {"color: red, at: 0", "model.yaml:2: a part needs a shape"},
                                        {"box: 1, color: red, ring: 1000000000", "model.yaml:2: 'ring' makes too"},
                                        {"box: 1, color: red, ring: 9e3, scatter: [9e3, 1, 1]", "'scatter' makes too"},
                                        {"ball: 1, color: red,\n sides: 1000000", "model.yaml:3: 'sides' makes"},
                                        {"facets: [1, 1000000], color: red", "model.yaml:2: 'facets' makes too"},
                                        {"box: 1, color: red}\nclip: {", "model.yaml:3: unknown key 'clip'"},
                                        {"box: 1, color: red}\nbones: {Fan: {size: 2}", "model.yaml:3: unknown key"},
                                        {"box: 1, color: red}\nclips: {Spin: {length: 1, bones: {}, loops: true}",
                                         "model.yaml:3: unknown key 'loops'"},
                                        {"box: 1, color: red}\nbones: {Fan: {at: [0, 0, 0]}}\nclips:\n"
                                         "  Spin: {length: 1, bones: {Fan: {trun: [0, 9, 0]}}",
                                         "model.yaml:5: unknown key 'trun'"},
                                        {"box: 1, color: red}\nbones: {Fan: {at: [0, 0, 0]}}\nclips:\n"
                                         "  Spin: {length: 1, bones: {Fan: {turn: [[0, 9, 0], [0, 369, 0]]}}",
                                         "model.yaml:5: nothing moves between"},
                                        {"box: 1, color: red}\nbones: {Fan: {at: [0, 0, 0]}}\nclips:\n"
                                         "  Spin: {length: 1, bones: {Fan: {turn: [0, 360, 0]}}",
                                         "model.yaml:5: nothing moves between"}}) {
        const std::string text = std::string("parts:\n- {") + part + "}";
        EXPECT_THAT([&] { ParseModel(text); }, ThrowsMessage<SourceError>(HasSubstr(message)));
    }
}

TEST(Picture, ASymbolIsDrawnAloneWithStraightAlphaAndTheBottomRowFirst) {
    using namespace std::string_view_literals;
    const TemporaryFolder folder;
    // The literal must be a string view, since the bytes contain zeros at which a plain C string
    // would end. The apostrophe in the name checks that a reference is not cut off at a quote of
    // the other kind.
    folder.Write("Lena's.gif", "GIF89a\1\0\1\0\x80\0\0\0\0\0\0\0\0!\xF9\4\1\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"sv);
    const std::string file = folder.Write("sheet.svg", R"(<svg xmlns="http://www.w3.org/2000/svg">
        <rect id="top" width="3" height="1" fill="#f00" opacity=".5"/>
        <symbol class="drawn elsewhere" viewBox='0,0,8.7,9' id='Other'><rect width="9" height="9"/></symbol>
        <!-- <symbol id="Bar" viewBox="0 0 9 9"><image href="deleted.png"/></symbol> -->
        <symbol id="Bar" viewBox="0 0 3 4"><image href="Lena's.gif"/><use href="#top"/></symbol></svg>)");

    const auto pictures = RasterizeSvg(file);
    // The symbol inside the comment must not be drawn, although it has the same name as a real one
    // and refers to a file that does not exist.
    ASSERT_EQ(pictures.size(), 2u);
    EXPECT_EQ(pictures[0].first, "Other");
    // A width of 8.7 is rounded up, so that nothing is cut off: 9 * 9 = 81.
    EXPECT_EQ(pictures[0].second.pixels.size(), 81u);
    const auto& [name, bar] = pictures[1];
    EXPECT_EQ(name, "Bar");
    ASSERT_EQ(bar.pixels.size(), 12u);
    // The bar lies at the top, which is row 3 of 4 because rows count from below. At half opacity
    // the red stays 255 and only the alpha falls; premultiplied, it would be 128. The pixel below
    // is clear but has taken the colour of its neighbour.
    EXPECT_EQ(bar.At(2, 3), (ColorRGBA32{255, 0, 0, 128}));
    EXPECT_EQ(bar.At(2, 2), (ColorRGBA32{255, 0, 0, 0}));
}

Picture DrawOnlySymbol(const std::string& sheet) {
    // The temporary folder lives until the end of this statement, so the sheet is still there
    // while it is drawn. A sheet without symbols throws here.
    return RasterizeSvg(TemporaryFolder().Write("sheet.svg", sheet)).at(0).second;
}

TEST(Picture, ASharpSheetIsDrawnLarger) {
    const Picture dot = DrawOnlySymbol(R"(<svg xmlns="http://www.w3.org/2000/svg" data-sharpness='3'>
        <symbol id="Dot" viewBox="0 0 2 1"><rect width="1" height="1"/></symbol></svg>)");
    // Three pixels for each unit turn 2 by 1 into 6 by 3. The square fills the left half, so
    // column 2 is its last and column 3 is clear.
    ASSERT_EQ(std::pair(dot.width, dot.height), std::pair(6, 3));
    EXPECT_EQ(dot.At(2, 0).a, 255);
    EXPECT_EQ(dot.At(3, 0).a, 0);
    const Picture fromAfar = Halve({2, 1, {{200, 150, 100, 255}, {}}});
    // The colour is weighted by alpha, so the clear pixel takes half of the alpha but none of the
    // brightness. A plain average would have given 100, 75 and 50. The difference of 1 from the
    // source is rounding.
    EXPECT_EQ(fromAfar.At(0, 0), (ColorRGBA32{199, 149, 99, 127})) << "what is clear darkens nothing";

    constexpr ColorRGBA32 kBlack{0, 0, 0, 255};
    // Five pixels become two, and each covers two and a half. Half of the white one in the middle
    // falls to each side: 255 * 0.5 / 2.5 = 51. Dropping the last column would lose brightness on
    // one side.
    const Picture odd = Halve({5, 1, {kBlack, kBlack, {255, 255, 255, 255}, kBlack, kBlack}});
    EXPECT_EQ(std::pair(odd.At(0, 0).r, odd.At(1, 0).r), std::pair(uint8_t{51}, uint8_t{51}));
}

TEST(Picture, InheritsTheColoursOfItsSheet) {
    const Picture line = DrawOnlySymbol(
        R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4" style="display: none"
        fill="none" stroke='#0f0' stroke-width="2"><symbol id="Line" viewBox="0 0 4 4"><path d="M0 1H4V9H0"/></symbol></svg>)");
    // The stroke is 2 wide around y = 1 and so covers the two upper rows. It gets its colour and
    // width from the root of the sheet, as does the lack of a fill, which keeps the lower left
    // corner clear. The root's display: none must not be inherited, or nothing would be seen.
    EXPECT_EQ(line.At(0, 3), (ColorRGBA32{0, 255, 0, 255}));
    EXPECT_EQ(line.At(0, 0).a, 0);
}

TEST(Picture, DrawingsOfOneSheetMayNameTheirPartsAlike) {
    const TemporaryFolder folder;
    // The names clash in several ways. Two drawings each have a "skin" of their own, and "skin-2"
    // is already taken, so a simple new name would clash again. A group in the first drawing is
    // called like the second drawing, and one reference stands in escaped quotes.
    const auto pictures = RasterizeSvg(folder.Write("sheet.svg", R"svg(<svg xmlns="http://www.w3.org/2000/svg">
        <style>#stone { fill: #0ff }</style>
        <symbol id="Apple" viewBox="0 0 1 1"><linearGradient id="skin"><stop stop-color="#f00"/></linearGradient>
            <g id="stone"/><g id="Pear"><rect width="1" height="1" fill="url(#skin)"/></g></symbol>
        <symbol id="Pear" viewBox="0 0 1 1"><linearGradient id="skin-2"/>
            <linearGradient id='skin'><stop stop-color="#0f0"/></linearGradient>
            <g id="body"><rect width="1" height="1" style="fill: url(&quot;#skin&quot;)"/></g></symbol>
        <symbol id="Plum" viewBox="0 0 1 1"><defs><rect id="body" width="1" height="1" fill="#00f"/></defs>
            <use href="#body"/></symbol>
        <symbol id="Cherry" viewBox="0 0 1 1"><rect width="1" height="1" fill="url(#skin)"/></symbol>
        <symbol id="Peach" viewBox="0 0 1 1"><rect id="stone" width="1" height="1"/></symbol></svg>)svg"));

    std::string colors;
    for (const auto& [name, picture] : pictures) {
        const ColorRGBA32 pixel = picture.pixels.at(0);
        colors += Format("%s %d %d %d, ", name.c_str(), pixel.r, pixel.g, pixel.b);
    }
    // Apple and Pear each use their own gradient. Plum takes its own body and not Pear's. Cherry
    // defines no skin and gets the first one on the sheet. Peach is coloured by a style rule for
    // an id that Apple uses too, so new names must not break the rule.
    EXPECT_EQ(colors, "Apple 255 0 0, Pear 0 255 0, Plum 0 0 255, Cherry 255 0 0, Peach 0 255 255, ");
}

// A filter mixes the colours of neighbours, however faint these are.
TEST(Picture, TheEdgesOfAShapeHaveItsColour) {
    const Picture hills = DrawOnlySymbol(R"(<svg xmlns="http://www.w3.org/2000/svg"><symbol id="Hills"
        viewBox="0 0 64 32"><path d="M0 32 V9 Q16 1 31.1 30 Q45 1 64 9 V32z" fill="#40a020"/></symbol></svg>)");
    // The halved picture is checked as well, since averaging could bring in the colour of clear
    // pixels.
    for (const Picture& picture : {hills, Halve(hills)}) {
        for (int y = 1; y < picture.height - 1; ++y) {
            for (int x = 1; x < picture.width - 1; ++x) {
                int highestAlpha = 0;
                // The index runs over the pixel and its eight neighbours, from -1 to 1 in both
                // directions. The outer loops leave out the border, so these stay within the
                // picture. Where nothing nearby has an alpha of 32, no filter can show the colour
                // and it does not matter.
                for (int i = 0; i < 9; ++i)
                    highestAlpha = std::max<int>(highestAlpha, picture.At(x + i % 3 - 1, y + i / 3 - 1).a);
                if (highestAlpha < 32) continue;
                const ColorRGBA32 color = picture.At(x, y);
                EXPECT_NEAR(color.r, 0x40, 20) << x << ", " << y;
                EXPECT_NEAR(color.g, 0xA0, 20) << x << ", " << y;
            }
        }
    }
}

TEST(Picture, WhatASheetIncludesMustBeWhereTheRendererFindsIt) {
    const TemporaryFolder folder;
    const auto include = [](const std::string& file) {
        return "<svg xmlns:xi='http://www.w3.org/2001/XInclude'>\n<xi:include href='" + file +
               "'/><symbol id='A' viewBox='0 0 1 1'/></svg>";
    };
    folder.Write("theme.svg", "<svg/>");
    folder.Write("misspelt.svg", "<svg><!--\n\n--><use href='#gone'/></svg>");
    folder.Write("hud/colors.svg", "<svg/>");
    // The file next to it exists, but a nested include is looked up from the folder of the outer
    // sheet. There is no colors.svg in that folder, so the case has to fail.
    folder.Write("hud/nested.svg", include("colors.svg"));
    for (const auto& [sheet, included, problem] :
         {std::tuple{"a.svg", "theme.svg", ""},
          {"a.svg", "hud/../theme.svg", ""},
          {"a.svg", "hud/nested.svg", "/colors.svg: cannot be read"},
          {"a.svg", "a.svg", "includes itself"},
          {"a.svg", "misspelt.svg", "misspelt.svg:3: nothing has the id 'gone'"},
          {"hud/a.svg", "../theme.svg", "a.svg:2: '../theme.svg' is not in"}}) {
        std::string message;
        try {
            RasterizeSvg(folder.Write(sheet, include(included)));
        } catch (const SourceError& error) {
            message = error.what();
        }
        EXPECT_THAT(message, testing::HasSubstr(problem)) << included;
        // Each text contains the empty one, so the check above says nothing about the cases that
        // should pass. This one does.
        EXPECT_EQ(message.empty(), *problem == '\0') << message;
    }
}

TEST(Picture, ASheetMayShowAnyDrawingButAnEmptyOneAndItself) {
    const TemporaryFolder folder;
    const auto show = [](const std::string& drawing) {
        return "<svg xmlns='http://www.w3.org/2000/svg'>\n<rect width='9' height='9'/><image href='" + drawing +
               "'/><symbol id='A' viewBox='0 0 1 1'/></svg>";
    };
    // Drawing programs leave references to what has been deleted.
    const std::string dot =
        folder.Write("dot.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="1920" height="1080">
        <circle cx="960" cy="540" r="4"/><use href="#deleted"/><image href="/home/mia/fox.png"/></svg>)");
    // A file without symbols yields no pictures, but that is no mistake. Its broken references are
    // let pass, both here and when another sheet shows it as an image.
    EXPECT_TRUE(RasterizeSvg(dot).empty());
    EXPECT_NO_THROW(RasterizeSvg(folder.Write("sheet.svg", show("dot.svg"))));

    folder.Write("empty.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>)");
    EXPECT_THAT([&] { RasterizeSvg(folder.Write("sheet.svg", show("empty.svg"))); },
                ThrowsMessage<SourceError>(HasSubstr("'empty.svg' is no picture")));

    // The sheet shows the mirror and the mirror shows the sheet. The circle is reported in the
    // sheet that is being drawn, at the line of the image that leads into it.
    folder.Write("mirror.svg", show("sheet.svg"));
    EXPECT_THAT([&] { RasterizeSvg(folder.Write("sheet.svg", show("mirror.svg"))); },
                ThrowsMessage<SourceError>(HasSubstr("sheet.svg:2: 'mirror.svg' leads back to this file")));
}

TEST(Picture, AThousandTilesAreCutOutOfAPhotographThatIsReadOnce) {
    using namespace std::string_view_literals;
    const TemporaryFolder folder;
    // One pixel on a picture of 2048 x 2048.
    folder.Write("tiles.gif", "GIF89a\0\x08\0\x08\x80\0\0\0\0\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"sv);
    // Each tile shows another pixel of the same large image. The clock counts processor time, so
    // waiting for other programs does not matter much.
    const auto measure = [&](int tiles) {
        std::string sheet = R"(<svg xmlns="http://www.w3.org/2000/svg">)";
        for (int x = 0; x < tiles; ++x) {
            sheet += Format(R"(<symbol id="Tile%d" viewBox="%d 0 1 1">)", x, x) +
                     R"(<image href="tiles.gif" width="2048" height="2048"/></symbol>)";
        }
        const std::string file = folder.Write("sheet.svg", sheet + "</svg>");
        const clock_t start = clock();
        EXPECT_EQ(RasterizeSvg(file).size(), static_cast<size_t>(tiles));
        return clock() - start;
    };
    const clock_t one = measure(1);
    // Reading the image for each tile would take about a thousand times as long as for one. The
    // limit of 15 leaves room for the work that each tile needs in any case and for noise in the
    // measurement.
    EXPECT_LT(measure(1000), 15 * one);
}

TEST(Font, HasWhatATextInAnyLanguageOfEuropeNeeds) {
    const SourceNode file =
        SourceNode::Parse("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf", "fonts.yaml");
    const BakedFont font = BakeFont(file, 13, 1);
    // Among these are quotes and dashes, letters with marks from several languages, Greek and
    // Cyrillic ones, and the sign that stands for an unknown character. Each must be there and
    // have a width, as a glyph without one would show nothing.
    for (const char32_t character : std::u32string_view(U"~ß„“»–…€’œžłőğİșΆώςЀяџґ№\uFFFD")) {
        const auto glyph = std::ranges::find(font.glyphs, character, &BakedFont::Glyph::character);
        ASSERT_NE(glyph, font.glyphs.end()) << static_cast<uint32_t>(character);
        EXPECT_GT(glyph->width, 0);
    }
    for (const BakedFont::Glyph& glyph : font.glyphs) {
        int spilt = 0;
        // This is the first column to the right of the letter. Whatever is drawn there would
        // appear at the edge of the next letter when the atlas is filtered.
        for (int row = 0; row < glyph.height; ++row) spilt += font.atlas.At(glyph.x + glyph.width, glyph.y + row).a;
        EXPECT_EQ(spilt, 0) << "into the gap before the next letter, by " << static_cast<uint32_t>(glyph.character);
    }
    // It only tells where a word may be parted.
    EXPECT_EQ(std::ranges::count(font.glyphs, U'\u00AD', &BakedFont::Glyph::character), 0) << "a soft hyphen";

    const BakedFont::Glyph& ring = *std::ranges::find(font.glyphs, U'O', &BakedFont::Glyph::character);
    const int middle = ring.y + ring.height / 2;
    // The left side of the ring has to be strong within the first two columns, which shows that
    // the box is close around the letter and the stroke is not washed out. The middle must be
    // clear, so the hole is not filled.
    EXPECT_GT(font.atlas.At(ring.x, middle).a + font.atlas.At(ring.x + 1, middle).a, 200);
    EXPECT_EQ(font.atlas.At(ring.x + ring.width / 2, middle).a, 0);
}

TEST(Font, OfTheSystemIsFoundInWhateverFolderADistributionHasIt) {
    // The folder does not exist, so the font can be found only by the name of its file.
    const SourceNode file = SourceNode::Parse("/usr/share/fonts/elsewhere/LiberationSans-Regular.ttf", "fonts.yaml");
    EXPECT_FALSE(BakeFont(file, 13, 1).glyphs.empty());
}

TEST(Font, ShowsSizesThatItsFileBringsAsPixels) {
    const TemporaryFolder folder;
    const std::string file = folder.Write("Pixels.bdf", R"(STARTFONT 2.1
FONT Pixels
SIZE 8 72 72
FONTBOUNDINGBOX 10 8 0 0
STARTPROPERTIES 2
FONT_ASCENT 6
FONT_DESCENT 2
ENDPROPERTIES
CHARS 1
STARTCHAR A
ENCODING 65
SWIDTH 500 0
DWIDTH 11 0
BBX 10 2 0 0
BITMAP
8040
3F00
ENDCHAR
ENDFONT
)");
    const BakedFont font = BakeFont(SourceNode::Parse(file, "fonts.yaml"), 8, 1);
    EXPECT_EQ(std::pair(font.ascent, font.lineHeight), std::pair(6, 8));
    const BakedFont::Glyph& letter = font.glyphs.front();
    std::string rows;
    for (int y = letter.height - 1; y >= 0; --y) {
        // The atlas has its bottom row first, so the rows are read from the top down to match the
        // source. Only full alpha counts as set, so a letter that was scaled or smoothed would
        // lose pixels here.
        for (int x = 0; x < letter.width; ++x) rows += font.atlas.At(letter.x + x, letter.y + y).a == 255 ? '#' : '.';
        rows += '\n';
    }
    EXPECT_EQ(rows, "#........#\n..######..\n");
}

TEST(Font, OfSeveralWeightsShowsTheRegularOne) {
    // Its one sign is a bar, 100 wide at weight 100, with which the file begins, and 900 wide at 700. Stretched letters
    // are wider still.
    using Words = std::vector<int>;
    const std::pair<const char*, Words> tables[] = {
        {"fvar", {1,   0, 16,  2, 2,   20, 0, 12, 'w' << 8 | 'g', 'h' << 8 | 't',
                  100, 0, 100, 0, 700, 0,  0, 0,  'w' << 8 | 'd', 't' << 8 | 'h',
                  100, 0, 100, 0, 200, 0,  0, 0}},
        {"glyf", {1, 0, 0, 100, 700, 3, 0, 0x101, 0x101, 0, 0, 100, 0, 0, 700, 0, -700}},
        {"gvar",
         {1,      0,    2, 0, 0,   24,  1, 0, 0, 24, 0,      30,   2, 20, 20,  0xA000, 0x4000, 0, 20, 0xA000, 0,
          0x4000, 0x47, 0, 0, 800, 800, 0, 0, 0, 0,  0x8700, 0x47, 0, 0,  800, 800,    0,      0, 0,  0,      0x8700}},
        {"head", {1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 1000, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 900, 700, 0, 0, 2, 0, 0}},
        {"hhea", {1, 0, 800, -200, 0, 1000, 0, 0, 900, 1, 0, 0, 0, 0, 0, 0, 0, 1}},
        {"hmtx", {1000, 0}},
        {"loca", {0, 17}},
        {"maxp", {1, 0, 1, 4, 1, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0}},
    };
    Words words{1, 0, std::size(tables), 0, 0, 0}, contents;
    for (const auto& [name, table] : tables) {
        // The directory takes 12 bytes and 16 for each table, and the contents follow it. With
        // eight tables the first begins at 12 + 128 = 140. The contents are held as words of two
        // bytes, hence the factor of 2.
        const int place = static_cast<int>(12 + 16 * std::size(tables) + 2 * contents.size());
        words.insert(words.end(), {name[0] << 8 | name[1], name[2] << 8 | name[3], 0, 0, 0, place, 0,
                                   static_cast<int>(2 * table.size())});
        contents.insert(contents.end(), table.begin(), table.end());
    }
    words.insert(words.end(), contents.begin(), contents.end());
    std::string bytes;
    // Font files store the high byte of each word first.
    for (const int word : words) bytes += {static_cast<char>(word >> 8), static_cast<char>(word)};

    const TemporaryFolder folder;
    const std::string file = folder.Write("Weights.ttf", bytes);
    // The regular weight of 400 is halfway from 100 to 700, so the bar is 100 + 800 / 2 = 500
    // wide. At size 10 on a square of 1000 units this is 5 pixels. The weight with which the file
    // begins would give 1.
    EXPECT_EQ(BakeFont(SourceNode::Parse(file, "fonts.yaml"), 10, 1).glyphs.at(0).width, 5);
}

TEST(Sound, NotesHaveTheirPitch) {
    for (const auto& [note, hertz] : {std::pair{"A4", 440}, {"C#5", 554}, {"Bb2", 117}}) {
        const std::vector<float> samples =
            SynthesizeSound(
                SourceNode::Parse(std::string("{length: 1, peak: 1, voices: [{wave: sine, notes: '") + note + "'}]}",
                                  "sound.yaml"))
                .samples;
        int cycles = 0;
        // A cycle is counted where the wave rises through 0. As the sound lasts one second, the
        // count is the frequency, give or take the cycle that the ends cut.
        for (size_t i = 1; i < samples.size(); ++i) cycles += samples[i - 1] <= 0 && samples[i] > 0;
        EXPECT_NEAR(cycles, hertz, 1) << note;
        EXPECT_EQ(samples.back(), 0) << note << " ends with a click";
    }
}

TEST(Sound, APhraseIsHeldTransposedAndSilentAsItIsWritten) {
    // A dot is a rest and a dash holds the note before it. Two notes an octave apart rise through
    // 0 twice in each cycle of the lower one, so the chord counts as 880. The repeats move the
    // phrase by semitones, with a silent turn between. The vibrato swings by an octave once a
    // second: the mean pitch is 1.59 times 440 in the first half and 0.66 times in the second,
    // which gives 699 and 290.
    const std::pair<const char*, std::array<int, 4>> cases[] = {
        // The hertz in each quarter of a second.
        {"notes: A4 . A5 -", {440, 0, 880, 880}},
        {"notes: A4+A5 - . A4", {880, 880, 0, 440}},
        {"notes: A4, repeats: [12, ~, 0]", {880, 0, 440, 0}},
        {"notes: A4 ., repeats: 2", {440, 0, 440, 0}},
        {"at: 0.5, pitch: [220, 880], glide: 0.001", {0, 0, 880, 0}},
        {"step: 1, vibrato: [1, 12]", {699, 699, 290, 290}},
    };
    for (const auto& [keys, hertz] : cases) {
        const std::vector<float> samples =
            SynthesizeSound(
                SourceNode::Parse("{length: 1, step: 0.25, peak: 1, voices: [{wave: sine, release: 0.001, " +
                                      std::string(keys) + "}]}",
                                  "sound.yaml"))
                .samples;
        std::array<int, 4> cycles{};
        for (size_t i = 1; i < samples.size(); ++i)
            cycles[4 * i / samples.size()] += samples[i - 1] <= 0 && samples[i] > 0;
        // A quarter of a second holds a quarter of the cycles, and one may fall on either side of
        // a border.
        for (size_t quarter = 0; quarter < cycles.size(); ++quarter)
            EXPECT_NEAR(cycles[quarter], hertz[quarter] / 4, 1) << keys << " in quarter " << quarter;
    }
}

TEST(Sound, AHeldNoteGoesRoundInALoopAtOneLevel) {
    // The voices have frequencies and vibratos that do not fit the loop evenly, long releases,
    // filters that need time to settle and a second voice that is silent. Each of these could make
    // the level swell or sink near the ends of the loop.
    for (const char* voice :
         {"{wave: sine, pitch: 101}", "{wave: saw, notes: A2 - - -, step: 0.125, release: 0.1}",
          "{wave: sine, pitch: 1010, vibrato: [4, 1]}", "{wave: sine, pitch: 1010, vibrato: [3.3, 6]}",
          "{wave: sine, pitch: 1010, release: 0.7}", "{wave: sine, pitch: 1010, bell: [2.5, 0.4]}",
          "{wave: sine, pitch: 1010, bell: [2, 1.5]}", "{wave: square, pitch: 110, cutoff: 600, pan: 0}",
          "{wave: saw, pitch: 440, cutoff: 150, resonance: 20}",
          "{wave: saw, pitch: 60, cutoff: 100}, {wave: noise, decay: 0.1, volume: 0}"}) {
        std::vector<float> samples =
            SynthesizeSound(
                SourceNode::Parse("{length: 0.5, loop: true, peak: 0.5, voices: [" + std::string(voice) + "]}",
                                  "sound.yaml"))
                .samples;
        // It is a tenth of a second, which makes 101 cycles at 1010 Hz. Cutting a cycle would
        // change the power from one stretch to the next.
        constexpr size_t kCycles = 4410;  // A whole number of them.
        const auto getPower = [&](size_t start) {
            return std::inner_product(&samples[start], &samples[start] + kCycles, &samples[start], 0.0f);
        };
        for (size_t start = 0; start + kCycles <= samples.size(); start += kCycles) {
            // The third stretch serves as the measure, as it is far from both ends. A fade at the
            // start or the end would show in the first or last stretch.
            EXPECT_NEAR(getPower(start) / getPower(2 * kCycles), 1, 0.03f) << voice << " from sample " << start;
        }
        EXPECT_NEAR(samples[0], 0, 0.05f) << voice << " clicks when it starts";
    }
}

TEST(Sound, ALoopOfNotesDoesNotClickWhenItStarts) {
    for (const char* voice :
         {"wave: saw, cutoff: 700, attack: 0.3, release: 0.3, notes: A3 E3", "wave: sine, notes: C4 E4",
          "wave: triangle, attack: 0.03, notes: A2 E3", "wave: triangle, decay: 2, notes: C4 E4",
          "wave: triangle, attack: 0.3, release: 0.3, notes: A1 E1}, {wave: noise, decay: 0.1, volume: 0"}) {
        const std::string recipe =
            std::string("{length: 2, loop: true, peak: 0.5, step: 1, voices: [{") + voice + "}]}";
        const std::vector<float> samples = SynthesizeSound(SourceNode::Parse(recipe, "sound.yaml")).samples;
        // A loop that already sounds at its first sample jumps from silence to that level when it
        // is started. The voices differ in attack and release, and one mix includes noise that
        // cannot be heard, so that no simple rule about the first note is enough.
        EXPECT_NEAR(samples[0], 0, 0.05f) << voice;
    }
}

TEST(Sound, AKnockAtTheStartOfALoopIsNotCut) {
    const std::vector<float> samples =
        SynthesizeSound(SourceNode::Parse("{length: 1, loop: true, peak: 1, voices: [{wave: noise, decay: 0.003}, "
                                          "{wave: sine, pitch: 70, volume: 0.1}]}",
                                          "sound.yaml"))
            .samples;
    // The last 441 samples are a hundredth of a second. A loop may be shifted to begin near 0, but
    // if it were shifted into the knock, the first part of the knock would end up here, at almost
    // full level.
    EXPECT_LT(std::ranges::max(std::span(samples).last(441)), 0.3f);
}

TEST(Sound, AStruckBellMellowsAsItDiesAway) {
    const std::vector<float> samples =
        SynthesizeSound(
            SourceNode::Parse("{length: 1, peak: 1, voices: [{wave: sine, pitch: 441, bell: [1, 0.3], decay: 0.2}]}",
                              "sound.yaml"))
            .samples;
    // A pure tone is its own mirror image after half a cycle.
    const auto getColour = [&](size_t start) {
        // At 441 Hz a cycle is 100 samples long and half of one is 50. A pure tone cancels itself
        // at that distance and gives 0, while overtones at even multiples do not. Dividing by the
        // size takes out the decay, so the early and the late value can be compared.
        float sum = 0, size = 0;
        for (size_t i = start; i < start + 1000; ++i) {
            sum += std::abs(samples[i] + samples[i + 50]);
            size += std::abs(samples[i]);
        }
        return sum / size;
    };
    EXPECT_GT(getColour(1000), 0.3f);
    EXPECT_LT(getColour(40000), 0.1f);
}

TEST(Sound, ARumbleDoesNotTickWhenItsLoopBeginsAnew) {
    const std::vector<float> samples =
        SynthesizeSound(
            SourceNode::Parse("{length: 1, loop: true, peak: 0.5, voices: [{wave: noise, cutoff: 80}]}", "sound.yaml"))
            .samples;
    const size_t length = samples.size();
    std::vector<float> bends;
    for (size_t i = 0; i < length; ++i) {
        // The second difference is large where the curve has a corner. The indices wrap around, so
        // the seam between the last sample and the first is measured like any other place.
        bends.push_back(std::abs(samples[i] - 2 * samples[(i + 1) % length] + samples[(i + 2) % length]));
    }
    const float sharpest = std::ranges::max(bends);
    // After this the middle element is the median, which tells how sharply the rumble usually
    // bends. A tick at the seam would stand far above eight times that.
    std::ranges::nth_element(bends, bends.begin() + std::ssize(bends) / 2);
    EXPECT_LT(sharpest, 8 * bends[length / 2]);
}

TEST(Sound, NoNoteIsLostBehindTheEnd) {
    // In the second case the notes begin at 0, 0.5 and 1, and the last is too late. A rest at the
    // same place is allowed, because nothing is lost with it. In a loop a phrase may also start
    // late and run past the end, as long as it is no longer than the loop itself.
    for (const auto& [recipe, fits] :
         {std::pair{"{length: 1, peak: 1, voices: [{wave: sine, notes: A4 B4}]}", false},
          {"{length: 1, loop: true, peak: 1, step: 0.5, voices: [{wave: sine, notes: A4 B4 C5}]}", false},
          {"{length: 1, peak: 1, step: 0.5, voices: [{wave: sine, notes: A4 B4 .}]}", true},
          {"{length: 1, loop: true, peak: 1, step: 0.5, voices: [{wave: sine, at: 0.5, notes: A4 B4}]}", true}}) {
        const auto synthesize = [&] { SynthesizeSound(SourceNode::Parse(recipe, "sound.yaml")); };
        if (fits) {
            EXPECT_NO_THROW(synthesize()) << recipe;
        } else {
            EXPECT_THAT(synthesize, ThrowsMessage<SourceError>(HasSubstr("a note begins after the sound's end")));
        }
    }
}

TEST(Sound, WhatAVoiceGetsWrongIsNamed) {
    // Huge numbers must be refused before any samples are made, since they would exhaust the
    // memory. The message names the time they would take: a billion repeats of a step of 0.1 make
    // 1e+08 seconds.
    for (const auto& [voice, complaint] : {std::pair<std::string, const char*>{"wave: sinus", "no wave 'sinus'"},
                                           {"wave: sine, notes: A4 H4", "'H4' is no note"},
                                           {"wave: sine, notes: A4 +C5", "a chord has no spaces"},
                                           {"wave: sine, notes: A4+ C5", "a chord has no spaces"},
                                           {"wave: sine, pan: 2", "'pan' runs from -1 to 1"},
                                           {"wave: sine, echo: [0.1, 1]", "an echo must die away"},
                                           {"wave: sine, repeats: 1000000000", "'repeats' makes 1e+08 seconds"},
                                           {"wave: sine, step: 1000000000", "a note makes 1e+09 seconds"},
                                           {"wave: sine, release: 1000000000", "a note makes 1e+09 seconds"},
                                           {"wave: sine, pitch: [440, 0]", "a frequency must be above 0"}}) {
        const auto synthesize = [&] {
            SynthesizeSound(
                SourceNode::Parse("{length: 1, peak: 1, step: 0.1, voices: [{" + voice + "}]}", "sound.yaml"));
        };
        EXPECT_THAT(synthesize, ThrowsMessage<SourceError>(HasSubstr(complaint))) << voice;
    }
}

TEST(Sound, AVoiceHasTheTonesThatItsKeysAskForAndNoOthers) {
    const std::vector<float> samples =
        SynthesizeSound(
            SourceNode::Parse("{length: 1, loop: true, peak: 1, voices: [{wave: sine, pitch: 100, "
                              "highpass: 400}, {wave: sine, pitch: 5000}, {wave: sine, pitch: 1000, detune: 12}, "
                              "{wave: saw, pitch: 3000}, {wave: square, pitch: 700}, {wave: triangle, pitch: 1300}]}",
                              "sound.yaml"))
            .samples;
    // This is one term of a Fourier transform. The sound lasts exactly one second, so tones at
    // whole numbers of hertz do not leak into one another. Only ratios are compared, because the
    // peak of the mix sets the absolute level.
    const auto getLevel = [&](double hertz) {
        std::complex<double> sum;
        for (size_t i = 0; i < samples.size(); ++i) {
            sum += double{samples[i]} * std::polar(1.0, 2 * kPi * hertz * static_cast<double>(i) / kSoundSampleRate);
        }
        return std::abs(sum);
    };
    EXPECT_NEAR(getLevel(100) / getLevel(5000), 0.5, 0.05);
    // Twelve semitones are an octave, so this voice sounds at 1000 and 2000 Hz with the same
    // strength.
    EXPECT_NEAR(getLevel(2000) / getLevel(1000), 1, 0.05);
    // The saw's 15th harmonic is beyond what a recording can hold, and must not fold back to 900 Hz.
    EXPECT_LT(getLevel(900) / getLevel(3000), 0.005);
    // A square wave sounds hollow: every other harmonic is missing. So does a triangle, which is softer.
    EXPECT_LT(getLevel(1400) / getLevel(700), 0.005);
    EXPECT_LT(getLevel(2600) / getLevel(1300), 0.005);
    // The third harmonic of a triangle has a ninth of the strength of the first.
    EXPECT_NEAR(getLevel(3900) / getLevel(1300), 1.0 / 9, 0.01);
}

TEST(Sound, ANoteSwellsAndDiesAwayInItsVoicesTimes) {
    const auto getPeakAt = [](float seconds, const std::string& keys) {
        const std::vector<float> samples =
            SynthesizeSound(
                SourceNode::Parse("{length: 1, step: 0.7, peak: 1, voices: [{wave: sine, pitch: 441, " + keys + "}]}",
                                  "sound.yaml"))
                .samples;
        // At 441 Hz a hundred samples are one whole cycle, so their highest value is the height of
        // the envelope at that time.
        return std::ranges::max(std::span(samples).subspan(static_cast<size_t>(seconds * kSoundSampleRate), 100));
    };
    // The decay runs from the start, also under the attack. At 0.1 s the attack is half done and
    // the decay at exp(-0.25); relative to the peak of exp(-0.5) at 0.2 s this makes 0.64. At 0.6
    // s it is exp(-1) = 0.37. The release begins at 0.7 s and is half done at 0.8 s, where it
    // leaves a quarter of 0.22, which is 0.056.
    for (const auto& [seconds, peak] : {std::pair{0.1f, 0.64f}, {0.2f, 1.0f}, {0.6f, 0.37f}, {0.8f, 0.056f}})
        EXPECT_NEAR(getPeakAt(seconds, "attack: 0.2, decay: 0.4, release: 0.2"), peak, 0.02f) << seconds;
    // Or as its filter opens.
    for (const auto& [seconds, peak] : {std::pair{0.05f, 0.02f}, {0.6f, 1.0f}})
        EXPECT_NEAR(getPeakAt(seconds, "cutoff: [50, 30000]"), peak, 0.02f) << seconds;
}

TEST(Sound, APannedVoiceEchoesFromTheOtherSide) {
    const auto [channels, samples] = SynthesizeSound(SourceNode::Parse(
        "{length: 0.4, step: 0.05, peak: 1, voices: [{wave: square, pan: -1, echo: [0.2, 0.5]}]}", "sound.yaml"));
    ASSERT_EQ(channels, 2);
    // The note lasts 0.05 s and its echo follows after 0.2 s, which is just where the second half
    // begins. So the first half holds only the note, at full level on the left, and the second
    // only the echo, at half the level on the right.
    float peaks[2][2] = {};  // By half and by channel.
    for (size_t i = 0; i < samples.size(); ++i) {
        float& peak = peaks[2 * i / samples.size()][i % 2];
        peak = std::max(peak, std::abs(samples[i]));
    }
    EXPECT_THAT((std::vector{peaks[0][0], peaks[0][1], peaks[1][0], peaks[1][1]}),
                testing::Pointwise(testing::FloatNear(0.01f), {1.0f, 0.0f, 0.0f, 0.5f}));
}

TEST(Sound, NoiseOnBothSidesIsWide) {
    const std::vector<float> samples =
        SynthesizeSound(
            SourceNode::Parse("{length: 1, peak: 1, voices: [{wave: noise, pan: -1}, {wave: noise, pan: 1}]}",
                              "sound.yaml"))
            .samples;
    float power = 0;
    float shared = 0;
    for (size_t i = 0; i < samples.size(); i += 2) {
        // If both voices used the same noise, the two sums would be equal and the sound would seem
        // to come from the middle. Independent noise makes the products cancel, so their sum stays
        // near 0 against the power of one side.
        power += samples[i] * samples[i];
        shared += samples[i] * samples[i + 1];
    }
    EXPECT_NEAR(shared / power, 0, 0.05f);
}

}  // namespace
}  // namespace vexil
