#pragma once

#include <memory>
#include <utility>

#include "platform/services/webview/PageCopy.h"

namespace vexil {

/// A `WebPage` for which the game never waits, and which becomes an error page if the renderer cannot cope with it.
/// Places are in points of the view.
class BackgroundPage {
public:
    BackgroundPage(std::string html, std::string url) : m_Page(std::move(html), std::move(url)) {}

    /// To be called in every frame. Whether there is a new picture.
    bool Update();
    /// Until the picture shows the latest view, all that the user did, and all resources.
    bool IsLoading() const;

    /// The latest one, which may still show another place or size. Null before the first.
    const Canvas* GetPicture(Vector2f viewSize, int sharpness);
    void Scroll(float distance);
    /// See `WebPage`.
    void GoTo(const std::string& anchor);
    void Tap(Vector2f point);
    /// The address of the link that was tapped, once it is known.
    std::string TakeLink() { return std::exchange(m_Link, {}); }

private:
    /// Whether it is time to lay out the page anew.
    bool IsOutdated() const;
    void StartNext();
    void SendOrder();
    void TakeAnswer();

    WebPage m_Page;                      ///< Laid out only in copies.
    std::optional<WebPage> m_ErrorPage;  ///< Stands in for it once a copy has died.
    std::unique_ptr<PageCopy> m_Copy;    ///< Painted what is on the screen.
    std::unique_ptr<PageCopy> m_Next;    ///< Takes its place when it has laid out the page.
    PageCopy::View m_View;               ///< The latest.
    PageCopy::View m_NextView;           ///< Of the copy that was made last.
    size_t m_NextResources = 0;          ///< How many that one has.
    double m_PauseEnd = 0;

    PageCopy::Order m_Order;  ///< What the user did since the last one was sent. Its place is the page's.
    WebPage::Place m_SentPlace;
    bool m_HasOrder = false;
    bool m_IsWaiting = false;  ///< For an answer.
    std::optional<Canvas> m_Picture;
    std::string m_Link;
};

}  // namespace vexil
