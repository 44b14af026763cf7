/*
 * Tests the files behind preferences and social records: when they are saved, and what is left of
 * them after damage, a full disk, unreadable files or a killed process. A fixture opens a store in
 * a temporary folder, and results are read back through a second store, so that they come from the
 * disk and not from memory. The last tests cover the archive format and the reading of truth
 * values.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <filesystem>

#include "base/Clock.h"
#include "platform/social/SocialRecords.h"
#include "platform/storage/LeadingNumber.h"
#include "platform/storage/PreferenceStore.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"

namespace vexil {
namespace {

// The order of the members matters: the path is made from the folder, and the store goes before
// the folder that holds its file.
class StorageTest : public testing::Test {
protected:
    StorageTest() { m_Store.Open(m_Path); }

    // Opens the file anew each time, so a change that is only in memory is not seen.
    std::optional<StoredValue> ReadSaved(const std::string& key) const {
        PreferenceStore fresh;
        fresh.Open(m_Path);
        return fresh.Find(key) ? std::optional(*fresh.Find(key)) : std::nullopt;
    }

    CapturedLog m_Log;
    TemporaryFolder m_Folder;
    std::string m_Path = m_Folder / "store";
    PreferenceStore m_Store;
};

TEST_F(StorageTest, PreferencesSaveThemselvesSoonAndKeepTheirKinds) {
    ManualClock clock;
    // One value of each of three kinds, whose index also names its key. The text has a zero byte
    // inside, so its length is given; without it, the text would end after "a".
    const ValueList values = {-7, 0.1f, std::string("a\0b", 3)};
    for (const StoredValue& value : values) m_Store.Set("key" + std::to_string(value.index()), value);
    m_Store.SaveIfDue();
    EXPECT_FALSE(IsFileCreated(m_Path));

    // A game that counts its seconds changes something all the time.
    clock.Advance(PreferenceStore::kSaveDelay / 2);
    // This second change must not restart the delay, or a steady stream of changes would put off
    // saving for ever. The file is due a full delay after the first change.
    m_Store.Set("seconds", 1);
    clock.Advance(PreferenceStore::kSaveDelay / 2);
    m_Store.SaveIfDue();
    for (const StoredValue& value : values) EXPECT_EQ(ReadSaved("key" + std::to_string(value.index())), value);

    m_Store.Set("seconds", 2);
    m_Store.SaveIfDue();
    EXPECT_EQ(ReadSaved("seconds"), StoredValue(1)) << "else it would write to the disk in every frame";

    m_Store.Remove("key0");
    // A removal counts as a change too and reaches the disk after the delay.
    clock.Advance(PreferenceStore::kSaveDelay);
    m_Store.SaveIfDue();
    EXPECT_FALSE(ReadSaved("key0"));
}

TEST_F(StorageTest, ADamagedFileIsSetAsideAndAFailedWriteIsReported) {
    // The second damaged file gets a name of its own, so that it does not replace the first.
    for (const char* aside : {"store.damaged", "store.damaged2"}) {
        m_Folder.Write("store", "VXVL, but cut short");
        m_Store.Open(m_Path);
        EXPECT_EQ(GetFileLength(m_Folder / aside), 19u);
    }
    EXPECT_EQ(m_Log.Count("is damaged"), 2);

    PreferenceStore homeless;
    homeless.Open(m_Folder / "no such folder/store");
    homeless.Set("key", 1);
    EXPECT_FALSE(homeless.Sync());

    // On a full disk, the old file stays, and half of the new one takes no room.
    m_Store.Set("key", 1);
    m_Store.Sync();
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered, to 1000 bytes per file, so it can be raised again below.
    const rlimit noMoreRoom{1000, limit.rlim_max};
    // By default this signal ends the process; when it is ignored, the write fails with an error
    // instead.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &noMoreRoom);
    m_Store.Set("text", std::string(10'000, 'x'));
    EXPECT_FALSE(m_Store.Sync());
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_TRUE(m_Log.Contains("Could not write"));
    EXPECT_EQ(ReadSaved("key"), StoredValue(1));
    const std::filesystem::directory_iterator files(m_Folder.Path());
    // The store and the two damaged files: nothing of the failed write stays behind.
    EXPECT_EQ(std::distance(begin(files), end(files)), 3);
}

TEST_F(StorageTest, AFileThatCannotBeReadIsNeitherMovedNorOverwritten) {
    m_Store.Set("score", 85);
    m_Store.Sync();

    rlimit limit;
    getrlimit(RLIMIT_NOFILE, &limit);
    // With a limit of 0 no new descriptor can be had, so opening fails although the file exists.
    // This must not pass for a missing file.
    const rlimit noMoreFiles{0, limit.rlim_max};
    PreferenceStore unlucky;
    setrlimit(RLIMIT_NOFILE, &noMoreFiles);
    unlucky.Open(m_Path);
    setrlimit(RLIMIT_NOFILE, &limit);

    unlucky.Set("volume", 1);
    // The store never learned what the file holds, so saving must not put its single value in
    // place of the score.
    unlucky.Sync();
    EXPECT_EQ(ReadSaved("score"), StoredValue(85));
    EXPECT_FALSE(m_Log.Contains("damaged"));
}

TEST_F(StorageTest, AFailingDiskDoesNotMakeAFileLookEmptyAndDamaged) {
    // This file opens, has no length, and answers a read with an I/O error.
    const std::string path = m_Path + "-on-a-bad-disk";
    std::filesystem::create_symlink("/proc/self/mem", path);
    PreferenceStore unlucky;
    unlucky.Open(path);
    EXPECT_TRUE(m_Log.Contains("cannot be read"));
    // The link is still in its place, so the file was not set aside as damaged.
    EXPECT_TRUE(std::filesystem::is_symlink(path));
}

TEST_F(StorageTest, ALinkIsWrittenThroughAndStays) {
    const std::string link = m_Folder / "link";
    std::filesystem::create_directory(m_Folder / "elsewhere");
    // A relative target is looked up from the link's own folder. It does not exist yet, so the
    // first round creates it and the second replaces it.
    std::filesystem::create_symlink("elsewhere/store", link);
    m_Store.Open(link);
    for (const int score : {85, 86}) {
        m_Store.Set("score", score);
        EXPECT_TRUE(m_Store.Sync());
        EXPECT_TRUE(std::filesystem::is_symlink(link));
        // From here on `ReadSaved` opens the target itself and not the link.
        m_Path = m_Folder / "elsewhere/store";
        EXPECT_EQ(ReadSaved("score"), StoredValue(score));
    }
}

TEST_F(StorageTest, UnchangedRecordsAreNotWrittenAgain) {
    SocialRecords records;
    records.Open(m_Path);
    records.achievements["77"] = 100;
    records.Save();
    // With the file gone, a second save would show by creating it again.
    DeleteFileOrDirectory(m_Path);
    EXPECT_TRUE(records.Save());
    EXPECT_FALSE(IsFileCreated(m_Path));
}

TEST_F(StorageTest, AKillDuringAWriteLeavesAWholeStore) {
    // A text of 1 MiB makes each write long enough for a kill to fall into it.
    m_Store.Set("text", std::string(1 << 20, 'x'));
    m_Store.Sync();
    for (int attempt = 1; attempt <= 8; ++attempt) {
        const pid_t writer = fork();
        // In the child this loop runs until the kill; in the parent it ends at once, as `writer`
        // is not 0 there.
        for (int count = 0; writer == 0; ++count) {
            m_Store.Set("count", count);
            m_Store.Sync();
        }
        // The wait grows from 1.7 to 13.6 milliseconds, so the kills fall at different moments of
        // the writing.
        usleep(attempt * 1700);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        ASSERT_TRUE(ReadSaved("text") == *m_Store.Find("text"));
    }
}

TEST_F(StorageTest, SocialRecordsSurviveWithTheirBestScoresInOrder) {
    SocialRecords records;
    records.Open(m_Path);
    // The shift comes after the division, so scores 148 and 149 both become 74 << 32: a tie, and
    // more than 32 bits can hold.
    for (int64_t score = 0; score < 150; ++score) records.AddScore("55", {score / 2 << 32, std::to_string(score)});
    records.achievements["77"] = 12.5f;
    ASSERT_TRUE(records.Save());

    SocialRecords loaded;
    loaded.Open(m_Path);
    const std::vector<SocialRecords::Score>& scores = loaded.leaderboards["55"];
    ASSERT_EQ(scores.size(), 100u);
    EXPECT_EQ(scores[0].score, int64_t{74} << 32);
    // The best 100 of 150 remain, and of equal scores the earlier comes first: 148, 149, 146, 147
    // and so on down to 50, 51.
    EXPECT_EQ(scores[0].displayText + scores[1].displayText + scores[99].displayText, "14814951");
    EXPECT_EQ(loaded.achievements["77"], 12.5f);
}

TEST(ValueList, AcceptsNoCutPaddedOrOverlongArchive) {
    const std::string archive = ArchiveValues({1, std::string("text"), 2.0f});
    // Each shorter piece must be refused, the empty one included.
    for (size_t length = 0; length < archive.size(); ++length) EXPECT_FALSE(UnarchiveValues(archive.substr(0, length)));
    EXPECT_FALSE(UnarchiveValues(archive + 'x'));

    // The top byte of the count, a kind, and the top byte of the text's length.
    for (const size_t offset : {7, 8, 17}) {
        std::string forged = archive;
        // This makes a count or length enormous, or a kind unknown; all three must be refused.
        forged[offset] = '\xFF';
        EXPECT_FALSE(UnarchiveValues(forged)) << offset;
    }
}

TEST(LeadingNumber, ReadsTruthValuesAsScriptsWriteThem) {
    for (const char* text : {"True", "1", " -007", "yes"}) EXPECT_TRUE(ParseLeadingBool(text)) << text;
    // Only the leading whole number counts, so "0.5" reads as 0, and "x1" does not begin with a
    // number.
    for (const char* text : {"False", "0", "", "0.5", "x1"}) EXPECT_FALSE(ParseLeadingBool(text)) << text;
}

}  // namespace
}  // namespace vexil
