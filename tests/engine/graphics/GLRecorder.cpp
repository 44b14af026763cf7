/*
 * Swaps entries of the gl function table for detours that note the call's name in gCalls and then
 * forward it through gDriver, the table as it was before. The destructor restores that table,
 * since gCalls would otherwise point into a destroyed recorder.
 */
#include "tests/engine/graphics/GLRecorder.h"

#include "platform/GL.h"

namespace vexil {
namespace {

std::vector<std::string>* gCalls = nullptr;
GLFunctions gDriver;

template <auto Function>
struct Detour;

template <class... Arguments, void (*GLFunctions::*Function)(Arguments...)>
struct Detour<Function> {
    static void Open(const char* functionName) {
        // A plain function pointer can't capture, so the name is kept in a static, one for each
        // Function.
        static const char* name;
        name = functionName;
        gl.*Function = [](Arguments... arguments) {
            gCalls->emplace_back(name);
            (gDriver.*Function)(arguments...);
        };
    }
};

}  // namespace

GLRecorder::GLRecorder() {
    gCalls = &m_Calls;
    // Copied before the first detour goes in, or the detours would call themselves.
    gDriver = gl;
#define RECORD_GL(name) Detour<&GLFunctions::name>::Open("gl" #name)
    RECORD_GL(Enable);
    RECORD_GL(Disable);
    RECORD_GL(ActiveTexture);
    RECORD_GL(EnableClientState);
    RECORD_GL(DisableClientState);
    RECORD_GL(DepthFunc);
    RECORD_GL(DepthMask);
    RECORD_GL(CullFace);
    RECORD_GL(MatrixMode);
    RECORD_GL(BlendFunc);
    RECORD_GL(AlphaFunc);
    RECORD_GL(PolygonOffset);
    RECORD_GL(BindTexture);
    RECORD_GL(Fogf);
    RECORD_GL(Fogfv);
    RECORD_GL(TexEnvi);
    RECORD_GL(TexEnvf);
    RECORD_GL(TexEnvfv);
    RECORD_GL(Materialfv);
    RECORD_GL(Color4f);
    RECORD_GL(ColorMask);
}

GLRecorder::~GLRecorder() {
    gl = gDriver;
}

}  // namespace vexil
