// The native half of TestHost.cs: each test runs in the real application, on the game's own data.

#include <mono/metadata/loader.h>

#include <cstdlib>
#include <utility>

#include "base/text/PathNames.h"
#include "engine/scene/GameObject.h"
#include "engine/scripting/ScriptWrapper.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestApp.h"

namespace vexil {
namespace {

class TestHost {
public:
    TestHost() {
        s_Current = this;
        Bind<Press>("Press");
        Bind<Move>("Move");
        Bind<Release>("Release");
        Bind<AllGameObjects>("AllGameObjects");
        Bind<Photograph>("Photograph");
    }

    void RunFrames(int count) {
        m_App.RunFrames(count);
        if (!m_PicturePath.empty()) m_App.SavePicture(std::exchange(m_PicturePath, {}));
    }

private:
    template <auto Body>
    static void Bind(const std::string& name) {
        const auto call = &Signature<decltype(Body)>::template Call<Body>;
        mono_add_internal_call(("TestHost::" + name).c_str(), reinterpret_cast<const void*>(call));
    }

    static void Press(int finger, float x, float y) { s_Current->m_App.Press(finger, {x, y}); }
    static void Move(int finger, float x, float y) { s_Current->m_App.Move(finger, {x, y}); }
    static void Release(int finger) { s_Current->m_App.Release(finger); }

    static MonoArray* AllGameObjects() {
        return CreateWrapperArray(Object::FindObjectsOfClass(ClassID::kGameObject),
                                  GetWrapperClass(ClassID::kGameObject));
    }

    static void Photograph(const std::string& name) {
        if (const char* folder = std::getenv("HALVANE_PICTURES")) {
            s_Current->m_PicturePath = AppendPathName(folder, name + ".png");
        }
    }

    static inline TestHost* s_Current = nullptr;

    TestApp m_App{HALVANE_BUNDLE};
    std::string m_PicturePath;
};

const UseScriptTestEngine<TestHost> kEngine;

}  // namespace
}  // namespace vexil
