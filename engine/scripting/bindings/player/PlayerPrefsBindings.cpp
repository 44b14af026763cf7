/*
 * Exposes PlayerPrefs to scripts, with the calls that change stored values registered apart from
 * those that read them.
 */
#include "engine/host/PlayerPrefs.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/runtime/ManagedString.h"

namespace vexil {

void RegisterPlayerPrefsBindings() {
    InternalCalls calls("PlayerPrefs");
    calls.Add<&PlayerPrefs::SetInt>("TrySetInt");
    calls.Add<&PlayerPrefs::SetFloat>("TrySetFloat");
    calls.Add<&PlayerPrefs::SetString>("TrySetSetString");
    calls.Add<&PlayerPrefs::DeleteKey>("DeleteKey");

    // The place of this line matters: the setters and DeleteKey are registered before it, the
    // readers after it.
    calls.AllowInConstructors();
    calls.Add<&PlayerPrefs::GetInt>("GetInt");
    calls.Add<&PlayerPrefs::GetFloat>("GetFloat");
    // A missing key gives back the caller's own string object, which may be null, without making a
    // new one.
    calls.Add("GetString", [](const std::string& key, MonoString* defaultValue) {
        return PlayerPrefs::HasKey(key) ? MonoStringNew(PlayerPrefs::GetString(key)) : defaultValue;
    });
    calls.Add<&PlayerPrefs::HasKey>("HasKey");
}

}  // namespace vexil
