#pragma once

#include <ranges>

#include "physics/foundation/containers/SlabPool.h"
#include "physics/foundation/math/Bounds3.h"
#include "physics/scene/graph/FwVolume.h"
#include "physics/scene/graph/IndexedList.h"

namespace ph {

class RawBoundsVolume;
class Scene;
class Shape;

/// Hears of the shapes whose bounds begin and cease to overlap a `RawBoundsVolume`. Every beginning has its end, at the
/// latest when the shape or the volume goes. The calls come in the middle of a step or a release, and must not create
/// or release anything in the volume's scene.
class ICoreUserRawBoundsReport {
public:
    virtual void onElementOverlapBegin(RawBoundsVolume& volume, Shape& shape) = 0;
    virtual void onElementOverlapEnd(RawBoundsVolume& volume, Shape& shape) = 0;

protected:
    ~ICoreUserRawBoundsReport() = default;
};

/// A shape at a volume. Both list it, so that either can go without a search of the scene.
struct RawBoundsElementOverlap {
    RawBoundsVolume& volume;
    Shape& shape;
    RawBoundsElementOverlap* nextOfShape;
    ListSlot volumeSlot{};
};

/// A box in the broad phase that collides with nothing, and only knows which shapes were at it in the last substep.
/// It must not outlive its scene.
class RawBoundsVolume final : public FwVolume, public PhAllocateable<> {
public:
    enum class Interest { kAllShapes, kShapesOfBodies };

    RawBoundsVolume(Scene& owningScene, Interest wanted, ICoreUserRawBoundsReport* overlapReport = nullptr)
        : FwVolume(VolumeKind::kRawBounds), scene(owningScene), interest(wanted), report(overlapReport) {}
    ~RawBoundsVolume() { setBounds({}); }

    Scene& getScene() const { return scene; }

    /// Not during a substep. Empty bounds, with which it starts, take it out of the broad phase and end its overlaps.
    void setBounds(const PhBounds3& value);

    auto getShapes() const {
        return overlaps.all() | std::views::transform([](const auto* overlap) { return &overlap->shape; });
    }

    /// For a shape that leaves the broad phase.
    static void endOverlapsOf(Shape& shape);

private:
    void onOverlapCreated(FwVolume& other) override;
    void onOverlapRemoved(FwVolume& other) override;
    void endOverlap(Shape& shape);

    Scene& scene;
    Interest interest;
    ICoreUserRawBoundsReport* report;
    PhBounds3 bounds;
    PhSlabPool<RawBoundsElementOverlap> pool;
    IndexedList<RawBoundsElementOverlap, &RawBoundsElementOverlap::volumeSlot> overlaps;
};

}  // namespace ph
