/*
 * Builds sound files with sox, lame and MakeWav, opens them through the fixture's system and
 * compares what the no-sound output mixed with the signal that went in. The usual path is convert
 * or MakeWav, open, play, mix, then a look at `heard`. A later mix records anew, so a tail that is
 * needed for comparison is copied first. Some tests put a codec directly on a memory file, where
 * block sizes and positions can be seen. Others feed damaged files, callbacks or raw bytes and
 * check the result code or the frames.
 */
#include <cmath>
#include <cstring>
#include <fstream>
#include <random>
#include <sstream>

#include "audio/codecs/HeaderlessCodecs.h"
#include "audio/codecs/MpegCodec.h"
#include "audio/codecs/WavCodec.h"
#include "audio/core/sounds/Sample.h"
#include "tests/audio/ChimeTest.h"
#include "tests/base/TemporaryFolder.h"

namespace Chime {
namespace {

using testing::FloatNear;
using testing::Pointwise;
using vexil::BytesOf;
using vexil::MakeRiffChunk;
using vexil::MakeWav;

// Holds the source tone and the folder in which the tools work. Both sox and lame must be on the
// path of the shell.
class CodecTest : public ChimeTest {
protected:
    /// Runs a tool that turns the file "in" into the file "out".
    std::string convert(const std::string& input, const std::string& command) {
        // The names are reused by the next conversion, so the result is read into a string before
        // this returns. A failing tool is noted with EXPECT because ASSERT cannot be used in a
        // function that returns a value.
        m_Folder.Write("in", input);
        EXPECT_EQ(std::system(("cd '" + m_Folder.Path() + "' && " + command).c_str()), 0) << command;
        return (std::ostringstream() << std::ifstream(m_Folder / "out").rdbuf()).str();
    }

    // `format` stands before the output file, where sox expects its format options, and `effect`
    // behind it. -D turns off dither, whose noise would exceed the narrow tolerances of the tests.
    std::string encodeWav(const std::string& format, const std::string& effect = "") {
        return convert(MakeWav(tone), "sox -V1 -D -t wav in " + format + " -t wav out " + effect);
    }

    std::string encodeMp3() { return convert(MakeWav(tone), "lame --quiet -b 128 in out"); }

    // Channels count from 1. The output is bare 32-bit floats without a header, so the bytes can
    // be copied straight into a signal.
    Signal decodeWithSox(const std::string& file, int channel) {
        const std::string bytes = convert(file, "sox -V1 -t wav in -t f32 out remix " + std::to_string(channel));
        Signal samples(bytes.size() / sizeof(float));
        std::memcpy(samples.data(), bytes.data(), bytes.size());
        return samples;
    }

