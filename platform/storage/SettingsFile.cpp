/*
 * Splits a settings file into lines and hands the keyword of each entry to the callback, together
 * with a stream that stands just behind it. What the values mean is left to the callback.
 */
#include "platform/storage/SettingsFile.h"

#include <fstream>
#include <sstream>

#include "base/Log.h"
#include "base/text/Strings.h"

namespace vexil {

void ReadSettingsFile(const std::string& path,
                      const std::function<bool(const std::string&, std::istream&)>& readEntry) {
    constexpr std::string_view kByteOrderMark = "\uFEFF";  // Some editors begin a file with it.
    std::ifstream file(path);
    std::string line;
    for (int number = 1; std::getline(file, line); ++number) {
        // The mark is not white space, so it would stick to the first keyword.
        if (number == 1 && line.starts_with(kByteOrderMark)) line.erase(0, kByteOrderMark.size());
        // A stream for each line keeps an entry with too few values from reading on into the next
        // line.
        std::istringstream values(line);
        std::string keyword;
        if (!(values >> keyword) || keyword.starts_with('#')) continue;
        if (!readEntry(keyword, values))
            LogError(Format("%s:%d: cannot read \"%s\"", path.c_str(), number, line.c_str()));
    }
}

}  // namespace vexil
