#include <gmock/gmock.h>

#include <thread>

#include "tests/transport/support/TestBytes.h"
#include "transport/system/Random.h"
#include "transport/system/WakeEvent.h"

namespace vexil::net {
namespace {

using namespace std::chrono_literals;

TEST(MersenneTwister, GivesTheKnownSequences) {
    EXPECT_EQ(MersenneTwister().Next(), 3510405877u);

    seedMT(1);
    Bytes filled(6);
    fillBufferMT(filled);
    EXPECT_EQ(filled, LittleEndian(3796174982, 4) + LittleEndian(4182529786, 2));
    EXPECT_EQ(randomMT(), 2180050607u);
}

TEST(WakeEvent, RemembersASignalForOneWaitAndWakesASleeper) {
    WakeEvent event;
    event.Signal();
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