    // In mono IMA ADPCM blocks of 505 frames this is 59 full blocks and 205 frames of a 60th, so
    // the tests also meet a last block that is partly filling.
    const Signal tone = vexil::MakeSine(440, 30000);

private:
    vexil::TemporaryFolder m_Folder;
};

// Overwrites 16 bits of the format chunk, which must be the first chunk: 12 bytes of RIFF header
// and 8 of chunk header make 20. Offset 0 is the format tag, 2 the channels, 4 the low half of the
// rate, 12 the block size, 14 the bits and 18 the frames in a block. The file is taken by value,
// so the caller's stays as it was.
std::string withField(std::string wav, size_t offset, uint16_t value) {
    constexpr size_t kFormatStart = 20;
    return wav.replace(kFormatStart + offset, sizeof value, BytesOf(value));
}

TEST_F(CodecTest, EveryPcmWidthDecodesToItsSource) {
    // The tolerance is a little over half a step of the coarsest format on the way: 1/256 is
    // 0.0039 for 8 bits, and 1/65536 is 0.000015 for the 16-bit source, which wider formats cannot
    // improve on.
    const std::tuple<const char*, int, float> cases[] = {
        {"-b 8", 8, 0.004f},           {"-b 16", 16, 2e-5f}, {"-b 24", 24, 2e-5f},
        {"-e float -b 32", 32, 2e-5f}, {"-b 32", 32, 2e-5f}, {"-c 4", 16, 2e-5f},
    };
    for (const auto& [format, bits, tolerance] : cases) {
        SCOPED_TRACE(format);
        ASSERT_EQ(open(encodeWav(format)), kOk);
        EXPECT_EQ(sound->getBitsPerSample(), bits);
        play();
        EXPECT_THAT(mix(tone.size()), Pointwise(FloatNear(tolerance), tone));
        // Silence must be exactly 0. An offset of half a step in 8 bits would still pass the
        // tolerance above.
        EXPECT_EQ(heard.left[0], 0);
    }

    // A song is loaded in several steps.
    const Signal song = vexil::MakeSine(440, 30 * vexil::kTestSampleRate);
    ASSERT_EQ(open(MakeWav(song)), kOk);
    EXPECT_EQ(sound->getLength(kTimeFrames), song.size());
}

TEST_F(CodecTest, SurroundIsFoldedBySpeakerAndKeepsItsLevel) {
    // Front speakers weigh 1, centre and surround 0.7071, the bass channel nothing, and the sum
    // for a side is scaled back to 1. With six channels the front left gives 1 / 2.4142 = 0.4142
    // and the centre 0.7071 / 2.4142 = 0.2929. With three there is no surround, so the centre
    // gives 0.7071 / 1.7071 = 0.4142.
    const std::tuple<const char*, float, float> cases[] = {
        {"remix 1 0 0 0 0 0", 0.4142f, 0}, {"remix 0 0 1 0 0 0", 0.2929f, 0.2929f},
        {"remix 0 0 0 1 0 0", 0, 0},       {"remix 0 0 0 0 0 1", 0, 0.2929f},
        {"remix 1 1 1 1 1 1", 1, 1},       {"remix 0 0 1", 0.4142f, 0.4142f}};
    for (const auto& [speakers, left, right] : cases) {
        ASSERT_EQ(open(encodeWav("-b 16", speakers)), kOk);
        // The length in bytes counts the channels of the file and not the two that are heard: 6 *
        // 30000 * 2 = 360000 for six.
        EXPECT_EQ(sound->getLength(kTimePcmBytes), sound->getChannelCount() * tone.size() * sizeof(int16_t));
        play();
        mix(tone.size());
        EXPECT_NEAR(vexil::GetRms(heard.left) / vexil::GetRms(tone), left, 0.001f) << speakers;
        EXPECT_NEAR(vexil::GetRms(heard.right) / vexil::GetRms(tone), right, 0.001f) << speakers;
    }
}

TEST_F(CodecTest, ImaAdpcmMatchesSoxHoweverItIsLoadedAndSought) {
    for (const int channels : {1, 2}) {
        // The second channel is the tone inverted at half its level, so sides that were swapped or
        // mixed up would not match.
        const std::string file = encodeWav("-e ima-adpcm", channels == 2 ? "remix 1 1v-0.5" : "");
        Signal left = decodeWithSox(file, 1);
        Signal right = decodeWithSox(file, channels);
        // Sox also plays what fills up the last block.
        for (Signal* side : {&left, &right}) side->resize(tone.size());
        for (const CHIME_MODE mode : {kModeSample, kModeCompressedSample, kModeStream}) {
            SCOPED_TRACE(testing::Message() << channels << " channels, mode " << mode);
            ASSERT_EQ(open(file, mode), kOk);
            EXPECT_EQ(sound->getLength(kTimeFrames), tone.size());
            // Both comparisons must agree: the compressed sample keeps the packed format, and the
            // other two modes report a decoded one.
            EXPECT_EQ(sound->getFormat() == CHIME_SOUND_FORMAT::kImaAdpcm, mode == kModeCompressedSample);
            play();
            // Decoders differ in how they round a step, which adds up within a block.
            EXPECT_THAT(mix(left.size()), Pointwise(FloatNear(0.004f), left));
            EXPECT_THAT(heard.right, Pointwise(FloatNear(0.004f), right));

            // Frame 777 is frame 272 of the second block. A block can be decoded only from its
            // beginning, so the seek has to decode those 272 frames and drop them. The same
            // decoder made both signals, hence the exact comparison once the fade is over.
            const Signal tail(heard.left.begin() + 777, heard.left.end());
            play().setPosition(777, kTimeFrames);
            EXPECT_EQ(withoutFade(mix(tail.size())), withoutFade(tail));

            // The next file must not begin with the first block of this one.
            play();
            mix(100);
        }
    }
}

TEST_F(CodecTest, ImaAdpcmIsReadByTheBlockAndNotBeyondItsChunk) {
    std::string bytes = encodeWav("-e ima-adpcm") + MakeRiffChunk("junk", std::string(600, '\0'));
    // A length that ends before the last block is not believed.
    bytes.replace(bytes.find("fact") + 8, 4, BytesOf(505));
    // The codec reads from `bytes` in place, so the string has to outlive both the file and the
    // codec.
    const std::unique_ptr file = File::openMemory(bytes.data(), bytes.size(), false);
    WavCodec codec(*file);
    ASSERT_EQ(codec.open(0, {}), kOk);

    int16_t buffer[2000];
    uint32_t size = 0;
    uint32_t blocks = 0;
    // The buffer has room for three blocks, yet a read hands out one: 505 frames of 2 bytes are
    // 1010. The 600 bytes of junk would make two more blocks if reading ran on past the data
    // chunk.
    for (; codec.read(buffer, sizeof buffer, size) == kOk; ++blocks) EXPECT_EQ(size, 1010u);
    // Measured by the data chunk, the 30000 frames fill 60 blocks, which makes 30300 on both
    // sides.
    EXPECT_EQ(blocks * 505, codec.getWaveInfo().lengthInFrames);
}

TEST_F(CodecTest, AWavCanBeResumedAtAByteOfItsData) {
    const std::string bytes = encodeWav("-e ima-adpcm");
    const std::unique_ptr file = File::openMemory(bytes.data(), bytes.size(), false);
    WavCodec codec(*file);
    ASSERT_EQ(codec.open(0, {}), kOk);
    // Takes 200 bytes, less than the 1010 of a decoded block, so the rest stays buffered. The next
    // seek must discard it, or the read after it would go on from there.
    const auto readFrom = [&](uint32_t position, TimeUnit unit) {
        std::vector<int16_t> frames(100);
        uint32_t size = 0;
        EXPECT_EQ(codec.seek(position, unit), kOk);
        EXPECT_EQ(codec.readBuffered(frames.data(), 200, size), kOk);
        return frames;
    };
    // Three blocks are 1515 frames or 768 raw bytes, so both seeks lead to the same place.
    const std::vector fourthBlock = readFrom(3 * 505, kTimeFrames);
    EXPECT_EQ(readFrom(3 * 256, kTimeRawBytes), fourthBlock);
    // The fourth block has been taken from the file whole, although 100 of its frames were handed
    // out.
    EXPECT_EQ(codec.getRawPosition(), 4 * 256u);
    EXPECT_EQ(codec.seek(0, kTimeMilliseconds), kUnsupportedFormat);
}

TEST_F(CodecTest, OnlyPcmThatNeedsNoConversionPlaysFromTheCallersMemory) {
    for (const std::string& file : {encodeWav("-b 8"), encodeWav("-e ima-adpcm"), encodeMp3()}) {
        EXPECT_EQ(open(file, kModeMemoryPoint), kCannotPointToMemory);
    }
    ASSERT_EQ(open(encodeWav("-b 24"), kModeMemoryPoint), kOk);
    // The 24-bit samples stay in m_File, which therefore has to live as long as the sound. Nothing
    // was copied into the pool.
    EXPECT_EQ(MemoryPool::get().getBytesInUse(), 0u);
    play();
    EXPECT_THAT(mix(tone.size()), Pointwise(FloatNear(2e-5f), tone));
    std::span<uint8_t> bytes;
    // The bytes belong to the caller, so the sample does not lend them out for writing.
    EXPECT_EQ(static_cast<Sample&>(*sound).lock(0, 1, bytes), kBadCommand);
}

TEST_F(CodecTest, WavLoopsAndLabelledCuesAreRead) {
    // Field 7 is the number of loops, and fields 11 and 12 are the first and last frame of the
    // loop, here 2 and 4.
    const uint32_t sampler[15] = {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 2, 4};
    // Behind the count, a cue has six fields, of which the first is its id and the last its frame:
    // 7 lies at frame 5, and 9 at frame 1.
    const uint32_t cues[] = {1000, /**/ 7, 0, 0, 0, 0, 5, /**/ 9, 0, 0, 0, 0, 1};  // The count lies.
    // A label begins with the 4-byte id of its cue. The first text is longer than the 255
    // characters that are kept, and "ab" is too short even for an id and has to be passed over.
    const std::string labels = "adtl" + MakeRiffChunk("labl", BytesOf(7) + std::string(301, 'x')) +
                               MakeRiffChunk("labl", "ab") + MakeRiffChunk("labl", BytesOf(9) + "hit");
    const std::string marked =
        MakeWav(vexil::MakeRamp(8), MakeRiffChunk("odd ", "abc") + MakeRiffChunk("smpl", BytesOf(sampler)) +
                                        MakeRiffChunk("cue ", BytesOf(cues)) + MakeRiffChunk("LIST", labels));
    ASSERT_EQ(open(marked), kOk);

    using testing::FieldsAre;
    // Points are sorted by frame and not by their order in the file, so cue 9 comes first.
    EXPECT_THAT(sound->getSyncPoints(),
                testing::ElementsAre(FieldsAre("hit", 1, 0), FieldsAre(std::string(255, 'x'), 5, 1)));
    sound->addSyncPoint({"added", 3});
    EXPECT_THAT(sound->getSyncPoints()[1], FieldsAre("added", 3, 1));
    // Adding a point renumbers those behind it: the long label moves from index 1 to 2.
    EXPECT_EQ(sound->getSyncPoints()[2].index, 2);
    EXPECT_EQ(std::pair(sound->getLoopStart(), sound->getLoopEnd()), std::pair(2u, 4u));
    play();
    // The end of a loop is itself played. Frames 2 to 4 have the numbers 3 to 5, so 3, 4, 5
    // repeats.
    EXPECT_EQ(toFrameNumbers(mix(10)), (Signal{1, 2, 3, 4, 5, 3, 4, 5, 3, 4}));
    ASSERT_EQ(open(marked, kModeLoopOff), kOk);
    play();
    EXPECT_EQ(toFrameNumbers(mix(10)), (Signal{1, 2, 3, 4, 5, 6, 7, 8, 0, 0})) << "its creator wants it once";

    // Somebody has cut off what was marked.
    ASSERT_EQ(open(MakeWav(vexil::MakeRamp(2), MakeRiffChunk("smpl", BytesOf(sampler)))), kOk);
    play();
    // The loop of 2 to 4 lies behind the two frames that are left, so the whole sound loops
    // instead.
    EXPECT_EQ(toFrameNumbers(mix(5)), (Signal{1, 2, 1, 2, 1}));
}

TEST_F(CodecTest, FilesThatNoCodecCanReadAreRefused) {
    const std::string wav = MakeWav(tone);
    const std::string adpcm = encodeWav("-e ima-adpcm");
    // Most cases spoil one thing in a file that is otherwise valid. The first 36 bytes end just
    // before the data chunk; tag 3 means floats while the width stays 16 bits; and a block of 256
    // bytes holds 505 frames, so 506 do not fit.
    const std::pair<const char*, std::string> cases[] = {
        {"empty", ""},
        {"text", std::string(5000, 'a')},
        {"no data chunk", wav.substr(0, 36)},
        {"MPEG in RIFF", withField(wav.substr(0, 36) + MakeRiffChunk("data", encodeMp3()), 0, 0x55)},
        {"16-bit floats", withField(wav, 0, 3)},
        {"no channels", withField(wav, 2, 0)},
        {"no rate", withField(wav, 4, 0)},
        {"no block size", withField(adpcm, 12, 0)},
        {"no bits", withField(wav, 14, 0)},
        {"overfull blocks", withField(adpcm, 18, 506)},
        {"AIFF", convert(wav, "sox -t wav in -t aiff out")},
    };
    // The search is switched on so that stray MPEG frames could be found. Even the real ones
    // inside the RIFF file must not be taken up.
    for (const auto& [name, file] : cases) EXPECT_EQ(open(file, kModeMpegSearch), kUnsupportedFormat) << name;
}

TEST_F(CodecTest, DamagedFilesGiveAResultAndPlayToAnEnd) {
    std::string nestedLists;
    // Wraps the list again in each round, to a depth of 2000. A reader that called itself for
    // every level would need as much stack.
    for (int depth = 0; depth < 2000; ++depth) nestedLists = MakeRiffChunk("LIST", "adtl" + nestedLists);
    const std::string files[] = {MakeWav(tone, nestedLists), encodeWav("-b 24 -c 2"), encodeWav("-e ima-adpcm -c 2"),
                                 encodeMp3()};

    // A fixed seed yields the same damage in each run, so a failing round can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 1200; ++round) {
        std::string file = files[round % std::size(files)];
        // The changes fall within the first 80 bytes, where the headers are; damage to samples
        // would seldom alter how a file is parsed.
        for (int i = 0; i < 3; ++i) file[random() % 80] = static_cast<char>(random());
        if (round % 5 == 0) file.resize(random() % file.size());

        // Four files, three modes and cutting in every fifth round share no factor, so 60 rounds
        // go through all combinations and 1200 do it twenty times.
        const CHIME_MODE mode = std::array{kModeSample, kModeCompressedSample, kModeStream}[round % 3];
        Channel channel;
        // Refusing a damaged file is a good result. The order matters: `sound` may be empty unless
        // open succeeded.
        if (open(file, mode | kModeLoopOff | kModeMpegSearch) != kOk || system.playSound(*sound, false, channel) != kOk)
            continue;
        channel.setPosition(random() % tone.size(), kTimeFrames);
        // At 1 MHz against an output of 44100 Hz, the 16384 frames mixed below cover about 371000
        // of the sound, well past the 30000 of the tone, so playing must have ended.
        channel.setFrequency(1e6f);
        // This also catches a value that is no number, since it compares false with everything.
        EXPECT_LE(vexil::GetRms(mix(16384)), 1);
        ASSERT_FALSE(channel.isPlaying()) << round;
    }

