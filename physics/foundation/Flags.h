/*
 * Wraps the integer behind an enum so that flags can be combined and tested without casts. All
 * changes to a set come down to bitwise operations on one mask, and operators return new sets.
 */
#pragma once

#include <initializer_list>
#include <type_traits>

namespace ph {

/// A set of the bits that an enum names: `PhFlags<BodyFlag> flags{BodyFlag::kKinematic, BodyFlag::kFrozen}`.
template <typename Enum>
class PhFlags {
public:
    using Bits = std::underlying_type_t<Enum>;

    constexpr PhFlags() = default;
    constexpr PhFlags(Enum flag) : mask(static_cast<Bits>(flag)) {}
    constexpr PhFlags(std::initializer_list<Enum> flags) {
        for (const Enum flag : flags) set(flag);
    }

    // Accepts bits that no enumerator names and keeps them unchanged, which the operators rely on
    // for combined values.
    static constexpr PhFlags fromBits(Bits bits) { return PhFlags(static_cast<Enum>(bits)); }
    constexpr Bits bits() const { return mask; }

    constexpr bool any() const { return mask != 0; }
    /// Whether at least one of `flags` is in the set.
    constexpr bool has(PhFlags flags) const { return (mask & flags.mask) != 0; }
    // With mask 0b0101 and flags 0b0110, `has` is true through the shared bit 0b0100, but this is
    // false. For an empty `flags` it is true, while `has` is false.
    constexpr bool hasAll(PhFlags flags) const { return (mask & flags.mask) == flags.mask; }

    constexpr void set(PhFlags flags, bool on = true) { *this = on ? *this | flags : without(flags); }
    constexpr void clear(PhFlags flags) { set(flags, false); }
    [[nodiscard]] constexpr PhFlags without(PhFlags flags) const { return fromBits(mask & ~flags.mask); }

    constexpr PhFlags operator|(PhFlags other) const { return fromBits(mask | other.mask); }
    constexpr PhFlags operator&(PhFlags other) const { return fromBits(mask & other.mask); }
    constexpr PhFlags& operator|=(PhFlags other) { return *this = *this | other; }
    constexpr bool operator==(const PhFlags&) const = default;

private:
    Bits mask = 0;
};

}  // namespace ph
