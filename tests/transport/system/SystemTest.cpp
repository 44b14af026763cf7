/*
 * Checks random numbers against known values, memory blocks that change threads, and how a wake
 * event keeps its signals.
 */
#include <gmock/gmock.h>

#include <thread>

#include "tests/transport/support/TestBytes.h"
#include "transport/system/Random.h"
#include "transport/system/WakeEvent.h"
#include "transport/wire/Payload.h"

namespace vexil::net {
namespace {

using namespace std::chrono_literals;

TEST(MersenneTwister, GivesTheKnownSequences) {
    EXPECT_EQ(MersenneTwister().Next(), 3510405877u);

    seedMT(1);
    Bytes filled(6);
    fillBufferMT(filled);
    // Six bytes take one whole number and the low two bytes of the next. The rest of that second
    // number is dropped, as the call below gives a new one.
    EXPECT_EQ(filled, LittleEndian(3796174982, 4) + LittleEndian(4182529786, 2));
    EXPECT_EQ(randomMT(), 2180050607u);
}

TEST(BlockPool, BlocksPassedBetweenThreadsAreNeverHandedOutTwice) {
    for (int round = 0; round < 3; ++round) {
        const auto contents = [](size_t i) { return Bytes(1 + i % 600, static_cast<uint8_t>(i)); };
        std::vector<Payload> payloads;
        // One thread fills the payloads and this one checks and frees them, so later rounds can
        // meet blocks that were freed on another thread than took them. Sizes run from 1 to 600
        // bytes.
        std::jthread([&] {
            for (size_t i = 0; i < 12'000; ++i) payloads.emplace_back(ByteSpan(contents(i)));
        }).join();
        for (size_t i = 0; i < 12'000; ++i) ASSERT_TRUE(ToBytes(payloads[i]) == contents(i)) << i;
    }
}

TEST(WakeEvent, RemembersASignalForOneWaitAndWakesASleeper) {
    WakeEvent event;
    event.Signal();
    // Two signals count as one: the first wait returns at once, and the second has to last its
    // full 20 ms.
    event.Signal();
    event.Wait(1h);

    const auto start = std::chrono::steady_clock::now();
    event.Wait(20ms);
    EXPECT_GE(std::chrono::steady_clock::now() - start, 20ms);

    const std::jthread waker([&event] {
        std::this_thread::sleep_for(5ms);
        event.Signal();
    });
    event.Wait(1h);
}

}  // namespace
}  // namespace vexil::net
