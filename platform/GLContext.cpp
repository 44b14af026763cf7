#include "platform/GLContext.h"

#include <SDL.h>

#include "platform/GL.h"

namespace vexil {

std::unique_ptr<GLContext> GLContext::Create(const char* title, int width, int height, uint32_t windowFlags) {
    // GLX has no OpenGL ES 1.1 to offer.
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return nullptr;
    std::unique_ptr<GLContext> context(new GLContext);

    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 1);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 1);
    context->m_Window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                         windowFlags | SDL_WINDOW_OPENGL);
    if (!context->m_Window) return nullptr;
    context->m_Context = SDL_GL_CreateContext(context->m_Window);
    if (!context->m_Context) return nullptr;

    LoadGLExtensionFunctions();
    return context;
}

GLContext::~GLContext() {
    if (m_Context) SDL_GL_DeleteContext(m_Context);
    if (m_Window) SDL_DestroyWindow(m_Window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

}  // namespace vexil
