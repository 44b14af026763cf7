#pragma once

#include <memory>

#include "physics/dynamics/bodies/SimDynamics.h"
#include "physics/dynamics/broadphase/SimBroadPhase.h"
#include "physics/dynamics/contacts/SimNarrowPhase.h"
#include "physics/dynamics/context/SimTaskList.h"

namespace ph {

/// One low-level world. It is used by one thread at a time, which may fan out through `workers`.
class SimContext : public LowAllocateable {
public:
    SimContext(uint32_t slot, const DynContextDesc& desc);

    DynHandle getHandle() const;

    /// The three updates of a step. Each runs at once and returns a finished task.
    DynHandle updateBroadPhase();
    DynHandle updateManagers();
    DynHandle updateDynamics(float dt);

    SimChangeLog changes;
    SimProfiler profiler;
    SimWorkers workers;
    SimTaskList tasks;
    LowPool<SimShape, 256, 2048> shapes;
    LowPool<SimBodyShape, 256, 2048> bodyShapes;
    std::unique_ptr<SimBroadPhase> broadPhase;  ///< May be null.
    SimNarrowPhase narrowPhase{changes, workers};
    SimDynamics dynamics{changes, workers, profiler};

private:
    /// `update` returns whether it succeeded.
    template <class Update>
    DynHandle runTask(SimProfiler::Zone zone, Update update);
};

}  // namespace ph
