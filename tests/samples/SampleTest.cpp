// The native half of SampleTest.cs: each test runs in the real application, on the sample's own data.

#include <mono/metadata/loader.h>

#include <cstdlib>
#include <list>
#include <utility>

#include "base/text/PathNames.h"
#include "base/text/Unicode.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/gui/GUIText.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/text/TextMeshGenerator2.h"
#include "tests/samples/SecondPlayer.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestApp.h"
#include "tests/support/TestServer.h"

namespace vexil {
namespace {

/// Filling pixels is most of the cost. So Mesa leaves that out, unless somebody wants to see them.
std::string GetBundle() {
    if (!std::getenv("SAMPLE_PICTURES")) {
        setenv("LP_NO_RAST", "true", true);
        setenv("LP_NUM_THREADS", "0", true);
    }
    // Nothing goes to the web.
    setenv("https_proxy", "http://127.0.0.1:1", true);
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
        Bind<HashPicture>("HashPicture");
        Bind<Photograph>("Photograph");
        Bind<Serve>("Serve");
        Bind<BringFriend>("BringFriend");
        Bind<GetPort>("GetPort");
    }

    void RunFrames(int count) {
        if (m_Friend) {
            m_Friend->TakeTurn([&] { m_App.RunFrames(count); });
        } else {
            m_App.RunFrames(count);
        }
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

    static int HashPicture(Renderer& renderer) {
        const PPtr<Material> material = renderer.GetMaterial(0);
        const TextureID shown = material->GetProperties().GetTexEnv(FastPropertyName("_MainTex"))->GetBoundTexture();
        for (Object* object : Object::FindObjectsOfClass(ClassID::kTexture2D)) {
            auto& picture = static_cast<Texture2D&>(*object);
            if (picture.GetTextureID() != shown) continue;
            const ImageView pixels = picture.GetImageView();
            const auto* start = reinterpret_cast<const char*>(pixels.GetPixel(0, 0));
            const size_t size = size_t{4} * pixels.GetWidth() * pixels.GetHeight();
            return static_cast<int>(std::hash<std::string_view>()(std::string_view(start, size)));
        }
        return 0;
    }

    static void Photograph(const std::string& name) {
        if (const char* folder = std::getenv("SAMPLE_PICTURES")) {
            s_Current->m_PicturePath = AppendPathName(folder, name + ".png");
        }
    }

    static std::string Serve(const std::string& text) {
        return s_Current->m_Servers
            .emplace_back([=](TestServer::Client& client) {
                client.ReadRequest();
                client.Respond(text);
            })
            .GetURL();
    }

    static bool BringFriend() { return s_Current->m_Friend.emplace().IsFirst(); }
    static int GetPort() { return s_Current->m_Friend.value().GetPort(); }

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
    std::list<TestServer> m_Servers;
    std::optional<SecondPlayer> m_Friend;
};

const UseScriptTestEngine<SampleTest> kEngine;

}  // namespace
}  // namespace vexil
