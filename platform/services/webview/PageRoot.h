#pragma once

#include <litehtml.h>

#include <map>
#include <optional>

namespace vexil {

/// The top of a page. Before all styles, it puts in the variables that these are made of. Left to itself, litehtml
/// takes a variable as it is when a rule asks for it, and so misses what a later or weightier rule makes of it, such as
/// the colours of one kind of button. It also knows no value to take where a variable is missing.
class PageRoot final : public litehtml::html_tag {
public:
    using html_tag::html_tag;

    void apply_stylesheet(const litehtml::css& sheet) override;
    /// Of a numbered variable that is `inherit`, litehtml seeks the value in all that the element is in, up to here.
    const char* get_style_property(const char* name, bool isInherited, const char* fallback) const override;

private:
    using Variables = std::map<std::string, std::string>;
    using Rule = std::pair<litehtml::css_selector&, Variables>;

    /// Takes the variables out of a rule's styles. Each style that is made of some becomes one, too, with a number.
    Variables TakeVariables(std::string& styles);
    void SetVariables(html_tag& element, const std::vector<Rule>& rules);

    bool m_HasDefaultStyles = false;  ///< They come first, and have no variables.
    int m_NumberedCount = 0;
};

}  // namespace vexil
