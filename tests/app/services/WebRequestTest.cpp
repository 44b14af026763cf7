#include <gmock/gmock.h>

#include <latch>

#include "app/services/iPhoneWWW.h"
#include "base/text/Strings.h"
#include "engine/assets/AssetBundle.h"
#include "engine/assets/PersistentManager.h"
#include "engine/audio/AudioClip.h"
#include "engine/host/PlayerPrefs.h"
#include "engine/object/TextAsset.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scripting/messages/ScriptMessages.h"
#include "engine/web/CachedDownload.h"
#include "platform/services/web/URL.h"
#include "tests/app/ScriptedApp.h"
#include "tests/base/WaitUntil.h"
#include "tests/support/TestPackage.h"
#include "tests/support/TestServer.h"
#include "tests/support/TestSounds.h"

namespace vexil {
namespace {

using Client = TestServer::Client;
using testing::HasSubstr;
using testing::Not;

std::string ToText(std::span<const uint8_t> bytes) {
    return {bytes.begin(), bytes.end()};
}

/// Answers the body, after the status of an error page, or the error.
std::string Fetch(const std::string& url) {
    const iPhoneWWW request(url);
    EXPECT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), request.IsDone(); }));
    if (!request.GetError().empty()) return "error: " + request.GetError();
    return (request.GetStatus() >= 400 ? Format("%ld: ", request.GetStatus()) : "") + ToText(request.GetData());
}

/// A bundle whose main asset is a text in a second file.
std::string PackBundle(const std::string& name = "greeting", bool hasLevel = true) {
    TestPackage package;
    const TestBundle scratch([&](BundleAuthor& author) {
        TextAsset& text = author.Add<TextAsset>("CAB-texts");
        text.SetName(name);
        author.Add<AssetBundle>("CAB-main").m_MainAsset.asset = &text;
        package.AddFile("noise", TestPackage::MakeNoise(300000));
        for (const char* file : {"CAB-main", "CAB-texts"}) package.AddFile(file, author.writer.ToBytes(file));
    });
    package.levelsNeeded = hasLevel;
    return ToText(hasLevel ? package.EndLevel().Pack() : package.Pack());
}

/// Waits for a request and answers its bundle.
AssetBundle* LoadBundle(ScriptedApp& app, const iPhoneWWW& request) {
    EXPECT_TRUE(WaitUntil([&] { return app.GetController().Repaint(), request.IsDone(); }));
    return request.LoadAssetBundle();
}

struct WebCache {
    WebCache() { GetCachingManager().currentCache = std::make_shared<Cache>("Shared", 1 << 24, 1000); }
    ~WebCache() { GetCachingManager() = {}; }
};

TEST(WebRequest, ABundleComesInChunksAndKeepsItsDownloadInMemoryOrInTheCache) {
    const std::string package = PackBundle();
    const TestServer server([&](Client& client) {
        client.ReadRequest();
        client.Write("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n");
        for (size_t at = 0, size = 5; at < package.size(); at += size, size = size * 3 + 1) {
            const std::string chunk = package.substr(at, size);
            client.Write(Format("%zx\r\n", chunk.size()) + chunk + "\r\n");
        }
        client.Write("0\r\n\r\n");
    });
    ScriptedApp app;
    GetCachingManager().currentCache = std::make_shared<Cache>("Shared", 1 << 20, 1000);

    for (const std::optional<DownloadKey>& key :
         {std::optional<DownloadKey>(), std::optional(DownloadKey{"pack", 1})}) {
        std::optional<iPhoneWWW> request(std::in_place, server.GetURL(), VexilWebStream::Options{.cacheKey = key});
        EXPECT_EQ(request->LoadAssetBundle(), nullptr);
        ASSERT_TRUE(WaitUntil([&] { return app.GetController().Repaint(), request->IsDone(); }));
        AssetBundle* bundle = request->LoadAssetBundle();
        ASSERT_NE(bundle, nullptr) << request->GetError();

        request.reset();
        Object* text = bundle->m_MainAsset.asset.Dereference();
        ASSERT_NE(text, nullptr);
        EXPECT_EQ(text->GetName(), "greeting");

        Object::DeleteWithAllocator(text);
        Object::DeleteWithAllocator(bundle);
        EXPECT_FALSE(AccessPersistentManager().IsFileOpen("CAB-texts"));
    }
    GetCachingManager() = {};
}

