#pragma once

#include "engine/assets/loading/AsyncOperation.h"

namespace vexil {

/// Calls `function` once, after the updates of the first later frame that finds `operation` done, unless `target` is
/// gone by then. `dispose`, if there is one, gets `userData` in either case. Any number may wait for one operation; a
/// null one counts as done.
void CallWhenAsyncOperationDone(AsyncOperation* operation, AsyncOperation::Callback function, Object* target,
                                void* userData, AsyncOperation::Cleanup dispose);

}  // namespace vexil
