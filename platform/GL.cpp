#include "platform/GL.h"

#include <SDL_video.h>

#include <algorithm>
#include <atomic>

#include "base/Log.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

template <class Function>
void Load(Function& function, const char* name) {
    function = reinterpret_cast<Function>(SDL_GL_GetProcAddress(name));
}

}  // namespace

GLExtensionFunctions glExt;

void LoadGLExtensionFunctions() {
    Load(glExt.GenFramebuffers, "glGenFramebuffersOES");
    Load(glExt.DeleteFramebuffers, "glDeleteFramebuffersOES");
    Load(glExt.BindFramebuffer, "glBindFramebufferOES");
    Load(glExt.CheckFramebufferStatus, "glCheckFramebufferStatusOES");
    Load(glExt.FramebufferTexture2D, "glFramebufferTexture2DOES");
    Load(glExt.FramebufferRenderbuffer, "glFramebufferRenderbufferOES");
    Load(glExt.GenRenderbuffers, "glGenRenderbuffersOES");
    Load(glExt.DeleteRenderbuffers, "glDeleteRenderbuffersOES");
    Load(glExt.BindRenderbuffer, "glBindRenderbufferOES");
    Load(glExt.RenderbufferStorage, "glRenderbufferStorageOES");
    Load(glExt.RenderbufferStorageMultisample, "glRenderbufferStorageMultisampleAPPLE");
    Load(glExt.ResolveMultisampleFramebuffer, "glResolveMultisampleFramebufferAPPLE");
    Load(glExt.DiscardFramebuffer, "glDiscardFramebufferEXT");
    Load(glExt.GenerateMipmap, "glGenerateMipmapOES");
    Load(glExt.GenVertexArrays, "glGenVertexArraysOES");
    Load(glExt.DeleteVertexArrays, "glDeleteVertexArraysOES");
    Load(glExt.BindVertexArray, "glBindVertexArrayOES");
}

bool IsGLExtensionSupported(std::string_view name) {
    const auto* list = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
    if (!list) return false;
    const std::vector<std::string> extensions = SplitString(list, ' ');
    return std::ranges::find(extensions, name) != extensions.end();
}

bool CheckGLError(const char* label, std::source_location where) {
    const GLenum error = glGetError();
    if (error == GL_NO_ERROR) return true;
    PrintConsole("OpenGLES error 0x%04X in %s:%i\n", error, label, static_cast<int>(where.line()));
    return false;
}

GLuint ReserveTextureName() {
    static std::atomic<GLuint> lastName = 0;
    return ++lastName;
}

GLint GetGLInteger(GLenum name, GLint fallback) {
    glGetIntegerv(name, &fallback);
    return fallback;
}

void SampleBoundTexture(GLint filter) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
}

void BindFramebufferTarget(const GLFramebufferTarget& target) {
    glExt.BindFramebuffer(GL_FRAMEBUFFER_OES, target.framebuffer);
    glExt.FramebufferTexture2D(GL_FRAMEBUFFER_OES, GL_COLOR_ATTACHMENT0_OES, GL_TEXTURE_2D, target.colorTexture, 0);
    if (target.depthTexture != 0) {
        glExt.FramebufferTexture2D(GL_FRAMEBUFFER_OES, GL_DEPTH_ATTACHMENT_OES, GL_TEXTURE_2D, target.depthTexture, 0);
    } else {
        glExt.FramebufferRenderbuffer(GL_FRAMEBUFFER_OES, GL_DEPTH_ATTACHMENT_OES, GL_RENDERBUFFER_OES,
                                      target.depthRenderbuffer);
    }
}

GLuint CreateRenderbuffer(GLenum format, int width, int height) {
    const GLint previous = GetGLInteger(GL_RENDERBUFFER_BINDING_OES);
    GLuint name = 0;
    glExt.GenRenderbuffers(1, &name);
    glExt.BindRenderbuffer(GL_RENDERBUFFER_OES, name);
    glExt.RenderbufferStorage(GL_RENDERBUFFER_OES, format, width, height);
    glExt.BindRenderbuffer(GL_RENDERBUFFER_OES, previous);
    return name;
}

}  // namespace vexil