TEST(WebRequest, PackagesWhoseFilesShareTheirNamesAreKeptApart) {
    const std::map<std::string, std::string> packages{{"one", PackBundle("one")}, {"two", PackBundle("two")}};
    const TestServer server([&](Client& client) { client.Respond(packages.at(client.ReadRequest().substr(5, 3))); });
    ScriptedApp app;
    const WebCache cache;

    // The remains of a dropped bundle must not show up in a later one.
    for (const auto& [isCached, names] : {std::pair{false, std::array{"one", "two", "one"}},
                                          {false, {"two", "one", "two"}},
                                          {true, {"one", "two", "one"}},
                                          {true, {"two", "one", "two"}}}) {
        std::set<AssetBundle*> bundles;
        for (const char* name : names) {
            const std::optional key = isCached ? std::optional(DownloadKey{name, 1}) : std::nullopt;
            AssetBundle* bundle = LoadBundle(app, iPhoneWWW(server.GetURL("/") + name, {.cacheKey = key}));
            ASSERT_NE(bundle, nullptr) << name << app.log.Text();
            const Object* text = bundle->m_MainAsset.asset.Dereference();
            ASSERT_NE(text, nullptr) << name;
            EXPECT_EQ(text->GetName(), name);
            bundles.insert(bundle);
        }
        for (AssetBundle* bundle : bundles) Object::DeleteWithAllocator(bundle);
    }
}

TEST(WebRequest, APackageFindsWhatItSharesWithAnotherAlsoOnceThatIsBack) {
    std::map<std::string, std::string> packages;
    const TestBundle scratch([&](BundleAuthor& author) {
        TextAsset& text = author.Add<TextAsset>("CAB-texts");
        for (const char* file : {"CAB-owner", "CAB-guest"}) {
            author.Add<AssetBundle>(file).m_MainAsset.asset = &text;
            TestPackage package;
            package.AddFile(file, author.writer.ToBytes(file));
            if (packages.empty()) package.AddFile("CAB-texts", author.writer.ToBytes("CAB-texts"));
            packages[file] = ToText(package.EndLevel().Pack());
        }
    });
    const TestServer server([&](Client& client) { client.Respond(packages.at(client.ReadRequest().substr(5, 9))); });
    ScriptedApp app;
    const AssetBundle* guest = LoadBundle(app, iPhoneWWW(server.GetURL("/CAB-guest")));
    ASSERT_NE(guest, nullptr);
    for (int round = 0; round < 2; ++round) {
        AssetBundle* owner = LoadBundle(app, iPhoneWWW(server.GetURL("/CAB-owner")));
        ASSERT_NE(owner, nullptr);
        EXPECT_NE(guest->m_MainAsset.asset.Dereference(), nullptr) << round;
        if (round == 0) Object::DeleteWithAllocator(guest->m_MainAsset.asset.Dereference());
        Object::DeleteWithAllocator(owner);
        EXPECT_EQ(guest->m_MainAsset.asset.Dereference() != nullptr, round == 1) << "alive";
    }
}

TEST(WebRequest, APackageFindsWhatItSharesInWhicheverCopyIsLeft) {
    std::map<std::string, std::string> packages;
    const TestBundle scratch([&](BundleAuthor& author) {
        TextAsset& text = author.Add<TextAsset>("CAB-texts");
        author.Add<AssetBundle>("CAB-owner");
        author.Add<AssetBundle>("CAB-guest").m_MainAsset.asset = &text;
        const auto pack = [&](const std::string& file) {
            return TestPackage().AddFile(file, author.writer.ToBytes(file));
        };
        packages["CAB-owner"] =
            ToText(pack("CAB-owner").AddFile("CAB-texts", author.writer.ToBytes("CAB-texts")).EndLevel().Pack());
        packages["CAB-guest"] = ToText(pack("CAB-guest").EndLevel().Pack());
    });
    const TestServer server([&](Client& client) { client.Respond(packages.at(client.ReadRequest().substr(5, 9))); });
    ScriptedApp app;
    const auto load = [&](const std::string& name) { return LoadBundle(app, iPhoneWWW(server.GetURL("/" + name))); };
    AssetBundle* owners[] = {load("CAB-owner"), load("CAB-owner")};
    const AssetBundle* guest = load("CAB-guest");
    ASSERT_NE(guest, nullptr);
    for (AssetBundle*& owner : owners) {
        Object* text = guest->m_MainAsset.asset.Dereference();
        ASSERT_NE(text, nullptr) << app.log.Text();
        Object::DeleteWithAllocator(text);
        Object::DeleteWithAllocator(owner);
    }
    EXPECT_EQ(guest->m_MainAsset.asset.Dereference(), nullptr);
}

