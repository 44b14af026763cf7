#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <vector>

#include "base/math/Color.h"

struct _XDisplay;

namespace vexil {

/// A program that runs beside the test. It is ended with the object, or with the test's process.
class ChildProcess {
public:
    /// Its standard output goes to the file `output`.
    ChildProcess(const std::vector<std::string>& command, const std::string& output);
    ~ChildProcess();
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    /// The exit status, or -1 if a signal ended it.
    int Wait();

private:
    pid_t m_Process;
};

/// A private X server that shows one window of 480 x 320 pixels, with a keyboard and a mouse to work it. Pixels are
/// counted from the window's lower left.
class Desktop {
public:
    /// Points DISPLAY at the new server. `folder` is for its files; `colorDepth` is in bits.
    explicit Desktop(const std::string& folder, int colorDepth = 24, bool hasGLX = true);
    ~Desktop();

    /// Looks for the window and gives it the keyboard. False while it is not there.
    bool FindWindow();
    /// Gives the window another size, as by its edge.
    void Resize(int width, int height);
    /// Lays a white window over everything and takes it away again.
    void Cover();
    /// Asks the window to close, as its close button would.
    void CloseWindow();
    /// Takes the window away without asking, as some programs do.
    void DestroyWindow();
    /// Has it told that something is dragged over it, from another window that is gone by then, and that that one went.
    void DragFromClosedWindow();
    /// Takes all keys away from the window, as a program that locks the screen does, or gives them back.
    void SetKeyboardTaken(bool taken);

    /// Some desktops show no effects of their own while such a window is open.
    bool SwitchesOffEffects();
    ColorRGBA32 GetPixel(int x, int y);
    /// How many of the window's pixels are such.
    size_t CountPixels(const std::function<bool(ColorRGBA32)>& isSuch);
    /// Changes whenever the window shows something else.
    size_t HashPicture();

    void Click(int x, int y);
    /// `key` is the X server's name for it.
    void SetKey(const std::string& key, bool down);

private:
    void SendMessage(const char* type, unsigned long content);

    ChildProcess m_Server;
    _XDisplay* m_Display = nullptr;
    unsigned long m_Window = 0;
};

}  // namespace vexil
