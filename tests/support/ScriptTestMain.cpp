#include <gmock/gmock.h>
#include <sys/resource.h>

#include "base/text/Strings.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"

// Compiled into each program of `vexil_script_test`. The last of its assemblies holds the tests.
int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    // As some users have it. An endless recursion must end all the same.
    const rlimit unlimited = {RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_STACK, &unlimited);
    const std::vector<std::string> assemblies = vexil::SplitString(VEXIL_TEST_ASSEMBLIES, ' ');
    vexil::StartTestRuntime(assemblies);
    vexil::RegisterScriptTests(assemblies.back());
    return RUN_ALL_TESTS();
}