    // Two songs in one file: the frames of the second promise more than they decode to at the rate of the first.
    const std::string joined = encodeMp3() + convert(MakeWav(tone), "lame --quiet --resample 48 in out");
    ASSERT_EQ(open(joined, kModeStream), kOk);
    // A stream is not decoded when it is opened, so this length rests on what the frames promise.
    // A frame of 1152 at 48000 Hz comes to about 1058 at 44100 Hz, which the decoded sample below
    // shows.
    const uint32_t promised = sound->getLength(kTimeFrames);
    ASSERT_EQ(open(joined, kModeSample), kOk);
    EXPECT_LT(sound->getLength(kTimeFrames), promised);
}

TEST_F(CodecTest, ChunksEndWithTheirListOrFileWhateverSizeTheyClaim) {
    // If the inner lists reached to the end of the file, each would be walked again for all before it.
    const std::string list = MakeRiffChunk("LIST", "adtlLIST" + BytesOf(INT32_MAX) + "adtl");
    std::string lists;
    // With 5000 lists, walking the remainder for each would take about 12.5 million steps.
    for (int i = 0; i < 5000; ++i) lists += list;
    EXPECT_EQ(open(MakeWav(tone, lists)), kOk);

    // A file from a pipe does not know its length, and one that a recorder was writing when it crashed has that of its
    // beginning.
    constexpr size_t kRiffSize = 4;
    constexpr size_t kDataSize = 40;
    // The first pair has the true RIFF size, 36 bytes of headers and 60000 of samples, with an
    // open-ended data size. The others claim no data at all, and the length must then come from
    // where the file ends.
    for (const auto& [riffSize, dataSize] : {std::pair{60036u, UINT32_MAX}, {0, 0}, {8, 0}, {36, 0}}) {
        std::string unfinished = MakeWav(tone);
        unfinished.replace(kRiffSize, sizeof riffSize, BytesOf(riffSize));
        unfinished.replace(kDataSize, sizeof dataSize, BytesOf(dataSize));
        ASSERT_EQ(open(unfinished, kModeStream), kOk) << riffSize;
        EXPECT_EQ(sound->getLength(kTimeFrames), tone.size()) << riffSize;
    }
}

TEST_F(CodecTest, ARegisteredCodecIsAskedFirstAndItsTagsReachTheSound) {
    struct TaggingCodec final : RawCodec {
        using RawCodec::RawCodec;
        CHIME_RESULT open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO&) override {
            addTag({Tag::Kind::kCodec, "Number of channels", 4});
            // As raw 8-bit sound any bytes are acceptable, so this codec opens the WAV before the
            // built-in one is asked.
            return RawCodec::open(mode, {.channels = 1, .defaultFrequency = 8000, .format = CHIME_SOUND_FORMAT::kPcm8});
        }
    };
    system.registerCodec({.type = SoundType::kMod, .defaultAsStream = true, .create = Codec::create<TaggingCodec>});

