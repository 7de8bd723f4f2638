// UTF-8 texts and the properties of their characters. Nothing here depends on the system's locale.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace stage {

bool is_utf8(std::string_view text);
// Replaces each run of invalid bytes with U+FFFD.
std::string to_utf8(std::string_view bytes);

// Returns the character at `at` and moves `at` after it. Invalid bytes give U+FFFD.
char32_t next_char(std::string_view text, size_t& at);
void append_char(std::string& out, char32_t c);
// Counts code points.
size_t count_chars(std::string_view text);
// Returns the first `count` code points, or the whole text if it is shorter.
std::string_view truncate_chars(std::string_view text, size_t count);

bool is_white_space(char32_t c);
// U+0000 to U+001F and U+007F to U+009F.
constexpr bool is_control(char32_t c) {
    return c < 0x20 || (c >= 0x7f && c < 0xa0);
}
bool is_lower_case(char32_t c);

// Also true for the empty text.
bool is_all_white_space(std::string_view text);
std::string_view trim_white_space(std::string_view text);
std::string_view trim_white_space_end(std::string_view text);

// Uses full case mapping, so one character may become several.
std::string lower_case(std::string_view text);
std::string upper_case(std::string_view text);

}  // namespace stage
