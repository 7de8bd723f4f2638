// Texts taken apart and put together again.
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

// Without their ends; none for an empty text.
std::vector<std::string_view> text_lines(std::string_view text);
// With one blank for each run of white space, and none around it.
std::string one_line(std::string_view text);

}  // namespace stage
