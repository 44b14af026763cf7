/*
 * Reads the parts of a binary pass that need more than a plain copy: references, array counts and
 * data kept in resource images. A count is checked against the bytes left before anything is sized
 * by it. An image is made active first and serves a single array or streaming description, after
 * which arrays come from the main data again.
 */
#include "engine/transfer/BinaryReadTransfer.h"

#include "base/Log.h"

namespace vexil {
namespace {

/// The bytes that are left set no bound on elements that take none.
constexpr int32_t kMaxEmptyElements = 1 << 16;

}  // namespace

void BinaryReadTransfer::SkipTypelessData() {
    // Skips and aligns just as `TransferTypelessData` does, so the next field is found at the same
    // place.
    m_Reader.Skip(BeginArray(0));
    Align();
}

void BinaryReadTransfer::TransferInstanceID(int32_t& instanceID) {
    // The whole identifier is read in both cases; outside a serialized file its `fileID` holds the
    // instance ID directly.
    LocalIdentifier stored;
    m_Reader.Read(stored);
    instanceID = HasFlag(kTransferSerializedFile) ? m_Resolver->LocalIdentifierToInstanceID(stored) : stored.fileID;
}

size_t BinaryReadTransfer::BeginArray(size_t, size_t minElementBytes) {
    int32_t count = 0;
    m_Reader.Read(count);
    const bool isAbsurd = count < 0 || (minElementBytes == 0 && count > kMaxEmptyElements);
    // `SIZE_MAX` makes the check below fail for an absurd count. Otherwise 1000 elements of 4
    // bytes need 4000 bytes.
    const size_t bytesNeeded = isAbsurd ? SIZE_MAX : static_cast<size_t>(count) * minElementBytes;
    return m_Reader.CheckAvailable(bytesNeeded) ? static_cast<size_t>(count) : 0;
}

bool BinaryReadTransfer::ActivateResourceImage(ResourceImageKind kind) {
    const auto index = static_cast<size_t>(kind);
    // A missing image also deactivates the one chosen before.
    m_ActiveImage = m_Images && (*m_Images)[index] ? &*(*m_Images)[index] : nullptr;
    return m_ActiveImage != nullptr;
}

std::span<const uint8_t> BinaryReadTransfer::ReadResourceImage(size_t offset, size_t size) const {
    if (!m_ActiveImage) {
        ReportMissingImage();
        return {};
    }
    const std::span<const uint8_t> data = m_ActiveImage->GetData();
    // Subtracting after the offset check cannot wrap, whereas `offset + size` could.
    if (offset > data.size() || size > data.size() - offset) {
        LogError("Resource image '" + m_ActiveImage->GetPath() + "' is shorter than its serialized file expects.");
        return {};
    }
    return data.subspan(offset, size);
}

StreamingInfo BinaryReadTransfer::GetStreamingInfo(uint32_t offset, uint32_t size) {
    if (!m_ActiveImage) {
        ReportMissingImage();
        return {};
    }
    return {offset, size, std::exchange(m_ActiveImage, nullptr)->GetPath()};
}

std::span<const uint8_t> BinaryReadTransfer::ReadArrayFromImage(size_t elementSize) {
    // Read as unsigned, a negative count or offset lies outside every image.
    uint32_t count = 0;
    uint32_t offset = 0;
    Transfer(count, "ri_size");
    Transfer(offset, "ri_offset");
    const std::span<const uint8_t> bytes = ReadResourceImage(offset, count * elementSize);
    // Cleared even if the range was refused, so the next array doesn't look for an image.
    m_ActiveImage = nullptr;
    return bytes;
}

void BinaryReadTransfer::ReportMissingImage() const {
    LogError("Resource image for '" + m_Reader.GetCache().GetPathName() + "' couldn't be loaded!");
}

}  // namespace vexil
