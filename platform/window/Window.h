#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "base/math/Color.h"
#include "platform/GLContext.h"
#include "platform/GLSurface.h"
#include "platform/window/Picture.h"
#include "platform/window/WindowSurface.h"

namespace vexil {

/// The application's window, and the upright surface that the engine draws on.
///
/// Presenting turns and magnifies the surface into the window and puts the overlays on top. That is done in a second
/// GL context, which shares only the surface's texture, so the engine's context never sees its state change.
class Window final : public GLSurface {
public:
    /// Opens it hidden, with the engine's context current and the surface bound. `contentScale` is in surface pixels
    /// per point. Null, with one line on the console, on failure.
    static std::unique_ptr<Window> Create(const char* title, ScreenOrientation orientation, int contentScale);
    ~Window() override;

    void Show();

    const Picture& GetPicture() const { return m_Picture; }
    /// The window takes the new shape.
    void SetOrientation(ScreenOrientation orientation);
    /// In pixels.
    Vector2f GetSize() const;

    /// Anti-aliasing, where the driver has it. Takes effect after the next `Present`.
    void RequestSampleCount(int count) { m_WantedSampleCount = count; }

    /// Notes that the window's contents were lost.
    void Invalidate() { m_IsStale = true; }
    /// Presents the last picture again if that would change anything; for while the engine draws no frames.
    void Refresh();

    /// What `Present` would show, in rows from the bottom, as wide as the window.
    std::vector<ColorRGBA32> Capture();

    uint32_t GetFramebuffer() const override { return m_Surface->GetFramebuffer(); }
    int GetWidth() const override { return m_Surface->GetWidth(); }
    int GetHeight() const override { return m_Surface->GetHeight(); }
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
    void Swap();
    void Compose();
    void DrawOverlays() const;

    std::unique_ptr<GLContext> m_EngineContext;
    void* m_PresentContext = nullptr;
    Picture m_Picture;
    bool m_IsStale = true;

    std::optional<WindowSurface> m_Surface;
    int m_WantedSampleCount = 0;
    uint32_t m_OverlayTexture = 0;
};

}  // namespace vexil
