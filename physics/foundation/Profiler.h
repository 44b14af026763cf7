#pragma once

#include <optional>
#include <span>

#include "physics/foundation/Allocator.h"
#include "physics/foundation/threads/Mutex.h"

namespace ph {

/// The time spent in one named stretch of code, in clock ticks.
struct ProfileZone {
    const char* name = nullptr;      ///< Null while the record is not in use.
    std::optional<uint32_t> parent;  ///< Index of the enclosing zone.
    uint32_t callCount = 0;
    uint64_t time = 0;
    uint64_t childTime = 0;
    uint32_t depth = 0;  ///< 0 for a top-level zone.
    uint32_t sortKey = 0;
};

/// One line of a profile as the user sees it.
struct PhProfileReport {
    const char* name = nullptr;
    uint32_t callCount = 0;
    uint32_t hierarchicalTime = 0;
    uint32_t selfTime = 0;
    uint32_t depth = 0;
    float percent = 0;  ///< Of the parent's time, or of all top-level zones.
};

/// The zones of one thread.
class Profiler {
public:
    /// The last record stands for the time outside every zone; it is neither reported nor reset.
    PhArray<ProfileZone> zones;

    /// With `recompute`, turns the zones into fresh reports and resets them; otherwise repeats the last result.
    std::span<const PhProfileReport> collect(bool recompute);

private:
    PhArray<PhProfileReport> reports;
};

/// The profilers of one scene, which it does not own.
class ProfileContext {
public:
    void addProfiler(Profiler& profiler);

    /// The reports of all profilers, in the order in which they were added.
    std::span<const PhProfileReport> collect(bool recompute);

private:
    PhRecursiveMutex mutex;
    PhArray<Profiler*> profilers;
    PhArray<PhProfileReport> reports;
};

}  // namespace ph
