#pragma once

#include <cstdint>
#include <mutex>
#include <span>
#include <string>
#include <vector>

namespace vexil {

/// Gathers what a `WebConnection` receives. A subclass may pass it on as it comes.
class ConnectionDelegate {
public:
    virtual ~ConnectionDelegate() = default;

    // What the connection calls, in this order; one of the last two ends it.

    /// `expectedLength` is 0 if the server does not say.
    void DidReceiveResponse(uint64_t expectedLength);
    void DidReceiveData(std::span<const uint8_t> chunk);
    void DidFail(std::string description);
    void DidFinishLoading();

    bool uploadFinished = false;  ///< The response has arrived.
    bool finished = false;        ///< Completed, failed or aborted.
    bool aborted = false;         ///< Set it to cancel the connection.
    std::string error;

    /// A longer response is an error.
    uint64_t mostBytes = 256 << 20;
    std::vector<uint8_t> data;
    /// Held while `data` grows. Only other threads than the main one need it to read.
    std::mutex dataMutex;
    uint64_t estimatedSize = 0;
    double startTime = 0;
    double eta = 0;  ///< Seconds left.

private:
    virtual void OnData() {}
    virtual void OnFinished() {}
};

/// In seconds; infinite while nothing has arrived.
float EstimateDownloadTimeLeft(uint64_t received, uint64_t expected, double startTime);

}  // namespace vexil
