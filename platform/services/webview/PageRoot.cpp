#include "platform/services/webview/PageRoot.h"

#include <regex>

namespace vexil {

void PageRoot::apply_stylesheet(const litehtml::css& sheet) {
    std::vector<Rule> rules;
    for (const litehtml::css_selector::ptr& selector : sheet.selectors()) {
        Variables variables;
        AddVariables(selector->m_style, variables);
        if (!variables.empty() && selector->is_media_valid()) rules.emplace_back(*selector, std::move(variables));
    }
    SetVariables(*this, rules);
    html_tag::apply_stylesheet(sheet);
}

void PageRoot::AddVariables(const std::string& styles, Variables& variables) {
    if (styles.find("--") == std::string::npos) return;
    static const std::regex pattern(R"re(\s{0,99}(--[\w-]{1,60})\s{0,4}:([^!]{0,200})(?:!.{0,20})?)re",
                                    std::regex::optimize);
    int depth = 0;
    char quote = 0;
    for (auto start = styles.begin(), at = start; start != styles.end(); ++at) {
        const char c = at == styles.end() ? ';' : *at;
        if (quote != 0) {
            if (c == quote) quote = 0;
        } else if (c == '"' || c == '\'') {
            quote = c;
        } else {
            depth += (c == '(') - (c == ')');
        }
        if (at != styles.end() && (c != ';' || quote != 0 || depth > 0)) continue;
        std::smatch match;
        if (std::regex_match(start, at, match, pattern)) variables[match.str(1)] = match.str(2);
        if (at == styles.end()) break;
        start = at + 1;
    }
}

void PageRoot::SetVariables(html_tag& element, const std::vector<Rule>& rules) {
    Variables variables;
    for (const auto& [selector, added] : rules) {
        const int match = element.select(selector);
        const bool isForNeighbor = match & (litehtml::select_match_with_before | litehtml::select_match_with_after);
        if (match == litehtml::select_no_match || isForNeighbor) continue;
        for (const auto& [name, value] : added) variables[name] = value;
    }
    AddVariables(element.get_attr("style", ""), variables);
    std::string styles;
    // The rules themselves, which follow, must not replace them.
    for (const auto& [name, value] : variables)
        styles += name + ": " + Resolve(value, variables, element) + " !important; ";
    element.html_tag::add_style(styles, "");
    for (const auto& child : element.children()) {
        if (auto* tag = dynamic_cast<html_tag*>(child.get())) SetVariables(*tag, rules);
    }
}

std::string PageRoot::Resolve(std::string value, const Variables& variables, const html_tag& element) {
    static const std::regex pattern(R"re(var\(\s{0,4}(--[\w-]{1,60})\s{0,4}\))re", std::regex::optimize);
    constexpr int kMostParts = 20;
    constexpr size_t kLongestValue = 1000;
    std::smatch match;
    for (int i = 0; std::regex_search(value, match, pattern); ++i) {
        const auto own = variables.find(match.str(1));
        const litehtml::element::ptr parent = element.parent();
        const char* part = own != variables.end() ? own->second.c_str()
                           : parent               ? parent->get_style_property(match.str(1).c_str(), true)
                                                  : nullptr;
        if (i == kMostParts || value.size() > kLongestValue) return "none";
        value = match.prefix().str() + (part ? part : "") + match.suffix().str();
    }
    return value.find_first_not_of(' ') == std::string::npos ? "none" : value;
}

}  // namespace vexil
