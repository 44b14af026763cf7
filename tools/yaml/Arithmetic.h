#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace vexil {

/// Works out numbers and variables joined by + - * / %, with brackets and the functions `floor`, `sin` and `cos`
/// (of degrees). Nothing if the text is malformed or the result is not finite.
std::optional<double> EvaluateArithmetic(std::string_view text,
                                         const std::function<double(const std::string& name)>& getVariable);

/// The letters, digits and underscores with which `text` starts.
std::string_view LeadingName(std::string_view text);

/// The position of the bracket that closes the one with which `text` starts, or `npos`.
size_t FindClosingBracket(std::string_view text);

}  // namespace vexil
