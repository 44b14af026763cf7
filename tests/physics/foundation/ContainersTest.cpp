/*
 * Tests containers, observers, the profiler and threads, each on its own. The pair map is run
 * against a std::map as its model, with random operations and a comparison at every step. The
 * other tests use short fixed sequences whose outcome can be worked out by hand. The thread tests
 * depend on the order of their calls, and the last one changes a setting of the whole process for
 * a while.
 */
#include <gmock/gmock.h>
#include <pthread.h>

#include <map>
#include <string_view>

#include "physics/foundation/Observable.h"
#include "physics/foundation/Profiler.h"
#include "physics/foundation/containers/Hash.h"
#include "physics/foundation/containers/IdPool.h"
#include "physics/foundation/containers/PairHashMap.h"
#include "physics/foundation/threads/SyncEvent.h"
#include "physics/foundation/threads/Thread.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

TEST(PairHashMap, BehavesAsAMapOfUnorderedPairs) {
    RandomGeometry random;
    PhPairHashMap map;
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> expected;
    for (uint32_t step = 0; step < 20000; ++step) {
        // Ids that differ only above bit 15 must stay apart.
        const uint32_t a = random.below(20) + (random.below(2) << 16);
        const uint32_t b = random.below(20);
        // The model needs one key for both orders. The map itself is asked with (b, a) and changed
        // with (a, b), so it must treat them alike.
        const std::pair<uint32_t, uint32_t> key = std::minmax(a, b);
        const auto before = expected.contains(key) ? std::optional(expected[key]) : std::nullopt;
        const PhPairHashMap::Entry* found = map.find(b, a);
        ASSERT_EQ(found != nullptr ? std::optional(found->value) : std::nullopt, before);

        if (const uint32_t action = random.below(3); action == 0) {
            ASSERT_EQ(map.remove(a, b), before);
            expected.erase(key);
        } else {
            const bool overwrite = action == 1;
            // Action 1 overwrites and action 2 keeps what is there: a pair holding 7 becomes 50 at
            // step 50 under the first and stays 7 under the second.
            expected[key] = overwrite ? step : before.value_or(step);
            ASSERT_EQ(map.insert(a, b, step, overwrite).value, expected[key]);
        }
        ASSERT_EQ(map.size(), expected.size());
    }
}

TEST(IdPool, ReusesTheSmallestFreeId) {
    PhIdPool pool;
    for (int i = 0; i < 5; ++i) pool.acquire();
    // Ids 0 and 2 stay taken, so 1, 3 and 4 come back in rising order, whatever the order of
    // release, before the new id 5.
    for (const uint32_t id : {3, 1, 4}) pool.release(id);
    for (const uint32_t id : {1, 3, 4, 5}) EXPECT_EQ(pool.acquire(), id);
}

TEST(Checksum, IsACrc32WithoutInversions) {
    // The common CRC-32 starts from all ones and inverts its result, which gives 0x352441C2 for
    // these bytes. Starting from zero without the final inversion gives this value.
    EXPECT_EQ(PhChecksum32(std::as_bytes(std::span(std::string_view("abc")))), 0xCA6598D0u);
}

TEST(Observable, TellsEveryObserverEvenWhenTheyLeaveOnHearing) {
    struct Leaver : Observable {
        void onEvent(ObserverEvent event, Observable& source) override {
            heard.push_back(event);
            // Shrinks the list of observers while it is being told, which must neither skip an
            // observer nor tell one twice.
            source.removeObserver(*this);
        }
        std::vector<ObserverEvent> heard;
    };

    Leaver subject;
    Leaver observers[3];
    for (Leaver& observer : observers) subject.addObserver(observer);
    subject.notifyObservers(ObserverEvent::kReleased);
    for (const Leaver& observer : observers) {
        EXPECT_THAT(observer.heard, testing::ElementsAre(ObserverEvent::kReleased));
    }
    EXPECT_THAT(subject.heard, testing::ElementsAre(ObserverEvent::kLastObserverLeft));
}

TEST(Profiler, ReportsSharesOfTheParentInSortOrderAndResets) {
    Profiler profiler;
    // The roots add up to 400, so collide has 25 percent. Solve keeps 300 - 30 = 270 for itself,
    // and rows is 30 of its parent's 300, or 10 percent. The empty zone is not reported.
    profiler.zones = {{.name = "solve", .time = 300, .childTime = 30, .sortKey = 2},
                      {.name = "collide", .time = 100, .sortKey = 1},
                      {.name = "rows", .parent = 0, .time = 30, .depth = 1, .sortKey = 3},
                      {}};
    ProfileContext context;
    context.addProfiler(profiler);

    const auto reports = context.collect(true);
    ASSERT_EQ(reports.size(), 3u);
    EXPECT_FLOAT_EQ(reports[0].percent, 25);
    EXPECT_EQ(reports[1].selfTime, 270u);
    EXPECT_FLOAT_EQ(reports[2].percent, 10);
    // Passing false repeats the last collection. Passing true gathers anew, and since the first
    // collection reset the times, it finds a share of 0.
    EXPECT_FLOAT_EQ(context.collect(false)[0].percent, 25);
    EXPECT_FLOAT_EQ(context.collect(true)[0].percent, 0);
}

TEST(Thread, RunsOnceAndIsWokenByAnEvent) {
    struct Waiter : PhThread {
        void execute() override {
            wake.wait();
            sawStop = stopRequested();
        }
        PhSyncEvent wake;
        bool sawStop = false;
    } waiter;

    EXPECT_FALSE(waiter.join());
    EXPECT_TRUE(waiter.launch());
    EXPECT_FALSE(waiter.launch());
    // The stop must be requested before the wake, or the thread could read the flag too early.
    waiter.requestStop();
    waiter.wake.set();
    EXPECT_TRUE(waiter.join());
    EXPECT_TRUE(waiter.sawStop);

    // The event stays set after it has released a waiter, until it is reset.
    EXPECT_TRUE(waiter.wake.isSet());
    waiter.wake.reset();
    EXPECT_FALSE(waiter.wake.isSet());
}

TEST(Thread, ThatTheSystemRefusesCanBeLaunchedLater) {
    struct Idler : PhThread {
        void execute() override {}
    } idler;
    pthread_attr_t usual, impossible;
    pthread_getattr_default_np(&usual);
    pthread_attr_init(&impossible);
    pthread_attr_setstacksize(&impossible, size_t{1} << 60);
    // This default holds for the whole process. No stack of 2^60 bytes can be had, so creating a
    // thread fails until the usual attributes are put back; the checks between only expect, so
    // that the restoring line is reached.
    pthread_setattr_default_np(&impossible);
    EXPECT_FALSE(idler.launch());
    EXPECT_FALSE(idler.join());

    pthread_setattr_default_np(&usual);
    EXPECT_TRUE(idler.launch());
    EXPECT_TRUE(idler.join());
    pthread_attr_destroy(&usual);
    pthread_attr_destroy(&impossible);
}

}  // namespace
}  // namespace ph::test
