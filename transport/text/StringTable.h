#pragma once

#include "transport/system/SharedInstance.h"
#include "transport/text/SharedString.h"

namespace vexil::net {

/// The process's table of texts that peers have in common. It lives as long as any peer; the protocol defines no entry.
class StringTable : public SharedInstance<StringTable> {
public:
    const Vector<SharedString>& GetEntries() const { return m_Entries; }

private:
    Vector<SharedString> m_Entries;
};

}  // namespace vexil::net
