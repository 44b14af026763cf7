/*
 * Translates between key codes and the names under which axes store their keys. One table, indexed
 * by code, serves both directions: KeyToString looks up an entry and StringToKey searches for one.
 * The table is filled in runs of neighbouring codes, so the position of a name in its run decides
 * its code.
 */
#include "engine/input/KeyNames.h"

#include <algorithm>
#include <array>

#include "base/text/Strings.h"

namespace vexil {
namespace {

constexpr int kFirstJoystickButtonKey = 330;
// Ten blocks of 20 from 330 end exactly at kKeyCount, 530.
constexpr int kButtonsPerJoystick = 20;

using KeyNameTable = std::array<std::string, kKeyCount>;

void NameKeys(KeyNameTable& names, int firstKey, std::initializer_list<const char*> run) {
    std::ranges::copy(run, names.begin() + firstKey);
}

void NumberKeys(KeyNameTable& names, int firstKey, int count, const std::string& format, int firstNumber = 0) {
    for (int i = 0; i < count; ++i) names[firstKey + i] = IntToString(firstNumber + i, format.c_str());
}

KeyNameTable MakeKeyNames() {
    KeyNameTable names;
    // The gaps keep later names on their codes: "return" lands on 13.
    NameKeys(names, 8, {"backspace", "tab", "", "", "clear", "return"});
    names[19] = "pause";
    names[27] = "escape";
    names[' '] = "space";
    for (char key = '!'; key <= 'z'; ++key) {
        // Capital letters get no name, as a letter key has only its lower-case code.
        if (key != '%' && ToLower(key) == key) names[key] = key;
    }
    names[127] = "delete";
    NumberKeys(names, 160, 96, "world %d");

    NumberKeys(names, 256, 10, "[%d]");
    NameKeys(names, 266, {"[.]", "[/]", "[*]", "[-]", "[+]", "enter", "equals"});
    NameKeys(names, 273, {"up", "down", "right", "left", "insert", "home", "end", "page up", "page down"});
    NumberKeys(names, 282, 15, "f%d", 1);
    // Ends at 322, right before the first mouse button; a longer run would be overwritten below.
    NameKeys(names, 300, {"numlock",     "caps lock", "scroll lock", "right shift", "left shift",   "right ctrl",
                          "left ctrl",   "right alt", "left alt",    "right cmd",   "left cmd",     "left super",
                          "right super", "alt gr",    "compose",     "help",        "print screen", "sys req",
                          "break",       "menu",      "power",       "euro",        "undo"});

    NumberKeys(names, kFirstMouseButtonKey, 7, "mouse %d");
    NumberKeys(names, kFirstJoystickButtonKey, kButtonsPerJoystick, "joystick button %d");
    for (int joystick = 1; joystick <= 9; ++joystick) {
        // The block at 330 names no joystick; numbered ones follow it. Button 4 of joystick 3 is
        // 330 + 60 + 4 = 394. The doubled percent sign survives Format as the place for the button
        // number.
        NumberKeys(names, kFirstJoystickButtonKey + joystick * kButtonsPerJoystick, kButtonsPerJoystick,
                   Format("joystick %d button %%d", joystick));
    }
    return names;
}

const KeyNameTable& GetKeyNames() {
    // Built on first use, so lookups work even while other static objects are being constructed.
    static const KeyNameTable names = MakeKeyNames();
    return names;
}

}  // namespace

int StringToKey(std::string_view name) {
    // Codes without a name hold empty strings, and code 0 is the first of them, so an empty name
    // gives 0.
    const auto found = std::ranges::find(GetKeyNames(), name);
    return found == GetKeyNames().end() ? 0 : static_cast<int>(found - GetKeyNames().begin());
}

std::string KeyToString(int key) {
    return key >= 0 && key < kKeyCount ? GetKeyNames()[key] : std::string();
}

}  // namespace vexil
