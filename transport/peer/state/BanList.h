#pragma once

#include "transport/system/NetTime.h"
#include "transport/text/SharedString.h"

namespace vexil::net {

/// Address patterns that are refused, each for a time or for ever.
class BanList {
public:
    /// A `duration` of 0 is for ever. Banning a pattern again replaces its time.
    void Ban(std::string_view pattern, TimeMS duration);
    void Unban(std::string_view pattern);
    void Clear() { m_Entries.clear(); }

    bool IsEmpty() const { return m_Entries.empty(); }
    /// Also forgets the bans that have run out.
    bool IsBanned(std::string_view ip);

private:
    struct Entry {
        SharedString pattern;
        TimeMS since;
        TimeMS duration;
    };

    Vector<Entry> m_Entries;
};

}  // namespace vexil::net
