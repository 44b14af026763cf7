#pragma once

#include <cstdint>

#include "physics/foundation/Flags.h"

namespace ph {

/// One point of a height field, together with the cell of which it is the first corner.
struct PhHeightFieldSample {
    static constexpr uint8_t kMaterialMask = 0x7f;
    /// In `material0`: the cell's diagonal starts at this sample. Without it, it joins the sample's two neighbours.
    static constexpr uint8_t kTessellationFlag = 0x80;

    int16_t height = 0;
    uint8_t material0 = 0;  ///< Of the cell's first triangle.
    uint8_t material1 = 0;  ///< Of its second.
};

enum class PhHeightFieldFormat : uint32_t { kSample16 = 1 };  ///< Every sample begins with a `PhHeightFieldSample`.

enum class PhHeightFieldFlag : uint32_t {
    kNoBoundaryEdges = 1,  ///< The rim catches on no box or hull, so that fields can be laid side by side.
};

/// A grid of heights. Rows run along x and columns along z.
///
/// The solid lies below the surface, unless `thickness` or `verticalExtent` is positive. At most one of the two may be
/// given; both are lengths in the frame of the shape, which the height scale does not affect.
struct PhHeightFieldDesc {
    uint32_t nbRows = 0;
    uint32_t nbColumns = 0;
    PhHeightFieldFormat format = PhHeightFieldFormat::kSample16;
    uint32_t sampleStride = sizeof(PhHeightFieldSample);  ///< In bytes.
    const void* samples = nullptr;                        ///< Row by row.
    float verticalExtent = 0;                             ///< The height at which the solid ends. Prefer `thickness`.
    float thickness = 0;                                  ///< How far the solid reaches from the surface.
    float convexEdgeThreshold = 0;                        ///< A ridge must bend by more than this many height units.
    PhFlags<PhHeightFieldFlag> flags{};

    /// Names the first field that is wrong. Null if a field can be made of it.
    const char* findFault() const;
    bool isValid() const { return !findFault(); }
};

/// A rectangle of samples.
struct PhHeightFieldBlock {
    uint32_t firstRow = 0;
    uint32_t firstColumn = 0;
    uint32_t nbRows = 0;
    uint32_t nbColumns = 0;
};

}  // namespace ph
