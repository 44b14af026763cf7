#include "engine/object/TextAsset.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterTextAssetBindings() {
    InternalCalls("TextAsset").AddGetter<&TextAsset::GetScriptText>("text");
}

}  // namespace vexil
