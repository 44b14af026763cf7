/*
 * Lets the player edit a text in a bar at the bottom of the screen, through a single view that the
 * free functions share. Opening hands out a shared object that the view goes on editing, and
 * closing marks it as done before the view lets go of it. The caret counts characters, the string
 * is cut by bytes and the limit counts UTF-16 units, so each step converts between them. Painting,
 * taps and caret moves all lay the text out through ShownText, and so agree on where each
 * character lies.
 */
#include "platform/overlay/Keyboard.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <set>

#include "base/text/Unicode.h"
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
constexpr float kBaseline = 18;  ///< Below the top of its line.
constexpr float kCaretWidth = 2;
constexpr float kFarAside = 1e6f;  ///< Beyond either end of every line.

/// The place of each character and of the end, from the top left of the text. A line breaks where it is full.
std::vector<Vector2f> LayOut(const std::vector<std::string_view>& characters, int size, float width) {
    std::vector<Vector2f> places(1);
    for (const std::string_view character : characters) {
        const float advance = character == "\n" ? 0 : MeasureText(character, size);
        // The character itself moves down, not only what follows it. With a width of 50 and
        // advances of 20, the third would end at 60, so it goes to (0, 22) and the end to (20,
        // 22). A line break has no advance and keeps its place at the end of its line.
        if (places.back().x + advance > width) places.back() = {0, places.back().y + kLineHeight};
        const Vector2f place = places.back();
        places.push_back(character == "\n" ? Vector2f{0, place.y + kLineHeight} : Vector2f{place.x + advance, place.y});
    }
    return places;
}

/// Moves a text no further than it takes to show the caret, and not so far that a part of `room` stays empty.
float Scroll(float scroll, float caret, float end, float room) {
    // With room for 100, an end at 150 and the caret at 130, a scroll of 0 becomes 30. If the text
    // then shrinks to 80 with the caret at its end, the scroll returns to 0.
    return std::clamp(std::min(scroll, std::max(end - room, 0.0f)), caret - room, caret);
}

/// The text as it lies on the screen.
struct ShownText {
    // Corrects `scroll` in place, so that the next layout starts from it. The characters are views
    // into the keyboard's text, which must not change while this is in use.
    ShownText(const KeyboardOnScreen& keyboard, size_t caret, const KeyboardLayout& layout, Vector2f& scroll)
        : style(keyboard.multiline ? kViewText : kFieldText), characters(SplitCharacters(keyboard.text)) {
        const float margin = keyboard.multiline ? kPadding : (kControlHeight - kLineHeight) / 2;
        const Rectf& input = layout.input;
        box = {input.x + kPadding, input.y + margin, input.width - 2 * kPadding, input.height - 2 * margin};
        // One star for each character keeps the caret's index valid, and comes before the layout
        // so that the stars are what is measured.
        if (keyboard.secure) std::ranges::fill(characters, "*");

        // Room for the places, not for the whole text: the caret's width and one line are kept
        // back, so that the caret still fits at the end. A field for one line has no room to
        // scroll down in: 30 - 2 * 4 - 22 = 0.
        const Vector2f room{box.width - kCaretWidth, box.height - kLineHeight};
        places = LayOut(characters, style.size, keyboard.multiline ? room.x : std::numeric_limits<float>::infinity());
        scroll.x = Scroll(scroll.x, places[caret].x, places.back().x, room.x);
        scroll.y = Scroll(scroll.y, places[caret].y, places.back().y, room.y);
        // From here on the places are points on the screen.
        for (Vector2f& place : places) place += Vector2f{box.x, box.y} - scroll;
    }

    /// The one that starts nearest to a point on its line.
    size_t FindCharacter(Vector2f point) const {
        const auto distance = [&](Vector2f place) {
            // Pairs compare by their first part, so the nearest line wins, however far aside the
            // point is. Only then does the distance along the line count.
            return std::pair{std::abs(place.y + kLineHeight / 2 - point.y), std::abs(place.x - point.x)};
        };
        return std::ranges::min_element(places, {}, distance) - places.begin();
    }

    TextStyle style;
    Rectf box;
    std::vector<std::string_view> characters;
    std::vector<Vector2f> places;  ///< One more, for the end.
};

