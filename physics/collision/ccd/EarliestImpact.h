#pragma once

#include "physics/collision/ccd/CCDPosedSkeleton.h"

namespace ph {

/// The best answer of a search so far. Of equal ones the first stays, so faces, which are tried first, give the normal.
class EarliestImpact {
public:
    bool isBeatenBy(float fraction) const { return fraction < impact.fraction; }

    void offer(const CCDImpact& candidate) {
        if (isBeatenBy(candidate.fraction)) impact = candidate;
    }

    std::optional<CCDImpact> get() const { return impact.fraction < 1 ? std::optional(impact) : std::nullopt; }

private:
    CCDImpact impact{1, {}};
};

}  // namespace ph
