#include "platform/services/web/URL.h"

#include <curl/curl.h>

#include <cstdint>
#include <memory>

#include "base/FileSystem.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

bool IsFileURL(std::string_view url) {
    return EqualsIgnoreCase(url.substr(0, 5), "file:");
}

std::string TrimBlanks(const std::string& text) {
    constexpr const char* kBlanks = " \t\r\n";
    const size_t start = text.find_first_not_of(kBlanks);
    return start == std::string::npos ? std::string() : text.substr(start, text.find_last_not_of(kBlanks) + 1 - start);
}

/// What stands between "://" and the path.
std::string_view FindAuthority(std::string_view url) {
    constexpr std::string_view kAfterScheme = "://";
    const size_t schemeEnd = url.find(kAfterScheme);
    const size_t start = schemeEnd == std::string_view::npos ? 0 : schemeEnd + kAfterScheme.size();
    return url.substr(start, url.find_first_of("/?#", start) - start);
}

}  // namespace

std::string UnescapeURL(const std::string& text) {
    int length = 0;
    char* plain = curl_easy_unescape(nullptr, text.c_str(), static_cast<int>(text.size()), &length);
    std::string result(plain ? plain : "", length);
    curl_free(plain);
    return result;
}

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
    const std::string_view special = isPath ? " %#?" : " ";
    bool isInQuery = false;
    for (size_t at = 0; at < url.size(); ++at) {
        const auto letter = static_cast<uint8_t>(url[at]);
        isInQuery |= letter == '?';
        // In the path libcurl does that, and the address stays readable.
        const bool isAccented = isInQuery && letter >= 0x80;
        if (isAccented || special.find(url[at]) != std::string_view::npos) url.replace(at, 1, Format("%%%02X", letter));
    }
    return url;
}

std::string GetHost(const std::string& url) {
    return ToLowerString(FindAuthority(url));
}

std::string ResolveURL(const std::string& address, const std::string& writtenLink) {
    const std::string link = TrimBlanks(writtenLink);
    // libcurl would go on from the place in the page.
    const std::string base = address.substr(0, address.find('#'));
    // It would take these for the page's folder.
    if (!base.empty() && (link.empty() || link.starts_with('#'))) return base + link;

    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), curl_url_cleanup);
    if (!base.empty()) curl_url_set(url.get(), CURLUPART_URL, base.c_str(), 0);

    char* text = nullptr;
    if (curl_url_set(url.get(), CURLUPART_URL, link.c_str(), CURLU_ALLOW_SPACE | CURLU_URLENCODE) != CURLUE_OK ||
        curl_url_get(url.get(), CURLUPART_URL, &text, 0) != CURLUE_OK) {
        return {};
    }
    const std::string resolved = text;
    curl_free(text);
    return IsFileURL(resolved) && !IsFileURL(base) ? std::string() : resolved;
}

}  // namespace vexil
