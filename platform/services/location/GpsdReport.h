#pragma once

#include <optional>
#include <string_view>

namespace vexil {

/// A place on earth. Angles are in degrees and lengths in metres; an accuracy that is not known is negative.
struct LocationInfo {
    float latitude = 0;
    float longitude = 0;
    float altitude = 0;
    float horizontalAccuracy = 0;
    float verticalAccuracy = 0;
    double timestamp = 0;  ///< In seconds since 1970.
};

/// One line from gpsd, which is a JSON object. It must outlive the report.
class GpsdReport {
public:
    explicit GpsdReport(std::string_view line) : m_Line(line) {}

    bool IsError() const { return FindValue("class") == "ERROR"; }
    /// Nothing unless it reports a position.
    std::optional<LocationInfo> GetFix() const;

private:
    /// Without its quotes; empty if the key is not there.
    std::string_view FindValue(std::string_view key) const;
    std::optional<double> FindNumber(std::string_view key) const;
    double GetTimestamp() const;

    std::string_view m_Line;
};

}  // namespace vexil
