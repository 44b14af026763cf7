#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "engine/animation/curves/BasicCurve.h"
#include "engine/mesh/Mesh.h"
#include "tools/builder/import/ImportAssets.h"
#include "tools/builder/import/MeshData.h"

namespace vexil {
namespace {

/// A vertex without its rounding errors.
using VertexKey = std::array<long, 8>;

VertexKey GetKey(const Model::Vertex& vertex, float stepsPerUnit) {
    constexpr float kNormalSteps = 1000;
    VertexKey key = {vertex.bone, std::bit_cast<uint32_t>(vertex.color)};
    for (int axis = 0; axis < 3; ++axis) {
        key[2 + axis] = std::lround(vertex.position[axis] * stepsPerUnit);
        key[5 + axis] = std::lround(vertex.normal[axis] * kNormalSteps);
    }
    return key;
}

/// How finely places are told apart. What is small needs finer steps.
float GetStepsPerUnit(const Model& model) {
    constexpr float kFewest = 1000, kFromMiddleToEdge = 50000;
    float reach = 1e-3f;
    for (const Model::Vertex& vertex : model.vertices) reach = std::max(reach, Magnitude(vertex.position));
    return std::max(kFewest, kFromMiddleToEdge / reach);
}

/// Corners that agree in everything, such as those of the two halves of a flat quad, become one vertex.
MeshData MakeMesh(const Model& model, const std::string& file) {
    MeshData mesh;
    std::map<VertexKey, uint16_t> indexOf;
    const float stepsPerUnit = GetStepsPerUnit(model);
    for (const Model::Vertex& vertex : model.vertices) {
        const auto [known, isNew] = indexOf.emplace(GetKey(vertex, stepsPerUnit), indexOf.size());
        mesh.indices.push_back(known->second);
        if (!isNew) continue;
        mesh.positions.push_back(vertex.position);
        mesh.normals.push_back(vertex.normal);
        mesh.colors.push_back(vertex.color);
        if (!model.bones.empty()) mesh.bones.push_back(vertex.bone);
    }
    if (mesh.positions.size() > Mesh::kMaxVertexCount) throw SourceError(file + ": too many vertices for one mesh");

    for (int bone = 0; bone < std::ssize(model.bones); ++bone) {
        InvertMatrix4x4_Full(model.GetRestMatrix(bone), mesh.bindPoses.emplace_back());
    }
    if (model.HasStillParts()) mesh.bindPoses.emplace_back();
    return mesh;
}

/// What a channel of a track holds at a part of the clip's length.
template <class T>
T Sample(const std::vector<T>& keys, float part, const T& rest, T (*mix)(const T&, const T&, float)) {
    if (keys.empty()) return rest;
    const float place = part * static_cast<float>(keys.size() - 1);
    const size_t left = std::min(static_cast<size_t>(place), keys.size() - 2);
    return mix(keys[left], keys[left + 1], place - static_cast<float>(left));
}

/// From the model at rest to its pose at a part of a clip's length, for each bone and for still parts.
std::vector<Matrix4x4f> GetPose(const Model& model, const Model::Clip& clip, float part) {
    std::vector<Matrix4x4f> locals, pose;
    for (const Model::Bone& bone : model.bones) locals.push_back(Matrix4x4f().SetTR(bone.position, bone.rotation));
    for (const Model::Track& track : clip.tracks) {
        const Model::Bone& bone = model.bones[track.bone];
        locals[track.bone].SetTRS(Sample(track.positions, part, bone.position, Lerp),
                                  Sample(track.rotations, part, bone.rotation, QuaternionLerp),
                                  Sample(track.scales, part, Vector3f::kOne, Lerp));
    }
    for (size_t i = 0; i < locals.size(); ++i) {
        const int parent = model.bones[i].parent;  // It comes before its children.
        if (parent >= 0) locals[i] = locals[parent] * locals[i];
        Matrix4x4f toBone;
        InvertMatrix4x4_Full(model.GetRestMatrix(static_cast<int>(i)), toBone);
        pose.push_back(locals[i] * toBone);
    }
    pose.emplace_back();
    return pose;
}

/// Holds the model wherever its clips take it. Else a part of it would vanish while the place where it rests is out of
/// sight.
AABB GetReach(const Model& model) {
    constexpr int kSteps = 24;  // They meet the keys of most clips.
    MinMaxBox box;
    for (const Model::Vertex& vertex : model.vertices) box.Encapsulate(vertex.position);
    for (const Model::Clip& clip : model.clips) {
        for (int step = 0; step <= kSteps; ++step) {
            const std::vector<Matrix4x4f> pose = GetPose(model, clip, static_cast<float>(step) / kSteps);
            for (const Model::Vertex& vertex : model.vertices) {
                box.Encapsulate(pose[vertex.bone].MultiplyPoint3(vertex.position));
            }
        }
    }
    return AABB::FromMinMaxBox(box);
}

/// The slope of the line through a key's neighbours. The first and the last key of a loop are the same pose, which
/// after a full turn is written with the other sign.
template <class T>
T GetSlope(const std::vector<T>& keys, size_t index, float step, bool loops) {
    const size_t last = keys.size() - 1;
    const bool isEnd = index == 0 || index == last;
    const float acrossEnd = Dot(keys.front(), keys.back()) < 0 ? -1 : 1;
    T slope{};
    for (int axis = 0; axis < int(sizeof(T) / sizeof(float)); ++axis) {
        const auto riseAfter = [&](size_t key) { return keys[key + 1][axis] - keys[key][axis]; };
        const float before = index > 0 ? riseAfter(index - 1) : acrossEnd * riseAfter(last - 1);
        const float after = index < last ? riseAfter(index) : acrossEnd * riseAfter(0);
        slope[axis] = (isEnd && !loops ? (index == 0 ? after : before) : (before + after) / 2) / step;
    }
    if constexpr (std::is_same_v<T, Quaternionf>) {
        // The line is shorter than the arc that it cuts off, and a wheel would slow down at each key.
        const float sine = std::min(std::sqrt(Dot(slope, slope)) * step, 1.0f);
        if (sine > 0 && !(isEnd && !loops)) slope = slope * (std::asin(sine) / sine);
    }
    return slope;
}

template <class T>
void AddCurve(Field& curves, const std::string& path, const std::vector<T>& keys, const Model::Clip& clip) {
    if (keys.empty()) return;
    Field& record = curves.Append();
    record["path"].Set(path);
    record["curve.m_PreInfinity"].Set(InfinityMode::kClamp);
    record["curve.m_PostInfinity"].Set(InfinityMode::kClamp);

    const float step = clip.length / static_cast<float>(keys.size() - 1);
    for (size_t i = 0; i < keys.size(); ++i) {
        const T slope = GetSlope(keys, i, step, clip.loops);
        Field& key = record["curve.m_Curve"].Append();
        key["time"].Set(i + 1 == keys.size() ? clip.length : step * static_cast<float>(i));
        key["value"].Set(keys[i]);
        key["inSlope"].Set(slope);
        key["outSlope"].Set(slope);
    }
}

void StoreClip(Draft& draft, const Model& model, const Model::Clip& clip) {
    draft["m_WrapMode"].Set(clip.loops ? WrapMode::kLoop : WrapMode::kOnce);
    for (const Model::Track& track : clip.tracks) {
        const std::string path = model.GetBonePath(track.bone);
        AddCurve(draft["m_PositionCurves"], path, track.positions, clip);
        AddCurve(draft["m_RotationCurves"], path, track.rotations, clip);
        AddCurve(draft["m_ScaleCurves"], path, track.scales, clip);
    }
    for (const Model::Event& event : clip.events) {
        Field& record = draft["m_Events"].Append();
        record["time"].Set(event.time);
        record["functionName"].Set(event.function);
    }
}

}  // namespace

void ImportModels(const ContentFolder& folder, AssetLibrary& assets) {
    for (const std::string& file : folder.ListFiles("models", ".yaml")) {
        const std::string name = GetFileStem(file);
        Model model = LoadModel(file, folder.GetFullPath("palette.yaml"));
        Draft& mesh = assets.Add(ClassID::kMesh, name, file);
        MakeMesh(model, file).StoreIn(mesh);
        if (!model.clips.empty()) mesh["m_LocalAABB"].Set(GetReach(model));
        for (const Model::Clip& clip : model.clips) {
            StoreClip(assets.Add(ClassID::kAnimationClip, name + "/" + clip.name, file), model, clip);
        }
        if (!model.bones.empty()) assets.skinnedModels.emplace(name, std::move(model));
    }
}

}  // namespace vexil
