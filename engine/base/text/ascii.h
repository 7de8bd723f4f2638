// ASCII letters and digits, independent of the locale. For other scripts see unicode.h.
#pragma once

#include <string>
#include <string_view>

namespace stage {

constexpr char ascii_lower(char c) {
    return c >= 'A' && c <= 'Z' ? char(c + 32) : c;
}
inline std::string ascii_lower(std::string_view text) {
    std::string lower(text);
    for (char& c : lower) c = ascii_lower(c);
    return lower;
}
constexpr bool is_ascii_word(char c) {
    return (c >= '0' && c <= '9') || (ascii_lower(c) >= 'a' && ascii_lower(c) <= 'z');
}

}  // namespace stage
