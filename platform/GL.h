#pragma once

// OpenGL ES 1.1 and the extensions the engine uses. Only source files include this.

#include <GLES/gl.h>
#include <GLES/glext.h>

#include <source_location>
#include <string_view>

#include "platform/GLSurface.h"

namespace vexil {

/// Entry points that the GL library does not export. One may be called only if its extension is supported.
struct GLExtensionFunctions {
    PFNGLGENFRAMEBUFFERSOESPROC GenFramebuffers;
    PFNGLDELETEFRAMEBUFFERSOESPROC DeleteFramebuffers;
    PFNGLBINDFRAMEBUFFEROESPROC BindFramebuffer;
    PFNGLCHECKFRAMEBUFFERSTATUSOESPROC CheckFramebufferStatus;
    PFNGLFRAMEBUFFERTEXTURE2DOESPROC FramebufferTexture2D;
    PFNGLFRAMEBUFFERRENDERBUFFEROESPROC FramebufferRenderbuffer;
    PFNGLGENRENDERBUFFERSOESPROC GenRenderbuffers;
    PFNGLDELETERENDERBUFFERSOESPROC DeleteRenderbuffers;
    PFNGLBINDRENDERBUFFEROESPROC BindRenderbuffer;
    PFNGLRENDERBUFFERSTORAGEOESPROC RenderbufferStorage;
    PFNGLRENDERBUFFERSTORAGEMULTISAMPLEAPPLEPROC RenderbufferStorageMultisample;
    PFNGLRESOLVEMULTISAMPLEFRAMEBUFFERAPPLEPROC ResolveMultisampleFramebuffer;
    PFNGLDISCARDFRAMEBUFFEREXTPROC DiscardFramebuffer;
    PFNGLGENERATEMIPMAPOESPROC GenerateMipmap;
    PFNGLGENVERTEXARRAYSOESPROC GenVertexArrays;
    PFNGLDELETEVERTEXARRAYSOESPROC DeleteVertexArrays;
    PFNGLBINDVERTEXARRAYOESPROC BindVertexArray;
};

/// Filled when a GLContext is created.
extern GLExtensionFunctions glExt;

void LoadGLExtensionFunctions();

/// Whether the current context lists exactly this extension.
bool IsGLExtensionSupported(std::string_view name);

/// Prints the pending GL error, if any, and returns whether there was none.
bool CheckGLError(const char* label, std::source_location where = std::source_location::current());

/// A texture name that nobody else has. Textures are named before they reach GL, also on the loading thread, so
/// everyone takes names from here and nobody from glGenTextures.
GLuint ReserveTextureName();

GLint GetGLInteger(GLenum name, GLint fallback = 0);

/// Gives the bound texture one filter, GL_NEAREST or GL_LINEAR, and no repetition, which any size of texture allows.
void SampleBoundTexture(GLint filter);

/// Binds a framebuffer and replaces its attachments.
void BindFramebufferTarget(const GLFramebufferTarget& target);

/// A new renderbuffer with storage. The renderbuffer binding is left as it was.
GLuint CreateRenderbuffer(GLenum format, int width, int height);

}  // namespace vexil
