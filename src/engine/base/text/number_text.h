// Numbers as text and back, whatever the locale of the process says: the decimal point is always
// ".". Stored documents and everything people type or read in a dialog go through these.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace qm {

// For people: `decimals` digits after the point, halves away from zero (2.675 gives 2.68). A value
// below zero keeps its "-" when all digits are 0.
std::string FormatDecimal(double value, int decimals);
// For stored documents: rounds what the binary number is exactly, only true halves away from zero
// (0.125 gives 0.13, but 2.675 is a little less than that and gives 2.67).
std::string FormatStoredDecimal(double value, int decimals = 2);

// What people type: "," or "." as the decimal point, a sign in front, trailing letters ignored; 0
// when there is no number. Only the first nine digits on each side of the point count.
double ParseTypedDecimal(std::string_view text);

// The whole text must be one number, without blanks around it.
std::optional<double> ParseNumber(std::string_view text);
std::optional<int64_t> ParseInteger(std::string_view text);

// Two upper-case digits.
std::string FormatHexByte(uint8_t value);

}  // namespace qm
