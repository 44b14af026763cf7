#include "engine/network/NetworkLog.h"

#include <unordered_map>

#include "engine/network/manager/NetworkManager.h"

namespace vexil {
namespace {

constexpr int kLinesAMinute = 20;
constexpr net::TimeMS kMinute = 60'000;

struct LineCount {
    net::TimeMS since = 0;
    int count = 0;
};

}  // namespace

int GetNetworkDebugLevel() {
    const NetworkManager* manager = FindNetworkManager();
    return manager ? manager->GetDebugLevel() : kNetLogErrors;
}

bool netlog::MayLogError(const char* format) {
    // The layer logs from the main thread only. There are as many entries as the code has formats.
    static std::unordered_map<const char*, LineCount> lines;
    if (GetNetworkDebugLevel() > kNetLogErrors) return true;

    LineCount& line = lines[format];
    const net::TimeMS now = net::GetTimeMS();
    if (line.count == 0 || now - line.since > kMinute) line = {now, 0};
    if (++line.count == kLinesAMinute + 1) DebugLog("More lines like the last are left out for a minute.", kLogLine);
    return line.count <= kLinesAMinute;
}

}  // namespace vexil
