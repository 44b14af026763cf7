/*
 * Names the three script-related engine classes in one place, so that callers need not include
 * their headers.
 */
#include "engine/scripting/ScriptingClasses.h"

#include "engine/object/UseClass.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/MonoScript.h"

namespace vexil {

void UseScriptingClasses() {
    UseClass<MonoManager, MonoScript, MonoBehaviour>();
}

}  // namespace vexil
