/*
 * Follows an envelope tick by tick in fixed point. `step` adds the slope until the next point is
 * reached, then handles loop, sustain and end there before it sets out on the next segment.
 * `jumpTo` enters at a given tick instead.
 */
#include "audio/tracker/Envelope.h"

#include <algorithm>

namespace Chime {

void EnvelopeState::beginSegment(const Envelope& envelope, int point) {
    const Envelope::Point& from = envelope.points[point];
    const Envelope::Point& to = envelope.points[point + 1];
    m_FixedValue = from.value * kOne;
    // From 64 to 0 in 10 ticks is -419430, or about -6.4 a tick. Two points at one position would
    // divide by 0.
    m_Slope = to.position == from.position ? 0 : (to.value - from.value) * kOne / (to.position - from.position);
    m_Point = point + 1;
}

void EnvelopeState::finishAt(const Envelope::Point& point) {
    m_Value = point.value;
    m_IsFinished = true;
}

// The value is taken before the position moves, so a new segment first yields its starting point's
// own value.
void EnvelopeState::advance() {
    m_Value = m_FixedValue / kOne;
    ++m_Position;
}

void EnvelopeState::step(const Envelope& envelope, bool isKeyOff) {
    if (!envelope.isOn() || m_IsFinished) return;
    // A note may change the instrument without restarting the envelope.
    if (m_Point >= envelope.pointCount) return;
    // At point 0 no segment has begun yet, so there is no slope to follow.
    if (m_Point != 0 && m_Position < envelope.points[m_Point].position) {
        m_FixedValue = std::clamp(m_FixedValue + m_Slope, 0, 64 * kOne);
        return advance();
    }

    // Points may share a position, and a loop may consist of nothing else.
    for (int turns = envelope.pointCount; turns > 0; --turns) {
        const auto isAtSustainPoint = [&] {
            return (envelope.type & Envelope::kSustains) && m_Point == envelope.sustainPoint;
        };
        // A loop that ends at the sustain point is left when the key is released.
        if ((envelope.type & Envelope::kLoops) && m_Point == envelope.loopEnd && !(isKeyOff && isAtSustainPoint())) {
            m_Point = envelope.loopStart;
            m_Position = envelope.points[m_Point].position;
        }
        // Neither position nor point moves, so the envelope goes on from here once the key is off.
        if (!isKeyOff && isAtSustainPoint()) return setValue(envelope.points[m_Point].value);
        if (m_Point == envelope.pointCount - 1) return finishAt(envelope.points[m_Point]);
        beginSegment(envelope, m_Point);
        // A segment without length is skipped within the same tick, so the last of several points
        // at one position gives the value.
        if (m_Position != envelope.points[m_Point].position) break;
    }
    advance();
}

void EnvelopeState::jumpTo(const Envelope& envelope, int position) {
    if (!envelope.isOn()) return;
    int point = 0;
    while (point + 1 < envelope.pointCount && envelope.points[point + 1].position < position) ++point;
    // Only a position past the last point finishes here; one right on it still gets a segment.
    if (point + 1 == envelope.pointCount) return finishAt(envelope.points[point]);

    beginSegment(envelope, point);
    // The limit holds the first point's value for positions before it. Rising from 0 to 64 over 16
    // ticks, a jump to tick 8 gives 32.
    m_FixedValue += m_Slope * std::max(position - envelope.points[point].position, 0);
    m_Value = m_FixedValue / kOne;
    m_Position = position;
    m_IsFinished = false;
}

}  // namespace Chime
