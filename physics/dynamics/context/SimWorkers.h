#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <thread>

#include "physics/dynamics/context/SimThreadContext.h"
#include "physics/foundation/FunctionRef.h"

namespace ph {

/// Independent items, each named by an index, in batches that are worth a thread's while.
class SimBatchList {
public:
    void clear();

    /// A batch closes when its items weigh `batchWeight` or more.
    void add(uint32_t item, uint32_t weight, uint32_t batchWeight);

    uint32_t size() const { return static_cast<uint32_t>(ends.size()); }
    std::span<const uint32_t> operator[](uint32_t batch) const;

private:
    LowArray<uint32_t> items;
    LowArray<uint32_t> ends;  ///< Of the batches, in `items`.
    uint32_t openWeight = 0;
};

/// Runs batches of independent work: on the host's threads if it has installed a sub-task callback, and on the calling
/// thread otherwise.
///
/// Data that a thread has worked on is in its cache, and costs another one more to fetch than to work on. So each
/// thread has a seat, which comes with working memory and with the same share of the batches in every run. Once its
/// share is done it helps with the others, so a thread that joins late or is held up keeps nobody waiting.
class SimWorkers {
public:
    using Work = FunctionRef<void(uint32_t batch, SimThreadContext& thread)>;

    void setSubTaskCallback(DynSubTaskCallback newCallback, void* userData);

    /// Calls `work` for every batch from 0 on, and waits for all of them. Batches should be in the order in which their
    /// data lie in the scene.
    void run(uint32_t batchCount, Work work);

    /// The same for ranges that together cover the numbers from 0 to `count`.
    void runRanges(uint32_t count, uint32_t rangeSize,
                   FunctionRef<void(uint32_t first, uint32_t end, SimThreadContext& thread)> work);

    /// Visits every thread context, to collect its results. Not while batches run.
    template <class Visitor>
    void forEachThreadContext(Visitor&& visit) {
        for (const Seat& seat : seats) {
            if (seat.context) visit(*seat.context);
        }
    }

private:
    /// More threads than this would wait for memory.
    static constexpr uint32_t kMostThreads = 32;

    struct Seat {
        SimThreadContext& getContext();

        std::atomic<std::thread::id> owner;  ///< The last thread that sat here.
        std::atomic<bool> taken = false;
        std::unique_ptr<SimThreadContext> context;  ///< None before its first use.

        // Its share of the run under way.
        std::atomic<uint32_t> nextBatch = 0;
        uint32_t endBatch = 0;
    };

    void dealBatches(uint32_t batchCount);
    Seat& takeSeat();
    static void runSubTask(void* self) { static_cast<SimWorkers*>(self)->runBatches(); }
    void runBatches();

    DynSubTaskCallback callback = nullptr;
    void* callbackData = nullptr;
    uint32_t mostSubTasks = 0;          ///< As many as can run at once.
    const Work* runningWork = nullptr;  ///< Set for the length of `run`.
    std::array<Seat, kMostThreads> seats;
    uint32_t dealtSeats = 1;  ///< The first ones, which have a share.
};

}  // namespace ph
