/*
 * Forwards the scripts' control ID calls to the native ID list. Each one goes through `Require`,
 * so a list that no longer exists raises a managed exception.
 */
#include "base/text/Strings.h"
#include "engine/gui/IDList.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

IDList& Require(IDList* list, const char* operation) {
    // Must not return, because the next line dereferences the list. The operation opens the
    // message, as in "SkipToControlID accessing GUI state from destroyed monobehaviour".
    if (!list) RaiseNullException(Format("%s accessing GUI state from destroyed monobehaviour", operation).c_str());
    return *list;
}

}  // namespace

void RegisterIDListBindings() {
    InternalCalls calls("IDList");
    calls.Add("ResetIdx", [](IDList* list) { Require(list, "ResetIDx").ResetIdx(); });
    calls.Add("CalculateNextFromHintList", [](IDList* list, int hint) {
        return Require(list, "CalculateNextFromHintList").CalculateNextFromHintList(hint);
    });
    calls.Add("Internal_SkipToControlID",
              [](IDList* list, int id) { Require(list, "SkipToControlID").SkipToControlID(id); });
}

}  // namespace vexil
