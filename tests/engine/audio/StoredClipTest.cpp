/*
 * Tests audio objects by their serialized bytes: clips read from data files, a manager with
 * altered settings, and the stored fields of a filter and a reverb zone. Load builds a clip's
 * bytes by hand, writes them to a file and reads them back through a PersistentManager. The
 * manager is changed by writing it to a vector, patching bytes at known offsets, reading it back
 * and then awakening it. What is heard is judged from the samples that Listen records.
 */
#include <cstring>

#include "engine/assets/PersistentManager.h"
#include "engine/assets/TransferUtility.h"
#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/engine/audio/AudioTest.h"
#include "tools/writer/SerializedFileWriter.h"

namespace vexil {
namespace {

/// Clips that are read from a data file.
class StoredClipTest : public AudioTest {
protected:
    /// `data` is what follows the settings: the file, or its size and offset in the streaming image.
    AudioClip& Load(const std::string& name, AudioClip::LoadKind loadKind, const std::string& data,
                    Chime::SoundType type = Chime::SoundType::kWav) {
        // The bytes follow the order in which a clip is read: name, sample format, sound type,
        // flags, load kind. The zero stands where the name goes.
        const int32_t noName = 0;
        const int32_t flags = 0;
        const std::string object = BytesOf(noName) + BytesOf(CHIME_SOUND_FORMAT::kPcm16) + BytesOf(type) +
                                   BytesOf(flags) + BytesOf(loadKind) + data;
        SerializedFileWriter writer;
        writer.AddObject(1, ClassID::kAudioClip, {object.begin(), object.end()});
        const std::vector<uint8_t> bytes = writer.ToBytes();
        const std::string path = folder.Write(name, std::string(bytes.begin(), bytes.end()));
        return *PPtr<AudioClip>(m_Persistent.GetInstanceIDFromPathAndFileID(path, 1)).Dereference();
    }

