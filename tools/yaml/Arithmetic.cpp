/*
 * Evaluates a formula in one pass from left to right, without building a tree. Sum, Product and
 * Factor each handle one level of precedence and take what they read off the front of the same
 * remaining text; brackets lead from Factor back to Sum. Errors travel as NaN, and
 * EvaluateArithmetic turns these into an empty result.
 */
#include "tools/yaml/Arithmetic.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <numbers>

namespace vexil {
namespace {

/// Reads by recursive descent. Malformed text yields NaN, which spreads to the result.
class Evaluator {
public:
    Evaluator(std::string_view text, const std::function<double(const std::string&)>& getVariable)
        : m_Rest(text), m_GetVariable(getVariable) {}

    double Whole() {
        const double value = Sum();
        // Text left over means a malformed formula: "2 3" stops before the 3.
        return m_Rest.empty() ? value : NAN;
    }

private:
    double Sum() {
        double value = Product();
        while (true) {
            if (Take('+')) {
                value += Product();
            } else if (Take('-')) {
                value -= Product();
            } else {
                return value;
            }
        }
    }

    // Operators of one level apply from left to right, so 7 % 4 * 2 is 6.
    double Product() {
        double value = Factor();
        while (true) {
            if (Take('*')) {
                value *= Factor();
            } else if (Take('/')) {
                value /= Factor();
            } else if (Take('%')) {
                value = Remainder(value, Factor());
            } else {
                return value;
            }
        }
    }

    double Factor() {
        // These attempts also strip leading spaces, which the name and number readers below do not
        // skip.
        if (Take('-')) return -Factor();
        if (Take('(')) return Bracketed();

        const std::string name(LeadingName(m_Rest));
        // A name cannot start with a digit: "2x" reads as 2 and leaves the x, which Whole rejects.
        if (name.empty() || std::isdigit(static_cast<unsigned char>(name.front()))) return Number();
        m_Rest.remove_prefix(name.size());
        return Take('(') ? Call(name, Bracketed()) : m_GetVariable(name);
    }

    double Bracketed() {
        const double value = Sum();
        return Take(')') ? value : NAN;
    }

    double Number() {
        // On failure from_chars leaves the value alone, so NaN remains.
        double value = NAN;
        m_Rest = {std::from_chars(m_Rest.begin(), m_Rest.end(), value).ptr, m_Rest.end()};
        return value;
    }

    /// 2.4 % 0.8 is 0, though as doubles it leaves a little less than 0.8.
    static double Remainder(double value, double divisor) {
        // The remainder to the nearest multiple is tiny on either side of it, which catches both
        // rounding errors. Otherwise fmod decides: 7 % 4 is 3.
        return std::abs(std::remainder(value, divisor)) < 1e-6 ? 0 : std::fmod(value, divisor);
    }

    static double Call(const std::string& function, double argument) {
        const double radians = argument * std::numbers::pi / 180;
        if (function == "sin") return std::sin(radians);
        if (function == "cos") return std::cos(radians);
        // A millionth more, as 0.57 * 100 is a little less than 57.
        return function == "floor" ? std::floor(argument + 1e-6) : NAN;
    }

    // Drops spaces even when the symbol does not follow.
    bool Take(char symbol) {
        while (m_Rest.starts_with(' ')) m_Rest.remove_prefix(1);
        if (!m_Rest.starts_with(symbol)) return false;
        m_Rest.remove_prefix(1);
        return true;
    }

    std::string_view m_Rest;
    const std::function<double(const std::string&)>& m_GetVariable;
};

}  // namespace

std::optional<double> EvaluateArithmetic(std::string_view text,
                                         const std::function<double(const std::string&)>& getVariable) {
    const double value = Evaluator(text, getVariable).Whole();
    // Division by zero ends here too.
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

std::string_view LeadingName(std::string_view text) {
    // Takes an unsigned char because isalnum is undefined for negative values.
    const auto isNameCharacter = [](unsigned char c) { return std::isalnum(c) || c == '_'; };
    return {text.begin(), std::ranges::find_if_not(text, isNameCharacter)};
}

size_t FindClosingBracket(std::string_view text) {
    int depth = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        // The text must start with "(". For "(a(b)c)d" the depth returns to 0 at position 6.
        depth += (text[i] == '(') - (text[i] == ')');
        if (depth == 0) return i;
    }
    return std::string_view::npos;
}

}  // namespace vexil