TEST(WebRequest, APackageCannotStandInForTheGamesOwnFiles) {
    std::map<std::string, std::string> packages;
    for (const std::string name : {"mainData", "MAINDATA", "library/vexil default resources"}) {
        const std::string path = "/" + std::to_string(packages.size());
        packages[path] = ToText(TestPackage().AddFile("a", {1}).AddFile(name, {1}).EndLevel().Pack());
    }
    const TestServer server([&](Client& client) { client.Respond(packages.at(client.ReadRequest().substr(4, 2))); });
    const ScriptedApp app;
    const WebCache cache;
    for (const auto& [path, package] : packages) {
        for (const std::optional<DownloadKey>& key : {std::optional<DownloadKey>(), std::optional(DownloadKey{"p"})}) {
            const iPhoneWWW request(server.GetURL(path), {.cacheKey = key});
            ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), UpdateWebStreams(), request.IsDone(); }));
            EXPECT_THAT(request.GetError(), HasSubstr("the game's own files")) << path;
        }
    }
}

TEST(WebRequest, APackageWithoutLevelsHasItsBundle) {
    const std::string package = PackBundle("greeting", /*hasLevel=*/false);
    const TestServer server([&](Client& client) { client.ReadRequest(), client.Respond(package); });
    ScriptedApp app;
    const iPhoneWWW request(server.GetURL());
    // A shop may open and close its wares as often as it likes.
    for (int visit = 0; visit < 2; ++visit) {
        AssetBundle* bundle = LoadBundle(app, request);
        ASSERT_NE(bundle, nullptr);
        EXPECT_NE(bundle->m_MainAsset.asset.Dereference(), nullptr);
        DestroyObjectWithChecks(bundle);
    }
}

TEST(WebRequest, ATextThatNeverEndsIsNoPackage) {
    const std::string text = std::string("VexilWeb\0\0\0\0\2", 13) + std::string(200000, 'a');
    const TestServer server([&](Client& client) { client.ReadRequest(), client.Respond(text); });
    EXPECT_EQ(Fetch(server.GetURL()), text);
}

TEST(WebRequest, AFastServerGetsItsShareOfAFrame) {
    const std::string body(40 << 20, 'a');
    const TestServer server([&](Client& client) { client.ReadRequest(), client.Respond(body); });
    const WebDownload download(server.GetURL());
    size_t largestShare = 0;
    std::set<const uint8_t*> places;
    ASSERT_TRUE(WaitUntil([&] {
        const size_t before = download.received.data.size();
        RunLoopSource::PollAll();
        largestShare = std::max(largestShare, download.received.data.size() - before);
        if (!download.received.data.empty()) places.insert(download.received.data.data());
        return download.received.finished;
    }));
    EXPECT_EQ(download.received.error, "");
    EXPECT_EQ(ToText(download.received.data), body);
    EXPECT_LE(largestShare, 2u << 20);
    EXPECT_EQ(places.size(), 1u) << "copying takes longer than a frame";

    const TemporaryFolder folder;
    EXPECT_EQ(Fetch("file://" + folder.Write("a file", body)), body) << "a file cannot wait";
    EXPECT_EQ(Fetch("file://" + folder.Write("C# 100%25?", "notes")), "notes");
}

TEST(WebRequest, AClipSoundsOnceItsDownloadIsComplete) {
    const TestServer server([](Client& client) {
        client.ReadRequest();
        client.Respond(MakeWav(MakeSine(441, kTestSampleRate / 2)));
    });
    ScriptedApp app;
    const auto request = std::make_shared<iPhoneWWW>(server.GetURL());
    AudioClip& clip = CreateObject<AudioClip>();
    clip.SetDownload({.type = Chime::SoundType::kWav}, request);
    EXPECT_FALSE(clip.EnsureLoaded());

    ASSERT_TRUE(WaitUntil([&] { return app.GetController().Repaint(), request->IsDone(); }));
    EXPECT_EQ(request->GetStream(), nullptr);
    EXPECT_TRUE(clip.EnsureLoaded());
    EXPECT_EQ(clip.GetLength(), 0.5f);
}

