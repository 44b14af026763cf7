/*
 * Plays generated movies, sounds and pictures at three levels: with MovieDecoder alone, with
 * MoviePlayerContext over the paused game, and with ShowFilm on objects in a level. Decoding goes
 * on in the background, so tests poll with WaitUntil and often take frames or sound while they do,
 * as a player would. Servers, pipes and latches decide when the bytes of a movie arrive, and the
 * application's clock is moved by hand. The plain test movie lasts two seconds and goes from red
 * to blue.
 */
#include <sys/stat.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <latch>
#include <random>
#include <thread>

#include "app/services/MoviePlayerContext.h"
#include "base/text/Strings.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/graphics/image/ImagePNG.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/input/Touches.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scene/ComponentRules.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/PlayerState.h"
#include "engine/scripting/modules/ScriptDownload.h"
#include "platform/overlay/Keyboard.h"
#include "platform/storage/SafeFile.h"
#include "tests/app/ScriptedApp.h"
#include "tests/app/services/ShownPicture.h"
#include "tests/app/services/TestMovie.h"
#include "tests/base/WaitUntil.h"
#include "tests/support/TestServer.h"
#include "tests/support/TestSoundCard.h"
#include "tests/support/TestSounds.h"

namespace vexil {

// Those of samples/cinema.
bool ShowFilm(GameObject& place, const std::string& url, float seconds);
MonoObject* FetchText(const std::string& url);
std::string TakeText(MonoObject* download);

namespace {

// Gives each test a running application and a fresh two-second clip, both as a file at m_Path and
// as bytes in m_Bytes for the test servers. A test that writes another movie to m_Path must read
// m_Bytes again if it needs them.
class MovieTest : public testing::Test {
protected:
    MovieTest() {
        WriteTestMovie(m_Path);
        ReadStringFromFile(m_Bytes, m_Path);
        // Well past the end of any earlier movie of this process.
        static double startTime = 0;
        // The static start time survives from test to test: the first begins at 10000 seconds, the
        // second at 20000.
        m_App.clock.Set(startTime += 1e4);
    }

    static bool IsPaused() { return GetPlayerState() == PlayerState::kPaused; }

    // Runs frames until the movie has come to `position`. The movie must already have its player.
    // A failed ASSERT leaves just this helper, and the calling test goes on.
    void PlayUntil(const MoviePlayerContext& movie, double position) {
        ASSERT_TRUE(WaitUntil([&] { return m_App.RunFrames(), movie.GetMoviePlayer()->GetPosition() >= position; }));
    }

    void PlayToEnd() {
        ASSERT_TRUE(WaitUntil([&] { return m_App.RunFrames(), !MoviePlayerContext::IsPlaying(); }));
        EXPECT_FALSE(IsPaused());
    }