    ASSERT_EQ(open(MakeWav(tone)), kOk);
    // Nobody asked for a stream; the mode comes from defaultAsStream.
    EXPECT_TRUE(sound->getMode() & kModeStream);
    ASSERT_EQ(sound->getTags().size(), 1u);
    EXPECT_EQ(std::get<int32_t>(sound->getTags()[0].data), 4);
    ASSERT_EQ(open(MakeWav(tone), kModeIgnoreTags), kOk);
    EXPECT_THAT(sound->getTags(), testing::IsEmpty());
    // A suggested type goes past the registered codec, which is of another type.
    ASSERT_EQ(open(MakeWav(tone), 0, {.suggestedType = SoundType::kWav}), kOk);
    EXPECT_EQ(sound->getType(), SoundType::kWav);

    // A caller that has not asked for a stream may let go of the bytes.
    std::string bytes = MakeWav(tone);
    const CHIME_CREATESOUNDEXINFO info{.length = static_cast<uint32_t>(bytes.size())};
    ASSERT_EQ(system.createSound(bytes.data(), kModeMemory, info, sound), kOk);
    std::ranges::fill(bytes, '\0');
    play();
    // The registered codec streams this too, so it must hold bytes of its own. At 8000 Hz, 100
    // output frames use about 18 of them.
    EXPECT_GT(vexil::GetPeak(mix(100)), 0.1f);
}

