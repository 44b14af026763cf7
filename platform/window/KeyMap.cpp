/*
 * Turns keys into finger movements in two stages. Key and mouse events only alter the lists of
 * held and newly pressed keys and the cursor. `Update` then works out for each control where its
 * finger belongs, and presses, moves or releases that finger. Mouse buttons and cursor movement
 * are numbered as further keys, so one path serves them all.
 */
#include "platform/window/KeyMap.h"

#include <SDL.h>

#include <algorithm>
#include <utility>

#include "platform/storage/SettingsFile.h"

namespace vexil {
namespace {

// Up, left, down and right, with y pointing up. `ReadControl` pairs them with the keys of a stick
// in this order.
constexpr Vector2f kStickDirections[] = {{0, 1}, {-1, 0}, {0, -1}, {1, 0}};
/// Farther off than anything that a game parks beside the screen.
constexpr Vector2f kBesideTheScreen = {0, 2000};

/// The mouse's buttons are numbered after the keys.
constexpr int GetKeyOfButton(int button) {
    // Scan codes lie below `SDL_NUM_SCANCODES`, so a button never meets a key.
    return SDL_NUM_SCANCODES + button;
}

/// SDL's numbers begin at 1.
constexpr int kMovement = GetKeyOfButton(0);

int ReadKey(std::istream& values) {
    std::string name;
    values >> name;
    if (name == "Mouse_Move") return kMovement;
    if (name == "Mouse_Left") return GetKeyOfButton(SDL_BUTTON_LEFT);
    if (name == "Mouse_Middle") return GetKeyOfButton(SDL_BUTTON_MIDDLE);
    if (name == "Mouse_Right") return GetKeyOfButton(SDL_BUTTON_RIGHT);
    std::ranges::replace(name, '_', ' ');
    const SDL_Scancode key = SDL_GetScancodeFromName(name.c_str());
    // Marks the stream as failed, by which `ReadControl` refuses the whole line.
    if (key == SDL_SCANCODE_UNKNOWN) values.setstate(std::ios::failbit);
    return key;
}

}  // namespace

void KeyMap::Load(const std::string& path) {
    m_Controls.clear();
    ReadSettingsFile(path,
                     [this](const std::string& keyword, std::istream& values) { return ReadControl(keyword, values); });
}

bool KeyMap::ReadControl(const std::string& keyword, std::istream& values) {
    Control control;
    if (keyword == "stick") {
        for (const Vector2f direction : kStickDirections) control.pulls.emplace_back(ReadKey(values), direction);
        values >> control.center.x >> control.center.y >> control.reach;
    } else if (keyword == "tap" || keyword == "slide" || keyword == "follow") {
        // No direction: the key puts the finger on the center itself.
        control.pulls.emplace_back(ReadKey(values), Vector2f{});
        values >> control.center.x >> control.center.y;
    }
    control.followsCursor = keyword == "follow";
    control.slidesIn = keyword == "stick" || keyword == "slide";
    // An unknown keyword leaves `pulls` empty; a bad key or a missing number fails the stream.
    if (!values || control.pulls.empty()) return false;
    m_Controls.push_back(std::move(control));
    return true;
}

void KeyMap::SetKey(int key, bool down) {
    if (!down) {
        // The key stays in `m_Pressed`, so a press and release between two updates still works its
        // control once.
        std::erase(m_Held, key);
    } else if (std::ranges::count(m_Held, key) == 0) {
        // Reached only if the key is not held yet, so the repeats of a held key do not count as
        // presses.
        m_Held.push_back(key);
        m_Pressed.push_back(key);
    }
}

void KeyMap::SetMouseButton(int button, bool down) {
    SetKey(GetKeyOfButton(button), down);
}

void KeyMap::MoveCursor(Vector2f point) {
    SetCursor(point);
    // Pressed and released at once, the movement remains in `m_Pressed` alone and lasts until the
    // next update.
    SetKey(kMovement, true);
    SetKey(kMovement, false);
}

void KeyMap::ReleaseAllKeys() {
    m_Held.clear();
    // Presses not yet acted upon are dropped too. The fingers themselves are let go by the updates
    // that follow.
    m_Pressed.clear();
}

void KeyMap::Update(Fingers& fingers) {
    // A control's index is its finger's number, so the fingers of different controls stay apart,
    // and the source keeps them apart from touches and the mouse.
    FingerID finger{FingerID::Source::kKeys};
    for (Control& control : m_Controls) {
        UpdateControl(control, finger, fingers);
        ++finger.number;
    }
    // Only after all controls have been updated, because several may share a key.
    m_Pressed.clear();
}

std::optional<Vector2f> KeyMap::FindPlace(const Control& control, Vector2f screen) const {
    bool isWorked = false;
    Vector2f pull;
    // Held keys come before new presses, so a brief tap of A overrules a held D for one update.
    for (const std::vector<int>* keys : {&m_Held, &m_Pressed}) {
        for (const int key : *keys) {
            const auto found = std::ranges::find(control.pulls, key, &Pull::first);
            if (found == control.pulls.end()) continue;
            isWorked = true;
            // Each axis is set by the last key that has a part in it. A and then D gives (1, 0); W
            // and then D gives (1, 1).
            const Vector2f direction = found->second;
            // Without the part that an earlier key pulls the other way.
            pull = {direction.x != 0 ? direction.x : pull.x, direction.y != 0 ? direction.y : pull.y};
        }
    }
    if (!isWorked) return std::nullopt;

    // A cursor that has left the picture comes as a point on its edge, and those at the right and at the top no longer
    // lie in the game's screen.
    if (control.followsCursor)
        return Vector2f{std::min(m_Cursor.x, screen.x - 1) + control.center.x,
                        std::max(m_Cursor.y, 1.0f) - control.center.y};
    // A diagonal is cut to the same reach: (1, 1) has length 1.41, so with a reach of 40 the
    // finger goes about 28 points along each axis. The lower limit of 1 keeps a pull of zero from
    // dividing by zero.
    const Vector2f place = control.center + pull * (control.reach / std::max(Magnitude(pull), 1.0f));
    // The map counts y from the bottom, the picture from the top: 60 becomes 260 on a screen 320
    // high.
    return Vector2f{place.x, screen.y - place.y};
}

void KeyMap::UpdateControl(Control& control, FingerID finger, Fingers& fingers) const {
    const std::optional<Vector2f> place = FindPlace(control, fingers.GetPicture().GetSize());
    // Taken out at once, so that a landing serves for one update only.
    const std::optional<Vector2f> landing = std::exchange(control.landing, std::nullopt);
    if (!place && !landing) {
        fingers.Release(finger);
    } else if (!place || fingers.IsDown(finger)) {
        // If the key is already up again, the finger still travels to its landing now and is
        // released at the next update.
        fingers.Move(finger, place ? *place : *landing);
    } else {
        // A sliding finger takes three steps: down beside the screen, on to its place one update
        // later, and up once no key works it.
        fingers.Press(finger, control.slidesIn ? kBesideTheScreen : *place);
        if (control.slidesIn) control.landing = place;
    }
}

}  // namespace vexil
