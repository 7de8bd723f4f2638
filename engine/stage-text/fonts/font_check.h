// Whether a font file is whole, and the measures that its tables give.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "stage-text/source.h"

namespace stage {

// In font sizes; heights are positive above the baseline.
struct FontMetrics {
    double ascent = 0.8;
    double descent = 0.2;  // positive below the baseline
    double line_gap = 0;
    double underline_position = -0.1, underline_thickness = 0.05;
    double strikeout_position = 0.25, strikeout_thickness = 0.05;
    double superscript_size = 0.65, superscript_offset = 0.35;
    double subscript_size = 0.65, subscript_offset = 0.35;  // the offset is positive downwards
    std::optional<double> x_height, cap_height;
    std::vector<FontTag> features;  // of GSUB, sorted
    std::string version;
};

struct CheckedFace {
    FontTables tables;
    FontMetrics metrics;
};

// All faces, in file order. The first fault refuses the file.
Result<std::vector<CheckedFace>, TextError> check_font_faces(std::span<const uint8_t> file);

}  // namespace stage
