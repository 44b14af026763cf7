#pragma once

#include "engine/assets/loading/PreloadManagerOperation.h"

namespace vexil {

/// Collects unused assets on the main thread, at a moment when no load is under way.
class UnloadUnusedAssetsOperation final : public PreloadManagerOperation {
public:
    /// Queues a collection.
    static AsyncOperationRef<UnloadUnusedAssetsOperation> Create();

    void Perform() override {}
    void IntegrateMainThread() override;
    bool HasIntegrateMainThread() const override { return true; }
};

}  // namespace vexil
