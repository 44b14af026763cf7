/*
 * Plays gpsd with a scripted server, to which `VEXIL_GPSD` leads the location service, and checks
 * the status and the last fix. The tests poll the run loop themselves while they wait.
 */
#include <gtest/gtest.h>

#include <semaphore>

#include "platform/services/location/LocationService.h"
#include "tests/base/WaitUntil.h"
#include "tests/support/TestServer.h"

namespace vexil {
namespace {

bool PollUntil(const LocationService& service, LocationStatus status) {
    return WaitUntil([&] { return RunLoopSource::PollAll(), service.GetStatus() == status; });
}

TEST(Location, AFixIsKeptAlsoAfterTheServiceHasGone) {
    // Holds back the rest of a report until the first fix was seen. It is declared before the
    // server, whose handler waits on it, and so outlives it.
    std::binary_semaphore mayGoOn(0);
    std::optional<TestServer> gpsd;
    gpsd.emplace([&](TestServer::Client& client) {
        client.Write("{\"class\":\"VERSION\",\"release\":\"3.22\"}\r\n");
        EXPECT_TRUE(client.ReadUntil("\n").starts_with("?WATCH="));
        // A line that is no JSON comes first, then a whole fix, then one cut within the key `lat`,
        // which the service has to join across two reads.
        client.Write(
            "noise\n"
            R"({"class":"TPV","mode":2,"lat":3,"lon":4})"
            "\n"
            R"({"class":"TPV","mode":3,"time":"2011-03-13T07:06:40.5Z","la)");
        mayGoOn.acquire();
        client.Write(R"(t":46.5,"lon":-7.25,"altHAE":1390,"altMSL":1343.5,"epx":4,"epy":9,"epv":32})"
                     "\r\n"
                     R"({"class":"TPV","mode":1,"lat":1,"lon":2})"
                     "\n");
    });
    setenv("VEXIL_GPSD", gpsd->GetAddress().c_str(), true);

    LocationService& service = GetLocationService();
    service.Start();
    EXPECT_EQ(service.GetStatus(), LocationStatus::kNone);
    EXPECT_TRUE(PollUntil(service, LocationStatus::kLocated));
    mayGoOn.release();
    EXPECT_TRUE(PollUntil(service, LocationStatus::kFailed));

    // The altitude is `altMSL`, not `altHAE`, and the horizontal accuracy is the larger of `epx` 4
    // and `epy` 9. The last report has mode 1, so its position must not replace the fix.
    const auto [latitude, longitude, altitude, horizontal, vertical, timestamp] = service.GetLastLocation();
    EXPECT_EQ((std::vector{latitude, longitude, altitude, horizontal, vertical}),
              (std::vector<float>{46.5, -7.25, 1343.5, 9, 32}));
    EXPECT_EQ(timestamp, 1300000000.5);
}

TEST(Location, WithoutAServiceItFails) {
    for (const char* address : {"127.0.0.1:1", "no port"}) {
        setenv("VEXIL_GPSD", address, true);
        LocationService service;
        service.Start();
        EXPECT_TRUE(PollUntil(service, LocationStatus::kFailed)) << address;
    }
}

}  // namespace
}  // namespace vexil
