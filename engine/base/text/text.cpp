/*
 * Cuts a text into lines that are views into it, so it must outlive them, and collapses white
 * space into a new string.
 */
#include "base/text/text.h"

#include <algorithm>

#include "base/text/unicode.h"

namespace stage {

std::vector<std::string_view> text_lines(std::string_view text) {
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end);
        line.remove_suffix(line.ends_with('\r'));
        lines.push_back(line);
        // A last line without a newline ends at the text's size, hence the limit. "a\n" gives one
        // line, not two.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

std::string one_line(std::string_view text) {
    std::string line;
    bool is_between = false;
    for (size_t at = 0; at < text.size();) {
        const size_t start = at;
        if (is_white_space(next_char(text, at))) {
            // Leading space is dropped because the line is still empty, trailing space because no
            // character follows to write it.
            is_between = !line.empty();
            continue;
        }
        if (is_between) line += ' ';
        is_between = false;
        line += text.substr(start, at - start);
    }
    return line;
}

}  // namespace stage
