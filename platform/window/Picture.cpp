/*
 * Converts window pixels to points of the turned picture, and those to points of the upright view,
 * with the orientation as its only state.
 */
#include "platform/window/Picture.h"

#include "platform/Device.h"

namespace vexil {

Vector2f Picture::GetSize() const {
    return IsLandscape(orientation) ? Vector2f{kScreenLongSide, kScreenShortSide}
                                    : Vector2f{kScreenShortSide, kScreenLongSide};
}

Vector2f Picture::ToView(Vector2f point) const {
    const Vector2f mirrored = GetSize() - point;
    switch (orientation) {
        case ScreenOrientation::kPortrait: return point;
        case ScreenOrientation::kPortraitUpsideDown: return mirrored;
        // The picture's top left, (0, 0), lands on the view's top right here, and on its bottom
        // left in the default case.
        case ScreenOrientation::kLandscapeLeft: return {mirrored.y, point.x};
        default: return {point.y, mirrored.x};
    }
}

Rectf Picture::FitInto(Vector2f windowSize) const {
    const Vector2f size = GetSize();
    const Vector2f fitted = size * std::min(windowSize.x / size.x, windowSize.y / size.y);
    const Vector2f margin = (windowSize - fitted) / 2;
    return {std::round(margin.x), std::round(margin.y), std::round(fitted.x), std::round(fitted.y)};
}

Vector2f Picture::FromWindow(Vector2f pixel, Vector2f windowSize) const {
    const Vector2f size = GetSize();
    const Rectf area = FitInto(windowSize);
    // One scale serves both axes, as the fit keeps the shape. A rounded width of 0 would otherwise
    // divide by zero.
    const Vector2f point = (pixel - Vector2f{area.x, area.y}) * (size.x / std::max(area.width, 1.0f));
    return {std::clamp(point.x, 0.0f, size.x), std::clamp(point.y, 0.0f, size.y)};
}

}  // namespace vexil
