/*
 * Keeps the framebuffer that the engine draws on, whose picture ends up in a texture. Without
 * multisampling the drawing goes straight to that texture; with it, the drawing goes to
 * renderbuffers of a second framebuffer, and FinishFrame resolves them into the texture. A new
 * size or sample count rebuilds the renderbuffers, while the texture and the first framebuffer
 * keep their names.
 */
#include "platform/window/WindowSurface.h"

#include <span>

#include "platform/GL.h"

namespace vexil {
namespace {

constexpr int kFewestSamples = 2;

GLuint GetBoundFramebuffer() {
    return static_cast<GLuint>(GetGLInteger(GL_FRAMEBUFFER_BINDING_OES));
}

void AttachRenderbuffer(GLenum attachment, GLuint renderbuffer) {
    gl.FramebufferRenderbuffer(GL_FRAMEBUFFER_OES, attachment, GL_RENDERBUFFER_OES, renderbuffer);
}

}  // namespace

WindowSurface::Extensions WindowSurface::Extensions::Probe() {
    return {.discard = IsGLExtensionSupported("GL_EXT_discard_framebuffer"),
            .multisample = IsGLExtensionSupported("GL_APPLE_framebuffer_multisample")};
}

WindowSurface::WindowSurface(int width, int height, Extensions extensions)
    : m_Width(width), m_Height(height), m_Extensions(extensions), m_ColorTexture(ReserveTextureName()) {
    // The texture needs its storage before the status check below, since an attachment without a
    // size makes the framebuffer incomplete.
    AllocateColorTexture();
    gl.GenFramebuffers(1, &m_Framebuffer);
    CreateMultisampleAndDepthBuffers();
    m_IsComplete = gl.CheckFramebufferStatus(GL_FRAMEBUFFER_OES) == GL_FRAMEBUFFER_COMPLETE_OES;
    if (!m_IsComplete) return;

    // A context's viewport starts out with the size of its window, not of this surface, and new
    // storage holds undefined pixels until it is cleared.
    gl.Viewport(0, 0, width, height);
    gl.Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    CheckGLError("CreateWindowSurface");
}

// GL deletes names in the current context, so the one that they were made in must be current.
WindowSurface::~WindowSurface() {
    DestroyMultisampleAndDepthBuffers();
    gl.DeleteFramebuffers(1, &m_Framebuffer);
    gl.DeleteTextures(1, &m_ColorTexture);
}

void WindowSurface::SetSampleCount(int count) {
    // Counts below 2, and every count without the extension, become 0 before the comparison, so
    // that asking for them again rebuilds nothing.
    if (count < kFewestSamples || !m_Extensions.multisample) count = 0;
    if (count != m_SampleCount) RebuildBuffers(count);
}

void WindowSurface::Resize(int width, int height) {
    if (width == m_Width && height == m_Height) return;
    m_Width = width;
    m_Height = height;
    AllocateColorTexture();
    // OES framebuffers need attachments of equal size, so the renderbuffers follow the texture.
    RebuildBuffers(m_SampleCount);
}

// The graphics device relies on the binding that it made last.
void WindowSurface::AllocateColorTexture() const {
    const GLint bound = GetGLInteger(GL_TEXTURE_BINDING_2D);
    gl.BindTexture(GL_TEXTURE_2D, m_ColorTexture);
    SampleBoundTexture(GL_NEAREST);
    // The null pointer reserves storage without filling it, so a resize loses the picture.
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGB, m_Width, m_Height, 0, GL_RGB, GL_UNSIGNED_BYTE, nullptr);
    gl.BindTexture(GL_TEXTURE_2D, bound);
}

void WindowSurface::RebuildBuffers(int sampleCount) {
    const GLuint bound = GetBoundFramebuffer();
    // Asked before the buffers go, because deleting a bound framebuffer resets the binding to 0. A
    // caller that was drawing on this surface is left with its new framebuffer bound.
    const bool isDrawingElsewhere = bound != GetFramebuffer();
    DestroyMultisampleAndDepthBuffers();
    m_SampleCount = sampleCount;
    CreateMultisampleAndDepthBuffers();
    if (isDrawingElsewhere) gl.BindFramebuffer(GL_FRAMEBUFFER_OES, bound);
}