TEST(WebRequest, ACutStalledOrAbortedDownloadEndsItsStreamWithAnError) {
    const std::string package = ToText(TestPackage().AddFile("a", TestPackage::MakeNoise(5000)).EndLevel().Pack());
    const TestServer server([&](Client& client) {
        const bool stalls = !client.ReadRequest().starts_with("GET /cut");
        client.Write("HTTP/1.1 200 OK\r\nContent-Length: 4000\r\n\r\n" + package.substr(0, 1000));
        if (stalls) client.Stall();
    });
    ManualClock clock;
    for (const std::string way : {"cut", "stalled", "aborted"}) {
        iPhoneWWW request(server.GetURL("/" + way));
        ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), request.GetData().size() == 1000; }));
        EXPECT_EQ(request.GetProgress(), 0.25f);
        if (way == "stalled") clock.Advance(WebConnection::kStallTimeout + 1);
        if (way == "aborted") request.Abort();

        ASSERT_TRUE(WaitUntil([&] {
            return RunLoopSource::PollAll(), request.IsDone() && request.GetStream()->IsDone();
        })) << way;
        EXPECT_NE(request.GetError(), "") << way;
        EXPECT_NE(request.GetStream()->GetError(), nullptr) << way;
    }
}

TEST(WebRequest, ASlowDownloadMayTakeLongerThanAStallAndADroppedOneEndsItsStream) {
    const std::string package = ToText(TestPackage().AddFile("a", TestPackage::MakeNoise(5000)).EndLevel().Pack());
    std::atomic<size_t> allowed = 0;
    const TestServer server([&](Client& client) {
        client.ReadRequest();
        client.Write("HTTP/1.1 200 OK\r\n\r\n");
        for (size_t sent = 0; sent < 3000; sent += 1000) {
            if (!WaitUntil([&] { return allowed > sent; })) return;
            client.Write(package.substr(sent, 1000));
        }
        client.Stall();
    });
    ManualClock clock;
    std::optional<iPhoneWWW> request(std::in_place, server.GetURL());
    while (allowed < 3000) {
        allowed += 1000;
        ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), request->GetData().size() == allowed; }));
        clock.Advance(WebConnection::kStallTimeout * 0.7);
        RunLoopSource::PollAll();
        ASSERT_EQ(request->GetError(), "");
    }
    const std::shared_ptr stream = request->GetStream();
    request.reset();
    ASSERT_TRUE(WaitUntil([&] { return stream->IsDone(); }));
    EXPECT_NE(stream->GetError(), nullptr);
}

TEST(WebRequest, OfManyAtOnceAFewGoAheadAndTheOthersHaveTimeToWait) {
    std::atomic<int> asked = 0;
    std::atomic<bool> mayAnswer = false;
    const TestServer server([&](Client& client) {
        client.ReadRequest();
        ++asked;
        if (WaitUntil([&] { return mayAnswer.load(); })) client.Respond("file");
    });
    ManualClock clock;
    std::vector<std::unique_ptr<WebDownload>> downloads;
    for (int i = 0; i < 20; ++i) downloads.push_back(std::make_unique<WebDownload>(server.GetURL()));
    ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), asked == 8; }));
    downloads.pop_back();
    // A host by another name, and so with a queue of its own.
    const WebDownload other(Format("http://localhost:%d/", server.GetPort()));
    ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), asked == 9; }));

    clock.Advance(WebConnection::kStallTimeout + 1);
    RunLoopSource::PollAll();
    mayAnswer = true;
    const auto isFinished = [](const auto& download) { return download->received.finished; };
    ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), std::ranges::all_of(downloads, isFinished); }));
    const auto hasFailed = [](const auto& download) { return !download->received.error.empty(); };
    EXPECT_EQ(std::ranges::count_if(downloads, hasFailed), 8) << "only those that the server kept waiting";
}

TEST(WebRequest, ASlowNameServerHoldsUpNobodyWhoGivesUp) {
    for (const bool isAborted : {false, true}) {
        std::optional<iPhoneWWW> request(std::in_place, std::string("http://") + kLostHost);
        ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), CountLostLookups() > int{isAborted}; }));
        const double start = TimeSinceLaunch();
        if (isAborted) request->Abort(), RunLoopSource::PollAll();
        request.reset();
        EXPECT_LT(TimeSinceLaunch() - start, 10) << isAborted;
    }
}

TEST(WebRequest, APackageThatEndsWithinItsHeaderIsAnError) {
    const std::string package = ToText(TestPackage().AddFile("a", TestPackage::MakeNoise(50)).EndLevel().Pack());
    const TestServer server([&](Client& client) { client.ReadRequest(), client.Respond(package.substr(0, 20)); });
    EXPECT_THAT(Fetch(server.GetURL()), HasSubstr("Can't parse header"));
}

