#include "tools/art/Picture.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <map>
#include <memory>
#include <regex>
#include <set>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

template <auto kRelease>
struct Release {
    void operator()(auto* resource) const { kRelease(resource); }
};
template <class T, auto kRelease>
using Owned = std::unique_ptr<T, Release<kRelease>>;

/// In pixels. Textures take no more.
constexpr int kLongestSide = 10000;

/// Its size is in pixels.
struct Symbol {
    std::string id;
    int width;
    int height;
};

std::string ReadSource(const std::string& file) {
    std::string text;
    if (!ReadStringFromFile(text, file)) throw SourceError(file + ": cannot be read");
    // Elements in comments are not drawn, and may refer to some that are gone. The lines stay where they are.
    for (size_t start = 0; (start = text.find("<!--", start)) != std::string::npos;) {
        const size_t end = text.find("-->", start);
        if (end == std::string::npos) break;
        for (; start < end + 3; ++start) text[start] = text[start] == '\n' ? '\n' : ' ';
    }
    return text;
}

std::string DescribePlace(const std::string& file, const std::string& svg, std::string::const_iterator position) {
    return file + ":" + std::to_string(1 + std::count(svg.begin(), position, '\n'));
}

/// Finds an attribute, whose value is the first or the second group.
std::regex AttributePattern(const std::string& name) {
    return std::regex("\\s" + name + R"re(\s*=\s*(?:"([^"]*)"|'([^']*)'))re");
}

/// An empty text if the tag has no such attribute.
std::string ReadAttribute(const std::string& tag, const std::regex& pattern) {
    std::smatch match;
    return std::regex_search(tag, match, pattern) ? match.str(1) + match.str(2) : "";
}

/// A symbol without an id or a size is no picture, but may be part of one.
std::vector<Symbol> FindSymbols(const std::string& svg, int sharpness, const std::string& file) {
    static const std::regex pattern("<symbol\\s[^>]*");
    static const std::regex idPattern = AttributePattern("id");
    static const std::regex boxPattern = AttributePattern("viewBox");
    std::vector<Symbol> symbols;
    for (std::sregex_iterator match(svg.begin(), svg.end(), pattern), end; match != end; ++match) {
        const std::string id = ReadAttribute(match->str(), idPattern);
        std::string box = ReadAttribute(match->str(), boxPattern);
        std::ranges::replace(box, ',', ' ');
        if (id.empty() || box.empty()) continue;

        const auto refuse = [&, start = match->prefix().second](const std::string& fault) {
            throw SourceError(DescribePlace(file, svg, start) + ": " + fault);
        };
        float left, top, width, height;
        char rest;
        if (std::sscanf(box.c_str(), "%f %f %f %f %c", &left, &top, &width, &height, &rest) != 4)
            refuse("the viewBox of '" + id + "' needs four numbers");
        const auto [shorter, longer] = std::minmax({RoundToInt(width), RoundToInt(height)});
        const int longest = kLongestSide / sharpness;
        if (shorter < 1 || longer > longest)
            refuse(Format("the sides of '%s' must be from 1 to %d", id.c_str(), longest));
        symbols.push_back({id, RoundToInt(width) * sharpness, RoundToInt(height) * sharpness});
    }
    return symbols;
}

int FindSharpness(const std::string& svg) {
    static const std::regex pattern(R"re(\sdata-sharpness=["']([1-9])["'])re");
    std::smatch match;
    return std::regex_search(svg, match, pattern) ? StringToInt(match[1]) : 1;
}

/// The ids that a file defines, itself or in the files that it includes. As the renderer does, it seeks these in and
/// below the folder of the sheet, also for a file that is itself included.
std::set<std::string> CollectIDs(const std::string& file, const std::string& folder, int depth = 0) {
    constexpr int kDeepest = 20;
    if (depth > kDeepest) throw SourceError(file + ": includes itself");

    static const std::regex pattern(R"re(\sid=["']([^"']+)["']|<xi:include\s+href=["']([^"']+)["'])re");
    const std::string svg = ReadSource(file);
    std::set<std::string> ids;
    for (std::sregex_iterator match(svg.begin(), svg.end(), pattern), end; match != end; ++match) {
        const std::string id = (*match)[1], included = (*match)[2];
        if (included.empty()) {
            ids.insert(id);
        } else if (std::filesystem::path(included).lexically_normal().string().starts_with("..")) {
            throw SourceError(DescribePlace(file, svg, (*match)[0].first) + ": '" + included +
                              "' is not in or below the folder of the sheet");
        } else {
            ids.merge(CollectIDs(AppendPathName(folder, included), folder, depth + 1));
        }
    }
    return ids;
}

