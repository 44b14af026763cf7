#pragma once

#include "tests/support/GraphicsFixture.h"
#include "tests/support/TestScenery.h"

namespace vexil {

/// A graphics fixture with the render classes. Every `engine.RunFrames` ends with `RenderFrame`.
class RenderFixture : public GraphicsFixture {
protected:
    explicit RenderFixture(int width = 64, int height = 64, const std::function<void()>& useClasses = {});

    /// The settings of a camera that clears to black and shows one unit as `pixels`, with the origin in the middle.
    Camera::Settings Orthographic(float pixels = 16) const;
    /// Turns the picture, and with it the window.
    void SetOrientation(ScreenOrientation orientation);

    /// An unlit material. `state` holds further commands of the sub-shader, such as Tags and Blend.
    Material& CreatePlainMaterial(const ColorRGBAf& color, const std::string& state = "");
    MeshRenderer& AddQuad(Material& material, const Vector3f& position, const Vector3f& scale = Vector3f::kOne);

    /// Renders a frame and gives its centre pixel.
    ColorRGBA32 RenderCentre();

    Mesh& quad = CreateQuadMesh();
};

}  // namespace vexil