TEST(WebRequest, AResponseThatEndsWithinItsHeadIsAnError) {
    const TestServer server([](Client& client) {
        const bool isWhole = client.ReadRequest().starts_with("GET /whole");
        client.Write(isWhole ? "HTTP/1.1 200 OK\r\n\r\n" : "HTTP/1.1 200 OK\r\nServer: test\r\n");
    });
    EXPECT_EQ(Fetch(server.GetURL("/whole")), "");
    EXPECT_EQ(Fetch(server.GetURL("/cut")), "error: The response ends within its head.");
}

TEST(WebRequest, AResponseThatIsLongerThanTheGameAllowsIsAnError) {
    const std::string body(100'000, 'a');
    const TestServer server([&](Client& client) { client.ReadRequest(), client.Respond(body); });
    for (const auto& [mostBytes, error] :
         {std::pair{99'999, "The response is longer than 99999 bytes"}, {100'000, ""}}) {
        iPhoneWWW request(server.GetURL());
        request.SetMostBytes(mostBytes);
        ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), request.IsDone(); }));
        EXPECT_THAT(request.GetError(), testing::StartsWith(error));
        EXPECT_EQ(request.GetError().empty(), *error == 0);
    }
}

TEST(WebRequest, AResponseThatComesCompressedUnaskedIsUnpacked) {
    constexpr std::string_view kWelcome(
        "\x1F\x8B\x08\x00\x00\x00\x00\x00\x02\x03\x2B\x4F\xCD\x49\xCE\xCF\x4D\x05\x00\xB3\x61\xCB\x37\x07\x00\x00\x00",
        27);
    std::string damaged(kWelcome);
    damaged[10] = '\xFF';
    const TestServer server([&](Client& client) {
        const std::string request = client.ReadRequest();
        if (request.starts_with("GET /damaged")) return client.Respond(damaged, "200 OK", "Content-Encoding: gzip\r\n");
        const bool isPacked = request.starts_with("GET /packed");
        EXPECT_TRUE(!isPacked || request.find("Accept-Encoding: identity") != std::string::npos) << request;
        client.Respond(isPacked ? kWelcome : "plain", "200 OK",
                       isPacked ? "Content-Encoding: gzip\r\n" : "Content-Encoding: UTF-8\r\n");
    });
    EXPECT_EQ(Fetch(server.GetURL("/packed")), "welcome");
    EXPECT_EQ(Fetch(server.GetURL("/plain")), "plain") << "the encoding is none";
    EXPECT_THAT(Fetch(server.GetURL("/damaged")), HasSubstr("error: "));
}

TEST(WebRequest, ACoroutineWaitsUntilARequestIsDoneOrGone) {
    std::latch mayAnswer(1);
    const TestServer server([&](Client& client) {
        if (!client.ReadRequest().starts_with("GET /late")) return client.Stall();
        mayAnswer.wait();
        client.Respond("at last");
    });
    ScriptedApp app;
    app.AddScript("Witness");
    GameObject& witness = *GameObject::Find("Witness")->GetGameObject();
    const auto countResumed = [&] { return app.RunFrames(2), PlayerPrefs::GetInt("downloads"); };

    iPhoneWWW late(server.GetURL("/late"));
    std::optional<iPhoneWWW> stalled(server.GetURL("/stalled"));
    SendMessageToScripts(witness, "Await", late.GetScriptObject());
    SendMessageToScripts(witness, "StopWaiting", nullptr);
    for (iPhoneWWW* request : {&late, &*stalled}) SendMessageToScripts(witness, "Await", request->GetScriptObject());
    EXPECT_EQ(countResumed(), 0);

    mayAnswer.count_down();
    ASSERT_TRUE(WaitUntil([&] { return RunLoopSource::PollAll(), late.IsDone(); }));
    EXPECT_EQ(countResumed(), 1);
    stalled.reset();
    EXPECT_EQ(countResumed(), 2);
    EXPECT_FALSE(app.log.Contains("Coroutine continue failure"));
}

TEST(WebRequest, AnAddressMayHoldWhatAPlayerTypes) {
    const TestServer server([](Client& client) { client.Respond(client.ReadRequest()); });
    EXPECT_THAT(Fetch(server.GetURL("/log in?user=Zoë A.&more=%C3%9F")),
                HasSubstr("GET /log%20in?user=Zo%C3%AB%20A.&more=%C3%9F HTTP"));
}

