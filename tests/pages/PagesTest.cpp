/*
 * Checks the project's Markdown pages against its files. One test joins the sources of each
 * language into one text and looks for the quoted blocks in it. The other follows links to files
 * and headings within the project. Sources and quotes both pass through ReadLines, so a quote may
 * be indented differently or leave out blank lines.
 */
#include <gtest/gtest.h>

#include <cctype>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

namespace vexil {
namespace {

using Path = std::filesystem::path;

const Path kProject = PROJECT_FOLDER;

/// The files of the project with that extension, without those of builds.
std::vector<Path> FindFiles(const std::string& extension) {
    std::vector<Path> files;
    for (auto entry = std::filesystem::recursive_directory_iterator(kProject); entry != end(entry); ++entry) {
        const std::string name = entry->path().filename();
        // Only at the top level, so a folder called "build" further down is still searched.
        if (entry.depth() == 0 && (name == "build" || name.starts_with('.'))) entry.disable_recursion_pending();
        if (entry->path().extension() == extension) files.push_back(entry->path());
    }
    return files;
}

/// A text's lines, without indentation and blank ones.
std::string ReadLines(std::istream& text) {
    // With this first line break a quote matches whole lines only: "\nreturn x;\n" is not found in
    // "co_return x;". It also leaves an empty line between joined files, which no quote contains,
    // so a quote cannot run from one file into the next.
    std::string lines = "\n";
    for (std::string line; std::getline(text, line);) {
        const size_t start = line.find_first_not_of(' ');
        if (start != std::string::npos) lines += line.substr(start) + '\n';
    }
    return lines;
}

/// A block of code in a page, as ReadLines gives it.
struct Quote {
    std::string place;  ///< The page and the line.
    std::string language;
    std::string lines;
};

std::vector<Quote> ReadQuotes(const Path& page) {
    std::vector<Quote> quotes;
    std::ifstream file(page);
    std::stringstream block;
    std::string language;
    int number = 0, start = 0;
    bool isInside = false;
    for (std::string line; std::getline(file, line);) {
        ++number;
        const size_t fence = line.find("```");
        if (fence == std::string::npos) {
            block << line << '\n';
            continue;
        }
        // At a closing fence, `start` and `language` still hold what the opening one set.
        if (isInside) quotes.push_back({page.string() + ":" + std::to_string(start), language, ReadLines(block)});
        isInside = !isInside;
        language = line.substr(fence + 3);
        start = number;
        // A fresh stream drops the prose between blocks, and also the failed state in which
        // ReadLines leaves the old one, which would refuse further writing.
        block = {};
    }
    return quotes;
}

/// The names by which links reach the headings of a page.
std::set<std::string> ReadAnchors(const Path& page) {
    std::set<std::string> anchors;
    std::ifstream file(page);
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with('#')) continue;
        std::string anchor;
        // "## Play, then stop" becomes "play-then-stop": the text after the first space is taken,
        // spaces turn into hyphens and the comma is dropped.
        for (const char c : line.substr(line.find(' ') + 1)) {
            if (c == ' ') anchor += '-';
            if (std::isalnum(c) || c == '-' || c == '_') anchor += static_cast<char>(std::tolower(c));
        }
        anchors.insert(anchor);
    }
    return anchors;
}

}  // namespace

/// The code on a page is the same that is compiled, or built as the content of a game.
TEST(Pages, QuoteWhatIsBuilt) {
    std::map<std::string, std::string> sources;
    for (const auto& [language, extension] :
         {std::pair{"cpp", ".cpp"}, {"csharp", ".cs"}, {"yaml", ".yaml"}, {"shader", ".shader"}, {"svg", ".svg"}}) {
        for (const Path& path : FindFiles(extension)) {
            std::ifstream file(path);
            sources[language] += ReadLines(file);
        }
    }
    for (const Path& page : FindFiles(".md")) {
        for (const auto& [place, language, lines] : ReadQuotes(page)) {
            // Passes over blocks in languages for which no sources were gathered, such as shell
            // commands.
            if (!sources.contains(language)) continue;
            EXPECT_TRUE(sources[language].find(lines) != std::string::npos) << place << ": no source has these lines";
        }
    }
}

TEST(Pages, LinkToWhatIsThere) {
    if (!exists(kProject / "game")) GTEST_SKIP() << "Halvane has been deleted, and the pages tell of it";
    // The path stops at a colon, so web addresses do not match. "(a.md#b)" gives "a.md" and "#b";
    // "(#b)" gives an empty path, which stands for the page itself.
    const std::regex link(R"(\]\(([^) :#]*)(#[^) ]*)?\))");
    for (const Path& page : FindFiles(".md")) {
        std::ifstream file(page);
        const std::string text(std::istreambuf_iterator<char>(file), {});
        for (std::sregex_iterator match(text.begin(), text.end(), link), end; match != end; ++match) {
            const Path target = match->str(1).empty() ? page : page.parent_path() / match->str(1);
            EXPECT_TRUE(exists(target)) << page << ": " << match->str();
            if (match->length(2) == 0) continue;
            EXPECT_TRUE(ReadAnchors(target).contains(match->str(2).substr(1))) << page << ": " << match->str();
        }
    }
}

}  // namespace vexil
