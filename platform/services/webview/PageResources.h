#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/overlay/Canvas.h"
#include "platform/services/web/WebConnection.h"

namespace vexil {

/// The style sheets and pictures of one page. Asking for one starts its download; until that has succeeded, it is
/// empty.
class PageResources {
public:
    std::string GetText(const std::string& url);
    /// Also one that is in the address itself, after `kEmbeddedPicture`. A large photo is scaled down.
    const Canvas* GetPicture(const std::string& url);
    /// As the page is to show it, or zero. A photo is not decoded for that, as most of an album are out of sight.
    Vector2f GetPictureSize(const std::string& url);

    /// Starts its download, if that has not been done.
    void Fetch(const std::string& url) { Request(url); }
    /// In the order in which they were asked for.
    const std::vector<std::string>& GetAddresses() const { return m_Addresses; }

    /// How many downloads have ended. The page has to be laid out anew when this grows.
    size_t CountFinished() const;
    bool IsLoading() const { return CountFinished() < m_Resources.size(); }

private:
    struct Resource : WebDownload {
        using WebDownload::WebDownload;

        bool isDecoded = false;
        std::optional<Canvas> picture;
    };

    /// Null unless it has arrived.
    Resource* Request(const std::string& url);

    std::map<std::string, Resource> m_Resources;
    std::vector<std::string> m_Addresses;
    std::map<std::string, std::optional<Canvas>> m_EmbeddedPictures;
};

}  // namespace vexil
