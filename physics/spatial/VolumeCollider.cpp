/*
 * Collects the triangles that touch a volume by walking the model's tree, with box tests on nodes
 * and triangle tests in leaves. A coherent query first asks whether the previous answer still
 * serves and walks only if it does not. For that, the triangle list, the last model and the
 * enlarged volume carry over from query to query and have to change together.
 */
#include "physics/spatial/VolumeCollider.h"

#include "physics/geo/BoxGeometry.h"
#include "physics/geo/Overlap.h"
#include "physics/spatial/VolumeTests.h"

namespace ph::Spatial {
namespace {

/// Multiplies a box's extents, or a squared radius.
constexpr float kEnlargement = 1.1f;

PhSphere enlarged(const PhSphere& sphere) {
    // The factor applies to the squared radius, so a radius of 1 grows to about 1.049.
    return {sphere.center, sphere.radius * std::sqrt(kEnlargement)};
}

PhCapsule enlarged(const PhCapsule& capsule) {
    return {capsule.segment, capsule.radius * std::sqrt(kEnlargement)};
}

PhBounds3 enlarged(const PhBounds3& box) {
    // The center stays put: an extent of 2 becomes 2.2 on either side.
    return PhBounds3::fromCenterExtents(box.center(), box.extents() * kEnlargement);
}

PhBox enlarged(const PhBox& box) {
    return {box.center, box.extents * kEnlargement, box.rot};
}

bool isEnclosedBy(const PhBounds3& inner, const PhBounds3& outer) {
    return outer.contains(inner);
}

/// A plane set has no size to enlarge.
template <typename Volume>
constexpr bool kCanEnlarge = !std::is_same_v<Volume, PlaneSet>;

/// What stands in for a volume in the loose triangle tests.
template <typename Volume>
const Volume& loosened(const Volume& volume) {
    // Volumes without an overload of their own stand for themselves, so loose and exact tests
    // agree for them.
    return volume;
}

PhBounds3 loosened(const PhSphere& sphere) {
    return sphere.bounds();
}

PhBox loosened(const PhCapsule& capsule) {
    return CapsuleBoundingOBB(capsule);
}

}  // namespace

template <typename Volume>
const char* VolumeCollider<Volume>::CheckSettings(PhFlags<ColliderFlag> flags) {
    // A plane set cannot be enlarged, and an oriented box leaves its enlargement with the slightest turn.
    constexpr bool kGainsFromEnlarging = kCanEnlarge<Volume> && !std::is_same_v<Volume, PhBox>;
    // First contact retries a triangle and never enlarges, so it suits every kind of volume.
    const bool enlarges = flags.has(ColliderFlag::kTemporalCoherence) && !flags.has(ColliderFlag::kFirstContact);
    return enlarges && !kGainsFromEnlarging ? kCoherenceNeedsFirstContact : nullptr;
}

template <typename Volume>
std::span<const uint32_t> VolumeCollider<Volume>::Collide(const Volume& volume, const BaseModel& model,
                                                          PhFlags<ColliderFlag> flags) {
    counters = {};
    const bool coherent = flags.has(ColliderFlag::kTemporalCoherence);
    // This has to come before anything below replaces the state of the last query.
    temporalHit = coherent && previousAnswerStands(volume, model, flags);
    if (temporalHit) return touched;

    lastModel = &model;
    // Without this, a plain query would leave an old enlarged volume beside a list that no longer
    // belongs to it.
    enlargedVolume.reset();
    if constexpr (kCanEnlarge<Volume>) {
        if (coherent && !flags.has(ColliderFlag::kFirstContact)) enlargedVolume = enlarged(volume);
    }
    // With an enlarged volume the answer may include triangles that touch only the enlargement.
    // They have to stay in the list, since a later volume inside it may reach them.
    walk(enlargedVolume ? *enlargedVolume : volume, model, flags);
    return touched;
}

template <typename Volume>
bool VolumeCollider<Volume>::previousAnswerStands(const Volume& volume, const BaseModel& model,
                                                  PhFlags<ColliderFlag> flags) {
    const MeshInterface* mesh = model.GetMesh();
    if (&model != lastModel || mesh == nullptr) return false;

    if (flags.has(ColliderFlag::kFirstContact)) {
        // The index is checked against the current triangle count before it is used to fetch a
        // triangle.
        if (touched.empty() || touched[0] >= mesh->GetTriangleCount()) return false;
        // The last query may have listed many triangles, while first contact reports one.
        touched.resize(1);
        // The shortened list is no longer complete for the enlarged volume.
        enlargedVolume.reset();
        ++counters.triangleTests;
        // If the old triangle is missed, the caller falls back to a full walk, which clears the
        // list.
        return touchesTriangle(volume, mesh->GetTriangle(touched[0]));
    }
    // Unset after a first-contact or incoherent query, so the next coherent one walks.
    if constexpr (kCanEnlarge<Volume>) return enlargedVolume && isEnclosedBy(volume, *enlargedVolume);
    return false;
}

template <typename Volume>
void VolumeCollider<Volume>::walk(const Volume& volume, const BaseModel& model, PhFlags<ColliderFlag> flags) {
    // The reference also keeps alive the temporary box made for a sphere or capsule.
    const auto& looseVolume = loosened(volume);
    const auto accepts = [&](uint32_t index) {
        // Returns before the counter, which thus counts only tests that are made.
        if (flags.has(ColliderFlag::kNoPrimitiveTests)) return true;
        ++counters.triangleTests;
        const PhTriangle triangle = model.GetMesh()->GetTriangle(index);
        return flags.has(ColliderFlag::kLoosePrimitiveTests) ? touchesTriangle(looseVolume, triangle)
                                                             : touchesTriangle(volume, triangle);
    };
    const auto recordAndGoOn = [&](uint32_t index) {
        if (!accepts(index)) return true;
        touched.push_back(index);
        // Returning false ends the walk, here after the first recorded triangle.
        return !flags.has(ColliderFlag::kFirstContact);
    };

    const auto prepared = prepare(volume);
    const auto touchesNode = [&](const NodeBox& box) {
        ++counters.nodeTests;
        return prepared.touches(box);
    };
    // Cleared only now, because the check for a reusable answer reads the old list.
    touched.clear();
    model.Walk(touchesNode, recordAndGoOn);
}

template <typename Volume>
std::optional<uint32_t> FindTouchedTriangle(const Volume& volume, const BaseModel& model) {
    // Set at most once: the visitor returns false as soon as it holds a triangle, and that stops
    // the walk. It stays empty if nothing is touched.
    std::optional<uint32_t> found;
    const auto prepared = prepare(volume);
    model.Walk([&](const NodeBox& box) { return prepared.touches(box); },
               [&](uint32_t index) {
                   if (touchesTriangle(volume, model.GetMesh()->GetTriangle(index))) found = index;
                   return !found;
               });
    return found;
}

// The template bodies are visible only here, so each kind of volume that callers use needs its
// instantiation, both of this function and of the class below.
template std::optional<uint32_t> FindTouchedTriangle(const PhSphere&, const BaseModel&);
template std::optional<uint32_t> FindTouchedTriangle(const PhBounds3&, const BaseModel&);
template std::optional<uint32_t> FindTouchedTriangle(const PhBox&, const BaseModel&);
template std::optional<uint32_t> FindTouchedTriangle(const PhCapsule&, const BaseModel&);
template std::optional<uint32_t> FindTouchedTriangle(const PlaneSet&, const BaseModel&);

template class VolumeCollider<PhSphere>;
template class VolumeCollider<PhBounds3>;
template class VolumeCollider<PhBox>;
template class VolumeCollider<PhCapsule>;
template class VolumeCollider<PlaneSet>;

}  // namespace ph::Spatial
