// Checks whether a font file is complete, and reads its metrics.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "stage-text/source.h"

namespace stage {

// In font sizes. Heights are positive above the baseline.
struct FontMetrics {
    double ascent = 0.8;
    double descent = 0.2;  // positive below the baseline
    double line_gap = 0;
    double underline_position = -0.1, underline_thickness = 0.05;
    double strikeout_position = 0.25, strikeout_thickness = 0.05;
    double superscript_size = 0.65, superscript_offset = 0.35;
    double subscript_size = 0.65, subscript_offset = 0.35;  // the offset is positive downwards
    std::optional<double> x_height, cap_height;
    std::vector<FontTag> features;  // from GSUB, sorted
    std::string version;
};

struct CheckedFace {
    FontTables tables;
    FontMetrics metrics;
};

// Returns all faces in the order of the file. The file is refused at the first error.
Result<std::vector<CheckedFace>, TextError> check_font_faces(std::span<const uint8_t> file);

}  // namespace stage
