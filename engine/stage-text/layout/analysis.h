// What Unicode says about a text: its characters, where lines may end, and which way it runs.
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
    Letters,  // allowed between two letters, as in Chinese and Japanese; Korean does without it
    Allowed,
    Forced,
};

struct TextAnalysis {
    std::vector<TextCluster> clusters;
    std::vector<LineBreak> breaks;    // before each cluster
    std::vector<uint8_t> levels;      // of each cluster, odd: right to left. None: all are 0
    std::optional<size_t> first_rtl;  // byte
    bool right_to_left = false;       // the paragraph as a whole
};

TextAnalysis analyze_text_clusters(std::string_view text, TextDirection direction);

// Of pieces that stand side by side, from left to right.
std::vector<uint32_t> visual_order(const std::vector<uint8_t>& levels);

// LF, VT, FF, CR, CR LF, U+0085, U+2028 and U+2029 end a line.
bool is_line_end(std::string_view cluster);

}  // namespace stage
