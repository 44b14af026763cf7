#pragma once

#include <string>

#include "platform/RunLoopSource.h"
#include "platform/services/location/GpsdReport.h"

namespace vexil {

enum class LocationStatus { kNone = 0, kLocated = 2, kFailed = 3 };

/// Keeps the latest of what the host reports. A failure leaves the last location in place.
struct LocationServiceDelegate {
    void DidUpdate(const LocationInfo& newLocation) { *this = {LocationStatus::kLocated, newLocation}; }
    void DidFail() { status = LocationStatus::kFailed; }

    LocationStatus status = LocationStatus::kNone;
    LocationInfo location;
};

/// Follows the position that a gpsd reports. The host's setting VEXIL_GPSD gives its "address:port". Main thread only.
class LocationService final : private RunLoopSource {
public:
    ~LocationService() override { Stop(); }

    void Start();
    void Stop();

    LocationStatus GetStatus() const { return m_Delegate.status; }
    const LocationInfo& GetLastLocation() const { return m_Delegate.location; }

private:
    void Poll() override;
    /// Each answers false if the connection is of no further use.
    bool Connect(const std::string& address);
    bool SendRequest();
    bool ReceiveReports();

    LocationServiceDelegate m_Delegate;
    int m_Socket = -1;
    std::string_view m_Unsent;
    std::string m_PartialLine;
};

LocationService& GetLocationService();

}  // namespace vexil
