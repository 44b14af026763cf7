#include "physics/dynamics/solver/SimSolverCore.h"

#include <cfloat>

#include "physics/dynamics/solver/SimContactRow.h"
#include "physics/dynamics/solver/SimLockBlock.h"
#include "physics/dynamics/solver/SimPatchBlock.h"
#include "physics/dynamics/solver/SimSoftRow.h"

namespace ph {
namespace {

/// Calls `visit` with every block, as the type that its kind names.
template <class Visitor>
void forEachBlock(std::span<std::byte> rows, Visitor visit) {
    size_t offset = 0;
    const auto visitAndStep = [&](auto* block) {
        visit(*block);
        offset += block->size();
    };
    while (offset < rows.size()) {
        std::byte* block = &rows[offset];
        switch (static_cast<SimRowKind>(*block)) {
            case SimRowKind::kPatch: visitAndStep(reinterpret_cast<SimPatchBlock*>(block)); break;
            case SimRowKind::kContact:
            case SimRowKind::kAnisotropicContact: visitAndStep(reinterpret_cast<SimContactRow*>(block)); break;
            case SimRowKind::kSoft: visitAndStep(reinterpret_cast<SimSoftRow*>(block)); break;
            case SimRowKind::kLock: visitAndStep(reinterpret_cast<SimLockBlock*>(block)); break;
        }
    }
}

/// A lone contact point, such as that of a ball on the ground, is solved exactly by a single pass.
bool isLoneContactPoint(std::span<std::byte> rows) {
    if (static_cast<SimRowKind>(rows.front()) != SimRowKind::kPatch) return false;
    auto& patch = *reinterpret_cast<SimPatchBlock*>(rows.data());
    return patch.size() == rows.size() && patch.hasSinglePoint();
}

}  // namespace

void SimRunEarlyPasses(std::span<std::byte> rows, uint32_t iterationCount) {
    if (rows.empty() || isLoneContactPoint(rows)) return;
    for (uint32_t iteration = 1; iteration < iterationCount; ++iteration) {
        forEachBlock(rows, [](auto& block) { block.solve(SimSolverPass::kEarly); });
    }
}

void SimRunLastPasses(std::span<std::byte> rows, std::span<SimSolverBody> bodies, SimPairAccumulator& accumulator) {
    forEachBlock(rows, [](auto& block) { block.solve(SimSolverPass::kFinal); });
    for (SimSolverBody& body : bodies) body.integrationVelocity = body.velocity;
    forEachBlock(rows, [&](auto& block) {
        block.solve(SimSolverPass::kConclude);
        if (block.pair.reportThreshold < FLT_MAX) accumulator.add(block.pair, block.reportedImpulse());
    });
}

}  // namespace ph
