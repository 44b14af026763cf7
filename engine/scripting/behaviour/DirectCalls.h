#pragma once

#include "engine/object/ClassID.h"
#include "engine/scripting/runtime/Mono.h"
#include "engine/scripting/scripts/ScriptMethods.h"

// The runtime's general way of calling a method takes longer than a small script does. These go straight to the
// machine code of the managed class DirectCalls, which catches what the script throws.

namespace vexil {

/// Runs a script's Update, LateUpdate or FixedUpdate, which is `method`. An exception is logged.
void InvokeUpdateMethod(ScriptMethod slot, MonoMethod* method, MonoObject* script, InstanceID context);

struct CoroutineStep {
    MonoObject* exception = nullptr;
    MonoObject* yielded = nullptr;
    MonoBoolean goesOn = false;
};

CoroutineStep StepEnumerator(MonoObject* enumerator);

}  // namespace vexil