// Leaves the framebuffer to draw on bound.
void WindowSurface::CreateMultisampleAndDepthBuffers() {
    BindFramebufferTarget({.framebuffer = m_Framebuffer, .colorTexture = m_ColorTexture});
    if (IsMultisampled()) {
        gl.GenFramebuffers(1, &m_MultisampleFramebuffer);
        gl.BindFramebuffer(GL_FRAMEBUFFER_OES, m_MultisampleFramebuffer);
        m_MultisampleColorRenderbuffer = CreateMultisampleRenderbuffer(GL_RGB8_OES);
        AttachRenderbuffer(GL_COLOR_ATTACHMENT0_OES, m_MultisampleColorRenderbuffer);
        m_DepthRenderbuffer = CreateMultisampleRenderbuffer(GL_DEPTH_COMPONENT24_OES);
    } else {
        m_DepthRenderbuffer = CreateRenderbuffer(GL_DEPTH_COMPONENT24_OES, m_Width, m_Height);
    }
    // This goes to whichever framebuffer is bound: with multisampling the second one, so that the
    // first has colour alone.
    AttachRenderbuffer(GL_DEPTH_ATTACHMENT_OES, m_DepthRenderbuffer);
}

// GL ignores the name 0.
void WindowSurface::DestroyMultisampleAndDepthBuffers() {
    gl.DeleteRenderbuffers(1, &m_DepthRenderbuffer);
    gl.DeleteRenderbuffers(1, &m_MultisampleColorRenderbuffer);
    gl.DeleteFramebuffers(1, &m_MultisampleFramebuffer);
    // Zeroed so that a later call cannot delete a name that GL has given out again.
    m_DepthRenderbuffer = m_MultisampleColorRenderbuffer = m_MultisampleFramebuffer = 0;
}

// Reads the sample count from the member, which is why RebuildBuffers sets it before creating
// anything.
uint32_t WindowSurface::CreateMultisampleRenderbuffer(uint32_t format) const {
    GLuint name = 0;
    gl.GenRenderbuffers(1, &name);
    gl.BindRenderbuffer(GL_RENDERBUFFER_OES, name);
    gl.RenderbufferStorageMultisample(GL_RENDERBUFFER_OES, m_SampleCount, format, m_Width, m_Height);
    return name;
}

void WindowSurface::FinishFrame() {
    const GLuint bound = GetBoundFramebuffer();
    // Either branch leaves bound what Discard names: the multisampled framebuffer for reading, or
    // the only one there is.
    if (IsMultisampled()) {
        ResolveInto(m_Framebuffer);
    } else {
        gl.BindFramebuffer(GL_FRAMEBUFFER_OES, m_Framebuffer);
    }
    if (m_Extensions.discard) Discard();
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, bound);
    CheckGLError("PresentSurface");
}

bool WindowSurface::ResolveMSAARenderTarget(const GLFramebufferTarget& target) {
    // The surface's own framebuffers are left to FinishFrame. False means that nothing was
    // resolved and no binding touched.
    if (!IsMultisampled() || target.framebuffer == m_Framebuffer || target.framebuffer == m_MultisampleFramebuffer) {
        return false;
    }
    const GLuint bound = GetBoundFramebuffer();
    BindFramebufferTarget(target);
    ResolveInto(target.framebuffer);
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, bound);
    CheckGLError("VexilResolveMSAA");
    return true;
}

// Leaves the multisampled framebuffer bound for reading.
void WindowSurface::ResolveInto(uint32_t framebuffer) const {
    gl.BindFramebuffer(GL_DRAW_FRAMEBUFFER_APPLE, framebuffer);
    gl.BindFramebuffer(GL_READ_FRAMEBUFFER_APPLE, m_MultisampleFramebuffer);
    gl.ResolveMultisampleFramebuffer();
}

// Tells the driver which contents need not be kept. With multisampling that is all three
// attachments, but only once the colour is resolved; without it, subspan(1) leaves depth and
// stencil.
void WindowSurface::Discard() const {
    static constexpr GLenum kAttachments[] = {GL_COLOR_ATTACHMENT0_OES, GL_DEPTH_ATTACHMENT_OES,
                                              GL_STENCIL_ATTACHMENT_OES};
    // Without multisampling, the colour is the picture itself.
    const auto spent = std::span(kAttachments).subspan(IsMultisampled() ? 0 : 1);
    gl.DiscardFramebuffer(IsMultisampled() ? GL_READ_FRAMEBUFFER_APPLE : GL_FRAMEBUFFER_OES,
                          static_cast<GLsizei>(spent.size()), spent.data());
}

}  // namespace vexil
