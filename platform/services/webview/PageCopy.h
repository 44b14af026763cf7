#pragma once

#include <sys/types.h>

#include "platform/services/webview/WebPage.h"

namespace vexil {

/// A copy of this process that lays out a page for one view, and then paints what it is asked for. It may take long,
/// crash or hang without harm to the game.
class PageCopy {
public:
    struct View {
        Vector2f size;
        int sharpness = 0;

        bool operator==(const View&) const = default;
    };
    struct Order {
        WebPage::Place place;
        float distance = 0;  ///< To scroll from there.
        std::optional<Vector2f> tap;
    };
    struct Answer {
        Canvas picture;
        float scrollOffset;
        bool isAtAnchor;
        std::string link;                    ///< That was tapped.
        std::vector<std::string> resources;  ///< All that the page needs.
    };

    /// The page is laid out only in the copy.
    PageCopy(WebPage& page, const View& view);
    ~PageCopy();

    /// Until it has laid out the page, and then until it has done its order. Throws if it cannot.
    bool IsBusy();
    void Send(const Order& order);
    Answer ReadAnswer() const;

private:
    struct Header;

    [[noreturn]] void Work(WebPage& page, const View& view, int socket, pid_t game) noexcept;
    void WriteAnswer(WebPage& page, const View& view, std::string text) const;

    pid_t m_Process = -1;
    int m_Socket = -1;
    int m_AnswerFile = -1;  ///< In memory, and shared.
    bool m_IsBusy = true;
    double m_StartTime;
};

}  // namespace vexil
