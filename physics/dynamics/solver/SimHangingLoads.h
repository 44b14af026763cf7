#pragma once

#include "physics/dynamics/solver/SimSolverBody.h"
#include "physics/foundation/LowMemory.h"

namespace ph {

/// The bodies that joints tie to one, by the inertia that they add to it.
struct SimHangingLoad {
    const SimSolverBody* heaviest = nullptr;
    float ofHeaviest = 0;
    float ofOthers = 0;
};

/// Those of all bodies of a batch. Few batches have joints, so the bodies themselves are kept small.
class SimHangingLoads {
public:
    /// `first` is that of the batch, whose bodies lie in a row.
    void clear(const SimSolverBody* first) {
        firstBody = first;
        loads.clear();
    }
    SimHangingLoad& operator[](const SimSolverBody& body) {
        const auto index = static_cast<size_t>(&body - firstBody);
        if (index >= loads.size()) loads.resize(index + 1);
        return loads[index];
    }

private:
    const SimSolverBody* firstBody = nullptr;
    LowArray<SimHangingLoad> loads;
};

}  // namespace ph