TEST(WebRequest, CredentialsGoOnlyToTheirOwnHostWhenItAsks) {
    const auto guard = [](Client& client, const std::string& request) {
        const bool isKnown = request.find("Authorization: Basic YW5uOnNAOmNyZXQ=") != std::string::npos;
        isKnown ? client.Respond("welcome")
                : client.Respond("", "401 Unauthorized", "WWW-Authenticate: Basic realm=\"x\"\r\n");
    };
    const TestServer other([&](Client& client) { guard(client, client.ReadRequest()); });
    const TestServer own([&](Client& client) {
        const std::string request = client.ReadRequest();
        if (request.starts_with("GET /open")) return client.Respond(request);
        if (request.starts_with("GET /gone")) return client.Respond("Nothing is here.", "404 Not Found");
        if (request.starts_with("GET /away"))
            return client.Respond("", "302 Found", "Location: " + other.GetURL() + "\r\n");
        if (request.starts_with("GET /known") && request.find("Cookie: seen=1") == std::string::npos)
            return client.Respond("", "302 Found", "Location: /known\r\nSet-Cookie: seen=1; Path=/\r\n");
        if (request.starts_with("GET /known")) return client.Respond("back again");
        if (request.starts_with("GET /disk"))
            return client.Respond("", "302 Found", "Location: file:///etc/passwd\r\n");
        guard(client, request);
    });

    const std::string url = "http://ann:s@:cret@" + own.GetAddress();
    EXPECT_EQ(Fetch(url + "/"), "welcome");
    EXPECT_THAT(Fetch(url + "/open"), AllOf(HasSubstr("User-Agent: "), Not(HasSubstr("Authorization"))));
    EXPECT_EQ(Fetch(url + "/gone"), "404: Nothing is here.");
    EXPECT_EQ(Fetch(url + "/known"), "back again");
    EXPECT_THAT(Fetch(url + "/away"), HasSubstr("error: The server refused"));
    EXPECT_THAT(Fetch(url + "/disk"), HasSubstr("error: "));
    EXPECT_THAT(Fetch("http://ann:wrong@" + own.GetAddress()), HasSubstr("error: The server refused"));
    EXPECT_EQ(SplitOffCredentials("http://host:8080/a@b").user, "");
    const URLWithCredentials escaped = SplitOffCredentials("http://ann%40home.example:50%%2F%23@host/50%25");
    EXPECT_EQ(escaped.user + " " + escaped.password + " " + escaped.url, "ann@home.example 50%/# http://host/50%25");
    const std::string token(900, 'x');
    EXPECT_EQ(SplitOffCredentials("http://ann:" + token + "@host").password, token);
}

TEST(WebRequest, ACertificateMustBeTrustedAndNameTheHost) {
    const TemporaryFolder folder;
    const TestServer server([](Client& client) { client.ReadRequest(), client.Respond("secret"); },
                            folder / "trusted.pem");
    const std::string url = "https://localhost:" + std::to_string(server.GetPort());
    EXPECT_THAT(Fetch(url), HasSubstr("certificate"));

    setenv("SSL_CERT_FILE", (folder / "trusted.pem").c_str(), true);
    EXPECT_EQ(Fetch(url), "secret");
    ASSERT_TRUE(DeleteFileOrDirectory(folder / "trusted.pem"));
    EXPECT_EQ(Fetch(url), "secret") << "reading all certificates for each request takes longer than a frame";
    EXPECT_THAT(Fetch("https://" + server.GetAddress()), HasSubstr("certificate"));
    unsetenv("SSL_CERT_FILE");
}

TEST(WebRequest, TheBufferAndTheEstimateFollowTheChunks) {
    ManualClock clock(2);
    ConnectionDelegate().DidReceiveResponse(INT64_MAX);  // A server may say anything.
    ConnectionDelegate delegate;
    delegate.DidReceiveResponse(14000);
    for (const auto& [chunk, capacity] : {std::pair{1000u, 1000u}, {1000, 3000}, {5000, 11000}}) {
        delegate.DidReceiveData(std::vector<uint8_t>(chunk));
        EXPECT_EQ(delegate.data.capacity(), capacity);
    }
    EXPECT_EQ(delegate.eta, 2);
    EXPECT_FLOAT_EQ(EstimateDownloadTimeLeft(10, 110, 1.95), 1);
}

}  // namespace
}  // namespace vexil
