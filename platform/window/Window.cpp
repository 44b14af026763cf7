#include "platform/window/Window.h"

#include <SDL.h>

#include <array>
#include <filesystem>

#include "base/Log.h"
#include "platform/Device.h"
#include "platform/GL.h"
#include "platform/overlay/Overlay.h"
#include "platform/storage/UserFolders.h"

namespace vexil {
namespace {

constexpr int kTitleBarAllowance = 40;

/// Top left, top right, bottom left, bottom right.
using Corners = std::array<Vector2f, 4>;
constexpr Corners kUnitCorners = {{{0, 0}, {1, 0}, {0, 1}, {1, 1}}};

bool IsOffscreen() {
    return std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen";
}

/// Mesa maps the index of its shader cache into memory, and a write there ends the process if the disk is full.
void KeepShadersOffAFullDisk() {
    constexpr uintmax_t kRoomForShaders = 16 << 20;
    std::error_code error;
    const std::filesystem::space_info disk = std::filesystem::space(GetCachesPath(), error);
    if (error || disk.available < kRoomForShaders) setenv("MESA_SHADER_CACHE_DISABLE", "true", true);
}

/// SDL falls back on a driver that shows nothing; a player would be left waiting for a window.
bool StartVideo() {
    KeepShadersOffAFullDisk();
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland");  // Only a window of X11 can hold a web page.
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    // Else KDE switches off the effects of the whole desktop while the window is open.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");  // Else SDL insists on GLX, which a remote desktop may lack.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    const bool mayHaveDisplay =
        !(GetHostSetting("SDL_VIDEODRIVER") + GetHostSetting("DISPLAY") + GetHostSetting("WAYLAND_DISPLAY")).empty();
    if (!mayHaveDisplay || SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;

    const bool isUsable = !IsOffscreen() || GetHostSetting("SDL_VIDEODRIVER") == "offscreen";
    if (!isUsable) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return isUsable;
}

/// The largest whole multiple of the picture that the desktop has room for.
Vector2f ChooseWindowSize(const Picture& picture) {
    const Vector2f size = picture.GetSize();
    SDL_Rect desktop;
    if (IsOffscreen() || SDL_GetDisplayUsableBounds(0, &desktop) != 0)
        return size * Sharpness::GetSetting().value_or(1);
    const int fitting = FloorToInt(std::min(desktop.w / size.x, (desktop.h - kTitleBarAllowance) / size.y));
    return size * std::clamp(fitting, 1, Sharpness::kHighest);
}

/// `area` is counted from the top left.
void SetViewport(const Rectf& area, Vector2f window) {
    gl.Viewport(RoundToInt(area.x), RoundToInt(window.y - area.GetYMax()), RoundToInt(area.width),
                RoundToInt(area.height));
}

/// With the bound texture.
void FillViewport(const Corners& textureCorners, GLint filter) {
    static constexpr Corners kViewportCorners = {{{-1, 1}, {1, 1}, {-1, -1}, {1, -1}}};
    SampleBoundTexture(filter);
    gl.Enable(GL_TEXTURE_2D);
    gl.TexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
    gl.EnableClientState(GL_VERTEX_ARRAY);
    gl.EnableClientState(GL_TEXTURE_COORD_ARRAY);
    gl.VertexPointer(2, GL_FLOAT, 0, kViewportCorners.data());
    gl.TexCoordPointer(2, GL_FLOAT, 0, textureCorners.data());
    gl.DrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

/// Where the corners of the picture lie on the surface's texture, whose rows run from the bottom.
Corners GetSurfaceCorners(const Picture& picture) {
    const Vector2f size = picture.GetSize();
    Corners corners = kUnitCorners;
    for (Vector2f& corner : corners) {
        const Vector2f view = picture.ToView({corner.x * size.x, corner.y * size.y});
        corner = {view.x / kScreenShortSide, 1 - view.y / kScreenLongSide};
    }
    return corners;
}

}  // namespace

/// Makes the presenting context current for a scope.
class Window::PresentScope {
public:
    explicit PresentScope(const Window& window)
        : m_Window(window.m_EngineContext->GetWindow()), m_Previous(SDL_GL_GetCurrentContext()) {
        // Another context sees the surface's pixels only once they are all drawn.
        gl.Finish();
        SDL_GL_MakeCurrent(m_Window, window.m_PresentContext);
    }
    ~PresentScope() { SDL_GL_MakeCurrent(m_Window, m_Previous); }

private:
    SDL_Window* m_Window;
    SDL_GLContext m_Previous;
};

std::unique_ptr<Window> Window::Create(const char* title, ScreenOrientation orientation, int contentScale) {
    if (!StartVideo()) {
        PrintConsole("There is no display to open a window on; set SDL_VIDEODRIVER=offscreen to run without one.\n");
        return nullptr;
    }

    std::unique_ptr<Window> window(new Window);
    window->m_Picture = {orientation};
    if (window->CreateContexts(title) && window->CreateSurface(contentScale)) return window;

    PrintConsole("Could not open a window: %s\n", SDL_GetError());
    return nullptr;
}

Window::~Window() {
    m_Surface.reset();
    if (m_PresentContext) SDL_GL_DeleteContext(m_PresentContext);
    m_EngineContext.reset();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool Window::CreateContexts(const char* title) {
    const Vector2f size = ChooseWindowSize(m_Picture);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    for (const SDL_GLattr channel : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE})
        SDL_GL_SetAttribute(channel, 8);
    m_EngineContext =
        GLContext::Create(title, RoundToInt(size.x), RoundToInt(size.y), SDL_WINDOW_HIDDEN | SDL_WINDOW_RESIZABLE);
    if (!m_EngineContext) return false;

    LimitSize();
    SDL_Window* window = m_EngineContext->GetWindow();
    const SDL_GLContext engineContext = SDL_GL_GetCurrentContext();
    SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
    m_PresentContext = SDL_GL_CreateContext(window);
    SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0);

    // The shell paces the frames; waiting for the display as well would only delay them.
    SDL_GL_SetSwapInterval(0);
    return m_PresentContext && SDL_GL_MakeCurrent(window, engineContext) == 0;
}

bool Window::CreateSurface(int contentScale) {
    m_ContentScale = contentScale;
    m_Sharpness = ChooseSharpness();
    const int pixelsPerPoint = contentScale * m_Sharpness;
    m_Surface.emplace(kScreenShortSide * pixelsPerPoint, kScreenLongSide * pixelsPerPoint,
                      WindowSurface::Extensions::Probe());
    if (!m_Surface->IsComplete()) SDL_SetError("the driver cannot draw to a texture");
    return m_Surface->IsComplete();
}

uint32_t Window::GetColorFormat() const {
    return GL_RGB565_OES;
}

void Window::Show() {
    SDL_ShowWindow(m_EngineContext->GetWindow());
}

void Window::SetIcon(std::span<const ColorRGBA32> pixels, int width) {
    const int height = static_cast<int>(pixels.size()) / width;
    SDL_Surface* icon = SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_RGBA32);
    if (!icon) return;
    auto* rows = static_cast<ColorRGBA32*>(icon->pixels);
    for (int y = 0; y < height; ++y)
        std::ranges::copy(pixels.subspan(y * width, width), &rows[(height - 1 - y) * width]);
    SDL_SetWindowIcon(m_EngineContext->GetWindow(), icon);
    SDL_FreeSurface(icon);
}

void Window::LimitSize() {
    const Vector2f smallest = m_Picture.GetSize();
    SDL_SetWindowMinimumSize(m_EngineContext->GetWindow(), RoundToInt(smallest.x), RoundToInt(smallest.y));
}

void Window::SetOrientation(ScreenOrientation orientation) {
    const bool changesShape = IsLandscape(orientation) != IsLandscape(m_Picture.orientation);
    m_Picture = {orientation};
    // An offscreen window keeps the pixels it was made with, whatever size it is given.
    if (!changesShape || IsOffscreen()) return;

    LimitSize();
    const Vector2f size = ChooseWindowSize(m_Picture);
    SDL_SetWindowSize(m_EngineContext->GetWindow(), RoundToInt(size.x), RoundToInt(size.y));
}

Vector2f Window::GetSize() const {
    int width = 0;
    int height = 0;
    SDL_GetWindowSize(m_EngineContext->GetWindow(), &width, &height);
    return {static_cast<float>(width), static_cast<float>(height)};
}

int Window::GetFittingMultiple() const {
    return std::max(FloorToInt(m_Picture.FitInto(GetSize()).width / m_Picture.GetSize().x), 1);
}

void Window::NoteFrameLoad(double drawing, double others) {
    if (!IsOffscreen()) m_SharpnessChoice.NoteFrame(drawing, others);
}

int Window::ChooseSharpness() {
    const int most = GetGLInteger(GL_MAX_TEXTURE_SIZE) / (kScreenLongSide * m_ContentScale);
    return std::min(m_SharpnessChoice.Choose(GetFittingMultiple() / m_ContentScale), std::max(most, 1));
}

void Window::AdaptSurface() {
    m_Sharpness = ChooseSharpness();
    const int pixelsPerPoint = m_ContentScale * m_Sharpness;
    m_Surface->Resize(kScreenShortSide * pixelsPerPoint, kScreenLongSide * pixelsPerPoint);
    // A sharp picture is read back to be copied, and a multisampled one cannot be.
    m_Surface->SetSampleCount(m_Sharpness == 1 ? m_WantedSampleCount : 0);
}

void Window::SetFrame(std::span<const ColorRGBA32> pixels, int width) {
    const PresentScope scope(*this);
    const int height = static_cast<int>(pixels.size()) / width;
    m_FrameTexture = ReserveTextureName();
    m_FrameAspect = static_cast<float>(width) / static_cast<float>(height);
    gl.BindTexture(GL_TEXTURE_2D, m_FrameTexture);
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
}

void Window::DrawFrame(const Rectf& area) const {
    if (m_FrameTexture == 0) return;
    gl.BindTexture(GL_TEXTURE_2D, m_FrameTexture);
    const Vector2f size = GetSize();
    const auto fill = [&](Rectf bar, const Corners& corners) {
        SetViewport(bar, size);
        FillViewport(corners, GL_LINEAR);
    };
    // How often the frame's width goes into a bar; beyond the first time its outer edge goes on.
    if (const float u = area.x / (area.height * m_FrameAspect); u > 0) {
        fill({0, 0, area.x, size.y}, {{{u, 1}, {0, 1}, {u, 0}, {0, 0}}});
        fill({area.GetXMax(), 0, size.x - area.GetXMax(), size.y}, {{{0, 1}, {u, 1}, {0, 0}, {u, 0}}});
    }
    if (const float u = area.y / (area.width * m_FrameAspect); u > 0) {
        fill({0, 0, size.x, area.y}, {{{u, 0}, {u, 1}, {0, 0}, {0, 1}}});
        fill({0, area.GetYMax(), size.x, size.y - area.GetYMax()}, {{{0, 0}, {0, 1}, {u, 0}, {u, 1}}});
    }
}

void Window::Compose() {
    const Rectf area = m_Picture.FitInto(GetSize());
    gl.Clear(GL_COLOR_BUFFER_BIT);
    DrawFrame(area);
    SetViewport(area, GetSize());

    // Filtering costs a software rasteriser dearly, and changes nothing where the pixels match.
    const bool isExact = area.width == m_Picture.GetSize().x * m_ContentScale * m_Sharpness;
    gl.BindTexture(GL_TEXTURE_2D, m_Surface->GetColorTexture());
    FillViewport(GetSurfaceCorners(m_Picture), isExact ? GL_NEAREST : GL_LINEAR);

    if (!Overlay::GetPresented().empty()) {
        m_Overlays.Bind(m_Picture.GetSize(), std::min(GetFittingMultiple(), Sharpness::kHighest));
        gl.Enable(GL_BLEND);
        gl.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        FillViewport(kUnitCorners, GL_LINEAR);
        gl.Disable(GL_BLEND);
    }
    CheckGLError("PresentSurface");
}

void Window::Present() {
    m_Surface->FinishFrame();
    Swap();
    AdaptSurface();
}

void Window::Swap() {
    const PresentScope scope(*this);
    Compose();
    // If the display has gone, the program ends here. Without a GPU, Mesa would try to present for ever.
    SDL_PumpEvents();
    SDL_ClearError();
    SDL_GL_SwapWindow(m_EngineContext->GetWindow());
    if (*SDL_GetError()) PrintConsole("Failed to %s. Called from %s\n", "swap renderbuffer", "PresentSurface");
    m_IsStale = false;
    m_ShownOverlayRevision = Overlay::GetRevision();
}

void Window::Refresh() {
    if (m_IsStale || m_ShownOverlayRevision != Overlay::GetRevision()) Swap();
}

std::vector<ColorRGBA32> Window::Capture() {
    const PresentScope scope(*this);
    Compose();

    const int width = RoundToInt(GetSize().x);
    const int height = RoundToInt(GetSize().y);
    std::vector<ColorRGBA32> pixels(static_cast<size_t>(width) * height);
    gl.ReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    return pixels;
}

}  // namespace vexil
