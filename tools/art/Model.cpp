/*
 * Builds a model from its description: first the bones, then the triangles of each part, then the
 * clips. Parts and clips look bones up by name, and a part without one gets the number of bones as
 * its index, so the skeleton has to be complete before the first part. Each part makes its shape
 * once, then places, mirrors and colours it for every copy. All its random choices come from one
 * generator with a fixed seed, so the same description gives the same model.
 */
#include "tools/art/Model.h"

#include <algorithm>
#include <utility>

#include "base/FileSystem.h"
#include "base/Hash.h"
#include "base/math/Matrix4x4.h"
#include "base/math/XorshiftRandom.h"
#include "base/text/PathNames.h"
#include "tools/art/ModelClips.h"
#include "tools/art/Shapes.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

// `at` is in the model's space and is converted to the parent's, while `turn` stays relative to
// the parent. Under an unturned parent at (0, 1, 0), a bone at (0, 1.5, 0) is stored at (0, 0.5,
// 0). The parent has to be in the model already, which keeps parents before children.
void AddBone(Model& model, const std::string& name, const std::string& parentName, const Vector3f& at,
             const Vector3f& turn, const SourceNode& where) {
    Model::Bone bone{name, -1, at, RotationFromDegrees(turn)};
    if (!parentName.empty()) {
        bone.parent = RequireBone(model, parentName, where);
        Matrix4x4f toParent;
        InvertMatrix4x4_Full(model.GetRestMatrix(bone.parent), toParent);
        bone.position = toParent.MultiplyPoint3(at);
    }
    model.bones.push_back(bone);
}

void AddBones(Model& model, const SourceNode& bones) {
    for (const auto& [name, bone] : bones.Entries()) {
        bone.AllowKeys({"parent", "at", "turn"});
        const std::string parent = bone.Text("parent", "");
        const Vector3f at = bone.Vector("at", {}), turn = bone.Vector("turn", {});
        AddBone(model, name, parent, at, turn, bone);
        // The twin follows at once, so that later bones can hang from either side. One that has
        // its own entry is left to that.
        if (MirrorName(name) != name && !bones.Find(MirrorName(name))) {
            AddBone(model, MirrorName(name), MirrorName(parent), MirrorPoint(at), MirrorTurn(turn), bone);
        }
    }
}

ColorRGBAf ReadColor(const SourceNode& name, const SourceNode& palette) {
    if (name.Text().starts_with('#')) return name.Color();
    const auto entry = palette.Find(name.Text());
    if (!entry) name.Fail("the palette has no colour '" + name.Text() + "'");

    return entry->Color();
}

/// Where the copies of a part of so many `triangles` stand: each `row` place, `ring` angle and `scatter` spot.
std::vector<Matrix4x4f> ReadPlacements(const SourceNode& part, size_t triangles, XorshiftRandom& random) {
    std::vector<Matrix4x4f> placements{Matrix4x4f().SetTRS(
        part.Vector("at", {}), RotationFromDegrees(part.Vector("turn", {})), part.Vector("size", Vector3f::kOne))};
    const auto repeat = [&](const char* key, float count, auto place) {
        // Checked before anything is allocated, with the triangles that all copies together would
        // have.
        RequireRoom(count * static_cast<float>(placements.size() * triangles), part, key);
        const std::vector<Matrix4x4f> single = std::exchange(placements, {});
        for (float i = 0; i < count; ++i) {
            const Matrix4x4f copy = place(i);
            // The copy's matrix comes after the part's own, so a ring turns about the model's y
            // axis and `at` sets its radius: a ring of 4 at (2, 0, 0) stands at 90 degree steps, 2
            // from the axis.
            for (const Matrix4x4f& placement : single) placements.push_back(copy * placement);
        }
    };

    if (const float count = part.Number("ring", 0); count > 0) {
        repeat("ring", count,
               [&](float i) { return Matrix4x4f().SetTR({}, AngleAxis(2 * kPi * i / count, Vector3f::kYAxis)); });
    }
    if (const auto row = part.Find("row")) {
        const std::vector<float> n = row->Numbers(4);
        repeat("row", n[0], [&](float i) { return Matrix4x4f().SetTranslate(Vector3f{n[1], n[2], n[3]} * i); });
    }
    if (const auto scatter = part.Find("scatter")) {
        const std::vector<float> n = scatter->Numbers(3);
        repeat("scatter", n[0], [&](float) {
            // The numbers are full widths around the middle: 10 spreads the copies from -5 to 5.
            const Vector3f spot{random.RangeFloat(-n[1], n[1]) / 2, 0, random.RangeFloat(-n[2], n[2]) / 2};
            const Quaternionf heading = AngleAxis(random.RangeFloat(0, 2 * kPi), Vector3f::kYAxis);
            return Matrix4x4f().SetTRS(spot, heading, Vector3f::kOne * random.RangeFloat(0.6f, 1.3f));
        });
    }
    return placements;
}

