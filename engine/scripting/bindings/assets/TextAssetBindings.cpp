#include "engine/object/TextAsset.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterTextAssetBindings() {
    // What follows a zero byte in an asset is not text.
    InternalCalls("TextAsset").Add("get_text", [](const TextAsset& self) {
        return std::string(self.GetScriptText().c_str());
    });
}

}  // namespace vexil
