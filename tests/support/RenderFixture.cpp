/*
 * Adds the render classes to the graphics fixture, and hooks RenderFrame in after the late update,
 * so that a picture shows what the scripts and behaviours of that frame have done.
 */
#include "tests/support/RenderFixture.h"

#include "base/text/Strings.h"
#include "engine/render/RenderClasses.h"
#include "engine/render/camera/RenderManager.h"

namespace vexil {

RenderFixture::RenderFixture(int width, int height, const std::function<void()>& useClasses)
    : GraphicsFixture(width, height, [&] {
          UseRenderClasses();
          if (useClasses) useClasses();
      }) {
    SetOrientation(ScreenOrientation::kPortrait);
    engine.steps.afterLateUpdate = RenderFrame;
}

// The orthographic size is half the visible height in units: a window 64 high at 16 pixels per
// unit gives 64 / 2 / 16 = 2. The height is read at the call, so settings made before a turn do
// not follow it.
Camera::Settings RenderFixture::Orthographic(float pixels) const {
    return {.backgroundColor = ColorRGBAf::kBlack,
            .orthographic = true,
            .orthographicSize = GetRenderManager().GetWindowRect().height / 2 / pixels};
}

void RenderFixture::SetOrientation(ScreenOrientation orientation) {
    Rectf window = {0, 0, static_cast<float>(graphics.GetWidth()), static_cast<float>(graphics.GetHeight())};
    // The surface keeps its size; for one of 64 by 32, landscape gives a window of 32 by 64.
    if (IsLandscape(orientation)) std::swap(window.width, window.height);
    device.SetScreenOrientation(orientation);
    GetRenderManager().SetWindowRect(window);
}

Material& RenderFixture::CreatePlainMaterial(const ColorRGBAf& color, const std::string& state) {
    return Material::CreateMaterial(
        CreateShader(Format("Shader \"Plain\" { SubShader { %s Pass { Color (%f, %f, %f, %f) } } }", state.c_str(),
                            color.r, color.g, color.b, color.a)));
}

MeshRenderer& RenderFixture::AddQuad(Material& material, const Vector3f& position, const Vector3f& scale) {
    return AddMeshRenderer(engine, quad, material, position, scale);
}

ColorRGBA32 RenderFixture::RenderCentre() {
    engine.RunFrames();
    return CentrePixel();
}

}  // namespace vexil
