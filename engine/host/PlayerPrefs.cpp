/*
 * Forwards each call to the process's preference store and reads numbers back by parsing the text
 * of the stored value.
 */
#include "engine/host/PlayerPrefs.h"

#include "platform/storage/LeadingNumber.h"
#include "platform/storage/PreferenceStore.h"

namespace vexil::PlayerPrefs {

bool SetInt(const std::string& key, int value) {
    GetPreferenceStore().Set(key, value);
    return true;
}

bool SetFloat(const std::string& key, float value) {
    GetPreferenceStore().Set(key, value);
    return true;
}

bool SetString(const std::string& key, const std::string& value) {
    GetPreferenceStore().Set(key, value);
    return true;
}

int GetInt(const std::string& key, int defaultValue) {
    // The default stands in only for a missing key. A stored text that holds no number does not
    // bring it back; the parser's result is returned.
    return HasKey(key) ? ParseLeadingInt(GetString(key)) : defaultValue;
}

float GetFloat(const std::string& key, float defaultValue) {
    return HasKey(key) ? ParseLeadingFloat(GetString(key)) : defaultValue;
}

std::string GetString(const std::string& key, const std::string& defaultValue) {
    const std::optional<StoredValue> value = GetPreferenceStore().Find(key);
    // Values stored as numbers are turned into text here, which the numeric getters rely on.
    return value ? ToText(*value) : defaultValue;
}

bool HasKey(const std::string& key) {
    return GetPreferenceStore().Find(key).has_value();
}

void DeleteKey(const std::string& key) {
    GetPreferenceStore().Remove(key);
}

void Sync() {
    GetPreferenceStore().Sync();
}

}  // namespace vexil::PlayerPrefs
