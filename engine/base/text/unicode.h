// UTF-8 texts and the properties of their characters. Nothing here depends on the locale of the machine.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace stage {

bool is_utf8(std::string_view text);
// With U+FFFD for each run of bytes that isn't UTF-8.
std::string to_utf8(std::string_view bytes);

// The character that begins at `at`, which moves behind it; U+FFFD for bytes that aren't UTF-8.
char32_t next_char(std::string_view text, size_t& at);
void append_char(std::string& out, char32_t c);
// In code points.
size_t count_chars(std::string_view text);
// The first so many code points, or all of a shorter text.
std::string_view truncate_chars(std::string_view text, size_t count);

bool is_white_space(char32_t c);
// Below U+0020, and U+007F to U+009F.
constexpr bool is_control(char32_t c) {
    return c < 0x20 || (c >= 0x7f && c < 0xa0);
}
bool is_lower_case(char32_t c);

// Also true for the empty text.
bool is_all_white_space(std::string_view text);
std::string_view trim_white_space(std::string_view text);
std::string_view trim_white_space_end(std::string_view text);

// Full mapping: a character may become several.
std::string lower_case(std::string_view text);
std::string upper_case(std::string_view text);

}  // namespace stage
