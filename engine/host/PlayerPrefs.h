#pragma once

#include <string>

/// Small values that last across runs. Reading goes through a value's text, so any kind reads as any other: the float
/// 2.5 as the integer 2, "12abc" as 12. The setters always succeed.
namespace vexil::PlayerPrefs {

bool SetInt(const std::string& key, int value);
bool SetFloat(const std::string& key, float value);
bool SetString(const std::string& key, const std::string& value);

int GetInt(const std::string& key, int defaultValue = 0);
float GetFloat(const std::string& key, float defaultValue = 0);
std::string GetString(const std::string& key, const std::string& defaultValue = {});

bool HasKey(const std::string& key);
void DeleteKey(const std::string& key);

/// Writes the changes to disk now.
void Sync();

}  // namespace vexil::PlayerPrefs
