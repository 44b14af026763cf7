/*
 * Transfers the player's settings in a fixed order and limits the rendering path to its valid
 * range. `Transfer` takes the values as they are, and `CheckConsistency` corrects them in a
 * separate step. The aspect ratios form a nested group with a transfer of its own.
 */
#include "engine/settings/PlayerSettings.h"

#include <algorithm>

#include "engine/object/DefineTransfer.h"

namespace vexil {

constexpr int kLastRenderingPath = 2;

template <class TransferFunction>
void AspectRatios::Transfer(TransferFunction& transfer) {
    // The keys are spelled as the data has them, not as the members are called. Changing one would
    // break the match wherever values are found by name.
    transfer.Transfer(fourToThree, "4:3");
    transfer.Transfer(fiveToFour, "5:4");
    transfer.Transfer(sixteenToTen, "16:10");
    transfer.Transfer(sixteenToNine, "16:9");
    transfer.Transfer(others, "Others");
    // Aligning inside the group means that whatever follows it starts on a boundary, without the
    // caller having to see to it.
    transfer.Align();
}

template <class TransferFunction>
void PlayerSettings::Transfer(TransferFunction& transfer) {
    // The file format has room for values that the player does not use.
    bool unusedFlag = false;
    std::string unusedText;

    Super::Transfer(transfer);
    transfer.Transfer(androidProfiler, "AndroidProfiler");
    transfer.Align();

    transfer.Transfer(defaultScreenOrientation, "defaultScreenOrientation");
    transfer.Transfer(targetDevice, "targetDevice");
    transfer.Transfer(targetPlatform, "targetPlatform");
    transfer.Transfer(targetResolution, "targetResolution");
    transfer.Align();

    transfer.Transfer(companyName, "companyName");
    transfer.Transfer(productName, "productName");
    // The value is dropped, but the call has to stay between its neighbours to keep the later
    // values in place.
    transfer.Transfer(unusedText, "reserved0");
    transfer.Transfer(defaultScreenWidth, "defaultScreenWidth");
    transfer.Transfer(defaultScreenHeight, "defaultScreenHeight");
    transfer.Transfer(defaultScreenWidthWeb, "defaultScreenWidthWeb");
    transfer.Transfer(defaultScreenHeightWeb, "defaultScreenHeightWeb");
    transfer.Transfer(renderingPath, "m_RenderingPath");
    transfer.Transfer(displayResolutionDialog, "displayResolutionDialog");
    transfer.Transfer(defaultIsFullScreen, "defaultIsFullScreen");
    transfer.Transfer(useAlphaInDashboard, "useAlphaInDashboard");
    transfer.Transfer(runInBackground, "runInBackground");
    transfer.Transfer(captureSingleScreen, "captureSingleScreen");
    transfer.Transfer(unusedFlag, "reserved1");
    transfer.Transfer(overrideIPodMusic, "Override IPod Music");
    transfer.Transfer(usePlayerLog, "usePlayerLog");
    transfer.Align();

    transfer.Transfer(supportedAspectRatios, "m_SupportedAspectRatios");
}
VEXIL_DEFINE_TRANSFER(PlayerSettings)

void PlayerSettings::CheckConsistency() {
    // A path of 7 becomes 2 and one of -1 becomes 0, so later code can rely on 0 to
    // `kLastRenderingPath`.
    renderingPath = std::clamp(renderingPath, 0, kLastRenderingPath);
}

}  // namespace vexil
