#include "engine/scripting/ScriptingClasses.h"

#include "engine/object/UseClass.h"
#include "engine/scripting/MonoBehaviour.h"
#include "engine/scripting/MonoManager.h"
#include "engine/scripting/MonoScript.h"

namespace vexil {

void UseScriptingClasses() {
    UseClass<MonoManager, MonoScript, MonoBehaviour>();
}

}  // namespace vexil
