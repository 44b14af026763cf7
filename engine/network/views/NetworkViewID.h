#pragma once

#include <compare>
#include <string>

#include "engine/network/NetworkProtocol.h"

namespace vexil {

/// Names the same view on every peer. Scripts see it field for field. All zero means that there is no ID.
struct NetworkViewID {
    enum class Type : uint32_t {
        kAllocated = 0,  ///< Of a view made at run time: from a batch that the server gave to some player.
        kScene = 1,      ///< Of a view that is part of a level.
    };

    static constexpr NetworkViewID Scene(uint32_t number, uint32_t levelPrefix = 0) {
        return {levelPrefix, number, Type::kScene};
    }
    static constexpr NetworkViewID Allocated(uint32_t number) { return {0, number, Type::kAllocated}; }

    /// The least that `Write` writes.
    static constexpr size_t kShortBits = 16;

    bool IsSceneID() const { return type == Type::kScene; }
    auto operator<=>(const NetworkViewID&) const = default;

    /// In 16 bits if it is small enough, else in 32. An ID that is too large for those writes nothing.
    void Write(BitStream& stream) const;
    /// False, with no ID, if the stream ends too soon.
    bool Read(BitStream& stream);
    std::string ToString() const;

    static const char* GetTypeString() { return "NetworkViewID"; }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        transfer.Transfer(number, "m_ID");
        transfer.Transfer(type, "m_Type");
    }

    uint32_t levelPrefix = 0;  ///< Keeps late messages for one level from the views of the next. Files do not hold it.
    uint32_t number = 0;
    Type type = Type::kAllocated;
};

}  // namespace vexil
