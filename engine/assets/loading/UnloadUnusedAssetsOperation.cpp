/*
 * Queues the collection like a load, so that it takes its turn among them; with nothing to read,
 * all the work falls to the main-thread step.
 */
#include "engine/assets/loading/UnloadUnusedAssetsOperation.h"

#include "engine/assets/loading/PreloadHooks.h"
#include "engine/assets/loading/PreloadManager.h"

namespace vexil {

AsyncOperationRef<UnloadUnusedAssetsOperation> UnloadUnusedAssetsOperation::Create() {
    AsyncOperationRef<UnloadUnusedAssetsOperation> operation(new UnloadUnusedAssetsOperation);
    GetPreloadManager().AddToQueue(*operation);
    return operation;
}

void UnloadUnusedAssetsOperation::IntegrateMainThread() {
    GetPreloadHooks().collectUnusedAssets();
    SetDone();
}

}  // namespace vexil
