/*
 * Turns relative paths into absolute ones under gBaseFolder, then queries, reads, writes, lists or
 * deletes what they name. Failures come back as false, 0 or an empty value rather than as
 * filesystem exceptions, which is why the std::filesystem calls take an error_code. The base
 * folder is shared without a lock, so SetCurrentDirectory has to run before any relative path is
 * used.
 */
#include "base/FileSystem.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "base/File.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

namespace fs = std::filesystem;

constexpr mode_t kFolderPermissions = 0755;

std::string gBaseFolder;

bool IsHiddenName(const std::string& name) {
    const std::string lower = ToLowerString(name);
    return lower.starts_with('.') || lower == "cvs" || lower.ends_with('~') || lower.ends_with(".tmp");
}

std::string FindExecutableFolder() {
    std::error_code error;
    // If the link cannot be read the result is empty, and GetAppBundlePath keeps it for the rest
    // of the run.
    return fs::read_symlink("/proc/self/exe", error).parent_path();
}

}  // namespace

const std::string& GetCurrentDirectory() {
    return gBaseFolder;
}

void SetCurrentDirectory(const std::string& path) {
    std::error_code error;
    // A relative argument is resolved against the process's own directory, not against the
    // previous base folder.
    gBaseFolder = fs::absolute(path, error);
}

bool IsAbsoluteFilePath(const std::string& path) {
    return path.starts_with('/');
}

std::string PathToAbsolutePath(const std::string& path) {
    return IsAbsoluteFilePath(path) ? path : AppendPathName(gBaseFolder, path);
}

const std::string& GetAppBundlePath() {
    static const std::string path = FindExecutableFolder();
    return path;
}

size_t GetFileLength(const std::string& path) {
    std::error_code error;
    const uintmax_t length = fs::file_size(PathToAbsolutePath(path), error);
    return error ? 0 : length;
}

bool ReadStringFromFile(std::string& text, const std::string& path) {
    text.clear();
    // On Linux fopen can open a folder for reading, so the regular-file check comes first.
    std::FILE* file = IsFileCreated(path) ? std::fopen(PathToAbsolutePath(path).c_str(), "rb") : nullptr;
    if (!file) return false;

    // Reads to the end rather than to a length: a file whose length cannot be had must not pass for an empty one.
    char block[BUFSIZ];
    while (const size_t count = std::fread(block, 1, sizeof(block), file)) text.append(block, count);
    // fread returns 0 both at the end and on a failure; ferror tells them apart, and must be asked
    // before fclose.
    const bool isWhole = !std::ferror(file);
    std::fclose(file);
    if (!isWhole) text.clear();
    return isWhole;
}

bool ReadFromFile(const std::string& path, void* destination, size_t count) {
    File file;
    return IsFileCreated(path) && file.Open(path, File::Mode::kRead, File::kSilent) &&
           file.Read(0, destination, count) == count;
}

bool WriteBytesToFile(const void* data, size_t count, const std::string& path) {
    File file;
    return file.Open(path, File::Mode::kWrite) && file.Write(data, count) && file.Close();
}

bool IsFileCreated(const std::string& path) {
    std::error_code error;
    return fs::is_regular_file(PathToAbsolutePath(path), error);
}

bool IsDirectoryCreated(const std::string& path) {
    std::error_code error;
    return fs::is_directory(PathToAbsolutePath(path), error);
}

bool CreateDirectory(const std::string& path) {
    // mkdir also fails when the folder is already there, which still counts as success.
    return mkdir(PathToAbsolutePath(path).c_str(), kFolderPermissions) == 0 || IsDirectoryCreated(path);
}

bool CreateDirectoryRecursive(const std::string& path) {
    std::error_code error;
    fs::create_directories(PathToAbsolutePath(path), error);
    return IsDirectoryCreated(path);
}

bool DeleteFileOrDirectory(const std::string& path) {
    // An empty path would name the base folder itself.
    std::error_code error;
    // remove_all gives 0 when nothing was there but the largest uintmax_t on an error, so both
    // tests are needed.
    return !path.empty() && fs::remove_all(PathToAbsolutePath(path), error) > 0 && !error;
}

bool GetFolderContentsAtPath(const std::string& path, std::set<std::string>& contents) {
    std::error_code error;
    fs::directory_iterator entry(PathToAbsolutePath(path), error);
    // A failed increment ends the loop with error set; names found before it stay in contents.
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        if (const std::string name = entry->path().filename(); !IsHiddenName(name)) {
            contents.insert(AppendPathName(path, name));
        }
    }
    return !error;
}

bool IsFileOrDirectoryInUse(const std::string& path) {
    if (IsFileCreated(path)) {
        File file;
        // A file that cannot be opened counts as in use.
        return !file.Open(path, File::Mode::kRead) || !file.Lock(File::LockMode::kExclusive, false);
    }
    std::set<std::string> contents;
    GetFolderContentsAtPath(path, contents);
    // The entries already begin with path, so each can be passed straight back in. A path that
    // does not exist yields no entries and is not in use.
    return std::ranges::any_of(contents, IsFileOrDirectoryInUse);
}

}  // namespace vexil