/// Newer renderers crash at a drawing that shows itself, be it by way of others.
void CheckShownDrawings(const std::string& file, int depth = 0) {
    constexpr int kDeepest = 20;
    static const std::regex pattern(R"re(href=["']([^"':]{1,300}\.svg)["'])re", std::regex::icase);
    const std::string svg = ReadSource(file);
    // To seek the pattern itself takes long where a drawing holds photographs.
    for (size_t start = 0; (start = svg.find("href=", start)) != std::string::npos; ++start) {
        std::smatch match;
        if (!std::regex_search(svg.begin() + start, svg.end(), match, pattern, std::regex_constants::match_continuous))
            continue;
        if (depth == kDeepest)
            throw SourceError(DescribePlace(file, svg, match[0].first) + ": '" + match.str(1) +
                              "' leads back to this file");
        const std::string shown = AppendPathName(DeleteLastPathNameComponent(file), match.str(1));
        if (IsFileCreated(shown)) CheckShownDrawings(shown, depth + 1);
    }
}

/// The tag's attributes for colours, lines and letters, which the elements within it inherit.
std::string CopyInheritedAttributes(const std::string& tag) {
    static const std::regex pattern(R"re(\s(?:color|fill|font|stroke|text)[-\w]*\s*=\s*(?:"[^"]*"|'[^']*'))re");
    std::string attributes;
    for (std::sregex_iterator match(tag.begin(), tag.end(), pattern), end; match != end; ++match)
        attributes += match->str();
    return attributes;
}

/// Drawings that were made apart may name their gradients or other parts alike, and the renderer would take the first
/// of that name for all. So within each later symbol, the name and all that refers to it get a number. What nothing
/// there refers to keeps its name, as a style sheet may know it, unless that is a symbol's.
std::string KeepPartsApart(const std::string& svg) {
    static const std::regex pattern(
        R"re(<symbol\s[^>]*|(?:(\sid=["'])|href=["']#|url\((?:["']|&quot;)?#)([^"')&]+))re");
    static const std::regex idPattern = AttributePattern("id");
    const std::vector<std::smatch> matches(std::sregex_iterator(svg.begin(), svg.end(), pattern), {});
    std::set<std::pair<size_t, std::string>> parts, links;  // By the number of their symbol.
    std::map<std::string, size_t> owners;                   // The symbol that keeps a name; 0 for the names of symbols.
    size_t symbol = 0;
    for (const std::smatch& match : matches) {
        if (!match[2].matched) {
            ++symbol;
            owners[ReadAttribute(match.str(), idPattern)] = 0;
        } else if (match[1].matched) {
            parts.emplace(symbol, match[2]);
            owners.emplace(match[2], symbol);
        } else {
            links.emplace(symbol, match[2]);
        }
    }

    std::string text;
    auto copied = svg.begin();
    symbol = 0;
    for (const std::smatch& match : matches) {
        if (!match[2].matched) ++symbol;
        text.append(copied, match[0].second);
        copied = match[0].second;
        const std::pair<size_t, std::string> part{symbol, match[2]};
        if (!parts.contains(part)) continue;
        const size_t owner = owners.at(part.second);
        // Drawing programs themselves number their copies, but by a hyphen.
        if (owner != symbol && (owner == 0 || links.contains(part))) text += Format("~%zu", symbol);
    }
    return text.append(copied, svg.end());
}

/// Of the element that draws the symbol. The blank keeps it apart from the sheet's own.
std::string GetDrawerID(size_t symbol) {
    return "drawn " + std::to_string(symbol);
}

/// A document that keeps all of `svg` as definitions and draws each symbol by an element of its own.
std::string ShowSymbols(const std::string& svg, const std::vector<Symbol>& symbols, const std::string& file) {
    const size_t root = svg.find("<svg");
    if (root == std::string::npos) throw SourceError(file + ": no <svg>");

    std::string document = R"(<svg xmlns="http://www.w3.org/2000/svg")" +
                           CopyInheritedAttributes(svg.substr(root, svg.find('>', root) - root)) + "><defs>" +
                           svg.substr(root) + "</defs>";
    for (size_t i = 0; i < symbols.size(); ++i) {
        document += Format(R"(<use id="%s" width="%d" height="%d" href="#)", GetDrawerID(i).c_str(), symbols[i].width,
                           symbols[i].height) +
                    symbols[i].id + R"("/>)";
    }
    return document + "</svg>";
}

void ThrowIfFailed(GError* error, const std::string& file) {
    if (const Owned<GError, g_error_free> owned{error}) throw SourceError(file + ": " + error->message);
}