    ScriptedApp m_App;
    TemporaryFolder m_Folder;
    // Must stand behind m_Folder, because members are initialized in the order of their
    // declaration.
    std::string m_Path = m_Folder / "clip.mkv";
    std::string m_Bytes;
};

TEST_F(MovieTest, AStreamedClipShowsOverThePausedGameAndThenResumesIt) {
    const TestServer server([&](TestServer::Client& client) { client.ReadRequest(), client.Respond(m_Bytes); });
    const MoviePlayerContext movie({.url = server.GetURL(), .backgroundColor = {0, 1, 0, 1}});
    PlayUntil(movie, 0.6);
    SaveShownPicture(m_App, "movie");
    // A square picture fitted into 480 by 320 is 320 wide and starts at x = 80, so 85 lies in the
    // red picture and 75 on the green background.
    EXPECT_THAT(GetShownColor(85, 5), IsNearColor(255, 0, 0));
    EXPECT_THAT(GetShownColor(75, 5), IsNearColor(0, 255, 0));

    // Neither a tap nor a change of focus may stop this movie or resume the game beneath it.
    m_App.Tap({240, 160});
    m_App.SetFocus(false);
    m_App.SetFocus(true);
    PlayUntil(movie, 1.2);
    EXPECT_TRUE(IsPaused());
    EXPECT_THAT(GetShownColor(240, 160), IsNearColor(0, 0, 255));

    PlayToEnd();
    EXPECT_EQ(m_App.log.Count("-> moviePreloadDidFinish()\n"), 1);
    EXPECT_EQ(m_App.log.Count("-> moviePlayBackDidFinish()\n"), 1);
    EXPECT_TRUE(Overlay::GetPresented().empty());
}

TEST_F(MovieTest, ALargeWindowShowsFinePrint) {
    setenv("VEXIL_SHARPNESS", "2", true);
    m_App.Restart();
    unsetenv("VEXIL_SHARPNESS");
    std::string stripes = "P6 960 640 255\n";
    // The width is even, so a pixel's parity is that of its column and the stripes stand upright,
    // one pixel wide. Two neighbours keep pure white and black only if the picture is not scaled
    // or smoothed.
    for (int pixel = 0; pixel < 960 * 640; ++pixel) stripes.append(3, pixel % 2 == 0 ? '\xff' : '\0');
    m_Folder.Write("stripes.ppm", stripes);

    const MoviePlayerContext movie({.url = m_Folder / "stripes.ppm"});
    PlayUntil(movie, 0.01);
    EXPECT_THAT(GetShownColor(480, 320), IsNearColor(255, 255, 255));
    EXPECT_THAT(GetShownColor(481, 320), IsNearColor(0, 0, 0));
}

TEST_F(MovieTest, TheSoundKeepsItsPitchAndLength) {
    // The station's code has a few samples of noise where a new format begins.
    for (const auto& [path, tolerance] :
         {std::pair(m_Path, 1), std::pair(m_Folder.Write("station.mp2", MakeTestStation()), 20)}) {
        MovieDecoder decoder(path);
        ASSERT_TRUE(WaitUntil([&] { return decoder.TakeFrame(2), decoder.GetProgress().hasEnded; }));
        Signal right;
        while (const std::optional sound = decoder.TakeSound(3)) {
            // Samples of the two channels alternate, and the odd ones are the right.
            for (size_t i = 1; i < sound->samples.size(); i += 2) right.push_back(sound->samples[i]);
        }
        EXPECT_NEAR(right.size(), 2 * kMovieSampleRate, 100 * tolerance) << path;
        EXPECT_NEAR(GetFrequency(right), 441, tolerance) << path;
        EXPECT_GT(GetRms(right), 0.2f) << path;
    }
}

TEST_F(MovieTest, WhoTakesOnlyThePicturesGetsToTheEnd) {
    MovieDecoder decoder(m_Folder.Write("long.wav", MakeWav(Signal(25 * kTestSampleRate))));
    // The sound is never taken here, and must not hold up the decoder however much of it piles up.
    EXPECT_TRUE(WaitUntil([&] { return decoder.TakeFrame(25), decoder.GetProgress().hasEnded; }));
    EXPECT_NEAR(decoder.GetProgress().decodedUntil, 25, 0.01);
}

TEST_F(MovieTest, PicturesHoldUpNoSoundThatIsStoredBehindThem) {
    WriteTestMovie(m_Path, {.storesSoundLast = true});
    MovieDecoder decoder(m_Path);
    ASSERT_TRUE(WaitUntil([&] { return decoder.GetProgress().isReady; }));
    std::optional<MovieSound> sound = decoder.TakeSound(0.25);
    ASSERT_TRUE(sound.has_value()) << "a movie starts with its sound";
    const double length = sound->endTime - sound->time;
    ASSERT_TRUE(WaitUntil([&] {
        // No picture is taken in this loop, so waiting pictures must not keep the decoder from the
        // sound behind them. The last piece counts as reached when its end is within half a piece
        // of two seconds.
        if (std::optional next = decoder.TakeSound(2)) sound = std::move(next);
        return sound->endTime > 2 - length / 2;
    }));
    ASSERT_TRUE(WaitUntil([&] { return decoder.TakeFrame(2), decoder.GetProgress().hasEnded; }));
    EXPECT_NEAR(decoder.GetProgress().decodedUntil, 2, 0.01);
}

TEST_F(MovieTest, SoundIsSoughtBeforeMorePicturesAreDecoded) {
    WriteTestMovie(m_Path, {.storesSoundLast = true});
    ReadStringFromFile(m_Bytes, m_Path);
    const std::string pipe = m_Folder / "pipe.mkv";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    std::latch mayGoOn(1);
    // Opening a pipe for writing waits for a reader, so it needs a thread of its own. The writer
    // sends the first twentieth, which holds pictures but not the sound stored last, and then
    // waits.
    const std::jthread writer([&] {
        const size_t pictures = m_Bytes.size() / 20;
        std::ofstream file(pipe, std::ios::binary);
        file << m_Bytes.substr(0, pictures) << std::flush;
        mayGoOn.wait();
        file << m_Bytes.substr(pictures);
    });
    MovieDecoder decoder(pipe);
    const bool hasBegun = WaitUntil([&] { return decoder.GetProgress().decodedUntil > 0; });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    const double decodedUntil = decoder.GetProgress().decodedUntil;
    // Released before the checks: the writer is joined when the test ends, and would wait for ever
    // if an ASSERT left the test early. That is why hasBegun is kept and checked afterwards.
    mayGoOn.count_down();
    EXPECT_TRUE(hasBegun);
    EXPECT_LT(decodedUntil, 0.2) << "decoding may be slow";
    EXPECT_TRUE(WaitUntil([&] { return decoder.TakeFrame(2), decoder.TakeSound(2), decoder.GetProgress().hasEnded; }));
}

TEST_F(MovieTest, SeveralCoresDecodeAFineFilm) {
    // Linux lists each thread of the process as an entry of this folder; `{}` is the end iterator.
    const auto countThreads = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
    WriteTestMovie(m_Path, {.width = 1920});
    const auto former = countThreads();
    MovieDecoder decoder(m_Path);
    ASSERT_TRUE(WaitUntil([&] { return decoder.GetProgress().isReady; }));
    // At least three more threads must have appeared, more than a single one for the decoder would
    // explain.
    EXPECT_GT(countThreads(), former + 2);
}

TEST_F(MovieTest, ClipsOfOtherMakesKeepTheirColorsShapeAndLength) {
    // Each case has the movie's expected length in seconds. The numbers agree with 25 pictures a
    // second: holding one for 301 pictures instead of one adds 300, which is 12 seconds, and 2
    // becomes 14.
    const std::pair<TestMovieOptions, double> cases[] = {
        {{.hasHighDefinitionColors = true}, 2}, {{.firstFrame = 100}, 2}, {{.framesToHoldRed = 301}, 14},
        {{.framesToHoldLast = 301}, 14},        {{.strayFrame = 5}, 2},   {{.pixelAspect = 2}, 2}};
    for (const auto& [options, length] : cases) {
        WriteTestMovie(m_Folder / "other clip.mov", options);
        MovieDecoder decoder("file://" + m_Folder / "other%20clip.mov");
        std::optional<MovieFrame> first;
        ASSERT_TRUE(WaitUntil([&] { return (first = decoder.TakeFrame(0)).has_value(); }));
        EXPECT_THAT(*first->picture.GetRow(0), IsNearColor(255, 0, 0));
        // The stored picture is square, so its natural shape is that of a single pixel.
        EXPECT_EQ(first->naturalSize.x / first->naturalSize.y, options.pixelAspect);
        ASSERT_TRUE(WaitUntil([&] {
            const std::optional frame = decoder.TakeFrame(0.5);
            return frame && frame->time > 0.47;
        }));

        ASSERT_TRUE(WaitUntil([&] { return decoder.TakeFrame(length), decoder.GetProgress().hasEnded; }));
        EXPECT_EQ(decoder.GetProgress().error, "");
        EXPECT_NEAR(decoder.GetProgress().decodedUntil, length, 0.01);
    }
}

TEST_F(MovieTest, AMovieJoinedFromPiecesKeepsToItsSound) {
    WriteTestMovie(m_Path, {.hiddenFrames = 20});
    MovieDecoder decoder(m_Path);
    double lastTime = 0;
    ASSERT_TRUE(WaitUntil([&] {
        // Asked before the frame is taken, so that the round which sees the end still takes the
        // last frame. In the other order, a frame that arrives in between could be missed.
        const bool hasEnded = decoder.GetProgress().hasEnded;
        if (const std::optional frame = decoder.TakeFrame(2)) lastTime = frame->time;
        return hasEnded;
    }));
    // Twenty hidden pictures at 25 a second are 0.8 seconds; the last of 50 would start at 1.96,
    // so it now starts at 1.16.
    EXPECT_NEAR(lastTime, 1.16, 0.01);
}

TEST_F(MovieTest, ATouchCancelsAfterHalfASecondAndTheNextMovieWaits) {
    OpenKeyboard({});
    const MoviePlayerContext_OS_3_2 first({.url = m_Path, .cancelOnTouch = true});
    EXPECT_EQ(Overlay::GetPresented().size(), 2u) << "the movie and its cancel view, but no keyboard";
    m_App.clock.Advance(0.2);
    // This tap comes 0.2 seconds after the start and is ignored; the next comes at 0.55 and
    // cancels.
    m_App.Tap({240, 160});
    EXPECT_TRUE(IsPaused());
    m_App.clock.Advance(0.35);
    m_App.Tap({240, 160});
    EXPECT_FALSE(IsPaused());
    EXPECT_TRUE(m_App.log.Contains("-> moviePlayBackCancelled()\n"));
    EXPECT_EQ(Overlay::GetPresented().size(), 1u) << "the keyboard";

    m_App.RunFrames(6);
    std::optional<MoviePlayerContext> second(MovieSettings{.url = m_Path});
    // After the 6 and 16 frames run since the cancelling, the second movie still has no player;
    // two more frames bring it.
    m_App.RunFrames(16);
    m_App.Tap({240, 160});
    EXPECT_TRUE(IsPaused());
    EXPECT_EQ(second->GetMoviePlayer(), nullptr);
    m_App.RunFrames(2);
    EXPECT_NE(second->GetMoviePlayer(), nullptr) << "the tap does not cancel it, either";
    std::optional<MoviePlayerContext> third(MovieSettings{.url = m_Path});
    EXPECT_EQ(second->GetMoviePlayer(), nullptr) << "one at a time";
    third.reset();
    EXPECT_FALSE(IsPaused());
    m_App.RunFrames(1);
    EXPECT_EQ(GetActiveTouchCount(), 0) << "the tap was no more meant for the game than one on a movie";

    const MoviePlayerContext_OS_3_2 fourth({.url = m_Path, .cancelOnTouch = true});
    m_App.clock.Advance(0.6);
    m_App.PressKey("Escape");
    m_App.RunFrames(1);
    EXPECT_FALSE(IsPaused());
}

TEST_F(MovieTest, AMissingOrDamagedMovieEndsAndTheGameGoesOn) {
    // Plays to the end and returns whether an error was logged, so true means that the movie
    // failed. PlayToEnd checks in both cases that the game resumes.
    const auto play = [&](const std::string& url) {
        m_App.log.Clear();
        const MoviePlayerContext_OS_3_2 movie({.url = url});
        PlayToEnd();
        return m_App.log.Contains("The movie could not be played: ");
    };
    ASSERT_TRUE(WriteFileAtomically(m_App.bundle.GetDataFolder() + "/clip.mkv", m_Bytes));
    EXPECT_FALSE(play("clip.mkv")) << "among the game's data";
    m_App.SavePicture(m_Folder / "100%done.png");
    // The percent sign begins no escape here, so a plain path must be taken as it stands.
    EXPECT_FALSE(play(m_Folder / "100%done.png")) << "named as a player likes";
    EXPECT_TRUE(play(m_Folder / "missing.mkv"));
    EXPECT_TRUE(play("http://127.0.0.1:1/clip.mkv"));
    std::string toldStranger;
    // Keeps the request it was sent, so that the test can show later that this host was not asked.
    // Its certificate is the file that SSL_CERT_FILE names further down.
    const TestServer stranger(
        [&](TestServer::Client& client) { toldStranger = client.ReadRequest(), client.Respond(m_Bytes); },
        m_Folder / "untrusted.pem");
    const std::string secureURL = "https://localhost:" + std::to_string(stranger.GetPort());
    EXPECT_TRUE(play(secureURL));
    setenv("SSL_CERT_FILE", (m_Folder / "untrusted.pem").c_str(), true);
    EXPECT_FALSE(play(secureURL)) << "the host trusts it";
    std::string asked;
    // This proxy reads the request and gives no answer, so the movie fails, but the request shows
    // that it went through the proxy.
    const TestServer proxy([&](TestServer::Client& client) { asked = client.ReadRequest(); });
    setenv("https_proxy", proxy.GetAddress().c_str(), true);
    unsetenv("no_proxy");
    EXPECT_TRUE(play(secureURL));
    EXPECT_TRUE(asked.starts_with("CONNECT localhost:")) << asked;
    unsetenv("https_proxy");
    // Takes the trust back, which the list below relies on when it leads to this host.
    unsetenv("SSL_CERT_FILE");
    std::string listed = "file://" + m_Path;
    // `listed` is read anew at each call, so changing it changes what the server of lists hands
    // out next.
    const auto makeList = [&] {
        return "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n" + listed + "\n#EXT-X-ENDLIST\n";
    };
    const TestServer lists([&](TestServer::Client& client) { client.ReadRequest(), client.Respond(makeList()); });
    EXPECT_TRUE(play(lists.GetURL("/list.m3u8"))) << "a list from the web may not name files on the disk";
    toldStranger.clear();
    listed = secureURL + "/clip.ts";
    EXPECT_TRUE(play(lists.GetURL("/list.m3u8")));
    EXPECT_EQ(toldStranger, "") << "nor may it lead to a host that is not trusted";
    std::string toldTerse;
    const TestServer terse([&](TestServer::Client& client) {
        toldTerse = client.ReadRequest();
        const size_t size = m_Bytes.size() / (toldTerse.starts_with("GET /cut") ? 2 : 1);
        // Without a length in the head, the end of the connection is the end of the movie, and
        // half a movie must be noticed from its own data.
        client.Write("HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n" + m_Bytes.substr(0, size));
    });
    EXPECT_FALSE(play(terse.GetURL())) << "nobody has said how long it is";
    toldTerse.clear();
    listed = terse.GetURL("/clip.ts");
    EXPECT_TRUE(play(m_Folder.Write("list.m3u8", makeList())));
    EXPECT_EQ(toldTerse, "") << "a list on the disk may not reach out to the web";
    EXPECT_TRUE(play(terse.GetURL("/cut")));
    WriteTestMovie(m_Folder / "clip.mov");
    std::string film;
    ReadStringFromFile(film, m_Folder / "clip.mov");
    const TestServer generous([&](TestServer::Client& client) {
        client.ReadRequest();
        client.Write("HTTP/1.1 200 OK\r\nAccept-Ranges: bytes\r\nConnection: close\r\n\r\n" + film);
    });
    EXPECT_FALSE(play(generous.GetURL())) << "it offers parts of something without an end";
    const TestServer failing([&](TestServer::Client& client) {
        client.ReadRequest();
        std::string sound = MakeWav(Signal(kTestSampleRate));
        // The four bytes behind `data` are the size of the sound in a WAV file. Overwritten, they
        // no longer tell how much should come, so the failure must be noticed from Content-Length.
        sound.replace(sound.find("data") + 4, 4, 4, '\xFF');
        client.Write("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(sound.size()) + "\r\n\r\n" +
                     sound.substr(0, sound.size() / 2));
    });
    EXPECT_TRUE(play(failing.GetURL())) << "only the server has said how long it is";
    std::string stream;
    for (int i = 0; i < 20; ++i) stream += MakeTestPhoto(/*hasHead=*/true);
    const TestServer refusing([&](TestServer::Client& client) {
        // The first request asks from byte 0 and gets half of the promised bytes; a request for
        // the rest gets 404.
        if (client.ReadRequest().find("bytes=0-") == std::string::npos) return client.Respond("", "404 Not Found");
        client.Write(Format("HTTP/1.1 200 OK\r\nAccept-Ranges: bytes\r\nContent-Length: %zu\r\n\r\n", stream.size()) +
                     stream.substr(0, stream.size() / 2));
    });
    EXPECT_TRUE(play(refusing.GetURL("/film.mjpeg"))) << "it hangs up, and then does not give the rest";
    EXPECT_TRUE(play(m_Folder.Write("text.mkv", "no movie")));
    // The length is given because the text contains zero bytes, at the first of which it would
    // otherwise end.
    constexpr std::string_view kHugePicture("GIF89a\x80>\x80>\0\0\0,\0\0\0\0\1\0\1\0\x80\0\0\0\xff\xff\xff\2\2D\1\0;",
                                            35);
    EXPECT_TRUE(play(m_Folder.Write("huge.gif", kHugePicture))) << "its 35 bytes would become a gigabyte";
    EXPECT_TRUE(play(m_Folder.Write("cut.mkv", m_Bytes.substr(0, m_Bytes.size() / 2))));

    // The fixed seed damages the same bytes in each run. Whether such a movie plays or fails is
    // left open, but it must end and let the game go on.
    std::mt19937 random(5);
    for (int round = 0; round < 4; ++round) {
        std::string damaged = m_Bytes;
        for (int i = 0; i < 400; ++i) damaged[random() % damaged.size()] = static_cast<char>(random());
        play(m_Folder.Write("damaged.mkv", damaged));
    }
}

TEST_F(MovieTest, APhotoFromTheWebShowsWhateverItsNameAndWhatIsBehindItButAFilmGoesOn) {
    const TestServer server([](TestServer::Client& client) {
        // A request for .JPG gets the photo without its head. The body comes as one chunk, its
        // size in hexadecimal, followed by the empty chunk that ends it.
        const std::string photo = MakeTestPhoto(/*hasHead=*/client.ReadRequest().find(".JPG") == std::string::npos);
        client.Write(Format("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n%zx\r\n", photo.size()) + photo +
                     "\r\n0\r\n\r\n");
    });
    // Photos stop at their red first picture, whatever the address looks like, while the film goes
    // on to the blue one behind it.
    const std::pair<const char*, ColorRGBA32> cases[] = {{"/photo.JPG", {255, 0, 0, 255}},
                                                         {"/photo?id=3", {255, 0, 0, 255}},
                                                         {"/red%20dragon.png", {255, 0, 0, 255}},
                                                         {"/film.mjpeg", {0, 0, 255, 255}}};
    for (const auto& [name, color] : cases) {
        MovieDecoder decoder(server.GetURL(name));
        ASSERT_TRUE(WaitUntil([&] { return decoder.GetProgress().hasEnded; }));
        std::optional<MovieFrame> photo = decoder.TakeFrame(1);
        ASSERT_TRUE(photo.has_value()) << name << decoder.GetProgress().error;
        EXPECT_THAT(*photo->picture.GetRow(0), IsNearColor(color.r, color.g, color.b)) << name;
        EXPECT_EQ(photo->picture.GetWidth(), photo->naturalSize.x) << "small ones are not enlarged";
    }
}

TEST_F(MovieTest, APictureStaysSeeThrough) {
    const ImageBuffer leaf(1, 1, TextureFormat::kRGBA32);
    *reinterpret_cast<ColorRGBA32*>(leaf.GetData()) = {0, 255, 0, 64};
    ASSERT_TRUE(SaveImagePNG(leaf, m_Folder / "leaf.png"));
    MovieDecoder decoder(m_Folder / "leaf.png");
    ASSERT_TRUE(WaitUntil([&] { return decoder.GetProgress().hasEnded; }));
    std::optional<MovieFrame> frame = decoder.TakeFrame(1);
    ASSERT_TRUE(frame.has_value());
    // Compared exactly: if the color were multiplied by its opacity, green would be 64 instead of
    // 255.
    EXPECT_EQ(*frame->picture.GetRow(0), (ColorRGBA32{0, 255, 0, 64}));
}

TEST_F(MovieTest, AScratchedMoviePlaysOn) {
    const TestServer server([&](TestServer::Client& client) {
        client.ReadRequest();
        // Some pictures of the first second lose the mark that they start with.
        constexpr std::string_view kPictureStart("\0\0\1\xB6", 4);
        std::string scratched = m_Bytes;
        size_t at = 0;
        for (int picture = 1; picture <= 20; ++picture) {
            at = scratched.find(kPictureStart, at + 1);
            // Overwrites the marks of pictures 5, 10, 15 and 20.
            if (picture % 5 == 0) std::fill_n(scratched.begin() + at, kPictureStart.size(), '\xFF');
        }
        client.Respond(scratched);
    });
    MovieDecoder decoder(server.GetURL());
    std::optional<MovieFrame> last;
    ASSERT_TRUE(WaitUntil([&] {
        const bool hasEnded = decoder.GetProgress().hasEnded;
        if (std::optional frame = decoder.TakeFrame(2)) last = std::move(frame);
        decoder.TakeSound(1);
        return hasEnded;
    }));
    EXPECT_EQ(decoder.GetProgress().error, "");
    EXPECT_NEAR(decoder.GetProgress().decodedUntil, 2, 0.01);
    ASSERT_TRUE(last.has_value());
    EXPECT_THAT(*last->picture.GetRow(0), IsNearColor(0, 0, 255));
}

TEST_F(MovieTest, AMovieWaitsForItsServer) {
    std::latch mayGoOn(1);
    const TestServer server([&](TestServer::Client& client) {
        client.ReadRequest();
        client.Write("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(m_Bytes.size()) + "\r\n\r\n");
        client.Write(m_Bytes.substr(0, m_Bytes.size() / 2));
        mayGoOn.wait();
        client.Write(m_Bytes.substr(m_Bytes.size() / 2));
    });
    const MoviePlayerContext movie({.url = server.GetURL()});
    PlayUntil(movie, 0.2);
    m_App.RunFrames(100);
    // Kept for a check after the server has been released. The movie must have stopped for want of
    // data rather than run on with the game's frames.
    const double position = movie.GetMoviePlayer()->GetPosition();
    mayGoOn.count_down();
    EXPECT_LT(position, 1.5);
    PlayUntil(movie, 1.9);
    PlayToEnd();
}

TEST_F(MovieTest, AMovieGoesOnAfterItsServerHasHungUp) {
    const TestServer server([&](TestServer::Client& client) {
        const std::string request = client.ReadRequest();
        // Relies on each request naming a range, even the first; for `bytes=1234-` this gives
        // 1234. The first answer breaks off half way though it promises everything, and the
        // following ones give all the rest.
        const size_t start = std::stoul(request.substr(request.find("bytes=") + 6));
        const size_t size = m_Bytes.size();
        client.Write(
            Format("HTTP/1.1 206 Partial Content\r\nContent-Range: bytes %zu-%zu/%zu\r\n", start, size - 1, size) +
            Format("Content-Length: %zu\r\n\r\n", size - start) + m_Bytes.substr(start, start == 0 ? size / 2 : size));
    });
    MovieDecoder decoder(server.GetURL());
    ASSERT_TRUE(WaitUntil([&] { return decoder.TakeFrame(2), decoder.GetProgress().hasEnded; }));
    EXPECT_EQ(decoder.GetProgress().error, "");
    EXPECT_NEAR(decoder.GetProgress().decodedUntil, 2, 0.01);
}

TEST_F(MovieTest, AStalledMovieCanBeStoppedAtOnce) {
    std::atomic<bool> wasAsked = false;
    const TestServer server([&](TestServer::Client& client) { client.ReadRequest(), wasAsked = true, client.Stall(); });
    for (const std::string& url : {server.GetURL(), std::string("http://") + kLostHost}) {
        MoviePlayerContext_OS_3_2 movie({.url = url});
        // Stops the movie once it is really waiting, in the first round for an answer and in the
        // second for the lookup of the host. The exchange clears the flag for the next round.
        ASSERT_TRUE(WaitUntil([&] { return wasAsked.exchange(false) || CountLostLookups() > 0; }));
        const auto start = std::chrono::steady_clock::now();
        movie.Stop();
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10)) << url;
        EXPECT_FALSE(IsPaused());
    }
}

TEST_F(MovieTest, ScriptsShowFilmsInALevelAndReadTexts) {
    GameObject& tv = CreateGameObjectWithComponents("TV", {"Transform", "MeshRenderer", "AudioSource"});
    GameObject& radio = CreateGameObjectWithComponents("Radio", {"Transform", "AudioSource"});
    GameObject& ware = CreateGameObjectWithComponents("Ware", {"Transform", "MeshRenderer"});
    m_App.RunFrames();
    const auto& speaker = *tv.FindComponent<AudioSource>();
    // Each call moves the film on by a hundredth of a second and returns false when it has ended.
    const auto show = [](GameObject& place, const std::string& url) { return ShowFilm(place, url, 0.01f); };
    const auto getColor = [](GameObject& place) {
        const PPtr<Material> material = place.FindComponent<Renderer>()->GetMaterial(0);
        const TextureID shown = material->GetProperties().GetTexEnv(FastPropertyName("_MainTex"))->GetBoundTexture();
        ColorRGBA32 color;
        for (Object* object : Object::FindObjectsOfClass(ClassID::kTexture2D)) {
            auto& picture = static_cast<Texture2D&>(*object);
            if (picture.GetTextureID() == shown)
                std::memcpy(&color, picture.GetImageView().GetPixel(0, 0), sizeof color);
        }
        return color;
    };
    ASSERT_TRUE(WaitUntil([&] { return show(tv, m_Path), speaker.IsPlaying(); }));
    int steps = 1;
    for (; steps < 50; ++steps) show(tv, m_Path);
    EXPECT_THAT(getColor(tv), IsNearColor(255, 0, 0));
    // A step of no time stands for a paused game: the film is not over, but its sound stops.
    EXPECT_TRUE(ShowFilm(tv, m_Path, 0));
    EXPECT_FALSE(speaker.IsPlaying()) << "the game is paused";

    const std::string jingle = m_Folder.Write("jingle.wav", MakeWav(Signal(kTestSampleRate / 10)));
    const std::string photo = m_Folder.Write("photo.ppm", "P6 1 1 255\n\xff\xff\xff");
    EXPECT_TRUE(WaitUntil([&] { return !show(radio, jingle); }));
    EXPECT_TRUE(WaitUntil([&] { return !show(ware, jingle); })) << "it has no loudspeaker";
    EXPECT_TRUE(WaitUntil([&] { return !show(ware, photo); }));
    EXPECT_THROW((void)WaitUntil([&] { return !show(ware, m_Folder / "missing.png"); }), std::runtime_error);
    ASSERT_TRUE(WaitUntil([&] { return ++steps, !show(tv, m_Path); }));
    // Two seconds in steps of 0.01 are 200 calls; fewer would mean that films at other places had
    // moved this one on.
    EXPECT_GE(steps, 200) << "the others do not disturb it";
    EXPECT_THAT(getColor(tv), IsNearColor(0, 0, 255));
    EXPECT_THAT(getColor(ware), IsNearColor(255, 255, 255)) << "it keeps its last picture";
    EXPECT_TRUE(WaitUntil([&] { return show(tv, m_Path), getColor(tv).r > 200; })) << "it begins anew";

    const std::string pipe = m_Folder / "pipe.mkv";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    std::latch mayGoOn(1);
    const std::jthread slowServer([&] {
        std::ofstream file(pipe, std::ios::binary);
        file << m_Bytes.substr(0, m_Bytes.size() / 2) << std::flush;
        mayGoOn.wait();
        file << m_Bytes.substr(m_Bytes.size() / 2);
    });
    EXPECT_TRUE(WaitUntil([&] { return show(tv, pipe), speaker.IsPlaying(); }));
    // Asks for three seconds of film while half of it is there. The 80 calls expected later show
    // that time spent waiting is not taken from the rest.
    for (int i = 0; i < 300; ++i) show(tv, pipe);
    mayGoOn.count_down();
    steps = 0;
    EXPECT_TRUE(WaitUntil([&] { return ++steps, !show(tv, pipe); }));
    EXPECT_GE(steps, 80) << "what comes late is not skipped";

    const TestServer server([](TestServer::Client& client) {
        client.Respond("news", client.ReadRequest().starts_with("GET /news") ? "200 OK" : "404 Not Found");
    });
    MonoObject* const news = FetchText(server.GetURL("/news"));
    MonoObject* const lost = FetchText(server.GetURL("/lost"));
    ASSERT_TRUE(WaitUntil([&] {
        // The test runs no frames here, so it polls the sources itself for the downloads to
        // finish.
        RunLoopSource::PollAll();
        return ScriptDownload::IsDone(news) && ScriptDownload::IsDone(lost);
    }));
    EXPECT_EQ(TakeText(news), "news");
    EXPECT_THROW(TakeText(lost), std::runtime_error);
}

TEST_F(MovieTest, AWordInALevelIsHeardToItsLastLetter) {
    GameObject& radio = CreateGameObjectWithComponents("Radio", {"Transform", "AudioSource"});
    const std::string word = m_Folder.Write("word.wav", MakeWav(Signal(13230, 0.5f)));
    Recording heard;
    heard.Start(GetAudioManager().GetSystem());
    // The distances are far larger than the way the radio travels, so that the movement does not
    // make it quieter.
    radio.FindComponent<AudioSource>()->SetDistances(1e4, 2e4);
    auto& car = *radio.FindComponent<Transform>();
    ASSERT_TRUE(WaitUntil([&] {
        car.SetLocalPosition(car.GetLocalPosition() + Vector3f::kZAxis);
        return m_App.RunFrames(), !ShowFilm(radio, word, 1 / 30.0f);
    }));
    // The film can be over while its last samples are still queued; these frames play them.
    m_App.RunFrames(5);
    GetAudioManager().ReinitChime();
    // The word is a constant 0.5, so counting the samples above 0.05 gives its length as heard,
    // within 50 samples of 13230.
    EXPECT_NEAR(std::ranges::count_if(heard.left, [](float sample) { return sample > 0.05f; }), 13230, 50);
}

TEST(MovieSoundTrack, KeepsToThePicture) {
    const TestSoundCard card;
    const TemporaryFolder folder;
    double longestStep = 0;
    // Plays a clip on a clock moved by hand and returns what the sound card got, as samples of
    // alternating channels. `hitch` is one long pause in seconds, put in once the movie has passed
    // 0.1.
    const auto listen = [&](const TestMovieOptions& options, double hitch) {
        ManualClock clock;
        WriteTestMovie(folder / "clip.mkv", options);
        std::optional<MoviePlayer> player(std::in_place, folder / "clip.mkv", ColorRGBAf(), MovieScalingMode::kNone);
        EXPECT_TRUE(WaitUntil([&] {
            clock.Advance(player->GetPosition() > 0.1 ? std::exchange(hitch, 0) : 0);
            clock.Advance(0.03);
            std::this_thread::sleep_for(std::chrono::milliseconds(4));  // The card takes in ten times as much.
            const double position = player->GetPosition();
            const MoviePlayer::State state = player->Update();
            longestStep = std::max(longestStep, player->GetPosition() - position);
            return state == MoviePlayer::State::kFinished;
        }));
        // The player goes first, so that its sound is finished before the card's output is read.
        player.reset();
        std::string bytes;
        ReadStringFromFile(bytes, card.GetOutputPath());
        Signal heard(bytes.size() / sizeof(float));
        std::memcpy(heard.data(), bytes.data(), heard.size() * sizeof(float));
        return heard;
    };
    constexpr int kSecond = 2 * kMovieSampleRate;
    EXPECT_GT(FindOnset(listen({.framesBeforeSound = 20}, 0)), 0.15 * kSecond) << "it is queued in advance";
    const Signal heard = listen({}, 1);
    const auto heardSamples = heard.size() - std::ranges::count(heard, 0);
    EXPECT_GT(heardSamples, 0.1 * kSecond);
    // The step is shorter than the hitch if the decoder has not come that far. A quarter of a second is queued.
    EXPECT_LT(heardSamples, (2.4 - longestStep) * kSecond) << "what a long frame missed is left out";
}

TEST(MoviePicture, LiesAsItsScalingModeSays) {
    using enum MovieScalingMode;
    // A picture of 64 by 64 in 480 by 320: unscaled it starts at (480 - 64) / 2 = 208; fitted it
    // grows by 320 / 64 = 5; to fill it grows by 480 / 64 = 7.5 and hangs over by 80 above and
    // below; kFill stretches each side by itself.
    const std::pair<MovieScalingMode, Rectf> cases[] = {{kNone, {208, 128, 64, 64}},
                                                        {kAspectFit, {80, 0, 320, 320}},
                                                        {kAspectFill, {0, -80, 480, 480}},
                                                        {kFill, {0, 0, 480, 320}}};
    for (const auto& [mode, area] : cases) EXPECT_EQ(PlaceMoviePicture({64, 64}, {480, 320}, mode), area);
}

}  // namespace
}  // namespace vexil