TEST_F(CodecTest, MpegKeepsItsPitchAndLengthAndSeeksToTheFrame) {
    // Songs from a shop begin with the picture of their cover, here one of 96 KB.
    const std::string tag = std::string("ID3\3\0\0\0\6\0\0", 10) + std::string(6 << 14, 'x');
    // The size in the tag has 7 bits to a byte, so 0, 6, 0, 0 means 6 << 14 = 98304 bytes to skip
    // before the first frame.
    const std::string file = tag + encodeMp3();
    for (const CHIME_MODE mode : {kModeSample, kModeStream}) {
        ASSERT_EQ(open(file, mode, {.suggestedType = SoundType::kAudioQueue}), kOk);
        EXPECT_EQ(sound->getType(), SoundType::kAudioQueue);
        // MPEG frames hold 1152 samples and 30000 is no multiple of that, so the encoder's delay
        // and padding must have been cut off.
        EXPECT_EQ(sound->getLength(kTimeFrames), tone.size());
        play();
        EXPECT_THAT(mix(tone.size()), Pointwise(FloatNear(0.05f), tone));
        EXPECT_NEAR(vexil::GetFrequency(heard.left), 440, 0.5f);

        // The seek is compared with the sound's own playback and not with the tone, so coding loss
        // cancels out and the tolerance can be much tighter.
        const Signal tail(heard.left.begin() + 20001, heard.left.end());
        play().setPosition(20001, kTimeFrames);
        EXPECT_THAT(withoutFade(mix(tail.size())), Pointwise(FloatNear(1e-4f), withoutFade(tail)));
    }
}

