/*
 * Turns C# tests into GoogleTest cases. RegisterScriptTests asks the C# runner for the names, so
 * the runtime must be started, and registers a ScriptTestCase for each. When a case runs, it picks
 * the fixture of its test class or else the default; the fixture builds an engine and calls back
 * with a function that runs one frame. Run then alternates between engine frames and questions to
 * the C# runner until the test is over.
 */
#include "tests/support/ScriptTests.h"

#include <gtest/gtest.h>
#include <mono/metadata/assembly.h>

#include <map>

#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "tests/base/CapturedLog.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

// A static inside the function is built on first use, so fixtures can be set from constructors of
// global objects in other files, whose order is not fixed.
std::map<std::string, ScriptTestFixture>& GetFixtures() {
    static std::map<std::string, ScriptTestFixture> fixtures;
    return fixtures;
}

MonoImage* OpenAssembly(const std::string& name) {
    const std::string path = AppendPathName(GetManagedFolder(), name + ".dll");
    return mono_assembly_get_image(mono_domain_assembly_open(mono_domain_get(), path.c_str()));
}

/// Calls a static method of the C# half, whose parameters are all strings.
MonoObject* CallRunner(const char* name, const std::vector<std::string>& texts = {}) {
    static MonoClass* runner = mono_class_from_name(OpenAssembly("VexilEngine.Testing"), "", "ScriptTestRunner");
    // Three slots are enough for Begin, which passes the most; a runner method with more strings
    // needs a larger array.
    void* arguments[3] = {};
    for (size_t i = 0; i < texts.size(); ++i) arguments[i] = MonoStringNew(texts[i]);

    MonoObject* exception = nullptr;
    // The -1 matches any number of parameters, so overloads of a runner method could not be told
    // apart.
    MonoObject* result =
        mono_runtime_invoke(mono_class_get_method_from_name(runner, name, -1), nullptr, arguments, &exception);
    // Passes a C# exception on as a C++ one, so that its null result is not mistaken for an
    // answer.
    if (exception) throw std::runtime_error(MonoStringToString(mono_object_to_string(exception, nullptr)));
    return result;
}

class ScriptTestCase : public testing::Test {
public:
    ScriptTestCase(std::string assembly, std::string testClass, std::string method)
        : m_Assembly(std::move(assembly)), m_Class(std::move(testClass)), m_Method(std::move(method)) {}

    void TestBody() override {
        // The temporary object registers the plain engine as default in its constructor, unless
        // the program has already set a default.
        if (!GetFixtures().contains("")) UseScriptTestEngine<ScriptTestEngine>();
        GetFixtures().at(GetFixtures().contains(m_Class) ? m_Class
                                                         : "")([this](const auto& runFrame) { Run(runFrame); });
    }

private:
    void Run(const std::function<void()>& runFrame) const {
        CallRunner("Begin", {m_Assembly, m_Class, m_Method});
        // The question comes after the frame, so even a test that ends at once gets one frame.
        do {
            runFrame();
        } while (!IsManagedTrue(CallRunner("IsOverAfterFrame")));

        const std::string failures = MonoStringToString(reinterpret_cast<MonoString*>(CallRunner("End")));
        if (!failures.empty()) ADD_FAILURE() << failures;
    }

    std::string m_Assembly;
    std::string m_Class;
    std::string m_Method;
};

}  // namespace

void SetScriptTestFixture(const std::string& testClass, ScriptTestFixture fixture) {
    GetFixtures()[testClass] = std::move(fixture);
}

void RegisterScriptTests(const std::string& assemblyName) {
    const CapturedLog quiet;  // The runtime announces each assembly that it opens.
    auto* names = reinterpret_cast<MonoArray*>(CallRunner("ListTests", {assemblyName}));
    for (MonoString* name : GetArrayElements<MonoString*>(names)) {
        // Each name is a class and a method parted by a space, so "AudioTests Plays" gives the
        // suite "AudioTests" and the test "Plays".
        const std::vector<std::string> parts = SplitString(MonoStringToString(name), ' ');
        // The factory runs later, within RUN_ALL_TESTS, so it captures copies. GoogleTest deletes
        // the case that it returns.
        testing::RegisterTest(parts[0].c_str(), parts[1].c_str(), nullptr, nullptr, __FILE__, __LINE__,
                              [=]() -> testing::Test* { return new ScriptTestCase(assemblyName, parts[0], parts[1]); });
    }
}

}  // namespace vexil
