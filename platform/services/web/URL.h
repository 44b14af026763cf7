#pragma once

#include <string>
#include <string_view>

namespace vexil {

/// An address taken apart at its "user:password@".
struct URLWithCredentials {
    std::string url;  ///< Without them.
    std::string user;
    std::string password;
};

/// Only an "@" before the path makes what precedes it a user and a password. In these, "%2F" is a slash.
URLWithCredentials SplitOffCredentials(std::string_view url);

/// As servers take it, without blanks, and without accents after the path. What follows "file://" may be a plain path,
/// in a folder such as "C#".
std::string EscapeURL(std::string url);

/// With its port; empty for a file.
std::string GetHost(const std::string& url);

}  // namespace vexil