TEST_F(CodecTest, AnMpegSongPlaysOnBehindItsDamage) {
    std::string file = encodeMp3();
    std::fill_n(file.begin() + 3000, 2000, '\0');
    for (const CHIME_MODE mode : {kModeSample, kModeStream}) {
        ASSERT_EQ(open(file, mode), kOk);
        // At 128 kbit/s a frame takes about 418 bytes, so 2000 damaged bytes touch at most six
        // frames.
        EXPECT_GT(sound->getLength(kTimeFrames), tone.size() - 6 * 1152);
        // The damage ends at byte 5000, about twelve frames or 13800 samples in, so this position
        // lies behind it.
        play().setPosition(15000, kTimeFrames);
        EXPECT_NEAR(vexil::GetFrequency(withoutFade(mix(8000))), 440, 1);
    }
}

TEST_F(CodecTest, ASeekAmongLeanMpegFramesFindsTheBitsThatTheyBorrow) {
    // Quiet sound at a low quality leaves frames so small that their data may begin in earlier
    // ones. Decoding from the target frame alone would lack those bits.
    const std::string lean =
        convert(MakeWav(vexil::MakeSine(440, 60000, 0.01f)), "lame --quiet --resample 22.05 -V 9 in out");
    ASSERT_EQ(open(lean, kModeStream), kOk);
    play();
    const Signal whole = mix(60000);
    for (const uint32_t frame : {10000, 12345, 20000}) {
        play().setPosition(frame, kTimeFrames);
        // The song has 22050 Hz and the output 44100, so frame 10000 is heard at 20000.
        const std::span rest = std::span(whole).subspan(2 * frame + kFadeFrames, 2000);
        EXPECT_THAT(withoutFade(mix(kFadeFrames + rest.size())), Pointwise(FloatNear(1e-3f), rest)) << frame;
    }
}

