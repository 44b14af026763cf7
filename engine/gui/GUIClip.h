#pragma once

#include <vector>

#include "base/math/Matrix4x4.h"
#include "base/math/Rect.h"
#include "engine/input/InputEvent.h"

namespace vexil {

/// The part of an event that depends on the coordinates it is seen in.
struct GUIPointer {
    Vector2f position;
    Vector2f delta;
};

/// The nested rectangles that groups, scroll views and windows open, and the matrix that scales or turns the whole GUI.
///
/// Every change rewrites the event's `pointer` into the coordinates of the innermost rectangle. During a repaint it
/// also sets the device up to draw in those coordinates, cut to that rectangle. Misuse is logged and changes nothing.
class GUIClip {
public:
    using EventType = InputEvent::Type;

    /// Starts over, in screen coordinates.
    void Begin(GUIPointer& pointer, EventType type);
    /// Reports pushes and pops that do not pair up.
    void End(EventType type);
    void EndThroughException() { m_Stack.clear(); }

    /// `rect` is in the present coordinates. The point -`scrollOffset` of the new ones lies at its corner. With
    /// `resetOffset`, drawing goes on as if the new origin, moved by `renderOffset`, were the corner of the screen.
    void Push(GUIPointer& pointer, EventType type, const Rectf& rect, Vector2f scrollOffset, Vector2f renderOffset = {},
              bool resetOffset = false);
    void Pop(GUIPointer& pointer, EventType type);

    const Matrix4x4f& GetMatrix() const { return m_Matrix; }
    void SetMatrix(GUIPointer& pointer, EventType type, const Matrix4x4f& matrix);

    /// From the screen to the innermost coordinates, and back. All give zeros outside `Begin` and `End`.
    Vector2f Clip(Vector2f point) const;
    Vector2f Unclip(Vector2f point) const;
    /// Ignores the matrix.
    Rectf Unclip(const Rectf& rect) const;

    Vector2f GetAbsoluteMousePosition() const { return m_AbsoluteMousePosition; }
    /// Whether the mouse is inside the innermost rectangle.
    bool GetEnabled() const { return m_Enabled; }

private:
    /// Absolute coordinates are those before the matrix.
    struct Entry {
        /// Where the entry's own point (0, 0) lies, in absolute coordinates.
        Vector2f GetOrigin() const { return Vector2f{physicalRect.x, physicalRect.y} + scrollOffset; }

        Rectf physicalRect;  ///< Absolute, and cut to the parent's.
        Vector2f scrollOffset;
        Vector2f renderOffset;
    };

    void Apply(GUIPointer& pointer, EventType type);
    void LoadGUIClipProjection() const;

    std::vector<Entry> m_Stack;
    Matrix4x4f m_Matrix;
    Matrix4x4f m_InverseMatrix;
    Vector2f m_AbsoluteMousePosition;
    Vector2f m_AbsoluteLastMousePosition;
    bool m_Enabled = false;
};

GUIClip& GetGUIClip();

}  // namespace vexil
