// The native half of SampleTest.cs: each test runs in the real application, on the sample's own data.

#include <mono/metadata/loader.h>

#include <cstdlib>
#include <utility>

#include "base/text/PathNames.h"
#include "base/text/Unicode.h"
#include "engine/gui/GUIText.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/text/TextMeshGenerator2.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestApp.h"

namespace vexil {
namespace {

/// Filling pixels is most of the cost. So Mesa leaves that out, unless somebody wants to see them.
std::string GetBundle() {
    if (!std::getenv("SAMPLE_PICTURES")) {
        setenv("LP_NO_RAST", "true", true);
        setenv("LP_NUM_THREADS", "0", true);
    }
    return SAMPLE_BUNDLE;
}

class SampleTest {
public:
    SampleTest() {
        s_Current = this;
        GetScriptRandom().SetSeed(1);
        Bind<Press>("Press");
        Bind<Move>("Move");
        Bind<Release>("Release");
        Bind<SetKey>("SetKey");
        Bind<ReadScreen>("ReadScreen");
        Bind<Photograph>("Photograph");
    }

    void RunFrames(int count) {
        m_App.RunFrames(count);
        m_Screen = DescribeScreen();
        if (!m_PicturePath.empty()) m_App.SavePicture(std::exchange(m_PicturePath, {}));
    }

private:
    template <auto Body>
    static void Bind(const std::string& name) {
        const auto call = &Signature<decltype(Body)>::template Call<Body>;
        mono_add_internal_call(("SampleTest::" + name).c_str(), reinterpret_cast<const void*>(call));
    }

    static void Press(int finger, float x, float y) { s_Current->m_App.Press(finger, {x, y}); }
    static void Move(int finger, float x, float y) { s_Current->m_App.Move(finger, {x, y}); }
    static void Release(int finger) { s_Current->m_App.Release(finger); }
    static void SetKey(const std::string& key, bool down) { s_Current->m_App.SetKey(key.c_str(), down); }

    static std::string ReadScreen() { return s_Current->m_Screen; }

    static void Photograph(const std::string& name) {
        if (const char* folder = std::getenv("SAMPLE_PICTURES")) {
            s_Current->m_PicturePath = AppendPathName(folder, name + ".png");
        }
    }

    static std::string DescribeScreen() {
        std::string texts;
        for (const std::u16string& text : TextMeshGenerator2::GetShownTexts()) texts += ConvertUTF16toUTF8(text) + "\n";
        for (Object* object : Object::FindObjectsOfClass(ClassID::kGUIText)) {
            auto& text = static_cast<GUIText&>(*object);
            if (text.IsActive() && text.GetEnabled()) texts += text.GetSettings().text + "\n";
        }
        return texts;
    }

    static inline SampleTest* s_Current = nullptr;

    TestApp m_App{GetBundle()};
    std::string m_Screen;
    std::string m_PicturePath;
};

const UseScriptTestEngine<SampleTest> kEngine;

}  // namespace
}  // namespace vexil
