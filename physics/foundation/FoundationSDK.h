#pragma once

#include "physics/foundation/Allocator.h"
#include "physics/foundation/Report.h"

namespace ph {

inline constexpr uint32_t kPhSdkVersion = 0x02080300;

/// The process-wide, reference-counted root of the library: the user's output stream and allocator.
class PhFoundationSDK {
public:
    /// Drops one reference. The last one destroys the object, as soon as nobody observes it.
    virtual void release() = 0;

    /// Null: the standard error output.
    virtual void setErrorStream(PhUserOutputStream* stream) = 0;
    virtual PhUserOutputStream* getErrorStream() = 0;

    /// The code of the latest report, and of the first since the last call. Reading a code clears it.
    virtual PhErrorCode getLastError() = 0;
    virtual PhErrorCode getFirstError() = 0;

    virtual PhUserAllocator& getAllocator() = 0;

    /// Bytes of scratch memory that a scene query may take from the stack; 0 leaves the budget as it is. The queries
    /// of today write into lists that last, and so need none.
    virtual void setQueryStackBudget(uint32_t bytes) = 0;
    /// The same for sweeps, where 0 sends every sweep to the allocator.
    virtual void setSweepStackBudget(uint32_t bytes) = 0;

protected:
    ~PhFoundationSDK() = default;
};

/// Makes the foundation or adds a reference to it. A `stream` replaces the one in use; null keeps it. `allocator`
/// (null: the C heap) counts only when the object is made, and stays installed after it is gone. A wrong version gives
/// null and `kInvalidOperation`.
PhFoundationSDK* FoundationSDKCreate(uint32_t version, PhUserOutputStream* stream, PhUserAllocator* allocator,
                                     PhErrorCode* error = nullptr);

uint32_t queryStackBudget();
uint32_t sweepStackBudget();

}  // namespace ph