/// An offset that depends only on the point, so that the triangles that share a corner stay joined.
Vector3f Roughness(const Vector3f& point) {
    uint32_t seed = 0;
    // Rounding puts points into cells about 0.14 wide, so corners that differ by a rounding error
    // mostly get the same offset: 0.5 and 0.5001 both give 4. Hashing after each axis makes their
    // order count.
    for (int axis = 0; axis < 3; ++axis) seed = HashInteger(seed + RoundToInt(point[axis] * 7.3f));
    return XorshiftRandom(seed).InsideUnitSphere();
}

/// Below 0 if the surface looks inward, and 0 for a sheet, which looks up.
float GetVolume(const std::vector<Triangle>& surface) {
    float volume = 0;
    for (const auto& [a, b, c] : surface) volume += Dot(a, Cross(b, c)) / 6;
    return volume;
}

/// Adds the triangles of one part to a model.
class PartBuilder {
public:
    PartBuilder(Model& model, const SourceNode& part, const SourceNode& palette)
        : m_Model(model),
          m_Part(part),
          m_Random(HashInteger(part.Integer("seed", static_cast<int>(model.vertices.size())))),
          m_Glows(part.Flag("glow", false)) {
        part.AllowKeys({"ball",  "box",       "lathe", "rod",    "plate", "facets", "sides",
                        "taper", "thickness", "rough", "at",     "turn",  "size",   "ring",
                        "row",   "scatter",   "seed",  "mirror", "bone",  "color",  "glow"});
        const SourceNode color = part["color"];
        for (const SourceNode& name : color.OneOrMore()) {
            m_Colors.push_back(ReadColor(name, palette));
        }
        // PickColor subtracts 1 from the number of colours, which must not wrap around.
        if (m_Colors.empty()) color.Fail("expected a colour");
    }

