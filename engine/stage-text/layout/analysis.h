// What Unicode says about a text: its characters, where lines may break, and its direction.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "base/text/clusters.h"
#include "stage-text/source.h"

namespace stage {

enum class LineBreak : uint8_t {
    None,
    Letters,  // allowed between two letters, as in Chinese and Japanese; not used for Korean
    Allowed,
    Forced,
};

struct TextAnalysis {
    std::vector<TextCluster> clusters;
    std::vector<LineBreak> breaks;    // before each cluster
    std::vector<uint8_t> levels;      // for each cluster; odd: right to left; empty: all are 0
    std::optional<size_t> first_rtl;  // position in bytes
    bool right_to_left = false;       // for the paragraph as a whole
};

TextAnalysis analyze_text_clusters(std::string_view text, TextDirection direction);

// The order from left to right in which neighbouring pieces appear.
std::vector<uint32_t> visual_order(const std::vector<uint8_t>& levels);

// Lines end at LF, VT, FF, CR, CR LF, U+0085, U+2028 and U+2029.
bool is_line_end(std::string_view cluster);

}  // namespace stage
