/*
 * Compares the native functions bound for scripts with the calls that the engine's managed image
 * declares, and checks the errors raised for components without a place. The comparison works on a
 * copy of the registry, from which each declared call is taken out by name. What remains under the
 * engine's namespace is bound but not declared.
 */
#include "engine/scripting/bindings/InternalCalls.h"

#include <gmock/gmock.h>

#include "engine/player/Modules.h"
#include "engine/render/camera/Camera.h"
#include "engine/scripting/bindings/DeclaredCalls.h"
#include "engine/scripting/bindings/GameCalls.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

/// For GameCallsTests.cs.
const GameCalls kGameCalls("GameCallsTests", [](InternalCalls& calls) {
    constexpr auto push = [](GameObject&, const Vector3f& way) { return way.x; };
    // The four names share one function, which returns x so that the caller can tell whether the
    // vector arrived.
    for (const char* name : {"Push", "PushByValue", "PushTransform", "PushWhole"}) calls.Add(name, push);
});

TEST(InternalCalls, EachIsBoundOnceAndAsItIsDeclared) {
    ScriptTestEngine engine(RegisterUsedClasses);
    InternalCalls::Registry undeclared = InternalCalls::GetRegistry();
    for (MonoMethod* call : ListDeclaredCalls(GetEngineImage())) {
        // An empty description means that the native function fits the declaration.
        EXPECT_EQ(DescribeMisfit(call), "") << GetFullCallName(call);
        // A call is bound by its name alone, so no two may share one.
        EXPECT_TRUE(undeclared.extract(GetFullCallName(call))) << GetFullCallName(call);
    }
    for (const auto& [name, values] : undeclared) {
        // Other names may remain, such as those bound for tests.
        if (name.starts_with("VexilEngine.")) ADD_FAILURE() << name << " is not declared";
    }
}

TEST(InternalCalls, AComponentWithoutAPlaceRaises) {
    ScriptTestEngine engine(RegisterUsedClasses);
    Camera& camera = CreateObject<Camera>();
    // One wrapper serves both calls, as the component's place is looked up at each call.
    MonoObject* wrapper = GetOrCreateScriptWrapper(&camera);
    CallMethodByName(wrapper, "get_fieldOfView");
    EXPECT_TRUE(engine.log.Contains("VexilException: The component is not attached to any game object!"));

    // This game object has no transform, so the second call gets further and fails with a
    // different message.
    CreateObject<GameObject>().AttachComponent(camera);
    CallMethodByName(wrapper, "get_fieldOfView");
    EXPECT_TRUE(engine.log.Contains("VexilException: The component's game object has no transform!"));
}

}  // namespace
}  // namespace vexil
