#pragma once

#include "platform/services/webview/PageResources.h"

namespace vexil {

inline constexpr ColorRGBA32 kPageColor{255, 255, 255, 255};

/// One HTML document, seen through a view. A page that is wider than the view is scaled down to fit it. Places are in
/// points of the view.
class WebPage {
public:
    struct Place {
        float scrollOffset = 0;  ///< In pixels of the page. Drags leave fractions.
        std::string anchor;      ///< Where to stay, until the user scrolls.

        bool operator==(const Place&) const = default;
    };

    /// Links and resources are relative to `url`, which may be empty.
    WebPage(std::string html, std::string url);
    ~WebPage();

    /// With the resources that had arrived when it was laid out for a view of that size.
    const Canvas& GetPicture(Vector2f viewSize, int sharpness);
    PageResources& GetResources() { return m_Resources; }
    const PageResources& GetResources() const { return m_Resources; }

    void Scroll(float distance);
    /// Shows the element of that name or ID, or the top if the name is empty; also once the page is laid out anew.
    void GoTo(const std::string& anchor);
    /// The address of the link at a point; empty if there is none.
    std::string FindLink(Vector2f point);

    const Place& GetPlace() const { return m_Place; }
    void SetPlace(const Place& place);

private:
    struct Layout;

    void LayOut(Vector2f viewSize);
    void Paint(int sharpness);
    void ScrollToPlace();
    void ScrollTo(float offset);

    std::string m_HTML;
    std::string m_URL;
    PageResources m_Resources;
    std::unique_ptr<Layout> m_Layout;
    std::optional<Canvas> m_Picture;
    Place m_Place;
};

/// The page that shows what a server sent: a document, a picture or plain text.
std::string MakePage(std::string_view bytes, std::string_view contentType, const std::string& url);

/// The link by which a page sends its reader on within seconds; empty if it does not.
std::string FindForwarding(const std::string& html);

std::string MakeErrorPage(std::string_view description);

}  // namespace vexil
