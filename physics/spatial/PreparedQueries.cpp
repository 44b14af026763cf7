#include "physics/spatial/PreparedQueries.h"

#include "physics/geo/BoxPairAxes.h"

namespace ph::Spatial {

PreparedBox::PreparedBox(const PhBox& box)
    : reach(box.bounds()), center(toFloat4(box.center)), extents(toFloat4(box.extents)) {
    constexpr float kSlack = BoxPairAxes::kCosineSlack;
    for (int k = 0; k < 3; ++k) {
        axes.set(k, box.rot.column(k));
        axisSizes.set(k, absolute(box.rot.column(k)) + PhVec3(kSlack));
        across[k] = CrossAxes(box.rot.column(k), kSlack);
    }
    // Across one of its axes only the other two cast a shadow, and each is the cross product of the remaining pair.
    for (int k = 0; k < 3; ++k) {
        const int second = (k + 1) % 3;
        const int third = (k + 2) % 3;
        const PhVec3 radii = axisSizes.get(third) * box.extents[second] + axisSizes.get(second) * box.extents[third];
        ownRadii[k] = Float4{radii.z, radii.x, radii.y, 0};
    }
}

}  // namespace ph::Spatial
