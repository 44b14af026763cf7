#pragma once

#include <cstring>

#include "physics/collision/LowContactCache.h"
#include "physics/collision/LowContactMethod.h"
#include "physics/geo/Overlap.h"

namespace ph {

/// The triangles that a sphere or capsule, given in the model's frame, may touch. The tree is asked about a fatter
/// volume, and the answer is kept in the thread's ring and given again for as long as the volume stays inside that one.
/// Valid until the thread's next query.
template <typename Volume>
std::span<const uint32_t> findCandidates(const Volume& volume, const Spatial::BaseModel& model,
                                         Spatial::VolumeCollider<Volume>& collider,
                                         const LowContactMethodContext& context) {
    constexpr float kFattening = 1.2f;
    struct Header {
        Volume fatVolume;
        uint32_t count;
    } header;

    LowGenericCache& ring = context.threadCache.ring;
    if (const std::byte* block = ring.resolve(context.pairCache.block)) {
        std::memcpy(&header, block, sizeof header);
        if (isEnclosedBy(volume, header.fatVolume)) {
            LowArray<uint32_t>& candidates = context.threadCache.mesh.candidates;
            candidates.resize(header.count);
            const std::span bytes = std::as_writable_bytes(std::span(candidates));
            std::copy_n(block + sizeof header, bytes.size(), bytes.begin());
            return candidates;
        }
    }

    header.fatVolume = volume;
    header.fatVolume.radius *= kFattening;
    const std::span<const uint32_t> touched = collider.Collide(header.fatVolume, model);
    header.count = static_cast<uint32_t>(touched.size());
    context.pairCache.block = ring.reserve(sizeof header + touched.size_bytes());
    if (std::byte* block = ring.resolve(context.pairCache.block)) {
        std::memcpy(block, &header, sizeof header);
        std::ranges::copy(std::as_bytes(touched), block + sizeof header);
    }
    return touched;
}

}  // namespace ph
