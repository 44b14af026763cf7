#pragma once

#include <string>

#include "tools/art/Model.h"

// The clips of a model, and the rules of symmetry that they share with its bones and parts.

namespace vexil {

/// Adds the clips that a model's "clips" map describes. The bones must be there.
void AddClips(Model& model, const SourceNode& clips);

/// The index of a bone that `where` names.
int RequireBone(const Model& model, const std::string& name, const SourceNode& where);

/// A bone whose name ends in "R" has a mirror image that ends in "L". Any other is its own.
inline std::string MirrorName(const std::string& name) {
    return name.ends_with('R') ? name.substr(0, name.size() - 1) + 'L' : name;
}

inline Vector3f MirrorPoint(const Vector3f& point) {
    return {-point.x, point.y, point.z};
}

inline Vector3f MirrorTurn(const Vector3f& degrees) {
    return {degrees.x, -degrees.y, -degrees.z};
}

inline Quaternionf RotationFromDegrees(const Vector3f& degrees) {
    return EulerToQuaternion(degrees * Deg2Rad(1));
}

}  // namespace vexil
