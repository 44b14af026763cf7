#pragma once

#include <functional>
#include <string>
#include <vector>

#include "base/math/Rect.h"
#include "platform/overlay/Overlay.h"

namespace vexil {

/// A full-screen overlay of pages, each a list of rows, with buttons to go back, to scroll and to close it. The arrow
/// keys, Return, Backspace and Escape do the same.
class ListView final : public Overlay {
public:
    struct Row {
        std::string label;
        std::string detail{};  ///< Small, below the label.
        std::string value{};   ///< On the right.
        bool isFaint = false;
        std::function<void()> action{};
    };

    struct Page {
        std::string title;
        std::vector<Row> rows{};
        std::string textIfEmpty{};
    };

    /// Where the controls lie on a screen of the given size.
    struct Layout {
        explicit Layout(Vector2f screen);
        /// `slot` counts the rows on screen.
        Rectf GetRow(size_t slot) const;

        Rectf header, back, close, footer, previous, next;
        size_t rowsPerScreen;
    };

    /// Shows a page in front of the present one, if any.
    void Push(Page page);
    void Close();

    /// Runs each time the view has left the screen.
    std::function<void()> onClosed;

    void Draw(Canvas& canvas) const override;
    bool HandleTap(Vector2f point, Vector2f screen) override;
    void HandleWheel(int notches) override { MoveCursor(-notches); }
    void HandleKey(OverlayKey key) override;

private:
    struct OpenPage : Page {
        size_t cursor = 0;  ///< The row that Return activates. The screenful that holds it is shown.
    };

    void Back();
    void MoveCursor(int rows);
    void Activate(size_t row);
    void DrawFooter(Canvas& canvas, const Layout& layout) const;

    std::vector<OpenPage> m_Pages;
};

}  // namespace vexil
