#pragma once

#include <string>
#include <vector>

#include "base/math/Color.h"
#include "base/math/Quaternion.h"

namespace vexil {

class SourceNode;

/// A flat-shaded model with coloured vertices. It faces +z and stands on y = 0. docs/art.md describes its source.
struct Model {
    /// A joint, or a point to which a level attaches something. A parent comes before its children.
    struct Bone {
        std::string name;
        int parent = -1;    ///< -1: the model's own object.
        Vector3f position;  ///< At rest, in the parent's space.
        Quaternionf rotation;
    };

    struct Vertex {
        Vector3f position;  ///< At rest, in the model's space.
        Vector3f normal;
        ColorRGBA32 color;
        int bone = 0;  ///< The one bone that carries it, or their number: the model's own object.
    };

    /// The local poses of one bone, evenly spaced from a clip's start to its end. A channel is either empty in all of a
    /// model's clips or has at least two keys in all of them, so no clip inherits a pose from the one before.
    struct Track {
        int bone = 0;
        std::vector<Vector3f> positions;
        std::vector<Quaternionf> rotations;
        std::vector<Vector3f> scales;
    };

    struct Event {
        float time = 0;  ///< Seconds.
        std::string function;
    };

    struct Clip {
        std::string name;
        float length = 0;  ///< Seconds.
        bool loops = false;
        std::vector<Track> tracks;
        std::vector<Event> events;
    };

    std::vector<Bone> bones;       ///< Empty for a rigid model.
    std::vector<Vertex> vertices;  ///< Three for each triangle.
    std::vector<Clip> clips;

    /// The index of a bone, or -1.
    int FindBone(const std::string& name) const;
    /// Whether there are bones, but not for all parts.
    bool HasStillParts() const;
    /// Where a bone stands at rest, from its space to the model's.
    Matrix4x4f GetRestMatrix(int bone) const;
    /// The names from the topmost bone down to this one, joined by "/".
    std::string GetBonePath(int bone) const;
};

/// Builds the model that `description` describes. `palette` maps colour names to "#rrggbb". Throws a SourceError.
Model BuildModel(const SourceNode& description, const SourceNode& palette);

/// Builds the model in a file, with the colours that the `palette` file names, if there is one.
Model LoadModel(const std::string& file, const std::string& palette);

}  // namespace vexil
