/*
 * Checks that a clip gives the same sound whichever way its data arrives: whole, compressed in
 * memory, streamed from a file, downloaded, or queued by a script. A test makes a clip, plays it
 * through one or more sources and compares what Listen records with the samples that went in. The
 * fixture holds a ramp and its WAV form, so a missing, doubled or shifted frame shows as an
 * unequal sample. The last test runs lame through a shell and needs it on the machine.
 */
#include "engine/audio/ClipDownload.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/engine/audio/AudioTest.h"
#include "tests/support/TestModule.h"

namespace vexil {
namespace {

using enum AudioClip::LoadKind;
using Chime::SoundType;

class AudioClipTest : public AudioTest {
protected:
    /// The file lies between other data, as in a streaming image.
    AudioClip& CreateStreamedClip(bool useHardware = false) {
        AudioClip& clip = CreateObject<AudioClip>();
        // The file begins at byte 6, the length of "before", and its size keeps the reader out of
        // "after".
        clip.SetStreamedResource(
            {.type = SoundType::kWav, .loadKind = kStreamFromFile, .useHardware = useHardware},
            {6, static_cast<uint32_t>(file.size()), m_Folder.Write("image", "before" + file + "after")});
        clip.AwakeAfterLoad(AwakeMode::kLoaded);
        return clip;
    }

    void ExpectPlaysRamp(AudioClip& clip) {
        AddSource(clip).Play();
        Listen(4);
        // Cutting off the silence after the last sound lets one comparison check the length as
        // well as each sample.
        heard.left.resize(FindEnd(heard.left));
        EXPECT_EQ(heard.left, ramp);
    }

    // It has to stand before file, which is built from it, as members are initialised in the order
    // of their declaration.
    const Signal ramp = MakeRamp(3000);
    const std::string file = MakeWav(ramp);

private:
    TemporaryFolder m_Folder;
};

struct FakeDownload final : ClipDownload {
    void lock() override {}
    void unlock() override {}
    // At a progress of 0.5 a download of 6000 bytes shows its first 3000.
    std::span<const uint8_t> GetData() const override { return std::span(bytes).first(bytes.size() * progress); }
    float GetProgress() const override { return progress; }

