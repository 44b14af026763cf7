/*
 * Picks a position out of a gpsd report by searching its text for quoted keys, without parsing the
 * JSON as a whole. GetFix checks the report's class and mode, then gathers the numbers, with a
 * fallback for each that may be missing.
 */
#include "platform/services/location/GpsdReport.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <ctime>
#include <string>

namespace vexil {
namespace {

constexpr double kFlatFixMode = 2;
constexpr double kUnknownAccuracy = -1;

/// Nothing that a float could not hold.
std::optional<double> ParseNumber(std::string_view text) {
    double value = 0;
    // Reads only as far as the number goes, so "15.250Z" gives 15.25. The limit also turns away
    // infinity and NaN.
    const bool isNumber = std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc();
    return isNumber && std::abs(value) < 1e30 ? std::optional(value) : std::nullopt;
}

}  // namespace

std::string_view GpsdReport::FindValue(std::string_view key) const {
    const size_t at = m_Line.find('"' + std::string(key) + '"');
    // Steps over the key and its two quotes, then over the colon, spaces and an opening quote.
    const size_t start = at == std::string_view::npos ? at : m_Line.find_first_not_of(": \"", at + key.size() + 2);
    if (start == std::string_view::npos) return {};
    return m_Line.substr(start, m_Line.find_first_of(",}\"", start) - start);
}

std::optional<double> GpsdReport::FindNumber(std::string_view key) const {
    return ParseNumber(FindValue(key));
}

double GpsdReport::GetTimestamp() const {
    const std::string text(FindValue("time"));
    std::tm time{};
    // Stops before the seconds, which may have a fraction: of "12:30:15.250Z" it leaves "15.250Z"
    // to ParseNumber. Without a readable time the present one is taken.
    const char* seconds = strptime(text.c_str(), "%Y-%m-%dT%H:%M:", &time);
    return seconds ? timegm(&time) + ParseNumber(seconds).value_or(0) : std::time(nullptr);
}

std::optional<LocationInfo> GpsdReport::GetFix() const {
    const std::optional latitude = FindNumber("lat");
    const std::optional longitude = FindNumber("lon");
    // An empty optional is less than any number, so a report without a mode is turned away too.
    if (FindValue("class") != "TPV" || FindNumber("mode") < kFlatFixMode || !latitude || !longitude) return {};

    // If just one axis is known, it wins for the same reason; if neither is, the result is -1.
    const double worseAxis = std::max(FindNumber("epx"), FindNumber("epy")).value_or(kUnknownAccuracy);
    return LocationInfo{
        .latitude = static_cast<float>(*latitude),
        .longitude = static_cast<float>(*longitude),
        .altitude = static_cast<float>(FindNumber("altMSL").value_or(FindNumber("alt").value_or(0))),
        .horizontalAccuracy = static_cast<float>(FindNumber("eph").value_or(worseAxis)),
        .verticalAccuracy = static_cast<float>(FindNumber("epv").value_or(kUnknownAccuracy)),
        .timestamp = GetTimestamp(),
    };
}

}  // namespace vexil
