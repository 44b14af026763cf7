/*
 * Loads the list of levels and the build switches, and translates between a level's index, its
 * data file and its name. `AwakeAfterLoad` makes sure that the list is not empty after loading.
 * The lookups build on `GetLevelCount`, and `GetLevelIndex` compares the names that `GetLevelName`
 * derives.
 */
#include "engine/settings/BuildSettings.h"

#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/object/DefineTransfer.h"
#include "engine/settings/NumericVersion.h"

namespace vexil {

template <class TransferFunction>
void BuildSettings::Transfer(TransferFunction& transfer) {
    // The file format has room for values that the player does not use.
    bool unusedFlag = false;
    std::string unusedText;

    Super::Transfer(transfer);
    transfer.Transfer(levels, "levels");
    transfer.Transfer(hasRenderTexture, "hasRenderTexture");
    // The order of the calls is the order of the values, so the reserved flags have to be passed
    // over exactly here.
    for (const char* name : {"reserved0", "reserved1", "reserved2"}) transfer.Transfer(unusedFlag, name);
    transfer.Transfer(hasShadows, "hasShadows");
    transfer.Transfer(unusedFlag, "reserved3");
    transfer.Transfer(enableDynamicBatching, "enableDynamicBatching");
    transfer.Transfer(isDebugBuild, "isDebugBuild");
    transfer.Align();
    transfer.Transfer(version, "m_Version");
    transfer.Transfer(unusedText, "reserved4");
}
VEXIL_DEFINE_TRANSFER(BuildSettings)

void BuildSettings::AwakeAfterLoad(AwakeMode) {
    // The main data file always holds a level, named or not.
    if (levels.empty()) levels.emplace_back();
}

std::string BuildSettings::GetLevelFileName(int index) const {
    if (index < 0 || index >= GetLevelCount()) return {};
    // Level 0 lives in the main file, which shifts the numbers: index 1 is "level0".
    return index == 0 ? kMainDataFileName : Format("level%d", index - 1);
}

std::string BuildSettings::GetLevelName(int index) const {
    if (index < 0 || index >= GetLevelCount()) return {};
    return DeletePathNameExtension(GetLastPathNameComponent(levels[index]));
}

int BuildSettings::GetLevelIndex(std::string_view name) const {
    for (int index = 0; index < GetLevelCount(); ++index) {
        // If scenes in different folders share a file name, the one earliest in build order wins.
        if (StrICmp(GetLevelName(index), name) == 0) return index;
    }
    return -1;
}

uint32_t BuildSettings::GetNumericVersion() const {
    return ParseNumericVersion(version);
}

}  // namespace vexil