// The limit is in these units: a character beyond U+FFFF, such as an emoji, counts as two.
size_t CountUTF16Units(std::string_view text) {
    std::u16string units;
    ConvertUTF8toUTF16(text, units);
    return units.size();
}

class KeyboardView final : public Overlay {
public:
    std::shared_ptr<const KeyboardOnScreen> Show(KeyboardOnScreen settings) {
        // Whoever holds the previous text must see it done, as this view edits only one at a time.
        Hide();
        m_Editing = std::make_shared<KeyboardOnScreen>(std::move(settings));
        m_Caret = SplitCharacters(m_Editing->text).size();
        m_IsFieldShown.reset();
        m_MaxLength = std::string::npos;
        Present();
        return m_Editing;
    }

    void Hide() {
        if (m_Editing) m_Editing->done = true;
        m_Editing.reset();
        Withdraw();
    }

    void KeepForField(const KeyboardOnScreen& keyboard, size_t maxLength) {
        // A field may still hold a keyboard that another has since replaced. It must neither keep
        // the new one open nor set its limit.
        if (&keyboard != m_Editing.get()) return;
        m_IsFieldShown = true;
        m_MaxLength = maxLength;
    }

    // Each call clears the mark that KeepForField sets, so a field has to renew it between two
    // calls. A keyboard that no field has ever claimed has an empty mark and stays open.
    void HideWithoutField() {
        if (!m_Editing || !m_IsFieldShown) return;
        if (!*m_IsFieldShown) {
            // Has to come before Hide, which lets go of the text.
            m_Editing->isAbandoned = true;
            Hide();
        }
        m_IsFieldShown = false;
    }

    bool IsActive() const { return m_Editing != nullptr; }
    void SetAttached(bool attached) {
        // Withdrawn in either case, so that attaching twice does not present it twice. The text
        // and the caret outlast a detachment.
        Withdraw();
        if (attached && IsActive()) Present();
    }

    void Draw(Canvas& canvas) const override {
        // Keys come without a screen size, so MoveCaret lays the text out for this one.
        m_Screen = canvas.GetSize();
        const KeyboardLayout layout(m_Screen, m_Editing->multiline);
        canvas.Fill(layout.toolbar, kBar);
        canvas.DrawButton("DONE", layout.doneButton);
        canvas.Fill(layout.input, kText);

        const ShownText shown(*m_Editing, m_Caret, layout, m_Scroll);
        if (shown.characters.empty() && !m_Editing->multiline) {
            canvas.DrawText(m_Editing->placeholder, shown.places[0] + Vector2f{2 * kCaretWidth, kBaseline},
                            {shown.style.size, kFaintText}, shown.box);
        }
        for (size_t i = 0; i < shown.characters.size(); ++i) {
            if (shown.characters[i] == "\n") continue;
            canvas.DrawText(shown.characters[i], shown.places[i] + Vector2f{0, kBaseline}, shown.style, shown.box);
        }
        const Vector2f caret = shown.places[m_Caret];
        canvas.Fill({caret.x - kCaretWidth / 2, caret.y, kCaretWidth, kLineHeight}, kDarkText);
    }

    bool HandleTap(Vector2f point, Vector2f screen) override {
        const KeyboardLayout layout(screen, m_Editing->multiline);
        // Goes first, because the field for one line lies within the toolbar, whose taps are all
        // taken below.
        if (layout.input.Contains(point)) {
            m_Caret = ShownText(*m_Editing, m_Caret, layout, m_Scroll).FindCharacter(point);
            Invalidate();
            return true;
        }
        // Hide leaves m_Editing null, so what follows may use only the local layout.
        if (layout.doneButton.Contains(point)) Hide();
        return layout.toolbar.Contains(point);
    }

    void HandleKey(OverlayKey key) override {
        Invalidate();
        if (key == OverlayKey::kBackspace && m_Caret > 0) {
            // Steps back over the character and then erases it as the delete key would. At the
            // start of the text, backspace matches no branch and does nothing.
            --m_Caret;
            EraseCharacter();
        } else if (key == OverlayKey::kDelete) {
            EraseCharacter();
        } else if (key == OverlayKey::kLeft && m_Caret > 0) {
            --m_Caret;
        } else if (key == OverlayKey::kRight && GetCaretOffset() < m_Editing->text.size()) {
            ++m_Caret;
        } else if (key == OverlayKey::kUp) {
            MoveCaret({0, -kLineHeight});
        } else if (key == OverlayKey::kDown) {
            MoveCaret({0, kLineHeight});
        } else if (key == OverlayKey::kHome) {
            MoveCaret({-kFarAside, 0});
        } else if (key == OverlayKey::kEnd) {
            MoveCaret({kFarAside, 0});
        } else if (key == OverlayKey::kReturn && m_Editing->multiline) {
            HandleText("\n");
        } else if (key == OverlayKey::kReturn || key == OverlayKey::kEscape) {
            Hide();
        }
    }

