#pragma once

#include <litehtml.h>

#include <map>

namespace vexil {

/// The top of a page. It first gives each element the variables that all rules set for it, and then its other styles.
/// Left to itself, litehtml takes a variable as it is when a rule asks for it, and so misses what a later or weightier
/// rule makes of it, such as the colours of one kind of button.
class PageRoot final : public litehtml::html_tag {
public:
    using html_tag::html_tag;

    void apply_stylesheet(const litehtml::css& sheet) override;

private:
    using Variables = std::map<std::string, std::string>;
    using Rule = std::pair<litehtml::css_selector&, Variables>;

    static void AddVariables(const std::string& styles, Variables& variables);
    static void SetVariables(html_tag& element, const std::vector<Rule>& rules);
    /// Puts in the variables that the value is made of. None may be made of itself.
    static std::string Resolve(std::string value, const Variables& variables, const html_tag& element);
};

}  // namespace vexil
