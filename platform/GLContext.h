#pragma once

#include <cstdint>
#include <memory>

struct SDL_Window;

namespace vexil {

/// A window with a GL context, which is current on the creating thread for as long as it lives: of OpenGL ES 1.1 if the
/// system has it, and else of desktop OpenGL. With SDL_VIDEODRIVER=offscreen it needs no display.
class GLContext {
public:
    /// The size is in window pixels and `windowFlags` are SDL's. Null on failure; SDL_GetError then says why.
    static std::unique_ptr<GLContext> Create(const char* title, int width, int height, uint32_t windowFlags);
    ~GLContext();
    GLContext(const GLContext&) = delete;
    GLContext& operator=(const GLContext&) = delete;

    SDL_Window* GetWindow() const { return m_Window; }

private:
    GLContext();
    bool Open(const char* title, int width, int height, uint32_t windowFlags);

    SDL_Window* m_Window = nullptr;
    void* m_Context = nullptr;
};

}  // namespace vexil
