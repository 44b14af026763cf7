#pragma once

#include "physics/scene/graph/CoreInteraction.h"

namespace ph {

class Shape;
struct InteractionPools;

/// An interaction between two shapes of different actors whose bounds overlap. There is exactly one for each such pair.
class ElementInteraction : public CoreInteraction {
public:
    Shape& getShape(int side) const { return *shapes[side]; }
    Shape& getOtherShape(const Shape& shape) const { return *shapes[1 - sideOf(shape)]; }

    /// Enters it in, and takes it out of, the lists of the scene, the two actors and the two shapes.
    void registerInteraction();
    void unregisterInteraction();

    void release() override;

protected:
    ElementInteraction(Shape& shape0, Shape& shape1, InteractionType kind);
    ~ElementInteraction() = default;

private:
    friend class NPhaseCore;

    /// Puts the two shapes through the filters again.
    void refresh(DirtyFlags flags) override;
    /// Ends its life and gives its memory back.
    virtual void destroy(InteractionPools& pools) = 0;

    int sideOf(const Shape& shape) const { return shapes[0] == &shape ? 0 : 1; }

    std::array<Shape*, 2> shapes;
    std::array<uint32_t, 2> shapeIndices{};  ///< Its position in each shape's list.
    bool filteredByUser = false;
    bool awaitsUserFilter = false;
};

/// Stands for a pair that is filtered out, so that a later change of the filter can bring it to life.
class ElementInteractionMarker final : public ElementInteraction {
public:
    ElementInteractionMarker(Shape& shape0, Shape& shape1)
        : ElementInteraction(shape0, shape1, InteractionType::kMarker) {}

    bool isActive() const override { return false; }

private:
    void destroy(InteractionPools& pools) override;
};

}  // namespace ph
