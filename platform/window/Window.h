#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/math/Color.h"
#include "platform/GLContext.h"
#include "platform/GLSurface.h"
#include "platform/window/OverlayLayer.h"
#include "platform/window/Picture.h"
#include "platform/window/Sharpness.h"
#include "platform/window/WindowSurface.h"

namespace vexil {

/// The application's window, and the upright surface that the engine draws on.
///
/// The surface has a whole multiple of the pixels that the engine counts; see `Sharpness`. Presenting turns it, scales
/// it the rest of the way and puts the overlays on top. That is done in a second GL context, which shares only the
/// surface's texture, so the engine's context never sees its state change.
class Window final : public GLSurface {
public:
    /// Opens it hidden, with the engine's context current and the surface bound. `contentScale` is in the engine's
    /// pixels per point. Null, with one line on the console, on failure.
    static std::unique_ptr<Window> Create(const char* title, ScreenOrientation orientation, int contentScale);
    ~Window() override;

    void Show();
    /// The rows run from the bottom.
    void SetIcon(std::span<const ColorRGBA32> pixels, int width);
    /// Fills what the picture leaves of the window, which is black without it. It is the bar on the right, from the
    /// picture's edge outward and as high as the picture; the other sides mirror and turn it. The rows run from the
    /// bottom.
    void SetFrame(std::span<const ColorRGBA32> pixels, int width);

    const Picture& GetPicture() const { return m_Picture; }
    /// The window takes the new shape.
    void SetOrientation(ScreenOrientation orientation);
    /// In pixels.
    Vector2f GetSize() const;

    /// Anti-aliasing, where the driver has it and the sharpness is 1. Takes effect after the next `Present`.
    void RequestSampleCount(int count) { m_WantedSampleCount = count; }
    /// The shares of its period that a frame took to draw, and for all else. Nobody waits for one that is drawn off
    /// screen, so there the picture stays as it is.
    void NoteFrameLoad(double drawing, double others);

    /// Notes that the window's contents were lost.
    void Invalidate() { m_IsStale = true; }
    /// Presents the last picture again if that would change anything; for while the engine draws no frames.
    void Refresh();

    /// What `Present` would show, in rows from the bottom, as wide as the window.
    std::vector<ColorRGBA32> Capture();

    uint32_t GetFramebuffer() const override { return m_Surface->GetFramebuffer(); }
    int GetWidth() const override { return m_Surface->GetWidth() / m_Sharpness; }
    int GetHeight() const override { return m_Surface->GetHeight() / m_Sharpness; }
    int GetSharpness() const override { return m_Sharpness; }
    uint32_t GetColorFormat() const override;
    void Present() override;
    bool ResolveMSAARenderTarget(const GLFramebufferTarget& target) override {
        return m_Surface->ResolveMSAARenderTarget(target);
    }

private:
    class PresentScope;

    Window() = default;

    bool CreateContexts(const char* title);
    bool CreateSurface(int contentScale);
    void LimitSize();
    int GetFittingMultiple() const;
    int ChooseSharpness();
    void AdaptSurface();
    void Swap();
    void Compose();
    void DrawFrame(const Rectf& area) const;

    std::unique_ptr<GLContext> m_EngineContext;
    void* m_PresentContext = nullptr;
    Picture m_Picture;
    bool m_IsStale = true;
    uint64_t m_ShownOverlayRevision = 0;

    std::optional<WindowSurface> m_Surface;
    int m_WantedSampleCount = 0;
    int m_ContentScale = 1;
    int m_Sharpness = 1;
    Sharpness m_SharpnessChoice;
    OverlayLayer m_Overlays;
    uint32_t m_FrameTexture = 0;
    float m_FrameAspect = 1;
};

}  // namespace vexil
