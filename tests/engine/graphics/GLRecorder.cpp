#include "tests/engine/graphics/GLRecorder.h"

#include <dlfcn.h>

#include "platform/GL.h"

// The engine is linked into the test program, so its calls find these definitions before the GL library's.
#define RECORD_GL(name, parameters, arguments)                                                 \
    void name parameters {                                                                     \
        static const auto driver = reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name)); \
        vexil::GLRecorder::Record(#name);                                                      \
        driver arguments;                                                                      \
    }

RECORD_GL(glEnable, (GLenum a), (a))
RECORD_GL(glDisable, (GLenum a), (a))
RECORD_GL(glActiveTexture, (GLenum a), (a))
RECORD_GL(glEnableClientState, (GLenum a), (a))
RECORD_GL(glDisableClientState, (GLenum a), (a))
RECORD_GL(glDepthFunc, (GLenum a), (a))
RECORD_GL(glDepthMask, (GLboolean a), (a))
RECORD_GL(glCullFace, (GLenum a), (a))
RECORD_GL(glMatrixMode, (GLenum a), (a))
RECORD_GL(glBlendFunc, (GLenum a, GLenum b), (a, b))
RECORD_GL(glAlphaFunc, (GLenum a, GLfloat b), (a, b))
RECORD_GL(glPolygonOffset, (GLfloat a, GLfloat b), (a, b))
RECORD_GL(glBindTexture, (GLenum a, GLuint b), (a, b))
RECORD_GL(glFogf, (GLenum a, GLfloat b), (a, b))
RECORD_GL(glFogfv, (GLenum a, const GLfloat* b), (a, b))
RECORD_GL(glTexEnvi, (GLenum a, GLenum b, GLint c), (a, b, c))
RECORD_GL(glTexEnvf, (GLenum a, GLenum b, GLfloat c), (a, b, c))
RECORD_GL(glTexEnvfv, (GLenum a, GLenum b, const GLfloat* c), (a, b, c))
RECORD_GL(glMaterialfv, (GLenum a, GLenum b, const GLfloat* c), (a, b, c))
RECORD_GL(glColor4f, (GLfloat a, GLfloat b, GLfloat c, GLfloat d), (a, b, c, d))
RECORD_GL(glColorMask, (GLboolean a, GLboolean b, GLboolean c, GLboolean d), (a, b, c, d))
