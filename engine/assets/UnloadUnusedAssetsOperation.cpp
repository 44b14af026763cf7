/*
 * Queues an operation with the preload manager; when integrated on the main thread, it runs the
 * hook that collects unused assets and only then reports itself done.
 */
#include "engine/assets/UnloadUnusedAssetsOperation.h"

#include "engine/assets/PreloadHooks.h"
#include "engine/assets/PreloadManager.h"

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
