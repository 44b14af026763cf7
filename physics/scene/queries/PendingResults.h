#pragma once

#include <array>

#include "physics/foundation/Allocator.h"
#include "physics/scene/queries/QueryTypes.h"

namespace ph {

/// The results that one query adds to a list. A report may start further queries, which add theirs behind these.
template <typename T>
class PendingResults {
public:
    explicit PendingResults(PhArray<T>& sharedList) : list(sharedList), start(list.size()), next(start) {}
    ~PendingResults() { list.resize(start); }

    void add(const T& result) { list.push_back(result); }
    bool empty() const { return next == list.size(); }
    T& last() { return list.back(); }
    T take() { return list[next++]; }

    /// Fills the caller's buffer with the results that are still `valid`, and passes it to the report each time it is
    /// full. Returns the number taken.
    uint32_t deliver(const PhQueryResults<T>& results, auto valid) {
        if (empty()) return 0;
        if (results.buffer.empty()) {
            std::array<T, 64> ownBuffer;
            return deliver({ownBuffer, results.report}, valid);
        }
        uint32_t total = 0;
        while (true) {
            uint32_t filled = 0;
            while (filled < results.buffer.size() && !empty()) {
                if (const T result = take(); valid(result)) results.buffer[filled++] = result;
            }
            total += filled;
            if (filled == 0 || results.report == nullptr || !results.report->reportBatch(results.buffer.first(filled)))
                return total;
        }
    }

private:
    PhArray<T>& list;
    size_t start;
    size_t next;
};

}  // namespace ph
