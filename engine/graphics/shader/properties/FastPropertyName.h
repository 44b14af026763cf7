#pragma once

#include <compare>
#include <cstdint>
#include <string_view>

namespace vexil {

/// The name of a shader property, interned so that per-frame code compares integers. A name has the same ID for the
/// life of the process, but not from one run to the next. Names may be interned on any thread.
class FastPropertyName {
public:
    /// Where the property's value lives; the top two bits of the ID.
    enum class Kind : uint32_t { kUser, kBuiltinVector, kBuiltinMatrix, kBuiltinTexture };

    /// No name.
    constexpr FastPropertyName() = default;
    explicit FastPropertyName(std::string_view name) { Init(name); }

    /// Names are case-sensitive.
    void Init(std::string_view name);

    bool IsValid() const { return m_ID != kNoID; }
    bool Is(Kind kind) const {
        return IsValid() && static_cast<uint32_t>(m_ID) >> kKindShift == static_cast<uint32_t>(kind);
    }
    /// The position in the table of built-in names of its kind, or a user name's sequence number.
    size_t GetIndex() const { return m_ID & ((1 << kKindShift) - 1); }
    int32_t GetID() const { return m_ID; }

    auto operator<=>(const FastPropertyName&) const = default;

    static constexpr int kKindShift = 30;

private:
    static constexpr int32_t kNoID = -1;

    int32_t m_ID = kNoID;
};

/// The text of a name, "<noninit>" for no name. It stays valid for the life of the process.
std::string_view GetPropertyNameString(FastPropertyName name);

}  // namespace vexil