    std::vector<uint8_t> bytes;
    float progress = 0.5f;
};

TEST_F(AudioClipTest, EveryLoadKindGivesTheSameSamplesAndSurvivesASecondAwakening) {
    // The third clip holds WAV bytes under the Ogg type and still has to give the ramp.
    const std::pair<AudioClip&, CHIME_MODE> cases[] = {
        {CreateClip(file, {.type = SoundType::kWav}), 0x04008852},
        {CreateClip(file, {.type = SoundType::kWav, .loadKind = kCompressedInMemory}), 0x04008A52},
        {CreateClip(file, {.type = SoundType::kOgg, .loadKind = kCompressedInMemory}), 0x040088D2},
        {CreateStreamedClip(), 0x040080D2},
    };
    for (const auto& [clip, mode] : cases) {
        SCOPED_TRACE(mode);
        clip.AwakeAfterLoad(AwakeMode::kDefault);
        EXPECT_EQ(clip.GetMode(), mode);
        EXPECT_FLOAT_EQ(clip.GetLength(), 3000.0f / kTestSampleRate);
        ExpectPlaysRamp(clip);
    }
    ExpectPlaysRamp(CreateStreamedClip(true));
}

TEST_F(AudioClipTest, ItsLengthTellsWhereTheNextPartJoins) {
    // The cast cuts off the fraction, so a length slightly short of 50000 / kTestSampleRate
    // seconds would come back as 49999.
    for (int frames = 50000; frames < 50050; ++frames)
        EXPECT_EQ(static_cast<int>(CreateClip(MakeWav(Signal(frames))).GetLength() * kTestSampleRate), frames);
    std::string slow = MakeWav(Signal(8000));
    // The 8000 frames now last 1 second by the file's own rate, whatever the rate of the mixer.
    slow.replace(24, 4, BytesOf(uint32_t{8000}));  // Its frames per second.
    EXPECT_EQ(CreateClip(slow).GetLength(), 1);

    // A steady signal shows every gap and every overlap.
    AudioClip& part = CreateClip(MakeWav(Signal(2001, 0.25f)));
    for (const float pitch : {0.25f, 0.5f, 0.9f, 1.0f, 48000 / 44100.0f, 2.0f}) {
        uint64_t start = 0;
        for (int i = 0; i < 5; ++i) {
            AudioSource& source = AddSource(part);
            source.SetPitch(pitch);
            source.Play(start);
            // At pitch 2 a part of 2001 frames lasts 1000.5, which is cut to 1000, so the five
            // parts start at 0, 1000, 2000, 3000 and 4000 and the sound ends at 5000.
            start += static_cast<uint64_t>(part.GetLength() / pitch * kTestSampleRate);
        }
        // The division rounds down, so one added frame covers the rest and the other would reveal
        // a part that ends too late.
        Listen(static_cast<int>(start / kFrameLength) + 2);
        EXPECT_EQ(FindEnd(heard.left), start) << pitch;
        EXPECT_THAT(std::span(heard.left).first(start), testing::Each(0.25f)) << pitch;
    }
}

TEST_F(AudioClipTest, AStreamPlaysSeveralTimesAtOnceAndReusesItsSounds) {
    AudioClip& clip = CreateStreamedClip();
    const size_t sizeOfOne = clip.GetRuntimeMemorySize();
    // The ramp is over within the four frames, so the second round finds three idle sounds; three
    // more would double the size.
    for (int round = 0; round < 2; ++round) {
        for (int i = 0; i < 3; ++i) AddSource(clip).Play();
        EXPECT_EQ(Listen(4)[2000], 3 * ramp[2000]);
        EXPECT_EQ(clip.GetRuntimeMemorySize(), 3 * sizeOfOne);
    }

    AudioClip& hardware = CreateStreamedClip(true);
    for (int i = 0; i < 3; ++i) AddSource(hardware).Play();
    EXPECT_EQ(Listen(4)[2000], ramp[2000]) << "there is one decoder";
}

TEST_F(AudioClipTest, AStreamKeepsToItsFilesOwnLoopFromTheFirstPass) {
    // The 1 counts the loops, and 100 and 299 are the first and the last frame of that loop.
    const uint32_t sampler[15] = {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 100, 299};
    const std::string looped = MakeWav(ramp, MakeRiffChunk("smpl", BytesOf(sampler)));
    AudioSource& source = AddSource(CreateClip(looped, {.loadKind = kCompressedInMemory}));
    ASSERT_TRUE(source.GetAudioClip()->GetMode() & Chime::kModeStream);
    source.SetLoop(true);
    source.Play();
    // The ramp rises, so any frame past 299 would raise the maximum, even if it were heard in the
    // first pass alone.
    EXPECT_EQ(std::ranges::max(Listen(4)), ramp[299]);
}

TEST_F(AudioClipTest, AClipThatCannotBeReadIsSilentAndLeavesItsReason) {
    AudioSource& source = AddSource(CreateClip("OggS and then nothing of use"));
    EXPECT_STREQ(GetAudioManager().GetLastErrorText(), "Unsupported file or audio format. ");
    source.Play();
    EXPECT_FALSE(source.IsPlaying());
    EXPECT_EQ(source.GetAudioClip()->GetLength(), 0);
}

TEST_F(AudioClipTest, ADownloadPlaysOnceItIsComplete) {
    const auto download = std::make_shared<FakeDownload>();
    download->bytes.assign(file.begin(), file.end());
    AudioClip& clip = CreateObject<AudioClip>();
    clip.SetDownload({.type = SoundType::kWav}, download);
    // A refusal at half the bytes must not be final, since PlayOneShot below has to load the clip
    // once the progress is 1.
    EXPECT_FALSE(clip.EnsureLoaded());
    download->progress = 1;
    for (int i = 0; i < 2; ++i) AddSource(clip).PlayOneShot(clip);
    EXPECT_EQ(Listen(4)[2000], 2 * ramp[2000]) << "several times at once, like any other clip";
    ExpectPlaysRamp(clip);
}

TEST_F(AudioClipTest, AUserStreamPlaysWhatIsQueuedOnceThereIsAWholePortion) {
    AudioClip& clip = CreateObject<AudioClip>();
    clip.SetUserStream(false);
    AudioSource& source = AddSource(clip);
    source.Play();
    // A 16-bit 8192 is heard as 0.25. These 2000 samples fall short of the portion of 2048, which
    // the next 48 complete.
    clip.QueuePCM(std::vector<int16_t>(2000, 8192));
    EXPECT_EQ(FindEnd(Listen(2)), 0u);
    clip.QueuePCM(std::vector<int16_t>(48, 8192));
    EXPECT_EQ(std::ranges::count(Listen(10), 0.25f), 2 * 2048 - 1);
    // An empty queue does not end the playing, since more may be queued.
    EXPECT_TRUE(source.IsPlaying());

    clip.QueuePCM(std::vector<int16_t>(2048, 8192));
    for (int i = 0; i < 2; ++i) source.Play();
    EXPECT_EQ(std::ranges::count(Listen(10), 0.25f), 2 * 2048 - 1) << "starting anew drops nothing";
}

TEST_F(AudioClipTest, ModulesAndMpegStreamsPlayOnSeveralSourcesAtOnce) {
    const TemporaryFolder folder;
    folder.Write("in", MakeWav(MakeSine(261, kTestSampleRate, 0.25f)));
    ASSERT_EQ(std::system(("cd '" + folder.Path() + "' && lame --quiet -b 128 in out").c_str()), 0);
    std::string mp3;
    ReadStringFromFile(mp3, folder / "out");
    AudioClip& mpeg = CreateObject<AudioClip>();
    // The host's decoder declines a file that starts with junk, and leaves it to the MPEG codec.
    mpeg.SetStreamedResource({.type = SoundType::kMpeg, .is3D = false},
                             {0, static_cast<uint32_t>(mp3.size() + 4), folder.Write("late", "junk" + mp3)});
    mpeg.AwakeAfterLoad(AwakeMode::kLoaded);

    const std::string song =
        TestModule{.patterns = {{"C-4 01", "", "", ""}}, .sample = TestModule::MakeSineCycle()}.ToBytes();
    AudioClip& module = CreateClip(song, {.type = SoundType::kXM, .is3D = false});
    EXPECT_EQ(mpeg.GetLength(), 1);
    EXPECT_EQ(module.GetLength(), 0);

    for (AudioClip* clip : {&mpeg, &module}) {
        AudioSource& source = AddSource(*clip);
        source.Play();
        // Both sounds start in the same frame and add up to an amplitude of 0.5, an RMS of about
        // 0.354; one alone would give 0.177.
        source.PlayOneShot(*clip, 1);
        EXPECT_NEAR(GetFrequency(Listen(20)), 261, 1);
        EXPECT_NEAR(GetRms(heard.left), 0.5f / std::sqrt(2), 0.025f);
        source.Stop();
        // The stopped sounds fade out here and so stay out of the next clip's measurement.
        Listen();
    }
}

}  // namespace
}  // namespace vexil
