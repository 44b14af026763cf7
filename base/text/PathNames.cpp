/*
 * Splits and joins path names by looking for the last separator in the text. The functions work on
 * views and return new strings, except the separator conversion, which edits in place.
 */
#include "base/text/PathNames.h"

#include <algorithm>

namespace vexil {
namespace {

constexpr size_t kNotFound = std::string_view::npos;

}  // namespace

std::string GetLastPathNameComponent(std::string_view path) {
    const size_t slash = path.rfind('/');
    // A trailing slash gives an empty name: "a/b/" has nothing after its last slash.
    return std::string(slash == kNotFound ? path : path.substr(slash + 1));
}

std::string DeleteLastPathNameComponent(std::string_view path) {
    const size_t slash = path.rfind('/');
    return std::string(path.substr(0, slash == kNotFound ? 0 : slash));
}

std::string DeletePathNameExtension(std::string_view path) {
    // Whichever mark comes last decides: "a/b.tar.gz" loses ".gz", while "a.b/c" stops at the
    // slash and stays whole.
    const size_t mark = path.find_last_of("./");
    return std::string(mark != kNotFound && path[mark] == '.' ? path.substr(0, mark) : path);
}

std::string AppendPathName(std::string_view path, std::string_view name) {
    if (path.empty()) return std::string(name);
    if (name.empty()) return std::string(path);
    // A path of "/" becomes empty here, so joining it with "a" still gives "/a".
    if (path.ends_with('/')) path.remove_suffix(1);
    if (name.starts_with('/')) name.remove_prefix(1);
    return std::string(path).append("/").append(name);
}

std::string AppendPathNameExtension(std::string_view path, std::string_view extension) {
    std::string result(path);
    if (!extension.empty()) result.append(".").append(extension);
    return result;
}

void ConvertSeparatorsToForwardSlashes(std::string& path) {
    std::replace(path.begin(), path.end(), '\\', '/');
}

}  // namespace vexil
