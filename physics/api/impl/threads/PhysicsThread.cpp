#include "physics/api/impl/threads/PhysicsThread.h"

#include "physics/api/impl/scene/ApiScene.h"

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
        scene.runStep();
    }
}

}  // namespace ph
