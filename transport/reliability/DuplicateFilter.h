/*
 * Tells new message numbers from repeated ones across the wrap. Numbers are judged by their
 * distance from the first missing one, and a queue of flags covers only the stretch from there to
 * the highest arrival.
 */
#pragma once

#include "transport/system/Containers.h"
#include "transport/wire/Uint24.h"

namespace vexil::net {

/// Remembers which reliable message numbers have arrived: all before a base, and some after it.
class DuplicateFilter {
public:
    static constexpr uint32_t kMaxHoleCount = 1'000'000;

    enum class Verdict { New, Duplicate, TooFarAhead };

    explicit DuplicateFilter(Uint24 firstNumber) : m_Base(firstNumber) {}

    Verdict Admit(Uint24 number) {
        const uint32_t holeCount = number.StepsFrom(m_Base);
        // A number behind the base wraps to a huge distance: 3 seen from base 5 is 2 short of a
        // full turn.
        if (holeCount > Uint24::kHalfRange) return Verdict::Duplicate;
        if (holeCount > kMaxHoleCount) return Verdict::TooFarAhead;

        if (holeCount == 0 && m_HasArrived.empty()) {
            m_Base++;
            return Verdict::New;
        }
        if (holeCount >= m_HasArrived.size()) m_HasArrived.resize(holeCount + 1, false);
        if (m_HasArrived[holeCount]) return Verdict::Duplicate;

        m_HasArrived[holeCount] = true;
        // With base 5 and 6 and 7 already here, the arrival of 5 clears all three flags and moves
        // the base to 8.
        for (; !m_HasArrived.empty() && m_HasArrived.front(); m_Base++) m_HasArrived.pop_front();
        return Verdict::New;
    }

    size_t GetHeldBytes() const { return m_HasArrived.size(); }
    bool HasGaps() const { return !m_HasArrived.empty(); }
    Uint24 GetFirstMissing() const { return m_Base; }

private:
    Uint24 m_Base;
    Deque<bool> m_HasArrived;  ///< From the base on, which is missing.
};

}  // namespace vexil::net
