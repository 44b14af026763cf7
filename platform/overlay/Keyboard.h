#pragma once

#include <memory>
#include <string>

#include "base/math/Rect.h"
#include "platform/ScreenOrientation.h"

// Text entry. The host's own keyboard does the typing; an overlay at the bottom of the window shows the text and a
// Done button. There is one for the whole application, and opening another replaces it. Main thread only.

namespace vexil {

enum class KeyboardType {
    kDefault,
    kASCIICapable,
    kNumbersAndPunctuation,
    kURL,
    kNumberPad,
    kPhonePad,
    kNamePhonePad,
    kEmailAddress
};

/// One opening of the keyboard. It keeps its last text after it is closed or replaced.
struct KeyboardOnScreen {
    std::string text;  ///< UTF-8.
    std::string placeholder;
    bool multiline = false;
    bool secure = false;  ///< Shows a mask in place of the text.
    bool done = false;
    bool isAbandoned = false;  ///< Done because its text field went away.

    // A hardware keyboard has no use for these.
    KeyboardType type = KeyboardType::kDefault;
    bool autocorrection = false;
    bool alert = false;
};

/// Shows the keyboard with the given text and settings. The record may be let go of on any thread.
std::shared_ptr<const KeyboardOnScreen> OpenKeyboard(KeyboardOnScreen settings);

/// Ends the editing, if there is any.
void HideKeyboard();
bool IsKeyboardActive();

/// A text field calls the first when it opens a keyboard, and on each repaint from then on. The second, after the
/// repaint, ends the editing if that field is gone. `maxLength` is in UTF-16 units; nothing is typed beyond it.
void KeepKeyboardForField(const KeyboardOnScreen& keyboard, size_t maxLength = std::string::npos);
void HideKeyboardWithoutField();

/// Take an open keyboard off the screen for a while, and put it back.
void DetachKeyboardView();
void AttachKeyboardView();

/// Whether the keyboard may follow the device into an orientation. At first it may follow into all.
void SetKeyboardAutorotation(ScreenOrientation orientation, bool allowed);
bool ShouldKeyboardAutorotate(ScreenOrientation orientation);

/// Where the keyboard's parts lie on a screen of the given size, in points from the top left.
struct KeyboardLayout {
    KeyboardLayout(Vector2f screen, bool multiline);

    Rectf toolbar;
    Rectf input;  ///< The field in the toolbar, or the text view above it.
    Rectf doneButton;
};

}  // namespace vexil
