#pragma once

#include <cstddef>
#include <cstdint>

namespace vexil::net {

/// What becomes of a message on a link that loses, repeats and reorders.
enum class ReliabilityKind : uint8_t {
    Unreliable = 0,                  ///< Sent once. It may arrive twice, or never.
    UnreliableSequenced = 1,         ///< Sent once, and dropped if a newer one of its channel came first.
    Reliable = 2,                    ///< Arrives exactly once, in any order.
    ReliableOrdered = 3,             ///< Arrives exactly once, in the order of its channel.
    ReliableSequenced = 4,           ///< Resent until acknowledged, but dropped if a newer one came first.
    UnreliableWithReceipt = 5,       ///< Gives a receipt only if it had to be split, and so became reliable.
    ReliableWithReceipt = 6,         ///< The sender gets ID_SEND_RECEIPT when the message is acknowledged.
    ReliableOrderedWithReceipt = 7,  ///< The same.
};

/// Queued messages share the link by weight, so a low priority is slowed but never starved.
enum class SendPriority : uint8_t {
    Immediate = 0,  ///< Wakes the update thread. The others wait up to 10 ms, and may share a datagram.
    High = 1,
    Medium = 2,
    Low = 3,
};

constexpr size_t kPriorityCount = 4;
constexpr size_t NUMBER_OF_ORDERED_STREAMS = 32;

/// The longest message that can be sent.
constexpr size_t kMaxMessageBytes = 64 << 20;

/// How a message is to travel.
struct Delivery {
    SendPriority priority = SendPriority::High;
    ReliabilityKind reliability = ReliabilityKind::ReliableOrdered;
    uint8_t channel = 0;  ///< Ordered and sequenced messages wait only for those of their own channel.
};

/// The other side never learns that a receipt was asked for.
constexpr ReliabilityKind WithoutReceipt(ReliabilityKind kind) {
    using enum ReliabilityKind;
    switch (kind) {
        case UnreliableWithReceipt: return Unreliable;
        case ReliableWithReceipt: return Reliable;
        case ReliableOrderedWithReceipt: return ReliableOrdered;
        default: return kind;
    }
}

constexpr bool WantsReceipt(ReliabilityKind kind) {
    return kind != WithoutReceipt(kind);
}

constexpr bool IsReliable(ReliabilityKind kind) {
    return WithoutReceipt(kind) >= ReliabilityKind::Reliable;
}

constexpr bool IsOrdered(ReliabilityKind kind) {
    return WithoutReceipt(kind) == ReliabilityKind::ReliableOrdered;
}

constexpr bool IsSequenced(ReliabilityKind kind) {
    return kind == ReliabilityKind::UnreliableSequenced || kind == ReliabilityKind::ReliableSequenced;
}

}  // namespace vexil::net
