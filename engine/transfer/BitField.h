#pragma once

#include <cstdint>

#include "engine/transfer/TransferFlags.h"

namespace vexil {

/// A stored mask of 32 bits, one for each layer. Scripts see the same four bytes as LayerMask.
struct BitField {
    static constexpr bool kIsPlainData = true;
    static const char* GetTypeString() { return "BitField"; }

    template <class Pass>
    void Transfer(Pass& transfer) {
        transfer.SetVersion(2);
        transfer.Transfer(m_Bits, "m_Bits", kMetaHidden);
    }

    bool operator==(const BitField&) const = default;

    uint32_t m_Bits = 0;
};

}  // namespace vexil
