#include "transport/peer/state/BanList.h"

#include <algorithm>

#include "transport/address/SystemAddress.h"

namespace vexil::net {

void BanList::Ban(std::string_view pattern, TimeMS duration) {
    if (pattern.empty() || pattern.size() > SystemAddress::kMaxDottedLength) return;
    Unban(pattern);
    m_Entries.push_back({SharedString(pattern), GetTimeMS(), duration});
}

void BanList::Unban(std::string_view pattern) {
    std::erase_if(m_Entries, [pattern](const Entry& entry) { return entry.pattern.View() == pattern; });
}

bool BanList::IsBanned(std::string_view ip) {
    std::erase_if(m_Entries, [now = GetTimeMS()](const Entry& entry) {
        return entry.duration != 0 && HasElapsed(entry.duration, entry.since, now);
    });
    return std::ranges::any_of(m_Entries, [ip](const Entry& entry) { return entry.pattern.MatchesAddress(ip); });
}

}  // namespace vexil::net
