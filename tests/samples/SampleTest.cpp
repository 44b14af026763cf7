// The native half of SampleTest.cs: each test runs in the real application, on the sample's own data.

#include <cstdlib>
#include <list>

#include "base/text/Unicode.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/gui/GUIText.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/text/TextMeshGenerator2.h"
#include "tests/samples/SecondPlayer.h"
#include "tests/support/AppTestEngine.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestServer.h"

namespace vexil {
namespace {

// Runs inside m_Engine's initializer, so the proxy is set before the application exists. Libraries
// that honour the variable then send their https requests to port 1 of this machine.
std::string GetBundle() {
    // Nothing goes to the web.
    setenv("https_proxy", "http://127.0.0.1:1", true);
    return SAMPLE_BUNDLE;
}

class SampleTest {
public:
    // m_Engine is already built when this body runs. The registered functions hold no object of
    // their own and find the test through s_Current.
    SampleTest() {
        s_Current = this;
        InternalCalls calls("SampleTest", "");
        calls.Add<ReadScreen>("ReadScreen");
        calls.Add<HashPicture>("HashPicture");
        calls.Add<Serve>("Serve");
        calls.Add<BringFriend>("BringFriend");
        calls.Add<GetPort>("GetPort");
        calls.Add("Reach", [] { s_Current->m_Friend->Reach(); });
        calls.Add("HasFriendReached", [] { return s_Current->m_Friend->HasOtherReached(); });
    }

    void RunFrames(int count) {
        if (m_Friend) {
            m_Friend->TakeTurn([&] { m_Engine.RunFrames(count); });
        } else {
            m_Engine.RunFrames(count);
        }
        // Gathered once the frames are done, so ReadScreen tells how the last batch ended, and is
        // empty before the first.
        m_Screen = DescribeScreen();
    }

private:
    static std::string ReadScreen() { return s_Current->m_Screen; }

    // Goes from the first material's _MainTex to the Texture2D with the same texture ID and hashes
    // that object's pixels. The result is 0 if none has this ID.
    static int HashPicture(Renderer& renderer) {
        const PPtr<Material> material = renderer.GetMaterial(0);
        const TextureID shown = material->GetProperties().GetTexEnv(FastPropertyName("_MainTex"))->GetBoundTexture();
        for (Object* object : Object::FindObjectsOfClass(ClassID::kTexture2D)) {
            auto& picture = static_cast<Texture2D&>(*object);
            if (picture.GetTextureID() != shown) continue;
            const ImageView pixels = picture.GetImageView();
            const auto* start = reinterpret_cast<const char*>(pixels.GetPixel(0, 0));
            // Counts four bytes a pixel, in rows without gaps: 64 x 64 pixels make 16384 bytes.
            const size_t size = size_t{4} * pixels.GetWidth() * pixels.GetHeight();
            return static_cast<int>(std::hash<std::string_view>()(std::string_view(start, size)));
        }
        return 0;
    }

    // The lambda holds its own copy of `text`. A list does not move its servers when another one
    // is added.
    static std::string Serve(const std::string& text) {
        return s_Current->m_Servers
            .emplace_back([=](TestServer::Client& client) {
                client.ReadRequest();
                client.Respond(text);
            })
            .GetURL();
    }

    // The second process runs the same test and gets false here. GetPort, Reach and
    // HasFriendReached need this call first.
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

    // Members are destroyed from the last to the first: m_Friend waits for the second process
    // while the servers and the engine still exist.
    AppTestEngine m_Engine{GetBundle()};
    std::string m_Screen;
    std::list<TestServer> m_Servers;
    std::optional<SecondPlayer> m_Friend;
};

const UseScriptTestEngine<SampleTest> kEngine;

}  // namespace
}  // namespace vexil
