#include "engine/object/TextAsset.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterTextAssetBindings() {
    // The text of an asset ends at a zero byte.
    InternalCalls("TextAsset").Add("get_text", [](const TextAsset& self) {
        return std::string(self.GetScriptText().c_str());
    });
}

}  // namespace vexil
