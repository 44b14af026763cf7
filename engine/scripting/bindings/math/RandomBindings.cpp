#include "engine/scripting/bindings/math/RandomBindings.h"

#include <random>

#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

XorshiftRandom& GetScriptRandom() {
    // Not by the clock: friends may start, or make their first call, within the same second.
    static XorshiftRandom random(std::random_device{}());
    return random;
}

void RegisterRandomBindings() {
    InternalCalls calls("Random");
    calls.AllowInConstructors();
    calls.Add("Range", [](float min, float max) { return GetScriptRandom().RangeFloat(min, max); });
    calls.Add("RandomRangeInt", [](int min, int max) { return GetScriptRandom().RangeInt(min, max); });
    calls.Add("get_insideUnitSphere", [] { return GetScriptRandom().InsideUnitSphere(); });
}

}  // namespace vexil
