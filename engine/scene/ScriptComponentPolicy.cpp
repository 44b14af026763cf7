/*
 * Keeps one unowned pointer to the script rules; the type query is false without calling them if
 * the pointer or the type is null.
 */
#include "engine/scene/ScriptComponentPolicy.h"

namespace vexil {
namespace {

ScriptComponentPolicy* gPolicy = nullptr;

}  // namespace

void SetScriptComponentPolicy(ScriptComponentPolicy* policy) {
    gPolicy = policy;
}

ScriptComponentPolicy* GetScriptComponentPolicy() {
    return gPolicy;
}

bool IsComponentOfScriptType(Component& component, ManagedClass* type) {
    return gPolicy && type && gPolicy->IsComponentOfScriptType(component, type);
}

}  // namespace vexil
