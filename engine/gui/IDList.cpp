#include "engine/gui/IDList.h"

#include <algorithm>

namespace vexil {
namespace {

int32_t gNextControlID = 1;

}  // namespace

int32_t IDList::CalculateNextFromHintList(int32_t hint) {
    auto entry = std::ranges::find(m_Entries.begin() + m_Index, m_Entries.end(), hint, &Entry::hint);
    // A new control goes right here, so that those behind it keep their IDs.
    if (entry == m_Entries.end()) entry = m_Entries.insert(m_Entries.begin() + m_Index, {hint, gNextControlID++});
    m_Index = entry - m_Entries.begin() + 1;
    return entry->controlID;
}

void IDList::SkipToControlID(int32_t controlID) {
    const auto entry = std::ranges::find(m_Entries.begin() + m_Index, m_Entries.end(), controlID, &Entry::controlID);
    if (entry != m_Entries.end()) m_Index = entry - m_Entries.begin();
}

}  // namespace vexil
