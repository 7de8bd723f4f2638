// The characters of a text as people count them.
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

// Extended grapheme clusters: an emoji with its modifiers, a letter with its accents or CR LF is one. They
// follow each other without gaps and cover the text.
std::vector<TextCluster> split_text_clusters(std::string_view text);

}  // namespace stage
