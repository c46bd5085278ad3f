#include "engine/base/text/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace qm {
namespace {

// Beyond this, adding a half no longer rounds.
constexpr double kExactLimit = 4503599627370496.0;  // 2 to the power of 52

std::string FormatLikePrintf(double value, int decimals) {
    char text[400];  // the longest double has 309 digits before the point
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed,
                                   std::clamp(decimals, 0, 60));
    return std::string(text, end.ptr);
}

double PowerOfTen(int exponent) {
    double power = 1;
    for (int i = 0; i < exponent; ++i) power *= 10;
    return power;
}

// `scaled` is the value times 10 to the power of `decimals`.
std::string FormatRounded(double scaled, bool negative, int decimals) {
    std::string digits = std::to_string(static_cast<int64_t>(scaled + 0.5));
    if (decimals > 0) {
        const size_t needed = static_cast<size_t>(decimals) + 1;
        if (digits.size() < needed) digits.insert(0, needed - digits.size(), '0');
        digits.insert(digits.size() - static_cast<size_t>(decimals), 1, '.');
    }
    return negative ? "-" + digits : digits;
}

template <class Number>
std::optional<Number> ParseWhole(std::string_view text) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

// The number at the start of at most nine characters, 0 when there is none.
int64_t LeadingInteger(std::string_view text) {
    int64_t value = 0;
    std::from_chars(text.data(), text.data() + std::min<size_t>(text.size(), 9), value);
    return value;
}

}  // namespace

std::string FormatDecimal(double value, int decimals) {
    const double scaled = std::fabs(value) * PowerOfTen(decimals);
    if (!(scaled < kExactLimit)) return FormatLikePrintf(value, decimals);
    return FormatRounded(scaled, value < 0, std::max(decimals, 0));
}

std::string FormatStoredDecimal(double value, int decimals) {
    // Only a number with at most this many binary places can lie exactly between two decimals.
    const double shifted = std::ldexp(std::fabs(value), decimals + 1);
    const double scaled = std::fabs(value) * PowerOfTen(decimals);
    if (shifted != std::floor(shifted) || !(scaled < kExactLimit)) {
        return FormatLikePrintf(value, decimals);
    }
    return FormatRounded(scaled, std::signbit(value), std::max(decimals, 0));
}

double ParseTypedDecimal(std::string_view typed) {
    std::string text(typed);
    std::replace(text.begin(), text.end(), ',', '.');
    double sign = 1;
    std::string_view rest = text;
    if (rest.starts_with('-') || rest.starts_with('+')) {
        if (rest.front() == '-') sign = -1;
        rest.remove_prefix(1);
    }
    if (rest.find_first_of("0123456789.-") != 0) return 0;
    const size_t point = std::min(rest.find('.'), rest.size());
    double value = static_cast<double>(LeadingInteger(rest.substr(0, point)));
    if (point < rest.size()) {
        const std::string_view fraction = rest.substr(point + 1);
        const size_t digits =
            std::min<size_t>({fraction.size(), 9, fraction.find_first_not_of("0123456789")});
        value += static_cast<double>(LeadingInteger(fraction.substr(0, digits))) /
                 PowerOfTen(static_cast<int>(digits));
    }
    return sign * value;
}

std::optional<double> ParseNumber(std::string_view text) { return ParseWhole<double>(text); }

std::optional<int64_t> ParseInteger(std::string_view text) { return ParseWhole<int64_t>(text); }

std::string FormatHexByte(uint8_t value) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    return {kDigits[value >> 4], kDigits[value & 15]};
}

}  // namespace qm
