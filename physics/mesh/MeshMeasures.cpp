/*
 * Stores and restores a mesh's measures, with a marker in place of the mass when there are no mass
 * properties.
 */
#include "physics/mesh/MeshMeasures.h"

#include "physics/geo/Chunk.h"

namespace ph {
namespace {

constexpr float kNoMass = -1;

}  // namespace

bool MeshMeasures::load(ChunkReader& reader) {
    geometricEpsilon = reader.ReadFloats<float>();
    sphere = reader.ReadFloats<PhSphere>();
    bounds = reader.ReadFloats<PhBounds3>();
    const auto storedMass = reader.ReadFloats<float>();
    mass.reset();
    if (storedMass != kNoMass) mass = MeshMass{storedMass, reader.ReadFloats<PhMat33>(), reader.ReadFloats<PhVec3>()};
    // For a negative mass other than the marker, the inertia and centre have been read by now,
    // which keeps the stream in step, and are then dropped.
    if (storedMass < 0) mass.reset();
    return reader.IsGood() && !bounds.isEmpty();
}

void MeshMeasures::save(ChunkWriter& writer) const {
    writer.Write(geometricEpsilon);
    writer.WriteFloats(sphere);
    writer.WriteFloats(bounds);
    if (mass) {
        writer.WriteFloats(*mass);
    } else {
        writer.Write(kNoMass);
    }
}

}  // namespace ph
