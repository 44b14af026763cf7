#include "tools/art/ModelClips.h"

#include <algorithm>
#include <cmath>

#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

using Keys = std::vector<Vector3f>;

/// Reads one channel: a single pose, or poses evenly spaced over the clip. A loop returns to its first pose, and can
/// start `halfLate`, as the other leg does.
Keys ReadKeys(const SourceNode& motion, const std::string& channel, bool loops, bool halfLate) {
    const auto node = motion.Find(channel);
    if (!node) return {};
    const std::vector<SourceNode> items = node->Items();
    if (items.empty() || items[0].IsScalar()) return {node->Vector(), node->Vector()};

    Keys keys;
    for (const SourceNode& item : items) keys.push_back(item.Vector());
    if (halfLate) std::ranges::rotate(keys, keys.begin() + std::ssize(keys) / 2);
    if (loops || keys.size() == 1) keys.push_back(keys.front());
    return keys;
}

/// Two poses that are a whole turn apart are the same, so nothing would move between them. A single one is held.
void RefuseWholeTurns(const SourceNode& turns) {
    const std::vector<SourceNode> items = turns.Items();
    const auto check = [](const SourceNode& pose, const Vector3f& way) {
        const auto isWhole = [&](int axis) { return std::remainder(way[axis], 360.0f) == 0; };
        if (way != Vector3f::kZero && isWhole(0) && isWhole(1) && isWhole(2)) {
            pose.Fail("nothing moves between poses 360 degrees apart; a wheel has them at 0, 90, 180 and 270");
        }
    };
    if (!items.empty() && items[0].IsScalar()) return check(turns, turns.Vector());
    for (size_t i = 1; i < items.size(); ++i) check(items[i], items[i].Vector() - items[i - 1].Vector());
}

void ReadTrack(Model::Track& track, const Model::Bone& bone, const SourceNode& motion, bool loops, bool isMirror) {
    motion.AllowKeys({"move", "turn", "size", "alternate"});
    if (const auto turns = motion.Find("turn")) RefuseWholeTurns(*turns);
    const bool halfLate = isMirror && motion.Flag("alternate", false);
    track = {.bone = track.bone, .scales = ReadKeys(motion, "size", loops, halfLate)};

    for (const Vector3f& move : ReadKeys(motion, "move", loops, halfLate)) {
        track.positions.push_back(bone.position + (isMirror ? MirrorPoint(move) : move));
    }
    float sign = 1;
    for (const Vector3f& turn : ReadKeys(motion, "turn", loops, halfLate)) {
        const Quaternionf rotation = RotationFromDegrees(isMirror ? MirrorTurn(turn) : turn) * bone.rotation;
        // Curves interpolate the four components, so neighbouring keys must have the same sign. Of the two ways round a
        // half turn, whose product is 0 but for rounding, the angles' own is taken.
        constexpr float kRounding = 1e-5f;
        if (!track.rotations.empty() && sign * Dot(rotation, track.rotations.back()) < -kRounding) sign = -sign;
        track.rotations.push_back(rotation * sign);
    }
}

/// The clip gets one track for each bone, in the order of the bones.
Model::Clip ReadClip(const Model& model, const std::string& name, const SourceNode& source) {
    source.AllowKeys({"length", "loop", "bones", "events"});
    Model::Clip clip{name, source["length"].Number(), source.Flag("loop", false)};
    if (!(clip.length > 0)) source.Fail("a clip's length must be above 0");
    for (int bone = 0; bone < std::ssize(model.bones); ++bone) clip.tracks.push_back({bone});

    const SourceNode motions = source["bones"];
    for (const auto& [boneName, motion] : motions.Entries()) {
        const int bone = RequireBone(model, boneName, motion), mirror = model.FindBone(MirrorName(boneName));
        ReadTrack(clip.tracks[bone], model.bones[bone], motion, clip.loops, false);
        if (mirror != bone && !motions.Find(MirrorName(boneName)))
            ReadTrack(clip.tracks[mirror], model.bones[mirror], motion, clip.loops, true);
    }
    if (const auto events = source.Find("events")) {
        for (const auto& [function, times] : events->Entries()) {
            for (const SourceNode& time : times.OneOrMore()) {
                const float seconds = time.Number();
                // One behind the end would lengthen the clip.
                if (!(seconds >= 0 && seconds <= clip.length)) time.Fail("the event is not within the clip");
                clip.events.push_back({seconds, function});
            }
        }
        // The player fires them in the order in which they are stored.
        std::ranges::stable_sort(clip.events, {}, &Model::Event::time);
    }
    return clip;
}

/// If any clip moves this channel of a bone, all the others hold it at rest.
template <class Value>
void HoldAtRest(Model& model, int bone, std::vector<Value> Model::Track::* channel, const Value& rest) {
    const auto isStill = [&](const Model::Clip& clip) { return (clip.tracks[bone].*channel).empty(); };
    if (std::ranges::all_of(model.clips, isStill)) return;
    for (Model::Clip& clip : model.clips) {
        if (isStill(clip)) clip.tracks[bone].*channel = {rest, rest};
    }
}

}  // namespace

void AddClips(Model& model, const SourceNode& clips) {
    for (const auto& [name, source] : clips.Entries()) model.clips.push_back(ReadClip(model, name, source));

    for (int bone = 0; bone < std::ssize(model.bones); ++bone) {
        HoldAtRest(model, bone, &Model::Track::positions, model.bones[bone].position);
        HoldAtRest(model, bone, &Model::Track::rotations, model.bones[bone].rotation);
        HoldAtRest(model, bone, &Model::Track::scales, Vector3f::kOne);
    }
    for (Model::Clip& clip : model.clips) {
        std::erase_if(clip.tracks, [](const Model::Track& track) {
            return track.positions.empty() && track.rotations.empty() && track.scales.empty();
        });
    }
}

int RequireBone(const Model& model, const std::string& name, const SourceNode& where) {
    const int bone = model.FindBone(name);
    if (bone < 0) where.Fail("no bone '" + name + "'");
    return bone;
}

}  // namespace vexil
