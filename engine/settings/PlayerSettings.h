#pragma once

#include "engine/object/ManagerTable.h"

namespace vexil {

/// The shapes of screen that a game says it supports.
struct AspectRatios {
    static const char* GetTypeString() { return "AspectRatios"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    bool fourToThree = true;
    bool fiveToFour = true;
    bool sixteenToTen = true;
    bool sixteenToNine = true;
    bool others = true;
};

/// The screen and player options that a game was built with. Only `runInBackground` changes at run time.
class PlayerSettings final : public GlobalGameManager {
    VEXIL_CLASS(PlayerSettings, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    void CheckConsistency() override;

    std::string companyName;
    std::string productName;

    int defaultScreenOrientation = 0;  ///< 0 to 3 stand for the screen orientations 1, 2, 4 and 3.
    int targetResolution = 0;          ///< Decides whether a high-resolution screen is used in full.
    int renderingPath = 1;             ///< 0 to 2; for the cameras that do not choose their own.
    bool runInBackground = false;
    bool overrideIPodMusic = false;

    /// Where the player was loaded from, and how that address was written. Both are empty for a local game.
    std::string absoluteURL;
    std::string sourceValue;

    // Part of the file format, but meant for other kinds of player.
    bool androidProfiler = false;
    int targetDevice = 2;
    int targetPlatform = 1;
    int defaultScreenWidth = 1024;
    int defaultScreenHeight = 768;
    int defaultScreenWidthWeb = 600;
    int defaultScreenHeightWeb = 450;
    int displayResolutionDialog = 1;
    bool defaultIsFullScreen = false;
    bool useAlphaInDashboard = false;
    bool captureSingleScreen = false;
    bool usePlayerLog = true;
    AspectRatios supportedAspectRatios;
};

inline PlayerSettings& GetPlayerSettings() {
    return GetManager<PlayerSettings>(kPlayerSettingsIndex);
}

}  // namespace vexil
