#pragma once

#include <array>
#include <cstdint>

namespace Chime {

/// How an instrument's volume or pan moves after a note: straight lines between points.
struct Envelope {
    static constexpr int kMaxPoints = 12;
    enum Type : uint8_t { kOn = 1, kSustains = 2, kLoops = 4 };

    struct Point {
        uint16_t position;  ///< In ticks.
        uint16_t value;     ///< From 0 to 64.
    };

    bool isOn() const { return type & kOn; }

    uint8_t type = 0;
    int pointCount = 0;  ///< At least 2 if it is on. The three indices below lie under it.
    std::array<Point, kMaxPoints> points{};
    int sustainPoint = 0;
    int loopStart = 0;
    int loopEnd = 0;
};

/// Where one voice is on an envelope.
class EnvelopeState {
public:
    explicit EnvelopeState(int value) : m_Value(value), m_FixedValue(value * kOne) {}

    int getValue() const { return m_Value; }
    void setValue(int value) { m_Value = value; }

    /// One tick. Until the key is off, it waits at the sustain point.
    void step(const Envelope& envelope, bool isKeyOff);
    void jumpTo(const Envelope& envelope, int position);

private:
    static constexpr int kOne = 1 << 16;

    /// Sets out from a point toward the next.
    void beginSegment(const Envelope& envelope, int point);
    void finishAt(const Envelope::Point& point);
    void advance();

    int m_Value;
    int m_FixedValue;  ///< In units of 1 / `kOne`, as is the slope.
    int m_Slope = 0;
    int m_Position = 0;
    int m_Point = 0;  ///< The next to be reached.
    bool m_IsFinished = false;
};

}  // namespace Chime