TEST_F(CodecTest, TheHostDecoderReadsInPortionsAndLeavesOddFilesToTheMpegCodec) {
    const std::string bytes = encodeMp3();
    const std::unique_ptr file = File::openMemory(bytes.data(), bytes.size(), false);
    AudioQueueCodec codec(*file);
    ASSERT_EQ(codec.open(0, {}), kOk);
    std::vector<char> buffer(100000);
    uint32_t size = 0;
    while (codec.read(buffer.data(), buffer.size(), size) == kOk) EXPECT_LE(size, 16384u);
    // The end is reported again when a read is repeated after it.
    EXPECT_EQ(codec.read(buffer.data(), buffer.size(), size), kEndOfFile);

    CHIME_CREATESOUNDEXINFO info{.suggestedType = SoundType::kAudioQueue};
    EXPECT_EQ(open("some junk" + bytes, 0, info), kUnsupportedFormat);
    // With the search allowed, the suggestion of the host decoder gives way to the codec that can
    // skip the junk.
    ASSERT_EQ(open("some junk" + bytes, kModeMpegSearch, info), kOk);
    EXPECT_EQ(sound->getType(), SoundType::kMpeg);
    info.decoderPolicy = DecoderPolicy::kHardwareOnly;
    EXPECT_EQ(open(bytes, 0, info), kNeedsHardware);
}

TEST_F(CodecTest, RawAndUserSoundsTakeTheirFormatFromTheirCreator) {
    const int16_t frames[] = {1, -1, 2, -2};
    CHIME_CREATESOUNDEXINFO info{.length = 4000, .channels = 2, .defaultFrequency = 44100};
    EXPECT_EQ(system.createSound(nullptr, kModeUser, info, sound), kUnsupportedFormat);
    info.format = CHIME_SOUND_FORMAT::kPcm16;

    ASSERT_EQ(open(BytesOf(frames), kModeRaw, info), kOk);
    play();
    EXPECT_EQ(toFrameNumbers(mix(3)), (Signal{1, 2, 0}));
    ASSERT_EQ(open(BytesOf(frames), kModeRaw | kModeStream | kModeLoop, info), kOk);
    play();
    // Two frames are far less than a stream's buffer, so filling it has to wrap around many times.
    EXPECT_EQ(toFrameNumbers(mix(5)), (Signal{1, 2, 1, 2, 1}));

    // A value that is no number would stay in every filter that it reached.
    ASSERT_EQ(open(BytesOf(std::array{NAN, 0.5f}), kModeRaw,
                   {.channels = 1, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcmFloat}),
              kOk);
    play();
    EXPECT_EQ(mix(2), (Signal{0, 0.5f}));
    // The next sound is made without open(), which would have let this one fade out first.
    sound.reset();
    mix(kFadeFrames);

    ASSERT_EQ(system.createSound(nullptr, kModeUser | kModeOpenOnly, info, sound), kOk);
    EXPECT_EQ(sound->getLength(kTimeFrames), 1000u);
    auto& sample = static_cast<Sample&>(*sound);
    std::span<uint8_t> bytes;
    // Byte 4 is the start of the second frame, so the first stays silent and the right side hears
    // 0, -1, -2, 0.
    ASSERT_EQ(sample.lock(4, sizeof frames, bytes), kOk);
    std::memcpy(bytes.data(), frames, bytes.size());
    EXPECT_EQ(sample.lock(0, 1, bytes), kAlreadyLocked);
    sample.unlock();
    play();
    mix(4);
    EXPECT_EQ(toFrameNumbers(heard.right), (Signal{0, -1, -2, 0}));
}

TEST_F(CodecTest, OnlyARunOfFramesIsTakenForMpeg) {
    std::mt19937 random(2);
    for (int round = 0; round < 40; ++round) {
        std::string noise(30000, 0);
        // Even rounds draw from -8 to 8, like quiet samples. There 0xFF is often followed by a
        // byte with its top bits set, about 830 times in 30000 bytes, and each looks like the
        // start of an MPEG frame.
        for (char& byte : noise) byte = static_cast<char>(round % 2 ? random() : random() % 17 - 8);
        EXPECT_EQ(open(noise, kModeMpegSearch), kUnsupportedFormat) << round;
    }
    const std::string late = std::string(999, 'x') + encodeMp3();
    EXPECT_EQ(open(late, kModeMpegSearch), kOk);
    EXPECT_EQ(open(late, kModeMpegSearch, {.suggestedType = SoundType::kMod}), kUnsupportedFormat);
    // A click has few.
    EXPECT_EQ(open(convert(MakeWav(vexil::MakeSine(440, 1000)), "lame --quiet in out")), kOk);
}

