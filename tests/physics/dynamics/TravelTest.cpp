/*
 * Adds uneven ways to a travel and checks that the summed gap between what came in and what it
 * tells stays within 2.
 */
#include <gtest/gtest.h>

#include "physics/dynamics/bodies/SimTravel.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

TEST(Travel, IsToldInFullOverManyUnevenFrames) {
    RandomGeometry random;
    SimTravel travel;
    float ahead = 0;
    float behind = 0;
    for (int step = 0; step < 20000; ++step) {
        float way = 0;
        while (ahead < 1) {
            const float frame = random.between(0.4f, 0.6f);
            ahead += frame;
            way += frame;
        }
        // The rest carries over, so a step takes one to three frames.
        ahead -= 1;
        travel.add({.linear = {way, 0, 0}});
        if (travel.isUnderWay()) behind += way - travel.get().linear.x;
        ASSERT_NEAR(behind, 0, 2) << step;
    }
}

}  // namespace
}  // namespace ph::test
