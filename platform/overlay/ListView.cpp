/*
 * Paints the top page of a stack of lists and turns taps, wheel notches and keys into steps
 * between pages and along rows. Drawing and tapping each work out the same Layout from the
 * screen's size, so the two sizes must agree for a tap to hit what was drawn. No scroll position
 * is kept: the screenful shown follows from the page's cursor, and moving the cursor is what
 * scrolls. Push must come before drawing or input, which take the top page without asking whether
 * there is one.
 */
#include "platform/overlay/ListView.h"

#include "base/text/Strings.h"
#include "platform/overlay/Canvas.h"
#include "platform/overlay/SystemFont.h"

namespace vexil {
namespace {

using namespace overlay_style;
using Align = Canvas::Align;

constexpr float kBarHeight = 36;
constexpr float kRowPitch = 34;
constexpr float kRowGap = 2;
constexpr float kMargin = 6;
constexpr float kButtonWidth = 72;
constexpr float kRowIndent = 18;
constexpr float kDetailHeight = 14;

void DrawRow(Canvas& canvas, const ListView::Row& row, const Rectf& box, bool hasCursor) {
    const auto ink = [&](ColorRGBA32 color) { return hasCursor ? kDarkText : row.isFaint ? kFaintText : color; };
    canvas.DrawPlate(box, hasCursor);

    Rectf text{box.x + kRowIndent, box.y, box.width - 2 * kRowIndent, box.height};
    const std::string value = row.action ? row.value + "  »" : row.value;
    // The value goes first, because its measured width decides how much room is left for the label
    // and the detail.
    canvas.DrawLabel(value, text, Align::kRight, {kLabelSize, ink(kGold)});
    text.width -= MeasureText(value, kLabelSize) + kMargin;

    if (!row.detail.empty()) {
        // In a row 32 high the detail takes the lowest 14 and leaves 18 for the label.
        text.height -= kDetailHeight;
        canvas.DrawLabel(row.detail, {text.x, text.GetYMax() - 1, text.width, kDetailHeight}, Align::kLeft,
                         {kSmallSize, ink(kFaintText)});
    }
    canvas.DrawLabel(row.label, text, Align::kLeft, {kLabelSize, ink(kText)});
}

Rectf GetButton(const Rectf& bar, Align side) {
    const float x = side == Align::kLeft ? kMargin : bar.width - kMargin - kButtonWidth;
    return {x, bar.y + kMargin, kButtonWidth, bar.height - 2 * kMargin};
}

}  // namespace

// Members are set in the order of their declaration, so each bar is there before its buttons. A
// screen 600 high has its footer at 564, and (564 - 36 - 6) / 34 rounds down to 15 rows.
ListView::Layout::Layout(Vector2f screen)
    : header{0, 0, screen.x, kBarHeight},
      back(GetButton(header, Align::kLeft)),
      close(GetButton(header, Align::kRight)),
      footer{0, screen.y - kBarHeight, screen.x, kBarHeight},
      previous(GetButton(footer, Align::kLeft)),
      next(GetButton(footer, Align::kRight)),
      rowsPerScreen(FloorToInt((footer.y - kBarHeight - kMargin) / kRowPitch)) {}

Rectf ListView::Layout::GetRow(size_t slot) const {
    return {kMargin, kBarHeight + kMargin + slot * kRowPitch, header.width - 2 * kMargin, kRowPitch - kRowGap};
}

void ListView::Push(Page page) {
    m_Pages.push_back({std::move(page)});
    Present();
}

// Drops all pages, not just the front one. The callback comes last, when the view is already off
// the screen, so it may push a page anew.
void ListView::Close() {
    if (m_Pages.empty()) return;
    m_Pages.clear();
    Withdraw();
    if (onClosed) onClosed();
}

void ListView::Back() {
    Invalidate();
    m_Pages.size() > 1 ? m_Pages.pop_back() : Close();
}

void ListView::MoveCursor(int rows) {
    OpenPage& page = m_Pages.back();
    // Signed, because a step may be negative. With 20 rows, a step of 15 from row 18 stops at 19;
    // on an empty page the cursor stays at 0.
    const int last = std::max(static_cast<int>(page.rows.size()) - 1, 0);
    page.cursor = std::clamp(static_cast<int>(page.cursor) + rows, 0, last);
    Invalidate();
}

void ListView::Activate(size_t row) {
    OpenPage& page = m_Pages.back();
    // Turns away a tap on a free slot below the last row, and Return on an empty page.
    if (row >= page.rows.size()) return;
    page.cursor = row;
    Invalidate();
    // A copy runs, because the action may close its own page.
    if (const std::function<void()> action = page.rows[row].action) action();
}

void ListView::Draw(Canvas& canvas) const {
    const OpenPage& page = m_Pages.back();
    const Layout layout(canvas.GetSize());
    const Rectf screen{0, 0, canvas.GetSize().x, canvas.GetSize().y};

    canvas.Fill(screen, kBackdrop);
    canvas.Fill(layout.header, kBar);
    canvas.Fill({0, layout.header.GetYMax() - 1, screen.width, 1}, kGold);
    canvas.DrawLabel(ToUpperString(page.title), layout.header, Align::kCenter, {kTitleSize, kGold});
    canvas.DrawButton("CLOSE", layout.close);
    if (m_Pages.size() > 1) canvas.DrawButton("BACK", layout.back);
    if (page.rows.empty()) canvas.DrawLabel(page.textIfEmpty, screen, Align::kCenter, {kLabelSize, kFaintText});

    // With 15 rows to a screen and the cursor on row 17, the screenful begins at row 15.
    const size_t first = page.cursor - page.cursor % layout.rowsPerScreen;
    for (size_t row = first; row < std::min(first + layout.rowsPerScreen, page.rows.size()); ++row) {
        DrawRow(canvas, page.rows[row], layout.GetRow(row - first), row == page.cursor);
    }
    if (page.rows.size() > layout.rowsPerScreen) DrawFooter(canvas, layout);
}

void ListView::DrawFooter(Canvas& canvas, const Layout& layout) const {
    const OpenPage& page = m_Pages.back();
    const size_t shown = page.cursor / layout.rowsPerScreen + 1;
    // Rounded up: at 15 to a screen, 30 rows make 2 screenfuls and 31 make 3.
    const size_t count = (page.rows.size() - 1) / layout.rowsPerScreen + 1;

    canvas.Fill(layout.footer, kBar);
    canvas.DrawLabel(Format("%zu of %zu", shown, count), layout.footer, Align::kCenter, {kSmallSize, kFaintText});
    if (shown > 1) canvas.DrawButton("PREVIOUS", layout.previous);
    if (shown < count) canvas.DrawButton("NEXT", layout.next);
}

bool ListView::HandleTap(Vector2f point, Vector2f screen) {
    const Layout layout(screen);
    const auto screenful = static_cast<int>(layout.rowsPerScreen);
    const size_t cursor = m_Pages.back().cursor;

    if (layout.close.Contains(point)) Close();
    if (layout.back.Contains(point) && m_Pages.size() > 1) Back();
    if (layout.previous.Contains(point)) MoveCursor(-screenful);
    if (layout.next.Contains(point)) MoveCursor(screenful);
    for (size_t slot = 0; slot < layout.rowsPerScreen; ++slot) {
        if (layout.GetRow(slot).Contains(point)) Activate(cursor - cursor % layout.rowsPerScreen + slot);
    }
    // The view covers the whole screen, so even a tap that hits no control goes no further.
    return true;
}

void ListView::HandleKey(OverlayKey key) {
    switch (key) {
        case OverlayKey::kReturn: return Activate(m_Pages.back().cursor);
        // On the last page these close the view, although no BACK button is drawn there.
        case OverlayKey::kBackspace:
        case OverlayKey::kEscape: return Back();
        case OverlayKey::kUp: return MoveCursor(-1);
        case OverlayKey::kDown: return MoveCursor(1);
        default: return;
    }
}

}  // namespace vexil
