#pragma once

#include <litehtml.h>

#include <set>

#include "platform/services/webview/PageResources.h"

namespace vexil {

/// All that the HTML renderer asks of its host: fonts, resources and drawing. Its "device context" is a `Canvas`.
class PagePainter final : public litehtml::document_container {
public:
    /// For one layout of the page at `url`.
    PagePainter(std::string url, PageResources& resources) : m_Resources(resources), m_BaseURL(std::move(url)) {}

    /// One that hides what is beyond its edges.
    struct ClippedBox {
        litehtml::position contents;
        litehtml::margins padding;
        bool isFixed;  ///< In the view, and does not scroll.
    };

    litehtml::size viewSize;
    int viewTop = 0;  ///< How far the page is scrolled.
    std::vector<ClippedBox> clippedBoxes;
    std::string photoFit;  ///< The `object-fit` of the picture that is being drawn.
    float photoOpacity = 1;
    std::string clickedURL;  ///< Set by a click on a link.

private:
    using Handle = litehtml::uint_ptr;
    using Text = const char*;

    Handle create_font(Text face, int size, int weight, litehtml::font_style style, unsigned decoration,
                       litehtml::font_metrics* metrics) override;
    void delete_font(Handle font) override;
    int text_width(Text text, Handle font) override;
    int pt_to_px(int points) const override;
    int get_default_font_size() const override { return 16; }
    Text get_default_font_name() const override { return "sans-serif"; }
    std::string resolve_color(const std::string& name) const override;
    void transform_text(std::string& text, litehtml::text_transform transform) override;

    void set_base_url(Text url) override;
    void import_css(std::string& text, const std::string& url, std::string& baseURL) override;
    void load_image(Text source, Text baseURL, bool) override {
        m_Resources.GetPictureSize(FindPicture(source, baseURL));
    }
    void get_image_size(Text source, Text baseURL, litehtml::size& size) override;
    void on_anchor_click(Text url, const litehtml::element::ptr&) override;

    void draw_text(Handle canvas, Text text, Handle font, litehtml::web_color color,
                   const litehtml::position& box) override;
    void draw_list_marker(Handle canvas, const litehtml::list_marker& marker) override;
    void draw_background(Handle canvas, const litehtml::background_paint& background) override;
    void draw_borders(Handle canvas, const litehtml::borders& borders, const litehtml::position& box, bool) override;
    void set_clip(const litehtml::position& box, const litehtml::border_radiuses&, bool, bool) override;
    void del_clip() override { m_Clips.pop_back(); }

    void get_client_rect(litehtml::position& client) const override;
    void get_media_features(litehtml::media_features& media) const override;
    void get_language(std::string& language, std::string&) const override { language = "en"; }

    // A title and a cursor have no place in the view.
    void set_caption(Text) override {}
    void set_cursor(Text) override {}
    void link(const litehtml::document::ptr&, const litehtml::element::ptr&) override {}
    litehtml::element::ptr create_element(Text tag, const litehtml::string_map&,
                                          const litehtml::document::ptr& document) override;

    std::string Resolve(const std::string& link, Text baseURL) const;
    /// Its address, or nothing.
    std::string FindPicture(const std::string& source, Text baseURL) const;
    /// The part of `area` that may be painted.
    Rectf Clip(const Canvas& canvas, Rectf area) const;
    static void DrawTiles(Canvas& canvas, const Canvas& picture, const litehtml::background_paint& background,
                          const Rectf& area, float opacity);
    void Fill(Canvas& canvas, const Rectf& area, litehtml::web_color color) const;

    PageResources& m_Resources;
    std::string m_BaseURL;
    std::set<std::string> m_ImportedSheets;
    std::vector<Rectf> m_Clips;
};

}  // namespace vexil
