#pragma once

// The part of OpenGL that the engine draws with: what OpenGL ES 1.1 and desktop OpenGL 2.1 have in common. Names are
// those of OpenGL ES. Only source files include this.

#define GL_GLEXT_PROTOTYPES
#include <GLES/gl.h>
#include <GLES/glext.h>

#include <source_location>
#include <string_view>

#include "platform/GLSurface.h"

// clang-format off

/// The functions that have the same name in both libraries.
#define VEXIL_GL_FUNCTIONS(USE) \
    USE(ActiveTexture) USE(AlphaFunc) USE(BindBuffer) USE(BindTexture) USE(BlendFunc) USE(BufferData) USE(Clear) \
    USE(ClearColor) USE(ClearStencil) USE(ClientActiveTexture) USE(Color4f) USE(ColorMask) USE(ColorPointer) \
    USE(CompressedTexImage2D) USE(CopyTexImage2D) USE(CopyTexSubImage2D) USE(CullFace) USE(DeleteBuffers) \
    USE(DeleteTextures) USE(DepthFunc) USE(DepthMask) USE(Disable) USE(DisableClientState) USE(DrawArrays) \
    USE(DrawElements) USE(Enable) USE(EnableClientState) USE(Finish) USE(Fogf) USE(Fogfv) USE(FrontFace) \
    USE(GenBuffers) USE(GetBufferParameteriv) USE(GetError) USE(GetIntegerv) USE(GetPointerv) USE(GetString) \
    USE(Hint) USE(IsEnabled) USE(IsTexture) USE(LightModelf) USE(LightModelfv) USE(Lightf) USE(Lightfv) \
    USE(LoadMatrixf) USE(Materialf) USE(Materialfv) USE(MatrixMode) USE(NormalPointer) USE(PixelStorei) \
    USE(PointSize) USE(PolygonOffset) USE(ReadPixels) USE(Scissor) USE(TexCoordPointer) USE(TexEnvf) USE(TexEnvfv) \
    USE(TexEnvi) USE(TexImage2D) USE(TexParameteri) USE(TexSubImage2D) USE(VertexPointer) USE(Viewport)

/// Those whose names end in "OES" where the library is OpenGL ES.
#define VEXIL_GL_FRAMEBUFFER_FUNCTIONS(USE) \
    USE(BindFramebuffer) USE(BindRenderbuffer) USE(CheckFramebufferStatus) USE(DeleteFramebuffers) \
    USE(DeleteRenderbuffers) USE(FramebufferRenderbuffer) USE(FramebufferTexture2D) USE(GenFramebuffers) \
    USE(GenRenderbuffers) USE(GenerateMipmap) USE(IsFramebuffer) USE(RenderbufferStorage)

// clang-format on

namespace vexil {

/// Everyone calls GL through this one table, as in `gl.Clear(GL_COLOR_BUFFER_BIT)`.
struct GLFunctions {
#define VEXIL_DECLARE(name) decltype(&::gl##name) name;
#define VEXIL_DECLARE_OES(name) decltype(&::gl##name##OES) name;
    VEXIL_GL_FUNCTIONS(VEXIL_DECLARE)
    VEXIL_GL_FRAMEBUFFER_FUNCTIONS(VEXIL_DECLARE_OES)
#undef VEXIL_DECLARE
#undef VEXIL_DECLARE_OES
    decltype(&::glClearDepthf) ClearDepthf;

    // Only for a context that supports their extension.
    PFNGLRENDERBUFFERSTORAGEMULTISAMPLEAPPLEPROC RenderbufferStorageMultisample;
    PFNGLRESOLVEMULTISAMPLEFRAMEBUFFERAPPLEPROC ResolveMultisampleFramebuffer;
    PFNGLDISCARDFRAMEBUFFEREXTPROC DiscardFramebuffer;
    PFNGLGENVERTEXARRAYSOESPROC GenVertexArrays;
    PFNGLDELETEVERTEXARRAYSOESPROC DeleteVertexArrays;
    PFNGLBINDVERTEXARRAYOESPROC BindVertexArray;
};

/// Filled when a GLContext is created.
extern GLFunctions gl;

enum class GLLibrary { kES, kDesktop };

/// Fills `gl` for the current context. False if that cannot draw to textures, which both libraries leave optional.
bool LoadGLFunctions(GLLibrary library);

/// Whether the current context has what this extension of OpenGL ES brings.
bool IsGLExtensionSupported(std::string_view name);

/// Prints the pending GL error, if any, and returns whether there was none.
bool CheckGLError(const char* label, std::source_location where = std::source_location::current());

/// A texture name that nobody else has. Textures are named before they reach GL, also on the loading thread, so
/// everyone takes names from here and nobody from glGenTextures.
GLuint ReserveTextureName();

GLint GetGLInteger(GLenum name, GLint fallback = 0);

/// Whether the device takes what `attempt` asks of it: it may list an extension and refuse its calls, or lack the
/// memory.
bool SucceedsInGL(auto attempt) {
    gl.GetError();
    attempt();
    return gl.GetError() == GL_NO_ERROR;
}

/// Gives the bound texture one filter, GL_NEAREST or GL_LINEAR, and no repetition, which any size of texture allows.
void SampleBoundTexture(GLint filter);

/// Binds a framebuffer and replaces its attachments.
void BindFramebufferTarget(const GLFramebufferTarget& target);

/// A new renderbuffer with storage. The renderbuffer binding is left as it was.
GLuint CreateRenderbuffer(GLenum format, int width, int height);

}  // namespace vexil
