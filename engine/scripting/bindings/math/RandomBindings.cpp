#include "engine/scripting/bindings/math/RandomBindings.h"

#include <ctime>

#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

XorshiftRandom& GetScriptRandom() {
    static XorshiftRandom random(static_cast<uint32_t>(std::time(nullptr)));
    return random;
}

void RegisterRandomBindings() {
    GetScriptRandom();  // Seeds it now. Friends who play together may make their first call at the same time.
    InternalCalls calls("Random");
    calls.AllowInConstructors();
    calls.Add("Range", [](float min, float max) { return GetScriptRandom().RangeFloat(min, max); });
    calls.Add("RandomRangeInt", [](int min, int max) { return GetScriptRandom().RangeInt(min, max); });
    calls.Add("get_insideUnitSphere", [] { return GetScriptRandom().InsideUnitSphere(); });
}

}  // namespace vexil
