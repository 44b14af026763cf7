#include <gmock/gmock.h>

#include "base/text/Strings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

TEST(InternalCalls, ThoseDeclaredAndThoseRegisteredAreTheSame) {
    ScriptTestEngine engine;
    const std::vector<std::string> declared = SplitString(CallScript("DeclaredCalls", "List"), ' ');
    const std::set<std::string>& registered = InternalCalls::GetRegisteredNames();

    // A call is bound by its name alone, so a second declaration of one name counts as unbound too.
    std::vector<std::string> unbound, undeclared;
    std::ranges::set_difference(declared, registered, std::back_inserter(unbound));
    std::ranges::set_difference(registered, declared, std::back_inserter(undeclared));
    EXPECT_THAT(unbound, testing::IsEmpty());
    EXPECT_THAT(undeclared, testing::IsEmpty());
}

}  // namespace
}  // namespace vexil