TEST_F(CodecTest, AUserSampleIsFilledOnceByItsCreatorWhoMayRefuse) {
    CHIME_CREATESOUNDEXINFO info{
        .length = 6, .channels = 1, .defaultFrequency = 44100, .format = CHIME_SOUND_FORMAT::kPcm16};
    // The creator's refusal comes back unchanged as the result of createSound.
    info.pcmRead = [](Sound&, void*, uint32_t) { return kInvalidFloat; };
    EXPECT_EQ(system.createSound(nullptr, kModeUser, info, sound), kInvalidFloat);

    info.pcmRead = [](Sound&, void* buffer, uint32_t bytes) {
        // The 6 bytes are asked for as 3 frames of 16 bits, so the fourth frame heard is silence.
        std::fill_n(static_cast<int16_t*>(buffer), bytes / 2, 7);
        return kOk;
    };
    ASSERT_EQ(system.createSound(nullptr, kModeUser, info, sound), kOk);
    play();
    EXPECT_EQ(toFrameNumbers(mix(4)), (Signal{7, 7, 7, 0}));
}

TEST_F(CodecTest, FileCallbacksAreAskedForWholeBlocks) {
    struct UserFile {
        std::string bytes;
        size_t position = 0;
        int reads = 0;
    };
    CHIME_CREATESOUNDEXINFO info;
    // The name is passed through as it is, so it can carry a pointer to the UserFile, which then
    // serves as the handle.
    info.file.open = [](const void* name, uint32_t& size, void*& handle, void*&) {
        handle = const_cast<void*>(name);
        size = static_cast<uint32_t>(static_cast<UserFile*>(handle)->bytes.size());
        return kOk;
    };
    info.file.read = [](void* handle, void* buffer, uint32_t size, uint32_t& bytesRead, void*) {
        auto& file = *static_cast<UserFile*>(handle);
        bytesRead = static_cast<uint32_t>(file.bytes.copy(static_cast<char*>(buffer), size, file.position));
        file.position += bytesRead;
        ++file.reads;
        return kOk;
    };
    info.file.seek = [](void* handle, uint32_t position, void*) {
        static_cast<UserFile*>(handle)->position = position;
        return kOk;
    };
    system.setStreamBufferSize(4096);
    UserFile file{encodeMp3()};
    ASSERT_EQ(system.createSound(&file, kModeStream, info, sound), kOk);
    play();
    EXPECT_THAT(mix(tone.size()), Pointwise(FloatNear(0.05f), tone));
    // The song has some 11 KB, hence three blocks of 4096. Reading frame by frame would take more
    // than twenty calls.
    EXPECT_LT(file.reads, 20) << "three blocks, a few times over";
}

TEST_F(CodecTest, AFileThatCannotSeekIsReadPastChunksOfNoInterest) {
    const std::string wav = MakeWav(vexil::MakeRamp(3));
    const size_t data = wav.find("data");
    std::string rest = wav.substr(0, data) + MakeRiffChunk("odd ", std::string(3001, 'x')) + wav.substr(data);
    // The RIFF size must grow with the inserted chunk, or the data would lie outside the file's
    // stated end. It leaves out the first 8 bytes.
    rest.replace(4, 4, BytesOf(static_cast<uint32_t>(rest.size() - 8)));

    // Naming the type spares the other codecs a look at bytes that could not be read again.
    CHIME_CREATESOUNDEXINFO info{.suggestedType = SoundType::kWav};
    info.file.open = [](const void* name, uint32_t& size, void*& handle, void*&) {
        handle = const_cast<void*>(name);
        size = static_cast<uint32_t>(static_cast<std::string*>(handle)->size());
        return kOk;
    };
    info.file.read = [](void* handle, void* buffer, uint32_t size, uint32_t& bytesRead, void*) {
        std::string& bytes = *static_cast<std::string*>(handle);
        // In portions, as a socket or an archive does.
        bytesRead = static_cast<uint32_t>(bytes.copy(static_cast<char*>(buffer), std::min(size, 5u)));
        // What was read is gone for good, so a codec that tried to go back would lose its place.
        bytes.erase(0, bytesRead);
        return bytesRead > 0 ? kOk : kEndOfFile;
    };
    info.file.close = [](void* handle, void*) {
        *static_cast<std::string*>(handle) = "closed";
        return kOk;
    };
    ASSERT_EQ(system.createSound(&rest, 0, info, sound), kOk);
    // A sample is loaded in full by createSound, so the file is already closed before anything
    // plays.
    EXPECT_EQ(rest, "closed");
    play();
    EXPECT_EQ(toFrameNumbers(mix(4)), (Signal{1, 2, 3, 0}));
}

}  // namespace
}  // namespace Chime
