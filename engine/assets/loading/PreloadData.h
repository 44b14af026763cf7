#pragma once

#include "engine/object/NamedObject.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// The assets that a level wants in memory before its own objects are read.
class PreloadData final : public NamedObject {
    VEXIL_CLASS(PreloadData, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    /// Where a level's shared-assets file keeps it.
    static constexpr int32_t kPathID = 1;

    std::vector<PPtr<Object>> m_Assets;
};

}  // namespace vexil
