/*
 * Keeps a private copy of a grid of height samples, together with its layout, height range and the
 * pair of materials it uses. Loading validates the description, copies the samples and only then
 * derives the rest from them. Blocks of samples can be overwritten later within the same layout,
 * and the raw bytes can be saved again.
 */
#include "physics/mesh/heightfield/HeightField.h"

#include <bitset>

#include "physics/foundation/Report.h"

namespace ph {
namespace {

/// Edges are numbered in 32 bits, three to a sample.
constexpr uint64_t kMaxSamples = UINT32_MAX / 3;

bool fitsWithin(uint32_t first, uint32_t count, uint32_t total) {
    // Subtracting avoids the wrap that `first + count` could suffer. Of 10 rows, a block from row
    // 8 may have 2 but not 3, and an empty block may start at 10.
    return first <= total && count <= total - first;
}

}  // namespace

bool HeightField::load(const PhHeightFieldDesc& desc) {
    if (const char* fault = desc.findFault()) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "HeightField::load: desc.isValid() failed! %s", fault);
        return false;
    }
    if (desc.verticalExtent != 0) {
        PhFoundationReport(PhErrorCode::kWarning, "HeightField::load: vertical extent is deprecated. Use thickness!");
    }
    if (!copySamples(desc)) {
        PhFoundationReport(PhErrorCode::kOutOfMemory, "HeightField::load: PH_ALLOC failed!");
        return false;
    }
    layout = desc;
    // The layout now points at the field's own cells, so the caller's samples are not needed after
    // the load.
    layout.samples = cells.data();
    heights = measureHeights(getWholeRange());
    findMaterialPair();
    return true;
}

bool HeightField::copySamples(const PhHeightFieldDesc& desc) {
    // Multiplied in 64 bits, because 65536 rows by 65536 columns would wrap to 0 in 32 and pass
    // the limit.
    const uint64_t count = uint64_t{desc.nbRows} * desc.nbColumns;
    if (count > kMaxSamples) return false;
    const auto* source = static_cast<const std::byte*>(desc.samples);
    try {
        // The new container is complete before it replaces `cells`, so a failed allocation leaves
        // the old samples in place. Whole strides are copied, including any bytes beyond the
        // sample itself.
        cells = GeoContainer<std::byte>(source, source + count * desc.sampleStride);
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

void HeightField::findMaterialPair() {
    std::bitset<PhHeightFieldSample::kMaterialMask + 1> used;
    getWholeRange().forEachCell([&](uint32_t row, uint32_t column) {
        const uint32_t cell = vertexAt(row, column);
        // Each cell has two triangles, numbered 2 * cell and 2 * cell + 1.
        used[getTriangleMaterial(2 * cell)] = used[getTriangleMaterial(2 * cell + 1)] = true;
    });

    materialPair.reset();
    // A pair exists only for exactly two materials; one, or three and more, leave it empty. The
    // scan below puts the smaller index first.
    if (used.count() != 2) return;
    FixedList<uint16_t, 2> materials;
    for (uint16_t material = 0; material < used.size(); ++material) {
        if (used[material]) materials.push_back(material);
    }
    materialPair = {materials[0], materials[1]};
}

bool HeightField::modifySamples(const PhHeightFieldBlock& block, uint32_t sourceStride, const void* source) {
    if (source == nullptr || !fitsWithin(block.firstRow, block.nbRows, layout.nbRows) ||
        !fitsWithin(block.firstColumn, block.nbColumns, layout.nbColumns)) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "HeightField::modifySamples: invalid block of samples!");
        return false;
    }
    const size_t stride = layout.sampleStride;
    for (uint32_t row = 0; row < block.nbRows; ++row) {
        const uint32_t first = vertexAt(block.firstRow + row, block.firstColumn);
        // Source rows lie `sourceStride` bytes apart, but samples within a row must be spaced as
        // in the field. The source may overlap the field's own cells.
        std::memmove(cells.data() + first * stride, static_cast<const std::byte*>(source) + size_t{row} * sourceStride,
                     block.nbColumns * stride);
        // The range is widened, not measured again. If it was 0 to 10 and the only 10 is replaced
        // by 4, it stays 0 to 10, which still encloses the samples.
        for (uint32_t column = 0; column < block.nbColumns; ++column) heights.include(getSampleHeight(first + column));
    }
    return true;
}

PhHeightFieldDesc HeightField::saveToDesc() const {
    PhHeightFieldDesc desc = layout;
    // The description carries no pointer to the samples; `saveCells` hands out their bytes.
    desc.samples = nullptr;
    return desc;
}

size_t HeightField::saveCells(std::span<std::byte> buffer) const {
    // A short buffer receives only the leading bytes, which the returned count tells the caller.
    const size_t count = std::min(buffer.size(), cells.size());
    std::copy_n(cells.begin(), count, buffer.begin());
    return count;
}

float HeightField::sampleHeight(float sx, float sz) const {
    // The far borders count as inside. A NaN coordinate fails the comparisons and gives 0, like a
    // point outside.
    const bool inside =
        sx >= 0 && sz >= 0 && sx <= static_cast<float>(lastRow()) && sz <= static_cast<float>(lastColumn());
    return inside ? getHeight(getCellAt(sx, sz)) : 0;
}

}  // namespace ph
