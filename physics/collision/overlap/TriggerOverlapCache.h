#pragma once

#include "physics/foundation/math/Primitives.h"

namespace ph {

/// What settled the last test of a solid against a hull, to be tried first in the next. It is kept in the hull's frame,
/// so it stays true when either of the two moves.
struct TriggerOverlapCache {
    enum class Mode {
        kOuterPolygon = 0,     ///< They were apart, with the solid's centre in front of polygon `index`.
        kInnerSphere = 1,      ///< The centre was in the hull, as is all of `innerSphere`.
        kTouchedTriangle = 2,  ///< The solid touched triangle `index`.
    };

    Mode mode = Mode::kOuterPolygon;
    uint32_t index = 0;
    PhSphere innerSphere{};
};

}  // namespace ph
