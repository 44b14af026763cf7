#pragma once

#include "platform/services/webview/PageResources.h"

namespace vexil {

inline constexpr ColorRGBA32 kPageColor{255, 255, 255, 255};

/// One HTML document, seen through a view. A page that is wider than the view is scaled down to fit it. Places are in
/// points of the view.
class WebPage {
public:
    /// Links and resources are relative to `url`, which may be empty.
    WebPage(const std::string& html, std::string url);
    ~WebPage();

    /// Follows the size of the view and the resources that have arrived.
    const Canvas& GetPicture(Vector2f viewSize, int sharpness);
    /// Whether the picture would now be another, for the same view.
    bool HasChanged() const;
    /// Until a picture has been made with all resources in it.
    bool IsLoading() const { return m_Resources.IsLoading() || !IsLayoutCurrent(); }

    void Scroll(float distance);
    /// Shows the element of that name or ID, or the top if the name is empty; also once the page is laid out anew.
    void GoTo(const std::string& anchor);
    /// The address of the link at a point; empty if there is none.
    std::string FindLink(Vector2f point);

private:
    struct Layout;

    bool IsLayoutCurrent() const;
    /// Whether it is also time for a new one.
    bool NeedsLayout() const;
    /// Replaces the page with an error if the renderer cannot cope with it.
    void LayOutSafely(Vector2f viewSize);
    void LayOut(Vector2f viewSize);
    void Paint(int sharpness);
    void ScrollToAnchor();
    void ScrollTo(float offset);

    std::string m_HTML;
    std::string m_URL;
    PageResources m_Resources;
    std::unique_ptr<Layout> m_Layout;
    double m_NextLayoutTime = 0;
    std::optional<Canvas> m_Picture;
    float m_ScrollOffset = 0;  ///< In pixels of the page. Drags leave fractions.
    std::string m_Anchor;      ///< Where to stay, until the user scrolls.
};

/// The page that shows what a server sent: a document, a picture or plain text.
std::string MakePage(std::string_view bytes, std::string_view contentType, const std::string& url);

/// The link by which a page sends its reader on within seconds; empty if it does not.
std::string FindForwarding(const std::string& html);

std::string MakeErrorPage(std::string_view description);

}  // namespace vexil
