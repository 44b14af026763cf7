/*
 * Serves decoded bytes in whatever amounts a reader asks for, even if the subclass decodes only
 * whole blocks. While no block size is set, reads go straight to the subclass; otherwise they
 * drain a block that is refilled once it is used up. Seeking drops what is left of the block, as
 * it belongs to the old position.
 */
#include "audio/core/sounds/Codec.h"

#include <algorithm>
#include <cstring>

#include "audio/core/MemoryTracker.h"

namespace Chime {

void Codec::getMemoryUsed(MemoryTracker& tracker) const {
    tracker.add(this, MemoryTracker::kCodecs, sizeof m_WaveInfo + m_Block.size());
}

CHIME_RESULT Codec::readBuffered(void* buffer, uint32_t size, uint32_t& bytesRead) {
    for (bytesRead = 0; bytesRead < size;) {
        uint8_t* destination = static_cast<uint8_t*>(buffer) + bytesRead;
        uint32_t portion = 0;
        const CHIME_RESULT result = m_Block.empty() ? read(destination, size - bytesRead, portion)
                                                    : readFromBlock(destination, size - bytesRead, portion);
        bytesRead += portion;
        if (result != kOk) return result;
        // Success without bytes counts as the end; otherwise this loop would never finish.
        if (portion == 0) return kEndOfFile;
    }
    return kOk;
}

CHIME_RESULT Codec::readFromBlock(uint8_t* buffer, uint32_t size, uint32_t& bytesRead) {
    if (m_BlockPosition == m_BlockEnd) {
        m_BlockPosition = m_BlockEnd = 0;
        CHIME_TRY(read(m_Block.data(), static_cast<uint32_t>(m_Block.size()), m_BlockEnd));
    }
    bytesRead = std::min(size, m_BlockEnd - m_BlockPosition);
    std::memcpy(buffer, m_Block.data() + m_BlockPosition, bytesRead);
    m_BlockPosition += bytesRead;
    return kOk;
}

CHIME_RESULT Codec::seek(uint32_t position, TimeUnit unit) {
    if (unit != kTimeFrames && unit != kTimeRawBytes) return kUnsupportedFormat;
    m_BlockPosition = m_BlockEnd = 0;
    return unit == kTimeFrames ? setPosition(position) : setRawPosition(position);
}

CHIME_RESULT Codec::discard(uint32_t bytes) {
    uint8_t dropped[1000];
    for (uint32_t portion = 0; bytes > 0; bytes -= portion) {
        // Success means the whole portion arrived, so 2500 bytes go as 1000, 1000 and 500.
        CHIME_TRY(readBuffered(dropped, std::min<uint32_t>(bytes, sizeof dropped), portion));
    }
    return kOk;
}

}  // namespace Chime