Owned<RsvgHandle, g_object_unref> ParseSvg(const std::string& svg, const std::string& file) {
    // The file's place lets the document include its neighbours.
    const Owned<GFile, g_object_unref> place(g_file_new_for_path(file.c_str()));
    const Owned<GInputStream, g_object_unref> stream(
        g_memory_input_stream_new_from_data(svg.data(), static_cast<gssize>(svg.size()), nullptr));
    GError* error = nullptr;
    RsvgHandle* handle =
        rsvg_handle_new_from_stream_sync(stream.get(), place.get(), RSVG_HANDLE_FLAGS_NONE, nullptr, &error);
    ThrowIfFailed(error, file);
    return Owned<RsvgHandle, g_object_unref>(handle);
}

/// Premultiplied pixels, in rows from the top. Only the element of that name is drawn, or all if it is null.
std::vector<uint32_t> DrawSvg(RsvgHandle& document, const char* element, int width, int height,
                              const std::string& file) {
    std::vector<uint32_t> argb(static_cast<size_t>(width) * height);
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(argb.data()), CAIRO_FORMAT_ARGB32, width, height, width * 4));
    const Owned<cairo_t, cairo_destroy> canvas(cairo_create(surface.get()));
    const RsvgRectangle view{0, 0, static_cast<double>(width), static_cast<double>(height)};
    GError* error = nullptr;
    rsvg_handle_render_layer(&document, canvas.get(), element, &view, &error);
    ThrowIfFailed(error, file);
    return argb;
}

/// The renderer knows some formats, and looks only in and below the sheet's folder. A photograph may be wholly
/// see-through, as the last one of an explosion is, so a filter paints its place. But a drawing of which nothing shows
/// refers to what is missing, or only defines symbols.
bool CanShow(const std::string& photograph, const std::string& file) {
    const char* filter = ToLowerString(photograph).ends_with(".svg") ? "" : "filter='url(#full)'";
    const auto document = ParseSvg(R"(<svg xmlns="http://www.w3.org/2000/svg"><filter id="full"><feFlood/></filter>)"
                                   R"(<image width="100%" height="100%" preserveAspectRatio="none" href=")" +
                                       photograph + "\" " + filter + "/></svg>",
                                   file);
    // A small figure on a large page may show only in a large picture, which takes longer.
    return std::ranges::any_of(std::array{16, 1000}, [&](int side) {
        return std::ranges::any_of(DrawSvg(*document, nullptr, side, side, file),
                                   [](uint32_t argb) { return argb != 0; });
    });
}

/// The renderer would silently leave out whatever a misspelt reference stands for, in the sheet or in what it includes.
/// `ids` are those of all these files.
void CheckReferences(const std::string& file, const std::string& folder, const std::set<std::string>& ids) {
    static const std::regex pattern(R"re(<xi:include\s+href=["']([^"']+)|(?:href=["']|url\()#([^"')]+)|)re"
                                    R"re(<(?:fe)?image(?=\s[^>]{0,300}?href=(["'])(?!data:|\3)([^#]{1,300}?)\3))re",
                                    std::regex::icase);
    CheckShownDrawings(file);
    const std::string svg = ReadSource(file);
    std::set<std::string> photographs;  // A sheet may cut hundreds of tiles out of one.
    for (std::sregex_iterator match(svg.begin(), svg.end(), pattern), end; match != end; ++match) {
        const std::string included = (*match)[1], id = (*match)[2], photograph = (*match)[4];
        std::string fault;
        if (!included.empty()) {
            CheckReferences(AppendPathName(folder, included), folder, ids);
        } else if (!id.empty()) {
            if (!ids.contains(id)) fault = "nothing has the id '" + id + "'";
        } else if (photographs.insert(photograph).second && !CanShow(photograph, file)) {
            fault = "'" + photograph + "' is no picture in or below this folder that can be shown";
        }
        if (!fault.empty()) throw SourceError(DescribePlace(file, svg, (*match)[0].first) + ": " + fault);
    }
}

/// Counts one that is shown in several places, as tiles are cut out of it, once.
size_t CountPhotographs(const std::string& svg) {
    std::set<std::string> links;
    for (size_t start = 0; (start = svg.find("<image", start)) != std::string::npos; ++start) {
        const size_t link = std::min(svg.find("href=", start), svg.size());
        links.insert(svg.substr(link, svg.find_first_of("\"'", link + 6) - link));
    }
    return links.size();
}

