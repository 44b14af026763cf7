/*
 * Fills the table `gl` for the current context and builds small helpers on it. `LoadGLFunctions`
 * has to run before the helpers that talk to GL, since they call through the table. It also
 * records which library is in use, because that decides how `IsGLExtensionSupported` answers.
 */
#include "platform/GL.h"

#include <SDL_video.h>

#include <algorithm>
#include <atomic>

#include "base/Log.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

/// What OpenGL ES has only by extension, and desktop OpenGL always.
constexpr std::string_view kBuiltIntoDesktop[] = {"GL_APPLE_texture_max_level", "GL_EXT_texture_lod_bias",
                                                  "GL_OES_element_index_uint", "GL_OES_texture_npot"};

GLLibrary gLibrary = GLLibrary::kES;

template <class Function>
void Load(Function& function, const std::string& name) {
    function = reinterpret_cast<Function>(SDL_GL_GetProcAddress(name.c_str()));
}

// Compares whole names, since a plain text search would also find a name that is merely the start
// of a longer one.
bool IsListed(std::string_view extension) {
    const auto* list = reinterpret_cast<const char*>(gl.GetString(GL_EXTENSIONS));
    if (!list) return false;
    const std::vector<std::string> extensions = SplitString(list, ' ');
    return std::ranges::find(extensions, extension) != extensions.end();
}

}  // namespace

GLFunctions gl;

bool LoadGLFunctions(GLLibrary library) {
    gLibrary = library;
    const bool isES = library == GLLibrary::kES;
    const std::string suffix = isES ? "OES" : "";
#define VEXIL_LOAD(name) Load(gl.name, "gl" #name);
// For `BindFramebuffer` this looks up "glBindFramebufferOES" on OpenGL ES and "glBindFramebuffer"
// on the desktop.
#define VEXIL_LOAD_OES(name) Load(gl.name, "gl" #name + suffix);
    VEXIL_GL_FUNCTIONS(VEXIL_LOAD)
    VEXIL_GL_FRAMEBUFFER_FUNCTIONS(VEXIL_LOAD_OES)
#undef VEXIL_LOAD
#undef VEXIL_LOAD_OES

    if (isES) {
        Load(gl.ClearDepthf, "glClearDepthf");
    } else {
        // Static, so that the lambda below can use it without a capture; one with a capture would
        // not convert to the plain function pointer in the table.
        static void (*clearDepth)(double);
        Load(clearDepth, "glClearDepth");
        gl.ClearDepthf = [](GLfloat depth) { clearDepth(depth); };
    }

    // These lookups run whatever the context supports, and a pointer that is not null proves
    // nothing. Check the extension before calling one.
    Load(gl.RenderbufferStorageMultisample, "glRenderbufferStorageMultisampleAPPLE");
    Load(gl.ResolveMultisampleFramebuffer, "glResolveMultisampleFramebufferAPPLE");
    Load(gl.DiscardFramebuffer, "glDiscardFramebufferEXT");
    Load(gl.GenVertexArrays, "glGenVertexArraysOES");
    Load(gl.DeleteVertexArrays, "glDeleteVertexArraysOES");
    Load(gl.BindVertexArray, "glBindVertexArrayOES");
    // `IsListed` calls `gl.GetString`, so that pointer is tested first.
    if (gl.GetString && IsListed(isES ? "GL_OES_framebuffer_object" : "GL_ARB_framebuffer_object")) return true;
    SDL_SetError("it cannot draw to textures");
    return false;
}

bool IsGLExtensionSupported(std::string_view name) {
    // A desktop context need not list these names, so searching its list could wrongly deny them.
    if (gLibrary == GLLibrary::kDesktop && std::ranges::count(kBuiltIntoDesktop, name) > 0) return true;
    return IsListed(name);
}

bool CheckGLError(const char* label, std::source_location where) {
    // Reading the error also clears it, so the next check does not report it again.
    const GLenum error = gl.GetError();
    if (error == GL_NO_ERROR) return true;
    PrintConsole("OpenGLES error 0x%04X in %s:%i\n", error, label, static_cast<int>(where.line()));
    return false;
}

GLuint ReserveTextureName() {
    static std::atomic<GLuint> lastName = 0;
    // The atomic increment keeps names distinct across threads. The first is 1, as 0 is GL's
    // default texture.
    return ++lastName;
}

GLint GetGLInteger(GLenum name, GLint fallback) {
    // GL leaves the variable alone when it rejects the name, so the fallback survives. The call
    // then leaves an error pending.
    gl.GetIntegerv(name, &fallback);
    return fallback;
}

void SampleBoundTexture(GLint filter) {
    // GL's default minifying filter needs mipmaps, without which the texture would be incomplete.
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
}

// The framebuffer stays bound afterwards; callers that need the earlier binding must restore it.
void BindFramebufferTarget(const GLFramebufferTarget& target) {
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, target.framebuffer);
    gl.FramebufferTexture2D(GL_FRAMEBUFFER_OES, GL_COLOR_ATTACHMENT0_OES, GL_TEXTURE_2D, target.colorTexture, 0);
    if (target.depthTexture != 0) {
        gl.FramebufferTexture2D(GL_FRAMEBUFFER_OES, GL_DEPTH_ATTACHMENT_OES, GL_TEXTURE_2D, target.depthTexture, 0);
    } else {
        // With a renderbuffer of 0 this detaches any depth buffer left from an earlier target.
        gl.FramebufferRenderbuffer(GL_FRAMEBUFFER_OES, GL_DEPTH_ATTACHMENT_OES, GL_RENDERBUFFER_OES,
                                   target.depthRenderbuffer);
    }
}

GLuint CreateRenderbuffer(GLenum format, int width, int height) {
    const GLint previous = GetGLInteger(GL_RENDERBUFFER_BINDING_OES);
    GLuint name = 0;
    gl.GenRenderbuffers(1, &name);
    gl.BindRenderbuffer(GL_RENDERBUFFER_OES, name);
    gl.RenderbufferStorage(GL_RENDERBUFFER_OES, format, width, height);
    gl.BindRenderbuffer(GL_RENDERBUFFER_OES, previous);
    return name;
}

}  // namespace vexil
