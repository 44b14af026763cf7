#include "platform/window/KeyMap.h"

#include <SDL.h>

#include "platform/storage/SettingsFile.h"

namespace vexil {
namespace {

constexpr Vector2f kStickDirections[] = {{0, 1}, {-1, 0}, {0, -1}, {1, 0}};

int ReadKey(std::istream& values) {
    std::string name;
    values >> name;
    std::ranges::replace(name, '_', ' ');
    const SDL_Scancode key = SDL_GetScancodeFromName(name.c_str());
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
    } else if (keyword == "tap") {
        control.pulls.emplace_back(ReadKey(values), Vector2f{});
        values >> control.center.x >> control.center.y;
    }
    if (!values || control.pulls.empty()) return false;
    m_Controls.push_back(std::move(control));
    return true;
}

void KeyMap::SetKey(int key, bool down) {
    if (down) {
        m_Held.insert(key);
        m_Pressed.insert(key);
    } else {
        m_Held.erase(key);
    }
}

void KeyMap::ReleaseAllKeys() {
    m_Held.clear();
    m_Pressed.clear();
}

void KeyMap::Update(Fingers& fingers) {
    FingerID finger{FingerID::Source::kKeys};
    for (const Control& control : m_Controls) {
        UpdateControl(control, finger, fingers);
        ++finger.number;
    }
    m_Pressed.clear();
}

void KeyMap::UpdateControl(const Control& control, FingerID finger, Fingers& fingers) const {
    bool isWorked = false;
    Vector2f pull;
    for (const auto& [key, direction] : control.pulls) {
        if (!m_Held.contains(key) && !m_Pressed.contains(key)) continue;
        isWorked = true;
        pull += direction;
    }

    const auto toPicture = [&](Vector2f point) {
        return Vector2f{point.x, fingers.GetPicture().GetSize().y - point.y};
    };
    if (!isWorked) {
        fingers.Release(finger);
    } else if (!fingers.IsDown(finger)) {
        fingers.Press(finger, toPicture(control.center));
    } else {
        fingers.Move(finger, toPicture(control.center + pull * (control.reach / std::max(Magnitude(pull), 1.0f))));
    }
}

}  // namespace vexil
