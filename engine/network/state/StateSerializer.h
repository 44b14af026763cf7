#pragma once

#include <vector>

#include "base/math/Quaternion.h"
#include "engine/network/views/NetworkViewID.h"

namespace vexil {

/// Writes values to a message, or reads them from it, so that one list of calls serves both ends.
///
/// Given a record it works in deltas. Each value is compared with the one at the same place in the base, and takes a
/// single 0 bit if it has not changed. The record receives the values as the reader will know them, and is the next
/// base at both ends. A base that is too short goes on with zeros.
class StateSerializer {
public:
    enum Direction : bool { kWriting = false, kReading = true };

    StateSerializer(BitStream& stream, Direction direction) : StateSerializer(stream, nullptr, {}, direction) {}
    StateSerializer(BitStream& stream, std::vector<uint8_t>* record, net::ByteSpan base, Direction direction)
        : m_Stream(stream), m_Record(record), m_Base(base), m_Direction(direction) {}

    bool IsReading() const { return m_Direction == kReading; }
    /// While this is off, a packer reads the values but leaves its component alone.
    void SetMayApply(bool mayApply) { m_MayApply = mayApply; }
    /// Whether what was read is complete, finite and wanted.
    bool MayApply() const { return IsReading() && m_MayApply && m_IsOk && m_IsFinite; }
    /// Whether anything that was written is news to the reader.
    bool HasChanged() const { return m_HasChanged; }
    /// False once a read has run past the end of the message.
    bool IsOk() const { return m_IsOk; }
    /// False once a float was infinite or not a number.
    bool IsFinite() const { return m_IsFinite; }

    void SerializeBool(bool& value);
    void SerializeChar(uint8_t& value);
    void SerializeInt(int32_t& value);
    void SerializeViewID(NetworkViewID& value);
    /// Always in full, and never recorded. Both ends must know the length.
    void SerializeBytes(std::span<uint8_t> bytes);

    // A float has changed once it is `epsilon` away from the last one sent, so a slow drift adds up.

    void SerializeFloat(float& value, float epsilon = 0);
    void SerializeVector3(Vector3f& value, float epsilon = 0);
    void SerializeQuaternion(Quaternionf& value, float epsilon = 0);

private:
    /// A bit that says whether the value differs from its base, then the value if it does.
    template <class T, class IsSame>
    void SerializeChange(T& value, IsSame isSame);
    template <class T>
    void SerializeInFull(T& value);

    template <class T>
    T TakeBase();
    template <class T>
    void Record(const T& value);

    BitStream& m_Stream;
    std::vector<uint8_t>* m_Record;
    net::ByteSpan m_Base;  ///< What is left of it.
    Direction m_Direction;
    bool m_MayApply = true;
    bool m_HasChanged = false;
    bool m_IsOk = true;
    bool m_IsFinite = true;
};

}  // namespace vexil