    void Build() {
        const std::string bone = m_Part.Text("bone", "");
        // A part on a bone with a twin is mirrored unless it says otherwise; any other only if it
        // asks.
        const bool mirrors = m_Part.Flag("mirror", MirrorName(bone) != bone);
        const float rough = m_Part.Number("rough", 0);
        const std::vector<Triangle> shape = BuildShape(m_Part);
        const Vector3f size = m_Part.Vector("size", Vector3f::kOne);
        const float volume = GetVolume(shape);
        // Each negative side of `size` turns the winding round: a solid of volume 2 with size (-1,
        // 1, 1) gives -2 and is swapped back. A sheet has no volume and lies flat, so the sign of
        // y does not matter to it. The turns and the copies' scales never flip anything, so one
        // answer holds for all placements.
        const bool isInsideOut = (volume == 0 ? 1 : volume * size.y) * size.x * size.z < 0;

        for (const Matrix4x4f& placement : ReadPlacements(m_Part, shape.size(), m_Random)) {
            for (Triangle triangle : shape) {
                // The roughness is added before the placement, so it grows with `size` and is the
                // same in every copy.
                for (Vector3f& corner : triangle) corner = placement.MultiplyPoint3(corner + Roughness(corner) * rough);
                if (isInsideOut) std::swap(triangle[1], triangle[2]);
                Add(triangle, bone);
                const auto& [a, b, c] = triangle;
                // A reflection reverses the winding, so two corners change places to keep the face
                // outward.
                if (mirrors) Add({MirrorPoint(a), MirrorPoint(c), MirrorPoint(b)}, MirrorName(bone));
            }
        }
    }

private:
    void Add(const Triangle& triangle, const std::string& boneName) {
        const auto& [a, b, c] = triangle;
        // A glowing face pretends to look at the sky: it gets the full light, whichever way it is turned.
        const Vector3f normal = m_Glows ? Vector3f::kYAxis : Normalize(Cross(b - a, c - a));
        // One past the last bone stands for the model's own object.
        const int bone =
            boneName.empty() ? static_cast<int>(m_Model.bones.size()) : RequireBone(m_Model, boneName, m_Part);
        // Picked once for each triangle, so a face has a single colour, and a mirrored one draws
        // its own.
        const ColorRGBA32 color = PickColor().ToColorRGBA32();
        for (const Vector3f& corner : triangle) m_Model.vertices.push_back({corner, normal, color, bone});
    }

    /// The one colour, or a random point on the way through several.
    ColorRGBAf PickColor() {
        // With three colours, a draw of 0.75 gives place 1.5: halfway from the second to the
        // third. The `min` below keeps the upper neighbour within the list, as when there is only
        // one colour.
        const float place = m_Random.NextFloat() * static_cast<float>(m_Colors.size() - 1);
        const size_t index = FloorToInt(place);
        return Lerp(m_Colors[index], m_Colors[std::min(index + 1, m_Colors.size() - 1)], place - std::floor(place));
    }

    Model& m_Model;
    const SourceNode& m_Part;
    XorshiftRandom m_Random;
    std::vector<ColorRGBAf> m_Colors;
    bool m_Glows;
};

}  // namespace

int Model::FindBone(const std::string& name) const {
    const auto bone = std::ranges::find(bones, name, &Bone::name);
    return bone == bones.end() ? -1 : static_cast<int>(bone - bones.begin());
}

bool Model::HasStillParts() const {
    // In a rigid model every vertex has index 0, which equals its number of bones, so that case is
    // ruled out first.
    return !bones.empty() && std::ranges::count(vertices, std::ssize(bones), &Vertex::bone) > 0;
}

// Goes up through the parents until -1, which gives the identity; a bone's own pose is applied
// first, then its parent's.
Matrix4x4f Model::GetRestMatrix(int bone) const {
    if (bone < 0) return {};
    return GetRestMatrix(bones[bone].parent) * Matrix4x4f().SetTR(bones[bone].position, bones[bone].rotation);
}

std::string Model::GetBonePath(int bone) const {
    return bone < 0 ? "" : AppendPathName(GetBonePath(bones[bone].parent), bones[bone].name);
}

Model BuildModel(const SourceNode& description, const SourceNode& palette) {
    description.AllowKeys({"bones", "parts", "clips"});
    Model model;
    if (const auto bones = description.Find("bones")) AddBones(model, *bones);
    for (const SourceNode& part : description["parts"].Items()) PartBuilder(model, part, palette).Build();
    if (const auto clips = description.Find("clips")) AddClips(model, *clips);
    return model;
}

Model LoadModel(const std::string& file, const std::string& palette) {
    // Without a palette file, an empty map takes its place: colours written as "#rrggbb" still
    // work, and a name fails in ReadColor.
    return BuildModel(SourceNode::Load(file),
                      IsFileCreated(palette) ? SourceNode::Load(palette) : SourceNode::Parse("{}", palette));
}

}  // namespace vexil
