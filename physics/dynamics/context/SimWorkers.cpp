/*
 * Groups items into batches and spreads batches over threads. `run` deals each seat in play a
 * contiguous share, asks the host for sub-tasks and waits at a barrier; a sub-task takes a seat,
 * works through that seat's share and then helps with the others. An atomic counter per seat gives
 * each batch to one thread. Only one run can be under way, as the shares and the work pointer
 * belong to the object.
 */
#include "physics/dynamics/context/SimWorkers.h"

#include <algorithm>

#include "physics/foundation/threads/Thread.h"

namespace ph {

void SimBatchList::clear() {
    items.clear();
    ends.clear();
}

void SimBatchList::add(uint32_t item, uint32_t weight, uint32_t batchWeight) {
    // An item is added whole, and the next one opens a new batch once the limit is met: with a
    // limit of 6, weights 3, 4 and 5 give batches of 7 and 5.
    if (ends.empty() || openWeight >= batchWeight) {
        ends.push_back(static_cast<uint32_t>(items.size()));
        openWeight = 0;
    }
    items.push_back(item);
    ++ends.back();
    openWeight += weight;
}

std::span<const uint32_t> SimBatchList::operator[](uint32_t batch) const {
    const uint32_t first = batch == 0 ? 0 : ends[batch - 1];
    return std::span(items).subspan(first, ends[batch] - first);
}

void SimWorkers::setSubTaskCallback(DynSubTaskCallback newCallback, void* userData) {
    callback = newCallback;
    callbackData = userData;
    mostSubTasks = std::clamp(PhCountProcessors(), 2u, kMostThreads);
}

void SimWorkers::run(uint32_t batchCount, Work work) {
    if (!callback || batchCount <= 1) {
        SimThreadContext& thread = seats.front().getContext();
        for (uint32_t batch = 0; batch < batchCount; ++batch) work(batch, thread);
        return;
    }
    // Points at a parameter of this call, so the barrier must not return before the last sub-task
    // is done.
    runningWork = &work;
    dealBatches(batchCount);
    for (uint32_t i = 0; i < std::min(batchCount, mostSubTasks); ++i)
        callback(DynSubTaskRequest::kRun, &runSubTask, this, callbackData);
    callback(DynSubTaskRequest::kBarrier, nullptr, nullptr, callbackData);
    runningWork = nullptr;
}

void SimWorkers::runRanges(uint32_t count, uint32_t rangeSize,
                           FunctionRef<void(uint32_t first, uint32_t end, SimThreadContext& thread)> work) {
    // Rounds up: 10 in ranges of 4 give 0 to 4, 4 to 8 and 8 to 10. `rangeSize` must not be 0.
    run((count + rangeSize - 1) / rangeSize, [&](uint32_t range, SimThreadContext& thread) {
        work(range * rangeSize, std::min(count, (range + 1) * rangeSize), thread);
    });
}

void SimWorkers::dealBatches(uint32_t batchCount) {
    while (dealtSeats < kMostThreads && seats[dealtSeats].context) ++dealtSeats;
    // Rounded, so that shares of large batches hold about the same part of the scene as shares of small ones.
    const auto firstOf = [&](uint32_t seat) { return (2 * batchCount * seat + dealtSeats) / (2 * dealtSeats); };
    // Ten batches on four seats start at 0, 3, 5 and 8. The end of one share is the start of the
    // next, so none is lost.
    for (uint32_t i = 0; i < dealtSeats; ++i) {
        seats[i].nextBatch = firstOf(i);
        seats[i].endBatch = firstOf(i + 1);
    }
}

void SimWorkers::runBatches() {
    const std::span<Seat> dealt = std::span(seats).first(dealtSeats);
    const auto hasBatches = [](const Seat& seat) { return seat.nextBatch < seat.endBatch; };
    if (std::ranges::none_of(dealt, hasBatches)) return;

    Seat& own = takeSeat();
    SimThreadContext& thread = own.getContext();
    const size_t ownPlace = &own - seats.data();
    for (size_t i = 0; i < dealt.size(); ++i) {
        // A seat beyond the dealt ones has no share, and the remainder just picks where it starts
        // helping.
        Seat& seat = dealt[(ownPlace + i) % dealt.size()];
        while (hasBatches(seat)) {
            // Another thread may claim the last batch after the check above, so the claimed number
            // is tested again.
            if (const uint32_t batch = seat.nextBatch++; batch < seat.endBatch) (*runningWork)(batch, thread);
        }
    }
    own.taken = false;
}

SimWorkers::Seat& SimWorkers::takeSeat() {
    const std::thread::id self = std::this_thread::get_id();
    const auto take = [&](auto isWanted) {
        // The exchange comes last, so only a wanted seat is marked, and only one thread can find
        // it free.
        const auto seat = std::ranges::find_if(seats, [&](Seat& s) { return isWanted(s) && !s.taken.exchange(true); });
        return seat != seats.end() ? &*seat : nullptr;
    };
    Seat* seat = take([&](const Seat& s) { return s.owner == self; });
    if (!seat) seat = take([](const Seat& s) { return s.owner == std::thread::id(); });
    // So many threads have come by that each seat has had one.
    while (!seat) seat = take([](const Seat&) { return true; });
    seat->owner = self;
    return *seat;
}

SimThreadContext& SimWorkers::Seat::getContext() {
    if (!context) context = std::make_unique<SimThreadContext>();
    return *context;
}

}  // namespace ph
