#include "platform/GLContext.h"

#include <SDL.h>
#include <dlfcn.h>

#include "base/text/Strings.h"
#include "platform/Device.h"
#include "platform/GL.h"

namespace vexil {
namespace {

struct Variant {
    GLLibrary library;
    const char* setting;
    const char* name;
    SDL_GLprofile profile;
    int majorVersion;
};

/// In the order of preference.
constexpr Variant kVariants[] = {
    {GLLibrary::kES, "es", "OpenGL ES 1.1", SDL_GL_CONTEXT_PROFILE_ES, 1},
    {GLLibrary::kDesktop, "desktop", "OpenGL 2.1", SDL_GL_CONTEXT_PROFILE_COMPATIBILITY, 2}};

/// SDL gives a window for EGL the desktop's own kind of pixels, even where the driver offers contexts only for another.
/// Both have eight bits for each colour on all but a few X desktops, such as a remote one of 16 bits.
bool HasPixelsForEGL() {
    SDL_DisplayMode mode;
    return SDL_GetCurrentDisplayMode(0, &mode) != 0 || SDL_BITSPERPIXEL(mode.format) >= 24;
}

/// Xlib would end the program, and the game with it, over anything that the X server refuses. From now on that only
/// fails the call. The server refuses GLX a context where the system's driver is broken, and SDL an answer about
/// another program's window that has just gone, such as the frame around this one when the window manager ends.
void SurviveXErrors() {
    // Only SDL knows whether there is X, and then has loaded its library.
    void* xlib = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
    if (!xlib) return;
    using Handler = int (*)(void* display, void* error);
    const auto setHandler = reinterpret_cast<Handler (*)(Handler)>(dlsym(xlib, "XSetErrorHandler"));
    dlclose(xlib);
    if (setHandler) setHandler([](void*, void*) { return 0; });
}

}  // namespace

std::unique_ptr<GLContext> GLContext::Create(const char* title, int width, int height, uint32_t windowFlags) {
    SurviveXErrors();
    const std::string setting = GetHostSetting("VEXIL_OPENGL");
    std::string problems;
    for (const Variant& variant : kVariants) {
        if (!setting.empty() && setting != variant.setting) continue;
        std::unique_ptr<GLContext> context(new GLContext);
        // GLX has no OpenGL ES 1.1 to offer.
        const bool usesEGL = HasPixelsForEGL();
        SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, usesEGL ? "1" : "0");
        if (!usesEGL && variant.library == GLLibrary::kES) {
            problems += Format("no %s (the desktop does not have 24 bits of colour); ", variant.name);
            continue;
        }
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, variant.profile);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, variant.majorVersion);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 1);
        if (context->Open(title, width, height, windowFlags) && LoadGLFunctions(variant.library)) return context;
        problems += Format("no %s (%s); ", variant.name, SDL_GetError());
    }
    if (problems.empty()) {
        SDL_SetError("VEXIL_OPENGL is \"%s\", but can only be \"es\" or \"desktop\"", setting.c_str());
    } else {
        SDL_SetError("%sinstall libegl1, libgl1 and libgl1-mesa-dri, or the driver of your graphics card",
                     problems.c_str());
    }
    return nullptr;
}

GLContext::GLContext() {
    SDL_InitSubSystem(SDL_INIT_VIDEO);
}

GLContext::~GLContext() {
    if (m_Context) SDL_GL_DeleteContext(m_Context);
    if (m_Window) SDL_DestroyWindow(m_Window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool GLContext::Open(const char* title, int width, int height, uint32_t windowFlags) {
    m_Window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                windowFlags | SDL_WINDOW_OPENGL);
    if (m_Window) m_Context = SDL_GL_CreateContext(m_Window);
    return m_Context != nullptr;
}

}  // namespace vexil