    void HandleText(std::string_view typed) override {
        std::string& text = m_Editing->text;
        const size_t offset = GetCaretOffset();
        const std::string fitting = Fit(typed);
        text.insert(offset, fitting);
        // Counted anew from the bytes before the caret, as Fit may have dropped some of what was
        // typed. With "xy" typed after "ab" in "abc", the first four bytes give a caret of 4.
        m_Caret = SplitCharacters(std::string_view(text).substr(0, offset + fitting.size())).size();
        Invalidate();
    }

    bool WantsText() const override { return true; }

private:
    /// In bytes.
    size_t GetCaretOffset() const {
        const std::vector<std::string_view> characters = SplitCharacters(m_Editing->text);
        // The characters are views into the text, so their distance from its start is the offset.
        // In "éa", with an é of two bytes, caret 1 is at byte 2.
        return m_Caret < characters.size() ? characters[m_Caret].data() - m_Editing->text.data()
                                           : m_Editing->text.size();
    }

    /// The one behind the caret.
    void EraseCharacter() {
        const size_t offset = GetCaretOffset();
        const std::string_view rest = std::string_view(m_Editing->text).substr(offset);
        if (!rest.empty()) m_Editing->text.erase(offset, SplitCharacters(rest).front().size());
    }

    /// To the character that is nearest to this far from it.
    void MoveCaret(Vector2f way) {
        const ShownText shown(*m_Editing, m_Caret, KeyboardLayout(m_Screen, m_Editing->multiline), m_Scroll);
        // Aims from the middle of the caret's line, since FindCharacter measures to the middles. A
        // step of one line height then hits the next line exactly, and above the first line the
        // first is still the nearest.
        m_Caret = shown.FindCharacter(shown.places[m_Caret] + Vector2f{0, kLineHeight / 2} + way);
    }

    /// As much of a text as there is room for. In a field for one line, a line break becomes a blank.
    std::string Fit(std::string_view typed) const {
        std::string fitting;
        size_t length = CountUTF16Units(m_Editing->text);
        for (std::string_view character : SplitCharacters(typed)) {
            if (character == "\r") continue;
            if (character == "\n" && !m_Editing->multiline) character = " ";
            length += CountUTF16Units(character);
            // Stops at the first character too many, so that no later one slips in behind a gap.
            // With "abc" and a limit of 5, "d" fits, but an emoji after it would make 6. Text that
            // was too long from the start is not cut.
            if (length > m_MaxLength) break;
            fitting += character;
        }
        return fitting;
    }

    std::shared_ptr<KeyboardOnScreen> m_Editing;  ///< Null while the keyboard is closed.
    size_t m_Caret = 0;                           ///< How many characters lie before it.
    mutable Vector2f m_Scroll{};                  ///< How far the text has moved to show the caret.
    mutable Vector2f m_Screen{480, 320};          ///< When it was last painted.
    std::optional<bool> m_IsFieldShown;           ///< Since the last repaint; empty without a text field.
    size_t m_MaxLength = std::string::npos;       ///< In UTF-16 units.
};

KeyboardView gView;
// Empty at first, so an orientation is allowed until it is refused. Opening or closing the
// keyboard leaves this as it is.
std::set<ScreenOrientation> gRefusedOrientations;

}  // namespace

// On a screen of 480 by 320 the toolbar starts at 272 and its controls at 281. The button starts
// at 418, and the field runs from 12 to 406, which leaves a gap of 12. A text of several lines
// instead gets the full width above the toolbar, from 172 to 272.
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

void KeepKeyboardForField(const KeyboardOnScreen& keyboard, size_t maxLength) {
    gView.KeepForField(keyboard, maxLength);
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
