/*
 * Keeps a stack of nested rectangles and one matrix, and rewrites the mouse of the present event
 * whenever either changes. `Begin` stores the mouse in screen coordinates and lays down a root
 * entry. `Push`, `Pop` and `SetMatrix` then change the state and finish in `Apply`, which derives
 * the pointer afresh from the stored position, so that rounding does not add up over nested calls.
 * During a repaint `Apply` also hands the rectangle to the clip mask and loads the projection.
 */
#include "engine/gui/GUIClip.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/gui/GUIClipMask.h"
#include "engine/host/ScreenManager.h"

namespace vexil {
namespace {

/// The outermost rectangle reaches this far beyond the corner of the screen, and cuts nothing in practice.
constexpr float kRootMargin = 10000;
// Counted from -10000, so the root ends at 30000 on both axes.
constexpr float kRootSize = 40000;

constexpr float kNearPlane = -1;
constexpr float kFarPlane = 100;

Vector2f Transformed(const Matrix4x4f& matrix, Vector2f point) {
    Vector3f result;
    matrix.PerspectiveMultiplyPoint3({point.x, point.y, 0}, result);
    return {result.x, result.y};
}

void LogUnbalanced(const char* more, const char* fewer, InputEvent::Type type) {
    LogError(Format("GUI Error: You are %s more GUIClips than you are %s. Make sure they are balanced (type:%d)", more,
                    fewer, static_cast<int>(type)));
}

}  // namespace

void GUIClip::Begin(GUIPointer& pointer, EventType type) {
    m_AbsoluteMousePosition = pointer.position;
    m_AbsoluteLastMousePosition = pointer.position - pointer.delta;
    m_Matrix = m_InverseMatrix = Matrix4x4f::kIdentity;
    // The scroll offset cancels the corner: the origin is -10000 + 10000 = 0, so the root's
    // coordinates are those of the screen.
    m_Stack.assign(1, {{-kRootMargin, -kRootMargin, kRootSize, kRootSize}, {kRootMargin, kRootMargin}, {}});
    Apply(pointer, type);
}

void GUIClip::End(EventType type) {
    // A script may well leave early once its event is used.
    const bool mustBalance = type != EventType::kIgnore && type != EventType::kUsed;
    if (mustBalance && m_Stack.empty()) LogUnbalanced("popping", "pushing", type);
    if (mustBalance && m_Stack.size() > 1) LogUnbalanced("pushing", "popping", type);
    // Takes off a single entry even after unbalanced pushes; the next `Begin` discards the rest.
    if (!m_Stack.empty()) m_Stack.pop_back();
}

void GUIClip::Push(GUIPointer& pointer, EventType type, const Rectf& rect, Vector2f scrollOffset, Vector2f renderOffset,
                   bool resetOffset) {
    if (m_Stack.empty()) return LogError("GUIClip pushing empty stack not allowed.");

    const Entry& parent = m_Stack.back();
    // Must come before the push, because `Unclip` reads the origin of the innermost entry, which
    // is still the parent.
    const Rectf whole = Unclip(rect);
    Entry entry{whole, {}, parent.renderOffset};
    // With an unscrolled parent at x = 100 and a `rect` at x = -20, `whole` starts at 80 and is
    // cut to 100. The scroll offset gets 80 - 100 = -20, and the origin stays at 80.
    entry.physicalRect.Clip(parent.physicalRect);
    // The part that the parent cuts off goes into the scroll offset, so that the content stays where it is.
    entry.scrollOffset = scrollOffset + Vector2f{whole.x - entry.physicalRect.x, whole.y - entry.physicalRect.y};
    if (resetOffset) entry.renderOffset = entry.GetOrigin() + renderOffset;

    m_Stack.push_back(entry);
    Apply(pointer, type);
}

void GUIClip::Pop(GUIPointer& pointer, EventType type) {
    // The root has to stay, as `Apply` reads the last entry without asking whether there is one.
    if (m_Stack.size() <= 1) return LogError("Invalid GUIClip stack popping");
    m_Stack.pop_back();
    Apply(pointer, type);
}

void GUIClip::SetMatrix(GUIPointer& pointer, EventType type, const Matrix4x4f& matrix) {
    Matrix4x4f inverse;
    // Both matrices are replaced only once the inversion has worked, so the two stay inverse to
    // each other.
    if (!InvertMatrix4x4_Full(matrix, inverse)) {
        return LogError(
            "Ignoring invalid matrix assinged to GUI.matrix - the matrix needs to be invertible. "
            "Did you scale by 0 on Z-axis?");
    }
    m_Matrix = matrix;
    m_InverseMatrix = inverse;
    if (!m_Stack.empty()) Apply(pointer, type);
}

Vector2f GUIClip::Clip(Vector2f point) const {
    // The matrix is undone first and the origin taken off second; `Unclip` goes the opposite way.
    return m_Stack.empty() ? Vector2f{} : Transformed(m_InverseMatrix, point) - m_Stack.back().GetOrigin();
}

Vector2f GUIClip::Unclip(Vector2f point) const {
    return m_Stack.empty() ? Vector2f{} : Transformed(m_Matrix, point + m_Stack.back().GetOrigin());
}

Rectf GUIClip::Unclip(const Rectf& rect) const {
    if (m_Stack.empty()) return {};
    const Vector2f origin = m_Stack.back().GetOrigin();
    return {rect.x + origin.x, rect.y + origin.y, rect.width, rect.height};
}

void GUIClip::Apply(GUIPointer& pointer, EventType type) {
    const Entry& top = m_Stack.back();
    // `physicalRect` knows nothing of the matrix, so the mouse is brought back through the inverse
    // before the test.
    m_Enabled = top.physicalRect.Contains(Transformed(m_InverseMatrix, m_AbsoluteMousePosition));
    pointer.position = Clip(m_AbsoluteMousePosition);
    // Both ends of the movement go through the same conversion, so the delta follows scale and
    // rotation. A wheel event keeps its delta as it came.
    if (type != EventType::kScrollWheel) pointer.delta = pointer.position - Clip(m_AbsoluteLastMousePosition);
    if (type != EventType::kRepaint) return;

    // The corner less the origin is -`scrollOffset`: an entry scrolled by -20 shows its content
    // from x = 20 on.
    SetGUIClipRect({-top.scrollOffset.x, -top.scrollOffset.y, top.physicalRect.width, top.physicalRect.height});
    LoadGUIClipProjection();
}

void GUIClip::LoadGUIClipProjection() const {
    const Entry& top = m_Stack.back();
    const auto width = static_cast<float>(GetScreenManager().GetWidth());
    const auto height = static_cast<float>(GetScreenManager().GetHeight());
    // The corner goes between two pixels, so that pictures and text stay sharp.
    GfxDevice& device = GetGfxDevice();
    const Vector3f origin{device.SnapToPixel(top.physicalRect.x - top.renderOffset.x) + top.scrollOffset.x,
                          device.SnapToPixel(top.physicalRect.y - top.renderOffset.y) + top.scrollOffset.y, 0};

    Matrix4x4f projection;
    // A point is moved by `origin` first, then goes through the GUI matrix and at last the
    // projection. With the matrix in here, the view matrix stays free for text to replace.
    projection.SetOrtho(0, width, height, 0, kNearPlane, kFarPlane).MultiplyInPlace(m_Matrix).Translate(origin);
    device.SetViewport(device.GetTargetRect());
    device.SetProjectionMatrix(projection);
    device.SetViewMatrix(Matrix4x4f::kIdentity);
}

GUIClip& GetGUIClip() {
    static GUIClip clip;
    return clip;
}

}  // namespace vexil
