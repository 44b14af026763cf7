#pragma once

#include "physics/foundation/containers/PairHashMap.h"

namespace ph {

class ReportBuffer;
class Shape;

/// A shape that is inside a trigger.
struct TriggerPair {
    Shape* trigger;
    Shape* other;
};

/// The trigger overlaps of the last substep and of this one; their difference is the events.
class TriggerPairLists {
public:
    void addCurrent(const TriggerPair& pair) { current.push_back(pair); }

    /// For two shapes that were tested and do not overlap, or that have come too far apart to be tested.
    void addSeparated(const Shape& a, const Shape& b);

    /// Ends the substep's tests: reports which shapes entered, stayed and left, as far as each trigger asks for it. A
    /// pair that was not tested, because it sleeps, stays.
    void updateTriggerEvents(ReportBuffer& reports);

    /// Has another shape stay or leave where this one was.
    void replaceShape(const Shape& former, Shape& shape);

    /// Forgets a shape, so that it is never reported as leaving.
    void removeShape(const Shape& shape);

private:
    PhArray<TriggerPair> previous;
    PhArray<TriggerPair> current;
    PhArray<std::array<const Shape*, 2>> separated;  ///< Of those that sleep, which alone would stay otherwise.
    PhPairHashMap previousIndices;                   ///< By the two shape ids.
};

}  // namespace ph
