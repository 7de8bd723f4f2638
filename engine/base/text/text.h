// Splits and joins texts.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace stage {

template <class Texts>
std::string join(const Texts& texts, std::string_view between = ", ") {
    std::string joined;
    bool is_first = true;
    for (std::string_view text : texts) {
        if (!is_first) joined += between;
        is_first = false;
        joined += text;
    }
    return joined;
}

// The lines without their ends. An empty text has none.
std::vector<std::string_view> text_lines(std::string_view text);
// Replaces each run of white space with a single space, and removes it at both ends.
std::string one_line(std::string_view text);

}  // namespace stage
