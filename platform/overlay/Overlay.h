#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/math/Vector2.h"

namespace vexil {

class Canvas;

/// The keys that mean something to an overlay besides typed text.
enum class OverlayKey { kReturn, kBackspace, kDelete, kEscape, kUp, kDown, kLeft, kRight, kHome, kEnd };

/// Something of the host's that lies over the game, such as the keyboard. It is drawn even while the player is
/// paused, and it gets input before the game does.
///
/// Points are counted from the top left of the picture as the user sees it, whose size is `screen`.
class Overlay {
public:
    Overlay() = default;
    Overlay(const Overlay&) = delete;
    Overlay& operator=(const Overlay&) = delete;
    virtual ~Overlay() { Withdraw(); }

    /// Those on screen, the front one last.
    static const std::vector<Overlay*>& GetPresented();
    /// The foremost one that wants keys; null while they go to the game.
    static Overlay* GetKeyFocus();
    /// Grows whenever those on screen would paint something else than before.
    static uint64_t GetRevision();
    bool IsPresented() const;

    virtual void Draw(Canvas& canvas) const = 0;
    /// One that changes in every frame is painted less sharply in a large window, or it would take too long.
    virtual bool IsAnimated() const { return false; }
    /// False lets the touch through to what lies behind.
    virtual bool HandleTap(Vector2f point, Vector2f screen) = 0;
    /// Notches of the mouse wheel; above zero is up.
    virtual void HandleWheel(int /*notches*/) {}
    virtual void HandleKey(OverlayKey) {}
    /// What has been typed or pasted.
    virtual void HandleText(std::string_view /*typed*/) {}
    virtual bool WantsKeys() const { return true; }
    virtual bool WantsText() const { return false; }

protected:
    /// Puts it in front of all others.
    void Present();
    void Withdraw();
    /// Has it painted again.
    void Invalidate() const;
};

}  // namespace vexil
