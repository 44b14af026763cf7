#pragma once

#include "engine/assets/loading/AsyncOperation.h"
#include "engine/scripting/runtime/Mono.h"

namespace vexil {

/// A managed `AsyncOperation` that takes over the reference. Null for null.
MonoObject* CreateManagedOperation(AsyncOperationRef<> operation);

}  // namespace vexil
