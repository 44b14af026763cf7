#pragma once

#include <optional>

namespace vexil {

/// Chooses how many pixels are rasterised along a side of each of the engine's: as many as the window has room for,
/// and fewer while the machine cannot draw those in time. One that draws them with ease rasterises twice as many, whose
/// mean smooths the edges.
class Sharpness {
public:
    static constexpr int kHighest = 4;
    /// Frames are judged a second's worth at a time.
    static constexpr int kFramesPerBatch = 30;

    /// The value of VEXIL_SHARPNESS, if it is set. It holds for every window and machine.
    static std::optional<int> GetSetting();

    /// `fitting` is the most that the window has room for. The answer is up to twice that.
    int Choose(int fitting);

    /// The shares of its period that a frame took to draw, and for all that a coarser picture would not help.
    void NoteFrame(double drawing, double others);

private:
    void JudgeBatch();

    std::optional<int> m_Setting = GetSetting();
    int m_Fitting = 1;
    int m_Affordable = kHighest;
    bool m_IsSmooth = false;  ///< Twice as many as fit.

    int m_Frames = 0;
    int m_LateFrames = 0;
    int m_EasyFrames = 0;
    int m_EasyBatches = 0;  ///< In a row.
    int m_Patience = 2;     ///< Easy batches before a finer picture is tried. It doubles with every retreat.
};

}  // namespace vexil
