/*
 * Decides which network log lines appear, by the manager's debug level and its count of repeats.
 * Without a manager, errors pass unlimited.
 */
#include "engine/network/NetworkLog.h"

#include "engine/network/manager/NetworkManager.h"

namespace vexil {
namespace {

constexpr int kLinesAMinute = 20;
constexpr net::TimeMS kMinute = 60'000;

}  // namespace

int GetNetworkDebugLevel() {
    const NetworkManager* manager = FindNetworkManager();
    return manager ? manager->GetDebugLevel() : kNetLogErrors;
}

bool netlog::MayLogError(const char* format) {
    NetworkManager* manager = FindNetworkManager();
    return !manager || manager->GetDebugLevel() > kNetLogErrors || manager->GetErrorLimit().MayLog(format);
}

bool netlog::ErrorLimit::MayLog(const char* format) {
    // Lines are told apart by the format's address, not its text.
    LineCount& line = m_Lines[format];
    const net::TimeMS now = net::GetTimeMS();
    if (line.count == 0 || now - line.since > kMinute) line = {now, 0};
    if (++line.count == kLinesAMinute + 1) DebugLog("More lines like the last are left out for a minute.", kLogLine);
    return line.count <= kLinesAMinute;
}

}  // namespace vexil
