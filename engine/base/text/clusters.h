// Splits a text into characters as people see them.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace stage {

// A range of bytes.
struct TextCluster {
    size_t start = 0, end = 0;
    bool operator==(const TextCluster&) const = default;
};

// These are extended grapheme clusters: an emoji with its modifiers, a letter with its accents or CR LF
// counts as one. They cover the whole text without gaps.
std::vector<TextCluster> split_text_clusters(std::string_view text);

}  // namespace stage
