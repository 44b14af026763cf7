/*
 * Exercises File and the file system functions on real files in a temporary folder. The fixture
 * makes that folder the current directory, so relative paths in the tests resolve there, and it
 * captures the console, so a failure can be checked by its message as well as by its return value.
 */
#include "base/File.h"

#include <gmock/gmock.h>

#include "base/FileSystem.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"

namespace vexil {
namespace {

class Files : public testing::Test {
protected:
    Files() { SetCurrentDirectory(folder.Path()); }

    TemporaryFolder folder;
    CapturedLog log;
};

TEST_F(Files, ReadsAndWritesMixAtAnyPosition) {
    folder.Write("data", "0123456789");
    File file;
    ASSERT_TRUE(file.Open("data", File::Mode::kReadWrite));
    char bytes[8] = {};
    EXPECT_EQ(file.Read(0, bytes, 2), 2u);
    // The write takes no position and lands where the read stopped, at offset 2, which gives
    // 01ab456789.
    EXPECT_TRUE(file.Write("ab", 2));
    // Six bytes remain from offset 4, so asking for 7 returns 6, and the untouched zero in
    // bytes[6] ends the string.
    EXPECT_EQ(file.Read(4, bytes, 7), 6u);
    EXPECT_STREQ(bytes, "456789");

    ASSERT_TRUE(file.Open("data", File::Mode::kAppend));
    EXPECT_TRUE(file.Write("!", 1) && file.Close());
    std::string text;
    EXPECT_TRUE(ReadStringFromFile(text, "data"));
    EXPECT_EQ(text, "01ab456789!");
    // The file now holds 11 bytes, so a read of exactly 12 fails.
    EXPECT_FALSE(ReadFromFile("data", std::string(12, ' ').data(), 12));
}

TEST_F(Files, FailuresAreReported) {
    File file;
    EXPECT_FALSE(file.Open("missing", File::Mode::kRead, File::kSilent));
    EXPECT_EQ(log.Text(), "");
    EXPECT_FALSE(file.Open("missing", File::Mode::kRead));
    EXPECT_TRUE(log.Contains("Failed to open file at path: missing"));
    EXPECT_FALSE(file.Write("x", 1));
    EXPECT_TRUE(log.Contains("Writing failed because the file was not opened"));

    // This device takes the byte into its buffer and fails only at the close.
    EXPECT_FALSE(WriteBytesToFile("x", 1, "/dev/full"));
}

TEST_F(Files, FoldersAreCreatedListedAndDeleted) {
    for (const char* name : {"CVS", ".hidden", "backup~", "a.TMP", "cvsroot", "tmp"}) {
        folder.Write(std::string("a/") + name, "");
    }
    std::set<std::string> contents;
    EXPECT_TRUE(GetFolderContentsAtPath("a", contents));
    EXPECT_THAT(contents, testing::ElementsAre("a/cvsroot", "a/tmp"));
    EXPECT_FALSE(GetFolderContentsAtPath("missing", contents));

    EXPECT_FALSE(CreateDirectory("a/tmp"));
    // The parent a/b does not exist yet, and this call makes one level at most.
    EXPECT_FALSE(CreateDirectory("a/b/c"));
    EXPECT_TRUE(CreateDirectoryRecursive("a/b/c"));
    EXPECT_FALSE(DeleteFileOrDirectory(""));
    EXPECT_TRUE(DeleteFileOrDirectory("a"));
    EXPECT_FALSE(IsDirectoryCreated("a"));
}

TEST_F(Files, ALockedFileKeepsItsFoldersInUse) {
    File file;
    ASSERT_TRUE(file.Open(folder.Write("a/b/lock", ""), File::Mode::kRead));
    EXPECT_FALSE(IsFileOrDirectoryInUse("a"));
    ASSERT_TRUE(file.Lock(File::LockMode::kShared, false));
    EXPECT_TRUE(IsFileOrDirectoryInUse("a"));
    // Started while the lock is held, cat waits for input and outlives the Close, so a lock kept
    // by an inherited descriptor would show below.
    std::FILE* browser = popen("cat", "w");  // The game opened it for a link, and it stays.
    file.Close();
    EXPECT_FALSE(IsFileOrDirectoryInUse("a"));
    pclose(browser);
}

}  // namespace
}  // namespace vexil
