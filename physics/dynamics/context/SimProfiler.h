#pragma once

#include <array>
#include <chrono>
#include <span>

#include "physics/dynamics/DynContext.h"

namespace ph {

/// Sums the time that a context spends in each phase of its steps.
class SimProfiler {
    using Clock = std::chrono::steady_clock;

public:
    enum Zone { kBroadPhase, kContactManagers, kDynamics, kIslandGeneration };

    /// Adds its own lifetime to a zone.
    class Scope {
    public:
        Scope(SimProfiler& profiler, Zone zone) : total(profiler.totals[zone]) {}
        ~Scope() { total += Clock::now() - start; }

    private:
        Clock::duration& total;
        Clock::time_point start = Clock::now();
    };

    /// Restarts the sums.
    void read(std::span<DynProfileZone, kDynProfileZoneCount> zones);

private:
    std::array<Clock::duration, kDynProfileZoneCount> totals{};
};

}  // namespace ph
