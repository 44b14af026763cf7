/*
 * Turns the zone records of a profiler into sorted report lines, and joins the lines of several
 * profilers into one list. The spans returned point into member arrays, so the next recomputing
 * call invalidates them.
 */
#include "physics/foundation/Profiler.h"

#include <algorithm>

namespace ph {
namespace {

PhProfileReport makeReport(const ProfileZone& zone, uint64_t enclosingTime) {
    // A zone of 30 ticks in a parent of 120 gives 25 percent; an enclosing time of zero gives 0
    // instead of a division by zero.
    const double share = enclosingTime != 0 ? static_cast<double>(zone.time) / static_cast<double>(enclosingTime) : 0;
    return {.name = zone.name,
            .callCount = zone.callCount,
            .hierarchicalTime = static_cast<uint32_t>(zone.time),
            .selfTime = static_cast<uint32_t>(zone.time - std::min(zone.childTime, zone.time)),
            .depth = zone.depth,
            .percent = static_cast<float>(100 * share)};
}

}  // namespace

std::span<const PhProfileReport> Profiler::collect(bool recompute) {
    if (!recompute) return reports;
    reports.clear();
    if (zones.empty()) return reports;

    // The test for empty zones above keeps this size from wrapping.
    const std::span<ProfileZone> reported(zones.data(), zones.size() - 1);
    PhArray<const ProfileZone*, PhMemoryTag::kTemporary> used;
    uint64_t total = 0;
    for (const ProfileZone& zone : reported) {
        if (zone.name == nullptr) continue;
        used.push_back(&zone);
        if (zone.depth == 0) total += zone.time;
    }
    std::ranges::sort(used, {}, &ProfileZone::sortKey);

    for (const ProfileZone* zone : used) {
        const uint64_t parentTime = zone->parent ? zones[*zone->parent].time : 0;
        reports.push_back(makeReport(*zone, zone->depth == 0 ? total : parentTime));
    }
    // Has to follow the loop above, which still reads the parents' times. The name stays, so a
    // known zone is reported again even if it is not entered before the next collection.
    for (ProfileZone& zone : reported) zone = {.name = zone.name, .parent = std::nullopt};
    return reports;
}

void ProfileContext::addProfiler(Profiler& profiler) {
    const std::scoped_lock lock(mutex);
    profilers.push_back(&profiler);
}

std::span<const PhProfileReport> ProfileContext::collect(bool recompute) {
    const std::scoped_lock lock(mutex);
    if (recompute) {
        reports.clear();
        for (Profiler* profiler : profilers) {
            const std::span<const PhProfileReport> fresh = profiler->collect(true);
            reports.insert(reports.end(), fresh.begin(), fresh.end());
        }
    }
    return reports;
}

}  // namespace ph
