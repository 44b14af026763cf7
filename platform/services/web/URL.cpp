/*
 * Splits web addresses and escapes letters in them. SplitOffCredentials and GetHost both rest on
 * FindAuthority, which returns a view into the address it was given, so that text must outlive the
 * view. Nothing is rejected: without "://", the search starts at the first letter.
 */
#include "platform/services/web/URL.h"

#include <curl/curl.h>

#include <cstdint>
#include <memory>

#include "base/FileSystem.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

/// What stands between "://" and the path.
std::string_view FindAuthority(std::string_view url) {
    constexpr std::string_view kAfterScheme = "://";
    const size_t schemeEnd = url.find(kAfterScheme);
    const size_t start = schemeEnd == std::string_view::npos ? 0 : schemeEnd + kAfterScheme.size();
    return url.substr(start, url.find_first_of("/?#", start) - start);
}

/// Puts letters in the place of codes such as "%2F".
std::string UnescapeURL(const std::string& text) {
    int length = 0;
    char* plain = curl_easy_unescape(nullptr, text.c_str(), static_cast<int>(text.size()), &length);
    // The length is needed because "%00" decodes to a zero byte, which would otherwise end the
    // text.
    std::string result(plain ? plain : "", length);
    curl_free(plain);
    return result;
}

}  // namespace

URLWithCredentials SplitOffCredentials(std::string_view url) {
    const std::string_view authority = FindAuthority(url);
    const size_t start = authority.data() - url.data();
    const size_t at = authority.rfind('@');
    if (at == std::string_view::npos) return {.url = std::string(url)};

    const std::string_view credentials = authority.substr(0, at);
    const std::string_view user = credentials.substr(0, credentials.find(':'));
    const std::string_view password = credentials.substr(std::min(user.size() + 1, credentials.size()));
    return {std::string(url).erase(start, at + 1), UnescapeURL(std::string(user)), UnescapeURL(std::string(password))};
}

std::string EscapeURL(std::string url) {
    constexpr std::string_view kFilePrefix = "file://";
    const bool isPath = url.starts_with(kFilePrefix) && IsFileCreated(url.substr(kFilePrefix.size()));
    // A "%" in a web address may already begin a code and stays, but in the name of an existing
    // file it is a plain letter: "a%20b" becomes "a%2520b".
    const std::string_view special = isPath ? " %#?" : " ";
    bool isInQuery = false;
    for (size_t at = 0; at < url.size(); ++at) {
        const auto letter = static_cast<uint8_t>(url[at]);
        isInQuery |= letter == '?';
        // In the path libcurl does that, and the address stays readable.
        const bool isAccented = isInQuery && letter >= 0x80;
        // The loop goes on behind the new "%", so that is not escaped again.
        if (isAccented || special.find(url[at]) != std::string_view::npos) url.replace(at, 1, Format("%%%02X", letter));
    }
    return url;
}

std::string GetHost(const std::string& url) {
    return ToLowerString(FindAuthority(url));
}

}  // namespace vexil