    TemporaryFolder folder;

private:
    PersistentManager m_Persistent;
};

/// Awakens the manager with another default speaker mode.
void ChangeSpeakerMode(Chime::SpeakerMode mode) {
    // Volume, speed of sound and Doppler factor come first, four bytes each, so the mode is at
    // byte 12.
    constexpr size_t kOffset = 3 * sizeof(float);
    std::vector<uint8_t> bytes;
    WriteObjectToVector(GetAudioManager(), bytes);
    std::memcpy(&bytes[kOffset], &mode, sizeof mode);
    ReadObjectFromVector(GetAudioManager(), bytes);
    GetAudioManager().AwakeAfterLoad(AwakeMode::kDefault);
}

TEST_F(StoredClipTest, PlaysFromItsFileOrItsImageAndAgainAfterARestart) {
    using enum AudioClip::LoadKind;
    const Signal ramp = MakeRamp(3000);
    const std::string file = MakeWav(ramp);
    const std::string size = BytesOf(static_cast<int32_t>(file.size()));
    // The image is found by the data file's name, so "streamed" has one and "imageless" has none.
    // Its sound starts at byte 6, after "before", and the text behind it must not be played.
    folder.Write("streamed.streamingResourceImage", "before" + file + "after");
    AudioClip& song = Load("song", kCompressedInMemory, size + file, Chime::SoundType::kUnknown);
    const std::pair<AudioClip&, bool> cases[] = {
        {song, true},
        {Load("whole", kDecompressOnLoad, size + file), false},
        {Load("streamed", kStreamFromFile, size + BytesOf(6)), true},
        {Load("imageless", kStreamFromFile, size + file), false},
    };

    for (const Chime::SpeakerMode speakers : {Chime::SpeakerMode::kStereo, Chime::SpeakerMode::kMono}) {
        ChangeSpeakerMode(speakers);
        ASSERT_EQ(GetAudioManager().GetSystem().getSpeakerMode(), speakers);
        for (const auto& [clip, isStream] : cases) {
            EXPECT_EQ((clip.GetMode() & Chime::kModeStream) != 0, isStream);
            EXPECT_EQ(clip.HasAudioData(), &clip == &song) << "else the samples suffice, and the file has it, too";
            AddSource(clip).Play();
            // Four frames give 3528 samples, enough for the 3000 of the ramp; three would give
            // only 2646. Cutting off the silence behind it allows an exact comparison.
            Listen(4);
            heard.left.resize(FindEnd(heard.left));
            EXPECT_EQ(heard.left, ramp);
        }
    }
    EXPECT_EQ(engine.log.Text(), "");
    for (const auto& [clip, isStream] : cases) Object::DeleteObject(&clip);
}

TEST_F(StoredClipTest, TheProjectsSettingsHoldForAllSources) {
    std::vector<uint8_t> bytes;
    WriteObjectToVector(GetAudioManager(), bytes);
    // The volume, the speed of sound, the Doppler factor, the speaker mode and the rolloff scale.
    for (const auto& [field, value] : {std::pair{0, 0.5f}, {2, 2}, {4, 2}}) std::memcpy(&bytes[4 * field], &value, 4);
    ReadObjectFromVector(GetAudioManager(), bytes);
    GetAudioManager().AwakeAfterLoad(AwakeMode::kLoaded);

    AudioSource& source = AddSource(CreateClip(MakeWav(MakeSine(441, kTestSampleRate)), {.is3D = true}), {0, 0, 4});
    source.Play();
    Listen(10);
    // The first factor is the volume. The 7 is 1 + 2 * (4 - 1), from a rolloff scale of 2 and a
    // distance of 4.
    EXPECT_NEAR(GetPeak(heard.left), 0.5f * 0.5f / 7, 1e-4f);
    for (const int frame : {1, 2, 3}) {
        // A frame lasts 0.02 seconds, so the listener nears the source at 17 units a second. With
        // a speed of sound of about 340 and a Doppler factor of 2, the pitch rises by 2 * 17 /
        // 340, a tenth.
        listener.FindComponent<Transform>()->SetPosition({0, 0, 0.02f * 17 * frame});
        Listen();
    }
    EXPECT_NEAR(GetFrequency(heard.left), 441 * 1.1f, 2);
}

TEST_F(StoredClipTest, AOneShotKeepsItsClipForAsLongAsItPlays) {
    AudioClip& clip = CreateClip(MakeWav(Signal(3 * kFrameLength, 0.25f)));
    const PPtr<AudioClip> jingle = &clip;
    engine.Spawn<AudioSource>().PlayOneShot(clip);
    Listen();
    GarbageCollectSharedAssets();
    EXPECT_EQ(Listen().back(), 0.25f);
    // With these, five frames have run, two more than the clip lasts, so playing no longer holds
    // it. A PPtr alone doesn't keep it loaded.
    Listen(3);
    GarbageCollectSharedAssets();
    EXPECT_FALSE(jingle.GetIfLoaded());
}

TEST_F(StoredClipTest, AFailedStartLeavesTheGameRunningInSilence) {
    AudioSource& source =
        AddSource(CreateClip(steady, {.loadKind = AudioClip::LoadKind::kCompressedInMemory, .is3D = false}));
    std::vector<uint8_t> bytes;
    WriteObjectToVector(GetAudioManager(), bytes);
    const int32_t hugeBlock = 1 << 20;
    std::memcpy(&bytes[bytes.size() - sizeof hugeBlock], &hugeBlock, sizeof hugeBlock);
    ReadObjectFromVector(GetAudioManager(), bytes);
    // The block size just read is part of what this call writes out and reads back, so the
    // awakening inside it meets both the new mode and the huge block.
    ChangeSpeakerMode(Chime::SpeakerMode::kMono);
    EXPECT_TRUE(engine.log.Contains("Chime failed to set DSP Buffer size ... "));

    source.Play();
    source.PlayOneShot(*source.GetAudioClip(), 1);
    engine.RunFrames(2);
    EXPECT_FALSE(source.IsPlaying());
}

TEST_F(StoredClipTest, FilterAndZoneKeepTheirSettingsWhereFilesHaveThem) {
    const auto expectStored = [](Component& component, const std::string& fields) {
        std::vector<uint8_t> bytes;
        WriteObjectToVector(component, bytes);
        // After the game object and the enabled flag.
        EXPECT_EQ(std::string(bytes.begin(), bytes.end()).find(fields), 12u);
    };
    AudioLowPassFilter& filter = CreateObject<AudioLowPassFilter>();
    filter.Reset();
    expectStored(filter, BytesOf(5000.0f) + BytesOf(1.0f));
    AudioReverbZone& zone = CreateObject<AudioReverbZone>();
    zone.Reset();
    expectStored(zone, BytesOf(10.0f) + BytesOf(15.0f) + BytesOf(1));
}

TEST_F(StoredClipTest, FiltersAndReverbZonesActAgainAfterARestart) {
    AddComponent<AudioLowPassFilter>(*listener.GetGameObject())->SetCutoffFrequency(200);
    engine.Spawn<AudioReverbZone>();
    for (const Chime::SpeakerMode speakers : {Chime::SpeakerMode::kStereo, Chime::SpeakerMode::kMono}) {
        ChangeSpeakerMode(speakers);
        Listen();
        // The clip is a single sample, so the ten frames after the first two can hold only what
        // the effects leave of it.
        AddSource(CreateClip(MakeWav({0.9f}), {.is3D = true})).Play();
        EXPECT_LT(std::ranges::max(Listen(2)), 0.1f) << "the click is dulled";
        EXPECT_GT(GetRms(Listen(10)), 1e-6f) << "and has a tail";
    }
    EXPECT_EQ(engine.log.Text(), "");
}

}  // namespace
}  // namespace vexil
