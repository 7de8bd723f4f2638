// Converts numbers to text and back. No other file may do so: the window toolkit sets a locale, and a decimal
// comma must never get into a file, a message or a command line.
//
// Every form uses the fewest digits that read back as the same number. They differ in when an exponent is
// used, and in whether whole numbers end in ".0".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace stage {

// For sentences: 1, 0.25, 1000000000; never an exponent. Also NaN, inf, -inf.
std::string sentence_number(double value);
std::string sentence_number(float value);

// For documents and JSON: 1.0, 0.25; with an exponent outside 1e-5 to 1e15 (1e+16), or outside 1e-6 to 1e12
// for 32-bit numbers. The number must be finite.
void append_json_number(std::string& out, double value);
void append_json_number(std::string& out, float value);

// For error messages such as "floating point `…`": like JSON, but 1e16 without the plus sign.
std::string fault_number(double value);

// For lists and records in messages: 1.0, 1e-5, 1e16; with an exponent below 0.0001 and from 1e16 on.
std::string debug_number(double value);
std::string debug_number(float value);

// With a fixed number of decimals, for command lines: 1.990000.
std::string fixed_number(double value, int decimals);

// Reads a text that consists only of a number like -12.5e3. Numbers too small for a double become 0; if too
// large, nothing is returned.
std::optional<double> parse_number(std::string_view text);
std::optional<int64_t> parse_integer(std::string_view text);

}  // namespace stage
