#pragma once

#include "physics/spatial/Collider.h"
#include "physics/spatial/Model.h"

namespace ph::Spatial {

enum class ColliderFlag : uint32_t {
    /// Stop at the first touched triangle.
    kFirstContact = 1,
    /// Start from the last query. With `kFirstContact` its triangle is tried first. Without, the query runs with an
    /// enlarged volume, and its answer stands for as long as later volumes stay inside that one.
    kTemporalCoherence = 2,
    /// Report every triangle of a touched leaf untested.
    kNoPrimitiveTests = 16,
    /// Test triangles against the box around a sphere or capsule.
    kLoosePrimitiveTests = 32,
};

/// Finds the triangles of a model that touch a volume given in the model's frame. It keeps its answer, and what it
/// needs to reuse it, until the next query. One thread uses it at a time.
template <typename Volume>
class VolumeCollider {
public:
    /// Names a conflict among the flags; null when there is none. A query does not refuse them.
    static const char* CheckSettings(PhFlags<ColliderFlag> flags);

    std::span<const uint32_t> Collide(const Volume& volume, const BaseModel& model, PhFlags<ColliderFlag> flags = {});

    /// Whether the last answer came from the one before it, without a walk.
    bool WasTemporalHit() const { return temporalHit; }
    /// Of the last query.
    const ColliderCounters& GetCounters() const { return counters; }

private:
    bool previousAnswerStands(const Volume& volume, const BaseModel& model, PhFlags<ColliderFlag> flags);
    void walk(const Volume& volume, const BaseModel& model, PhFlags<ColliderFlag> flags);

    GeoContainer<uint32_t> touched;
    const BaseModel* lastModel = nullptr;
    std::optional<Volume> enlargedVolume;  ///< Set while `touched` holds every triangle that touches it.
    bool temporalHit = false;
    ColliderCounters counters;
};

/// One triangle of the model that touches a volume of any of the kinds below, if there is one. It needs no collider.
template <typename Volume>
std::optional<uint32_t> FindTouchedTriangle(const Volume& volume, const BaseModel& model);

using SphereCollider = VolumeCollider<PhSphere>;
using AABBCollider = VolumeCollider<PhBounds3>;
using OBBCollider = VolumeCollider<PhBox>;
using LSSCollider = VolumeCollider<PhCapsule>;
using PlanesCollider = VolumeCollider<PlaneSet>;

}  // namespace ph::Spatial
