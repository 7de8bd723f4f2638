// Numbers as text and text as numbers. No other file prints or reads a number: the window toolkit sets a
// locale, and a decimal comma must never reach a file, a message or a command line.
//
// Every form shows the shortest digits that read back to the same number. They differ in where they change to
// an exponent, and in whether a whole number keeps a fraction.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace stage {

// In sentences: 1, 0.25, 1000000000; never an exponent. NaN, inf, -inf.
std::string sentence_number(double value);
std::string sentence_number(float value);

// In documents and JSON: 1.0, 0.25; an exponent outside 1e-5 to 1e15 (1e+16), for 32-bit numbers outside
// 1e-6 to 1e12. The number must be finite.
void append_json_number(std::string& out, double value);
void append_json_number(std::string& out, float value);

// In the readers' "floating point `…`": as JSON, but 1e16 without the plus.
std::string fault_number(double value);

// In lists and records of messages: 1.0, 1e-5, 1e16; an exponent below 0.0001 and from 1e16.
std::string debug_number(double value);
std::string debug_number(float value);

// With a fixed number of decimals, for command lines: 1.990000.
std::string fixed_number(double value, int decimals);

// The whole text as a number of the form -12.5e3. Too small becomes 0, too large nothing.
std::optional<double> parse_number(std::string_view text);
std::optional<int64_t> parse_integer(std::string_view text);

}  // namespace stage
