#include "engine/network/views/NetworkViewID.h"

#include "base/text/Strings.h"

// The width comes first: 0 for 16 bits, 10 for 32, 11 for 64. Then a 1 for an allocated ID, then the fields.

namespace vexil {
namespace {

/// The bits of the two fields.
struct Form {
    bool Holds(const NetworkViewID& id) const {
        return id.number >> number == 0 && (!prefix || id.levelPrefix >> prefix == 0);
    }

    size_t prefix;
    size_t number;
};

constexpr Form GetForm(bool isScene, bool isLong) {
    if (isScene) return isLong ? Form{15, 14} : Form{4, 10};
    return isLong ? Form{0, 29} : Form{0, 14};
}

constexpr size_t kLongBits = 32;
constexpr size_t kReservedBits = 64;  ///< A form that no peer writes yet.
constexpr size_t kLongMarkBits = 2;

// A field goes low byte first, and its remaining high bits last.

void WriteField(BitStream& stream, uint32_t value, size_t bits) {
    if (bits != 0) stream.WriteBits(net::BytesOf(value).data(), bits);
}

uint32_t ReadField(BitStream& stream, size_t bits) {
    std::array<uint8_t, sizeof(uint32_t)> bytes{};
    stream.ReadBits(bytes.data(), bits);
    return std::bit_cast<uint32_t>(bytes);
}

}  // namespace

void NetworkViewID::Write(BitStream& stream) const {
    const bool isLong = !GetForm(IsSceneID(), false).Holds(*this);
    const Form form = GetForm(IsSceneID(), isLong);
    if (!form.Holds(*this)) return;

    stream.WriteBit(isLong);
    if (isLong) stream.WriteZeroBit();
    stream.WriteBit(!IsSceneID());
    WriteField(stream, levelPrefix, form.prefix);
    WriteField(stream, number, form.number);
}

bool NetworkViewID::Read(BitStream& stream) {
    *this = {};
    if (stream.GetUnreadBits() < kShortBits) return false;

    const bool isLong = stream.ReadBit();
    const bool isReserved = isLong && stream.ReadBit();
    if (isLong && stream.GetUnreadBits() < (isReserved ? kReservedBits : kLongBits) - kLongMarkBits) return false;

    type = stream.ReadBit() ? Type::kAllocated : Type::kScene;
    if (isReserved) return true;

    const Form form = GetForm(IsSceneID(), isLong);
    levelPrefix = ReadField(stream, form.prefix);
    number = ReadField(stream, form.number);
    return true;
}

std::string NetworkViewID::ToString() const {
    return IsSceneID() ? Format("SceneID: %d Level Prefix: %d", number, levelPrefix)
                       : Format("AllocatedID: %d", number);
}

}  // namespace vexil
