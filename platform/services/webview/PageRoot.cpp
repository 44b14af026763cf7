/*
 * Puts CSS variables and computed terms into effect by rewriting styles before litehtml applies
 * them. TakeVariables strips the variables from each rule and moves every value that uses one into
 * a numbered variable, leaving a plain reference. SetVariables then walks down the tree and stores
 * the resolved values on each element, and only after that are the rules applied. Parents must
 * come before their children, because Resolve takes inherited values from the parent as they
 * stand.
 */
#include "platform/services/webview/PageRoot.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "base/text/Strings.h"
#include "platform/services/webview/PageStyles.h"

namespace vexil {
namespace {

constexpr std::string_view kUse = "var(";
constexpr std::string_view kNothing = "initial";  ///< A variable with this value counts as missing.

/// litehtml keeps all names in small letters.
std::string ReadName(std::string_view text) {
    return ToLowerString(std::string(Trim(text)));
}

/// The value with its variables put in; nothing if one is missing, or made of itself.
std::optional<std::string> Resolve(std::string_view value, const std::map<std::string, std::string>& variables,
                                   const litehtml::element& element, int depth = 0) {
    // Two variables that name each other would go round for ever; past this depth the value counts
    // as missing.
    constexpr int kDeepest = 10;
    // Variables that each use the one before twice double in length at every step, so depth alone
    // would not keep them short.
    constexpr size_t kLongestValue = 2000;
    if (depth > kDeepest || Trim(value) == kNothing) return {};
    std::string result;
    for (size_t at; (at = value.find(kUse)) != std::string_view::npos;) {
        // Of "1px solid var(--c, red)" the result gets "1px solid ", the use is "--c, red", and
        // nothing is left for the next round.
        result += value.substr(0, at);
        value.remove_prefix(at + kUse.size());
        const std::string_view use = value.substr(0, FindMark(value, ")"));
        // The bracket is skipped as well, unless the value ends without one.
        value.remove_prefix(std::min(use.size() + 1, value.size()));

        const size_t comma = std::min(use.find(','), use.size());
        const std::string name = ReadName(use.substr(0, comma));
        std::optional<std::string> part;
        if (const auto own = variables.find(name); own != variables.end()) {
            // Values of the element itself are stored unresolved and followed on demand, so their
            // order does not matter. If this comes to nothing, the parent is not asked and only
            // the fallback remains.
            part = Resolve(own->second, variables, element, depth + 1);
        } else if (const litehtml::element::ptr parent = element.parent()) {
            const char* inherited = parent->get_style_property(name.c_str(), true);
            if (inherited && inherited != kNothing) part = inherited;
        }
        // Only the first comma divides: "var(--f, Arial, serif)" falls back to " Arial, serif".
        if (!part && comma < use.size()) part = Resolve(use.substr(comma + 1), variables, element, depth + 1);
        if (!part || result.size() > kLongestValue) return {};
        result += *part;
    }
    // Terms come last, as a variable may stand inside of one.
    return ComputeTerms(result += value);
}

bool IsNumbered(std::string_view variable) {
    return variable.size() > 2 && variable.starts_with("--") && std::isdigit(static_cast<uint8_t>(variable[2]));
}

}  // namespace

void PageRoot::apply_stylesheet(const litehtml::css& sheet) {
    // The first sheet passes unchanged; variables are handled from the second on.
    if (!std::exchange(m_HasDefaultStyles, true)) return html_tag::apply_stylesheet(sheet);
    std::vector<Rule> rules;
    for (const litehtml::css_selector::ptr& selector : sheet.selectors()) {
        // Rules for other media are rewritten too, as this changes the selector's own style, but
        // their variables are not collected.
        Variables variables = TakeVariables(selector->m_style);
        if (!variables.empty() && selector->is_media_valid()) rules.emplace_back(*selector, std::move(variables));
    }
    // This has to precede the applying below, where the rules already refer to the numbered
    // variables.
    SetVariables(*this, rules);
    // The texts before and after elements come last. The renderer would take them for the first and last child.
    litehtml::css own, neighbors;
    for (const litehtml::css_selector::ptr& selector : sheet.selectors()) {
        const auto isOfNeighbor = [](const auto& part) { return part.condition == litehtml::select_pseudo_element; };
        const bool isLast = std::ranges::any_of(selector->m_right.m_attrs, isOfNeighbor);
        // The accessor is const but the two sheets are local and not, so they may be filled this
        // way. Each keeps the order of the selectors.
        const_cast<litehtml::css_selector::vector&>((isLast ? neighbors : own).selectors()).push_back(selector);
    }
    html_tag::apply_stylesheet(own);
    html_tag::apply_stylesheet(neighbors);
}

const char* PageRoot::get_style_property(const char* name, bool isInherited, const char* fallback) const {
    const char* value = html_tag::get_style_property(name, isInherited, fallback);
    // A numbered variable that was not set makes its property inherit, while an unset one under
    // another name stays null.
    return !value && IsNumbered(name) ? "inherit" : value;
}

PageRoot::Variables PageRoot::TakeVariables(std::string& styles) {
    Variables variables;
    // A use of a variable contains "--" as well, so these two searches find every style that needs
    // work.
    if (styles.find("--") == std::string::npos && styles.find("calc(") == std::string::npos) return variables;
    std::string others;
    for (std::string_view rest = styles; !rest.empty();) {
        const std::string_view style = rest.substr(0, FindMark(rest, ";"));
        rest.remove_prefix(std::min(style.size() + 1, rest.size()));
        const size_t colon = std::min(style.find(':'), style.size());
        const std::string name = ReadName(style.substr(0, colon));
        const std::string_view value = style.substr(std::min(colon + 1, style.size()));
        const size_t end = FindMark(value, "!");
        if (name.starts_with("--")) {
            variables[name] = value.substr(0, end);
        } else if (value.find(kUse) != std::string_view::npos) {
            // With the count at 6, "color: var(--ink) !important" becomes "color:
            // var(--7-color)!important", and --7-color holds " var(--ink) ". The count keeps two
            // rules for the same property from overwriting each other's value, so the renderer
            // still decides which rule wins.
            const std::string number = "--" + std::to_string(++m_NumberedCount) + "-" + name;
            variables[number] = value.substr(0, end);
            others += name + ": var(" + number + ")" + std::string(value.substr(end)) + "; ";
        } else {
            others += ComputeTerms(std::string(style)) + "; ";
        }
    }
    styles = others;
    return variables;
}

void PageRoot::SetVariables(html_tag& element, const std::vector<Rule>& rules) {
    Variables variables;
    std::vector<const Variables*> neighbors;  // Of the texts before and after it.
    for (const auto& [selector, added] : rules) {
        const int match = element.select(selector);
        if (match & (litehtml::select_match_with_before | litehtml::select_match_with_after)) {
            neighbors.push_back(&added);
        } else if (match != litehtml::select_no_match) {
            // A later rule replaces what an earlier one has set.
            for (const auto& [name, value] : added) variables[name] = value;
        }
    }
    if (std::string own = element.get_attr("style", ""); !own.empty()) {
        // The element's own style comes after all rules and so overrides them.
        for (const auto& [name, value] : TakeVariables(own)) variables[name] = value;
        element.set_attr("style", own.c_str());
    }

    std::string styles;
    const auto set = [&](const std::string& name, const std::string& value, const Variables& all) {
        const std::optional resolved = Resolve(value, all, element);
        const bool isMissing = !resolved || Trim(*resolved).empty();
        // Text without a valid colour has that of the text around it.
        const bool isInk = IsNumbered(name) && name.find("-color") == name.find('-', 2);
        // In "--7-color" the first dash after the number begins "-color", so it inherits; in
        // "--7-background-color" it does not. A missing value is still written, which hides the
        // parent's value of that name.
        styles += name + ": " + (isMissing ? std::string(isInk ? "inherit" : kNothing) : *resolved) + "; ";
    };
    for (const auto& [name, value] : variables) set(name, value, variables);
    for (const Variables* added : neighbors) {
        Variables all = *added;
        // Insertion skips names that exist, so the rule's own variables win over the element's.
        all.insert(variables.begin(), variables.end());
        for (const auto& [name, value] : *added) {
            // Other names would change the element itself and its children, so they only help to
            // resolve the numbered ones.
            if (IsNumbered(name)) set(name, value, all);
        }
    }
    // The values must be in place before the children are visited, as they look them up here. The
    // qualified name calls the base version even where a subclass overrides it.
    element.html_tag::add_style(styles, "");
    for (const auto& child : element.children()) {
        if (auto* tag = dynamic_cast<html_tag*>(child.get())) SetVariables(*tag, rules);
    }
}

}  // namespace vexil
