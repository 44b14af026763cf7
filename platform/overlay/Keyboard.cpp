#include "platform/overlay/Keyboard.h"

#include <optional>
#include <set>

#include "platform/overlay/Canvas.h"
#include "platform/overlay/Overlay.h"
#include "platform/overlay/SystemFont.h"

namespace vexil {
namespace {

using namespace overlay_style;

constexpr float kToolbarHeight = 48;
constexpr float kTextViewHeight = 100;
constexpr float kControlHeight = 30;
constexpr float kDoneButtonWidth = 50;
constexpr float kGap = 12;  ///< Beside and between the field and the button.
constexpr float kPadding = 6;
constexpr TextStyle kFieldText{20, kDarkText};
constexpr TextStyle kViewText{18, kDarkText};
constexpr float kLineHeight = 22;

/// Breaks a text at its line ends and wherever a line is full.
std::vector<std::string> WrapText(std::string_view text, float width) {
    std::vector<std::string> lines(1);
    for (const std::string_view character : SplitCharacters(text)) {
        const float widthWithIt = MeasureText(lines.back(), kViewText.size) + MeasureText(character, kViewText.size);
        if (character == "\n" || widthWithIt > width) lines.emplace_back();
        if (character != "\n") lines.back() += character;
    }
    return lines;
}

class KeyboardView final : public Overlay {
public:
    std::shared_ptr<const KeyboardOnScreen> Show(KeyboardOnScreen settings) {
        Hide();
        m_Editing = std::make_shared<KeyboardOnScreen>(std::move(settings));
        m_IsFieldShown.reset();
        Present();
        return m_Editing;
    }

    void Hide() {
        if (m_Editing) m_Editing->done = true;
        m_Editing.reset();
        Withdraw();
    }

    void KeepForField(const KeyboardOnScreen& keyboard) {
        if (&keyboard == m_Editing.get()) m_IsFieldShown = true;
    }

    void HideWithoutField() {
        if (!m_Editing || !m_IsFieldShown) return;
        if (!*m_IsFieldShown) {
            m_Editing->isAbandoned = true;
            Hide();
        }
        m_IsFieldShown = false;
    }

    bool IsActive() const { return m_Editing != nullptr; }
    void SetAttached(bool attached) {
        Withdraw();
        if (attached && IsActive()) Present();
    }

    void Draw(Canvas& canvas) const override {
        const KeyboardLayout layout(canvas.GetSize(), m_Editing->multiline);
        canvas.Fill(layout.toolbar, kBar);
        canvas.DrawButton("DONE", layout.doneButton);
        canvas.Fill(layout.input, kText);

        const Rectf& input = layout.input;
        const Rectf inner{input.x + kPadding, input.y + kPadding, input.width - 2 * kPadding,
                          input.height - 2 * kPadding};
        m_Editing->multiline ? DrawTextView(canvas, inner) : DrawField(canvas, inner);
    }

    bool HandleTap(Vector2f point, Vector2f screen) override {
        const KeyboardLayout layout(screen, m_Editing->multiline);
        if (layout.doneButton.Contains(point)) Hide();
        return layout.toolbar.Contains(point) || layout.input.Contains(point);
    }

    void HandleKey(OverlayKey key) override {
        Invalidate();
        std::string& text = m_Editing->text;
        if (key == OverlayKey::kBackspace && !text.empty()) {
            text.resize(text.size() - SplitCharacters(text).back().size());
        } else if (key == OverlayKey::kReturn && m_Editing->multiline) {
            text += '\n';
        } else if (key == OverlayKey::kReturn || key == OverlayKey::kEscape) {
            Hide();
        }
    }

    void HandleText(std::string_view typed) override {
        m_Editing->text += typed;
        Invalidate();
    }

    bool WantsText() const override { return true; }

private:
    /// With the caret.
    std::string GetShownText() const {
        const std::string& text = m_Editing->text;
        return (m_Editing->secure ? std::string(SplitCharacters(text).size(), '*') : text) + "|";
    }

    void DrawField(Canvas& canvas, const Rectf& box) const {
        if (m_Editing->text.empty()) {
            // The blank leaves room for the caret.
            canvas.DrawLabel(" " + m_Editing->placeholder, box, Canvas::Align::kLeft, {kFieldText.size, kFaintText});
        }
        // A text too long for the field shows its end.
        const std::string text = GetShownText();
        const bool fits = MeasureText(text, kFieldText.size) <= box.width;
        canvas.DrawLabel(text, box, fits ? Canvas::Align::kLeft : Canvas::Align::kRight, kFieldText);
    }

    void DrawTextView(Canvas& canvas, const Rectf& box) const {
        const std::vector<std::string> lines = WrapText(GetShownText(), box.width);
        float y = std::min(box.y, box.GetYMax() - lines.size() * kLineHeight);
        for (const std::string& line : lines) {
            canvas.DrawText(line, {box.x, y + kViewText.size}, kViewText, box);
            y += kLineHeight;
        }
    }

    std::shared_ptr<KeyboardOnScreen> m_Editing;  ///< Null while the keyboard is closed.
    std::optional<bool> m_IsFieldShown;           ///< Since the last repaint; empty without a text field.
};

KeyboardView gView;
std::set<ScreenOrientation> gRefusedOrientations;

}  // namespace

KeyboardLayout::KeyboardLayout(Vector2f screen, bool multiline)
    : toolbar{0, screen.y - kToolbarHeight, screen.x, kToolbarHeight} {
    const float controlTop = toolbar.y + (kToolbarHeight - kControlHeight) / 2;
    doneButton = {screen.x - kGap - kDoneButtonWidth, controlTop, kDoneButtonWidth, kControlHeight};
    input = multiline ? Rectf{0, toolbar.y - kTextViewHeight, screen.x, kTextViewHeight}
                      : Rectf{kGap, controlTop, doneButton.x - 2 * kGap, kControlHeight};
}

std::shared_ptr<const KeyboardOnScreen> OpenKeyboard(KeyboardOnScreen settings) {
    return gView.Show(std::move(settings));
}

void HideKeyboard() {
    gView.Hide();
}

void KeepKeyboardForField(const KeyboardOnScreen& keyboard) {
    gView.KeepForField(keyboard);
}

void HideKeyboardWithoutField() {
    gView.HideWithoutField();
}

bool IsKeyboardActive() {
    return gView.IsActive();
}

void DetachKeyboardView() {
    gView.SetAttached(false);
}

void AttachKeyboardView() {
    gView.SetAttached(true);
}

void SetKeyboardAutorotation(ScreenOrientation orientation, bool allowed) {
    if (allowed) {
        gRefusedOrientations.erase(orientation);
    } else {
        gRefusedOrientations.insert(orientation);
    }
}

bool ShouldKeyboardAutorotate(ScreenOrientation orientation) {
    return !gRefusedOrientations.contains(orientation);
}

}  // namespace vexil
