#pragma once

#include <optional>

#include "tests/transport/support/TestBytes.h"
#include "transport/system/NetTime.h"
#include "transport/text/StringCompressor.h"
#include "transport/wire/BitStream.h"

namespace vexil {

/// Spells a message out, field by field, without the help of the code that reads it.
///
///     Fields().Byte(130).Int(-1).View(id).Int(mask)
struct Fields {
    /// In place of a float that has not changed.
    static constexpr std::nullopt_t kSame = std::nullopt;

    Fields& Byte(int value) { return stream.WriteUInt8(static_cast<uint8_t>(value)), *this; }
    Fields& Short(uint16_t value) { return stream.WriteUInt16(value), *this; }
    Fields& Int(int64_t value) { return stream.WriteUInt32(static_cast<uint32_t>(value)), *this; }
    Fields& Stamp() { return Byte(27).stream.WriteUInt64(net::GetTimeMS()), *this; }
    Fields& Address(const net::SystemAddress& address) { return stream.WriteSystemAddress(address), *this; }
    Fields& View(const auto& id) { return id.Write(stream), *this; }
    Fields& Raw(net::ByteSpan bytes) { return stream.WriteBytes(bytes), *this; }
    Fields& Append(const Fields& other) { return stream.WriteBits(other.stream.Bits()), *this; }

    Fields& Bits(std::string_view zerosAndOnes) {
        for (const char bit : zerosAndOnes) stream.WriteBit(bit == '1');
        return *this;
    }

    /// The target, plus 4 for a call that is buffered.
    Fields& Mode(uint8_t mode) { return stream.WriteBits(&mode, 3), *this; }

    Fields& Text(std::string_view text) {
        net::StringCompressor::Reference()->EncodeString(text, 0, stream);
        return *this;
    }

    Fields& Floats(std::initializer_list<float> values) {
        for (const float value : values) stream.WriteFloatBigEndian(value);
        return *this;
    }

    /// Floats as a delta has them.
    Fields& Changes(std::initializer_list<std::optional<float>> values) {
        for (const std::optional<float> value : values) value ? Bits("1").Floats({*value}) : Bits("0");
        return *this;
    }

    net::Bytes ToBytes() const { return net::ToBytes(stream.Bytes()); }
    std::string ToText() const { return net::ToText(stream.Bits()); }

    net::BitStream stream;
};

}  // namespace vexil
