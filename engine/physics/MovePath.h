#pragma once

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/math/Quaternion.h"
#include "base/math/Vector3.h"

namespace vexil {

/// Where a script that runs once per frame, or its owner on another screen, has told a kinematic body to be, and when.
/// T is a position or a rotation.
template <class T>
class MovePath {
public:
    /// What is sent elsewhere at once must not stop half way, where it would hit what it is to pass. In metres or
    /// radians per second. Flippers and catapults turn fast from the first moment.
    static constexpr double kLeastJump = std::is_same_v<T, Quaternionf> ? 15 : 6;

    bool IsEmpty() const { return m_Points.empty(); }
    void Clear() { m_Points.clear(); }

    /// A new path sets off from `start`, where the body was one frame ago.
    void Add(const T& start, const T& destination, double time, double frameSeconds) {
        if (IsEmpty()) m_Points.push_back({time - frameSeconds, m_Place = start});
        while (!HasArrived() && m_Points.back().time >= time) m_Points.pop_back();
        const Point& last = m_Points.back();
        const float way = GetDistance(last.place, destination);
        // While the game is paused, frames take no time.
        const double speed = way / std::max(time - last.time, kLeastSeconds);
        const bool isJump = time <= last.time || speed > std::max(kLeastJump, kMostGrowth * last.speed);
        m_Points.push_back({time, destination, speed, isJump});
    }

    /// If it has arrived, it sets off for the next place only then.
    void WaitUntil(double time) {
        if (HasArrived()) m_Points.back().time = std::max(m_Points.back().time, time);
    }

    /// To be called when the script puts the body elsewhere. That ends the path, except for a belt, which is put back
    /// in each frame before it is told to move on: its path goes along.
    void Put(const T& place, double time) {
        const double lastPut = std::exchange(m_LastPut, time);
        if (IsEmpty() || m_Points.back().time >= time || m_Points.back().time > lastPut) return Clear();
        const T shift = place - GetDestination();
        for (Point& point : m_Points) point.place += shift;
        m_Place += shift;
    }

    const T& GetDestination() const { return m_Points.back().place; }

    /// Where the last `Advance` has brought the body.
    const T& GetPlace() const { return m_Place; }
    bool HasArrived() const { return m_Points.size() == 1; }
    /// To its destination.
    bool HasJumped() const { return m_Points.back().isJump; }
    /// On the last part of its way, in metres or radians per second.
    double GetLastSpeed() const { return m_Points.back().speed; }
    /// Whether the script has told nothing new since `time`.
    bool IsOver(double time) const { return HasArrived() && m_Points.front().time < time; }

    /// Beyond its end, which only a long frame leads to, it goes on as before if the last `Update` has still added to
    /// it.
    void Advance(double time, double lastUpdate) {
        const auto isAhead = [&](const Point& point) { return point.time > time; };
        auto end = std::find_if(m_Points.begin() + 1, m_Points.end(), isAhead);
        if (end == m_Points.end() && GoesOn() && m_Points.back().time >= lastUpdate) --end;
        m_Points.erase(m_Points.begin(), end - 1);
        const Point& last = m_Points.front();
        if (HasArrived()) {
            m_Place = last.place;
        } else {
            const Point& next = m_Points[1];
            const double fraction = time > last.time ? (time - last.time) / (next.time - last.time) : 0;
            m_Place = next.isJump ? next.place : Between(last.place, next.place, static_cast<float>(fraction));
        }
    }

private:
    /// What is fast already jumps only if it is this many times faster than before.
    static constexpr double kMostGrowth = 4;
    static constexpr double kLeastSeconds = 0.001;

    struct Point {
        double time;
        T place;
        double speed = 0;  ///< From the point before it.
        bool isJump = false;
    };

    /// What suddenly slows down has got to where it was to go.
    bool GoesOn() const {
        constexpr double kLeastShare = 0.9;
        return !HasArrived() && m_Points.back().speed >= kLeastShare * m_Points[m_Points.size() - 2].speed;
    }

    static float GetDistance(const Vector3f& a, const Vector3f& b) { return Magnitude(b - a); }
    static float GetDistance(const Quaternionf& a, const Quaternionf& b) {
        return 2 * std::acos(std::min(std::abs(Dot(a, b)), 1.0f));
    }

    // What does not move must not seem to by rounding.
    static Vector3f Between(const Vector3f& a, const Vector3f& b, float fraction) { return a + (b - a) * fraction; }
    static Quaternionf Between(const Quaternionf& a, const Quaternionf& b, float fraction) {
        return a == b ? a : Slerp(a, b, fraction);
    }

    std::vector<Point> m_Points;
    T m_Place;
    double m_LastPut = 0;
};

}  // namespace vexil
