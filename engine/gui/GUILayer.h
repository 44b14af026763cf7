#pragma once

#include "engine/render/camera/RenderLayer.h"

namespace vexil {

class GUIElement;

/// Makes the camera beside it draw the GUI elements of the layers it sees, after everything else.
class GUILayer final : public RenderLayer {
    VEXIL_CLASS(GUILayer, RenderLayer)

public:
    void Render() override;
    /// Whether it is enabled and its camera sees the element's layer.
    bool Shows(const GUIElement& element) const;

private:
    struct Entry {
        float z;
        // Of equal z, the newest is on top. The IDs of stored elements rise, and those made in play fall.
        bool isMadeInPlay;
        InstanceID order;
        GUIElement* element;

        auto operator<=>(const Entry&) const = default;
    };

    // The camera looks for this layer itself, as it comes after the image filters.
    void AddToManager() override {}
    void RemoveFromManager() override {}

    std::vector<Entry> m_DrawOrder;  ///< Kept between frames for its memory.
};

}  // namespace vexil
