#pragma once

#include "physics/collision/LowContactCache.h"
#include "physics/dynamics/DynContext.h"
#include "physics/dynamics/contacts/SimTransformCache.h"
#include "physics/dynamics/containers/LowBitMap.h"
#include "physics/dynamics/solver/SimSolverCore.h"

namespace ph {

/// The working memory of one thread of an update. Its buffers only grow, so a steady step allocates nothing.
struct SimThreadContext : LowAllocateable {
    LowContactCache contactCache;
    SimTransformCache transforms;
    SimSolverCore solver;

    // Results, which the context collects once all threads are done.
    LowBitMap touchChanges;  ///< By manager index.
    LowBitMap pairsAtSeams;  ///< Likewise.
    LowBitMap changedVolumes;
    LowArray<DynAtomPair> atomPairs;
};

}  // namespace ph
