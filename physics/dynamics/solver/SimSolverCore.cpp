#include "physics/dynamics/solver/SimSolverCore.h"

#include "physics/dynamics/solver/SimContactRow.h"
#include "physics/dynamics/solver/SimPatchBlock.h"
#include "physics/dynamics/solver/SimSoftRow.h"

namespace ph {
namespace {

/// Returns the size of the block.
size_t solveBlock(std::byte* block, SimSolverPass pass, SimPairAccumulator& accumulator) {
    const bool concluding = pass == SimSolverPass::kConclude;
    switch (static_cast<SimRowKind>(*block)) {
        case SimRowKind::kPatch: {
            auto& patch = *reinterpret_cast<SimPatchBlock*>(block);
            patch.solve(pass);
            if (concluding) accumulator.add(patch.pair, patch.normalImpulse());
            return patch.size();
        }
        case SimRowKind::kContact:
        case SimRowKind::kAnisotropicContact: {
            auto& contact = *reinterpret_cast<SimContactRow*>(block);
            contact.solve(pass);
            if (concluding) accumulator.add(contact.pair, contact.velocityOnlyImpulse);
            return sizeof(SimContactRow);
        }
        case SimRowKind::kSoft: reinterpret_cast<SimSoftRow*>(block)->solve(pass); return sizeof(SimSoftRow);
    }
    __builtin_unreachable();
}

/// A lone contact point, such as that of a ball on the ground, is solved exactly by a single pass.
bool isLoneContactPoint(std::span<std::byte> stream) {
    if (static_cast<SimRowKind>(stream.front()) != SimRowKind::kPatch) return false;
    auto& patch = *reinterpret_cast<SimPatchBlock*>(stream.data());
    return patch.size() == stream.size() && patch.hasSinglePoint();
}

void runPass(std::span<std::byte> stream, SimSolverPass pass, SimPairAccumulator& accumulator) {
    for (size_t offset = 0; offset < stream.size();) offset += solveBlock(&stream[offset], pass, accumulator);
}

}  // namespace

void SimSolveRows(SimRowStream& rows, std::span<SimSolverBody> bodies, uint32_t iterationCount,
                  SimPairAccumulator& accumulator) {
    if (isLoneContactPoint(rows.bytes())) iterationCount = 1;
    for (uint32_t iteration = 1; iteration < iterationCount; ++iteration)
        runPass(rows.bytes(), SimSolverPass::kEarly, accumulator);
    runPass(rows.bytes(), SimSolverPass::kFinal, accumulator);
    for (SimSolverBody& body : bodies) body.integrationVelocity = body.velocity;
    runPass(rows.bytes(), SimSolverPass::kConclude, accumulator);
}

}  // namespace ph
