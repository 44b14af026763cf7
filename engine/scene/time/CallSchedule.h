#pragma once

#include <climits>
#include <list>
#include <map>
#include <memory>

#include "base/containers/List.h"
#include "base/memory/MemoryPool.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// See `DelayedCallManager::ScheduleCall`.
struct DelayedCall {
    void RunCleanup() const {
        if (cleanup && userData) cleanup(userData);
    }

    void (*callback)(Object* object, void* userData);
    void (*cleanup)(void* userData);
    void* userData;
    PPtr<Object> object;
    float dueTime;        ///< Never NaN.
    double exactDueTime;  ///< Repeats count from here, or after some hours they would lose their rate.
    float repeatRate;
    uint32_t modeMask;
    int notBeforeFrame;
    uint32_t barredPass;  ///< The one pass in which the call may not run (again).
};

/// Delayed calls in the order of their due times, and among equals in the order of their coming. Thousands of
/// coroutines wait for the very same time, so it is the distinct times that are kept in a tree.
class CallSchedule {
    struct Moment;
    using Moments = std::map<float, Moment, std::less<>, PoolAllocator<std::pair<const float, Moment>>>;

public:
    struct Entry;
    using Entries = std::list<Entry, PoolAllocator<Entry>>;
    /// Good until its own call is removed.
    using Position = Entries::iterator;

    struct Entry {
        explicit Entry(const DelayedCall& call) : call(call) {}

        DelayedCall call;
        Position self;
        Moments::iterator moment;
        ListNode<Entry> objectNode{this};
    };

    CallSchedule() { Rehash(kFewestChains); }

    Position begin() { return m_Entries.begin(); }
    Position end() { return m_Entries.end(); }
    size_t GetCount() const { return m_Entries.size(); }

    Position Add(const DelayedCall& call);
    void Remove(Position position);

    /// The next call, or the first of the next time if no call of this time can run in such a pass.
    Position GetNextCandidate(Position position, uint32_t modeMask, int frame) const {
        const Moment& moment = position->moment->second;
        return std::next((moment.modeMask & modeMask) && moment.notBeforeFrame <= frame ? position : moment.last);
    }

    /// Calls that are due at the same time come in their order. `visit` may remove the one that it is given.
    template <class Visitor>
    void ForEachCallOf(PPtr<Object> object, Visitor visit) {
        List<Entry>& chain = GetChain(object);
        for (auto next = chain.begin(); next != chain.end();) {
            Entry& entry = *next;
            ++next;
            if (entry.call.object == object) visit(entry.self);
        }
    }

private:
    static constexpr size_t kFewestChains = 256;

    /// All calls of one due time. The two limits cover each call that it has ever had.
    struct Moment {
        Position last;
        uint32_t modeMask = 0;
        int notBeforeFrame = INT_MAX;
    };

    /// Instance IDs step by two.
    List<Entry>& GetChain(PPtr<Object> object) {
        return m_Chains[static_cast<uint32_t>(object.GetInstanceID()) / 2 & (m_ChainCount - 1)];
    }
    void Rehash(size_t chainCount);

    std::unique_ptr<List<Entry>[]> m_Chains;  ///< A hash table by object.
    size_t m_ChainCount = 0;                  ///< A power of two.
    Entries m_Entries;
    Moments m_Moments;
};

}  // namespace vexil
