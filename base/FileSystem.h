#pragma once

#include <cstddef>
#include <set>
#include <string>

// Whole files and folders. Every relative path starts at the base folder.

namespace vexil {

/// The base folder: set once at start-up, before other threads run. The process's own directory never changes.
const std::string& GetCurrentDirectory();
void SetCurrentDirectory(const std::string& path);

bool IsAbsoluteFilePath(const std::string& path);
std::string PathToAbsolutePath(const std::string& path);

/// The folder of the running executable, which holds "Data".
const std::string& GetAppBundlePath();

/// In bytes; 0 if there is no such file.
size_t GetFileLength(const std::string& path);

/// Reads a whole file. On failure `text` is left empty.
bool ReadStringFromFile(std::string& text, const std::string& path);

/// Reads the first `count` bytes; false if the file is shorter.
bool ReadFromFile(const std::string& path, void* destination, size_t count);

/// Creates or replaces a file; false unless every byte was written.
bool WriteBytesToFile(const void* data, size_t count, const std::string& path);

/// Whether a regular file exists there.
bool IsFileCreated(const std::string& path);
bool IsDirectoryCreated(const std::string& path);

/// True if the folder exists afterwards.
bool CreateDirectory(const std::string& path);

/// The same, with all missing parents.
bool CreateDirectoryRecursive(const std::string& path);

/// Removes a file, or a folder with all that is in it. Links are removed, not followed.
bool DeleteFileOrDirectory(const std::string& path);

/// Adds `path`/name for each entry that is not hidden, a backup or a temporary file. False if there is no folder.
bool GetFolderContentsAtPath(const std::string& path, std::set<std::string>& contents);

/// Whether someone holds a lock (`File::Lock`) on the file, or on any file below the folder.
bool IsFileOrDirectoryInUse(const std::string& path);

}  // namespace vexil
