/*
 * Lets scripts open the on-screen keyboard and follow its state. Each managed keyboard owns a
 * heap-allocated shared reference to the native one, set by `Open` and freed by `Destroy`. The
 * queries in between accept a managed object without a reference and then answer with plain
 * defaults.
 */
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "platform/overlay/Keyboard.h"

namespace vexil {
namespace {

using KeyboardReference = std::shared_ptr<const KeyboardOnScreen>;
using ManagedKeyboard = NativeRecord<KeyboardReference>;

/// As the managed constructor passes them.
struct KeyboardArguments {
    // The order and the widths must stay as they are, since managed memory is read as this struct;
    // the flags take four bytes each.
    MonoString* text;
    MonoString* placeholder;
    uint32_t type;
    uint32_t autocorrection;
    uint32_t multiline;
    uint32_t secure;
    uint32_t alert;
};

void Open(ManagedKeyboard self, const KeyboardArguments& arguments) {
    // Casting an unknown number would give an invalid enum value, so it becomes the default type.
    // A negative number arrives as a large unsigned one and is caught as well.
    const bool isKnownType = arguments.type <= static_cast<uint32_t>(KeyboardType::kEmailAddress);
    // What is allocated is the shared pointer, not the keyboard, so deleting it later drops just
    // this one reference.
    self.Set(new KeyboardReference(OpenKeyboard({
        .text = MonoStringToString(arguments.text),
        .placeholder = MonoStringToString(arguments.placeholder),
        .multiline = arguments.multiline != 0,
        .secure = arguments.secure != 0,
        .type = isKnownType ? static_cast<KeyboardType>(arguments.type) : KeyboardType::kDefault,
        .autocorrection = arguments.autocorrection != 0,
        .alert = arguments.alert != 0,
    })));
}

template <ScreenOrientation kOrientation>
void SetAutorotation(bool allowed) {
    SetKeyboardAutorotation(kOrientation, allowed);
}

}  // namespace

void RegisteriPhoneKeyboardBindings() {
    using enum ScreenOrientation;
    InternalCalls calls("iPhoneKeyboard");
    calls.Add<&Open>("iPhoneKeyboard_InternalConstructorHelper");
    // Without a keyboard the answer is false, not an exception.
    calls.Add("get_done", [](ManagedKeyboard self) { return self.Find() && self.Get()->done; });
    calls.Add("get_text", [](ManagedKeyboard self) { return self.Find() ? self.Get()->text : std::string(); });

    calls.Add("KeepForField", [](ManagedKeyboard self, int maxLength) {
        // A negative length means no limit: -1 becomes `npos`, while 10 stays 10.
        const size_t limit = maxLength >= 0 ? maxLength : std::string::npos;
        if (self.Find()) KeepKeyboardForField(*self.Get(), limit);
        // Read after the call above, so the script learns whether the keyboard is still its own to
        // use.
        return self.Find() && !self.Get()->isAbandoned;
    });

    calls.Add<&SetAutorotation<kPortrait>>("set_autorotateToPortrait");
    calls.Add<&SetAutorotation<kPortraitUpsideDown>>("set_autorotateToPortraitUpsideDown");
    calls.Add<&SetAutorotation<kLandscapeLeft>>("set_autorotateToLandscapeLeft");
    calls.Add<&SetAutorotation<kLandscapeRight>>("set_autorotateToLandscapeRight");

    calls.AllowInConstructors();
    calls.Add("Destroy", [](ManagedKeyboard self) {
        delete self.Find();
        // Clears the pointer after the deletion, so a second `Destroy` deletes null and does
        // nothing.
        self.Set(nullptr);
    });
}

}  // namespace vexil
