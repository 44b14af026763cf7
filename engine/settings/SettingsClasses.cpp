/*
 * Hands the build, player and quality settings classes to `UseClass` together, behind one function
 * without parameters.
 */
#include "engine/settings/SettingsClasses.h"

#include "engine/object/UseClass.h"
#include "engine/settings/BuildSettings.h"
#include "engine/settings/PlayerSettings.h"
#include "engine/settings/QualitySettings.h"

namespace vexil {

void UseSettingsClasses() {
    UseClass<BuildSettings, PlayerSettings, QualitySettings>();
}

}  // namespace vexil
