#pragma once

#include "base/math/Rect.h"
#include "engine/scene/Behaviour.h"

namespace vexil {

class Camera;
class Transform;

/// A picture or text drawn flat over a camera's image by its `GUILayer`.
///
/// The x and y of its position are fractions of the viewport from the bottom left; its local z orders it, with the
/// lowest underneath.
class GUIElement : public Behaviour {
    VEXIL_ABSTRACT_CLASS(GUIElement, Behaviour)

public:
    /// The elements that are enabled and active.
    static const List<GUIElement>& GetEnabledElements();

    /// Draws into the viewport of `camera`, which is being rendered.
    virtual void RenderGUIElement(Camera& camera) = 0;
    /// In pixels from the bottom left of the camera's viewport or, without a camera, of the window. A mirrored element
    /// has a negative size.
    virtual Rectf GetScreenRect(Camera* camera) = 0;
    /// Asks only about the rectangle: a hidden or covered element can be hit too. Without a camera, `point` counts from
    /// the bottom left of the window, and the element lies wherever a camera draws it there.
    bool HitTest(Vector2f point, Camera* camera);

    const Transform& GetTransform() const;

protected:
    /// In pixels; of the window, without a camera.
    static Vector2f GetViewportSize(Camera* camera);

private:
    bool Covers(Vector2f point, Camera* camera);

    void AddToManager() override;
    void RemoveFromManager() override { m_EnabledLink.RemoveFromList(); }

    ListNode<GUIElement> m_EnabledLink{this};
};

}  // namespace vexil