ColorRGBA32 Unpremultiply(uint32_t argb) {
    const uint32_t alpha = argb >> 24;
    if (alpha == 0) return {};
    const auto channel = [=](int shift) {
        return static_cast<uint8_t>(std::min(255u, ((argb >> shift & 0xFF) * 255 + alpha / 2) / alpha));
    };
    return {channel(16), channel(8), channel(0), static_cast<uint8_t>(alpha)};
}

/// Gives each clear pixel the colour of its most visible neighbour, so that filtering does not darken the edges. The
/// faintest count as clear: little is left of their colour.
void BleedColors(Picture& picture) {
    constexpr int kFaintAlpha = 8;
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            ColorRGBA32& pixel = picture.At(x, y);
            if (pixel.a >= kFaintAlpha) continue;
            ColorRGBA32 source = pixel;
            for (int nearY = std::max(y - 1, 0); nearY <= std::min(y + 1, picture.height - 1); ++nearY) {
                for (int nearX = std::max(x - 1, 0); nearX <= std::min(x + 1, picture.width - 1); ++nearX) {
                    const ColorRGBA32 near = picture.At(nearX, nearY);
                    if (near.a > source.a) source = near;
                }
            }
            pixel = {source.r, source.g, source.b, pixel.a};
        }
    }
}

/// Goes through the source pixels that one of `halfSize` pixels covers when these divide `size` evenly. Lengths are in
/// parts of a source pixel, of which that has `halfSize`.
template <class Action>
void ForEachShare(int index, int size, int halfSize, Action action) {
    const int start = index * size;
    const int end = start + size;
    for (int source = start / halfSize; source * halfSize < end; ++source) {
        action(source, std::min((source + 1) * halfSize, end) - std::max(source * halfSize, start));
    }
}

}  // namespace

std::vector<std::pair<std::string, Picture>> RasterizeSvg(const std::string& file) {
    const std::string svg = ReadSource(file);
    const int sharpness = FindSharpness(svg);
    const std::vector<Symbol> symbols = FindSymbols(svg, sharpness, file);
    // A drawing program's own file may lie here. Many refer to what is gone, and look right all the same.
    if (symbols.empty()) return {};
    const std::string folder = DeleteLastPathNameComponent(file);
    CheckReferences(file, folder, CollectIDs(file, folder));

    // To read a set of a thousand icons or tiles takes longer than to draw one. But what was read keeps the photographs
    // that it has drawn.
    constexpr size_t kMostPhotographs = 16;
    const std::string document = ShowSymbols(KeepPartsApart(svg), symbols, file);
    const size_t symbolsAtOnce = CountPhotographs(svg) <= kMostPhotographs ? symbols.size() : kMostPhotographs;
    Owned<RsvgHandle, g_object_unref> handle;
    std::vector<std::pair<std::string, Picture>> pictures;
    for (const auto& [id, width, height] : symbols) {
        if (pictures.size() % symbolsAtOnce == 0) handle = ParseSvg(document, file);
        const std::string drawer = "#" + GetDrawerID(pictures.size());
        const std::vector<uint32_t> argb = DrawSvg(*handle, drawer.c_str(), width, height, file);
        Picture& picture = pictures.emplace_back(id, Picture{width, height, {}, sharpness}).second;
        for (int y = height - 1; y >= 0; --y) {
            for (int x = 0; x < width; ++x) picture.pixels.push_back(Unpremultiply(argb[y * width + x]));
        }
        BleedColors(picture);
    }
    return pictures;
}

// Colours are weighted by alpha, so that what is transparent does not darken the edges.
Picture Halve(const Picture& source) {
    Picture half{std::max(source.width / 2, 1), std::max(source.height / 2, 1), {}};
    for (int y = 0; y < half.height; ++y) {
        for (int x = 0; x < half.width; ++x) {
            int64_t red = 0, green = 0, blue = 0, alpha = 0, weights = 0;
            ForEachShare(y, source.height, half.height, [&](int sourceY, int height) {
                ForEachShare(x, source.width, half.width, [&](int sourceX, int width) {
                    const ColorRGBA32 pixel = source.At(sourceX, sourceY);
                    const int64_t area = int64_t{width} * height;
                    const int64_t weight = area * (pixel.a + 1);
                    red += pixel.r * weight;
                    green += pixel.g * weight;
                    blue += pixel.b * weight;
                    alpha += pixel.a * area;
                    weights += weight;
                });
            });
            half.pixels.push_back({uint8_t(red / weights), uint8_t(green / weights), uint8_t(blue / weights),
                                   uint8_t(alpha / (int64_t{source.width} * source.height))});
        }
    }
    BleedColors(half);
    return half;
}

}  // namespace vexil
