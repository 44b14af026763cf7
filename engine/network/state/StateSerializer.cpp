/*
 * Carries values in both directions through shared routines, so a packer's list of calls fixes the
 * layout of the message, the base and the record alike. SerializeChange takes the value's place
 * from the base, passes the flag bit, then the value if the flag is set, and records the outcome.
 * Nothing in the stream names a value, so writer and reader must make the same calls in the same
 * order.
 */
#include "engine/network/state/StateSerializer.h"

#include <cmath>
#include <functional>

namespace vexil {
namespace {

// Whatever has no branch here goes out as 32 raw bits, so its type must be four bytes wide.
template <class T>
void Write(BitStream& stream, const T& value) {
    if constexpr (std::is_same_v<T, NetworkViewID>) {
        value.Write(stream);
    } else if constexpr (std::is_same_v<T, bool>) {
        stream.WriteBit(value);
    } else if constexpr (std::is_same_v<T, uint8_t>) {
        stream.WriteUInt8(value);
    } else {
        stream.WriteUInt32(std::bit_cast<uint32_t>(value));
    }
}

template <class T>
bool Read(BitStream& stream, T& value) {
    if constexpr (std::is_same_v<T, NetworkViewID>) {
        return value.Read(stream);
    } else if constexpr (std::is_same_v<T, bool>) {
        return stream.ReadSingleBit(value);
    } else if constexpr (std::is_same_v<T, uint8_t>) {
        return stream.ReadUInt8(value);
    } else if constexpr (std::is_same_v<T, float>) {
        return stream.ReadFloatBigEndian(value);
    } else {
        return ReadInt(stream, value);
    }
}

}  // namespace

// Takes a value whole or not at all: with 3 bytes left and a T of 4, the result is zero and the
// base is then empty.
template <class T>
T StateSerializer::TakeBase() {
    std::array<uint8_t, sizeof(T)> bytes{};
    if (m_Base.size() >= bytes.size()) std::copy_n(m_Base.begin(), bytes.size(), bytes.begin());
    m_Base = m_Base.subspan(std::min(m_Base.size(), bytes.size()));
    return std::bit_cast<T>(bytes);
}

template <class T>
void StateSerializer::Record(const T& value) {
    for (const uint8_t byte : std::bit_cast<std::array<uint8_t, sizeof(T)>>(value)) m_Record->push_back(byte);
}

template <class T>
void StateSerializer::SerializeInFull(T& value) {
    if (IsReading()) {
        m_IsOk &= Read(m_Stream, value);
    } else {
        Write(m_Stream, value);
    }
}

template <class T, class IsSame>
void StateSerializer::SerializeChange(T& value, IsSame isSame) {
    if (!m_Record) {
        m_HasChanged |= !IsReading();
        return SerializeInFull(value);
    }

    const T base = TakeBase<T>();
    bool differs = !IsReading() && !isSame(value, base);
    m_HasChanged |= differs;
    SerializeInFull(differs);
    if (differs) {
        SerializeInFull(value);
    } else if (IsReading()) {
        value = base;
    }
    // The reader keeps the base when nothing is sent, so that is recorded, not the value. With an
    // epsilon of 0.1 and a base of 1.0, 1.06 is not sent and 1.0 stays; 1.12 is then 0.12 away and
    // goes out.
    Record(differs ? value : base);
}

void StateSerializer::SerializeBool(bool& value) {
    // A flag would cost as much as the value.
    SerializeInFull(value);
    // Taken when reading too, so that the values after it find their own places.
    const bool base = TakeBase<uint8_t>() != 0;
    m_HasChanged |= !IsReading() && (!m_Record || value != base);
    if (m_Record) Record(value);
}

void StateSerializer::SerializeChar(uint8_t& value) {
    SerializeChange(value, std::equal_to());
}

void StateSerializer::SerializeInt(int32_t& value) {
    SerializeChange(value, std::equal_to());
}

void StateSerializer::SerializeViewID(NetworkViewID& value) {
    SerializeChange(value, std::equal_to());
}

void StateSerializer::SerializeBytes(std::span<uint8_t> bytes) {
    if (bytes.empty()) return;
    if (IsReading()) {
        m_IsOk &= m_Stream.ReadBytes(bytes);
    } else {
        m_Stream.WriteBytes(bytes);
        m_HasChanged = true;
    }
}

void StateSerializer::SerializeFloat(float& value, float epsilon) {
    // The comparison is strict and fails for NaN, so a NaN counts as a change.
    SerializeChange(value, [epsilon](float a, float b) { return std::abs(a - b) < epsilon; });
    m_IsFinite &= std::isfinite(value);
}

void StateSerializer::SerializeVector3(Vector3f& value, float epsilon) {
    for (float* part : {&value.x, &value.y, &value.z}) SerializeFloat(*part, epsilon);
}

void StateSerializer::SerializeQuaternion(Quaternionf& value, float epsilon) {
    for (float* part : {&value.x, &value.y, &value.z, &value.w}) SerializeFloat(*part, epsilon);
}

}  // namespace vexil
