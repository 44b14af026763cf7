/*
 * Opens a hidden window with SDL's offscreen driver for several values of `VEXIL_OPENGL` and
 * checks which kind of context comes of it.
 */
#include "platform/GLContext.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include "platform/GL.h"

namespace vexil {
namespace {

using testing::StartsWith;

/// The version of the context that the setting leads to; empty if there is none.
std::string Open(const char* setting) {
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    setenv("VEXIL_OPENGL", setting, true);
    const std::unique_ptr<GLContext> context = GLContext::Create("Test", 1, 1, SDL_WINDOW_HIDDEN);
    unsetenv("VEXIL_OPENGL");
    // The result is copied into the string before `context` is destroyed on return.
    return context ? reinterpret_cast<const char*>(gl.GetString(GL_VERSION)) : "";
}

TEST(GLContext, IsOfOpenGLESWhereThatExistsUnlessToldOtherwise) {
    const std::string es = Open("es"), desktop = Open("desktop");
    EXPECT_THAT(es, testing::AnyOf("", StartsWith("OpenGL ES")));
    EXPECT_THAT(desktop, testing::MatchesRegex("[2-9]\\..*"));
    // Without a choice, OpenGL ES comes first, and the desktop's takes its place if ES gave no
    // context.
    EXPECT_EQ(Open(""), es.empty() ? desktop : es);

    EXPECT_EQ(Open("vulkan"), "");
    EXPECT_STREQ(SDL_GetError(), R"(VEXIL_OPENGL is "vulkan", but can only be "es" or "desktop")");
}

}  // namespace
}  // namespace vexil
