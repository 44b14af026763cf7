/*
 * Runs a step per wake-up; the stop is requested before waking, so execute() returns instead of
 * stepping.
 */
#include "physics/api/impl/threads/PhysicsThread.h"

namespace ph {

PhysicsThread::~PhysicsThread() {
    requestStop();
    wakeUp.set();
    join();
}

void PhysicsThread::execute() {
    while (true) {
        wakeUp.wait();
        wakeUp.reset();
        if (stopRequested()) return;
        runStep();
    }
}

}  // namespace ph
