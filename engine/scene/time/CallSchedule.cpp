/*
 * Keeps three structures in step: a list of calls in due order, a tree of their distinct due times
 * and hash chains by object. Each time remembers its last call, so a new one finds its place
 * without walking past its equals.
 */
#include "engine/scene/time/CallSchedule.h"

#include <algorithm>
#include <utility>

namespace vexil {

CallSchedule::Position CallSchedule::Add(const DelayedCall& call) {
    // Holds the average chain to one entry: the 257th call doubles 256 chains to 512, still a
    // power of two, as the mask in `GetChain` needs.
    if (m_Entries.size() == m_ChainCount) Rehash(2 * m_ChainCount);

    const auto [moment, isNew] = m_Moments.try_emplace(call.dueTime);
    const bool comesFirst = isNew && moment == m_Moments.begin();
    // A new time goes after the last call of the time before it, a known one after its own last
    // call. With calls at 1, 1 and 3, a call at 2 lands after the second 1.
    const Position place = comesFirst ? begin() : std::next((isNew ? std::prev(moment) : moment)->second.last);

    const Position position = m_Entries.emplace(place, call);
    position->self = position;
    position->moment = moment;
    GetChain(call.object).push_back(position->objectNode);

    moment->second.last = position;
    moment->second.modeMask |= call.modeMask;
    moment->second.notBeforeFrame = std::min(moment->second.notBeforeFrame, call.notBeforeFrame);
    return position;
}

void CallSchedule::Remove(Position position) {
    // The last call of a time hands that role to its predecessor if both share the time; otherwise
    // the time has no calls left and goes.
    if (const Moments::iterator moment = position->moment; moment->second.last == position) {
        if (position != begin() && std::prev(position)->moment == moment) {
            --moment->second.last;
        } else {
            m_Moments.erase(moment);
        }
    }
    position->objectNode.RemoveFromList();
    m_Entries.erase(position);
}

void CallSchedule::Rehash(size_t chainCount) {
    // The old array lives until the function ends, after the nodes have been put into their new
    // chains.
    const auto oldChains = std::exchange(m_Chains, std::make_unique<List<Entry>[]>(chainCount));
    m_ChainCount = chainCount;
    for (Entry& entry : m_Entries) GetChain(entry.call.object).push_back(entry.objectNode);
}

}  // namespace vexil
