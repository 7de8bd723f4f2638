// 3D clouds of points and lines: the kinds of parts, and the generators with their parameters.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

enum class GeneratorLayout : uint8_t {
    Grid,    // rows and columns, joined by lines
    Line,    // one line through all points
    Points,  // only points
};

struct CloudGeneratorDef {
    std::string_view name;  // the part kind without "cloud_"
    std::string_view label;
    GeneratorLayout layout = GeneratorLayout::Grid;
    std::vector<PropDef> params;  // the parameters of its layout, then its own
};

// cloud_3d, followed by the kind for each generator.
const std::vector<PartKindDef>& build_cloud_part_kinds();

const std::vector<CloudGeneratorDef>& cloud_generators();
Result<const CloudGeneratorDef*, std::string> find_cloud_generator(std::string_view name);
std::string_view cloud_generator_short_name(std::string_view kind);

// The error is the text to show. Names are checked in byte order; missing properties aren't reported here.
Result<void, std::string> check_cloud_part_props(const PartNode& part, std::span<const PropDef> defs);

struct GeneratorNumber {
    std::string_view name;
    double value = 0;
};
// The part's numbers in the order of `defs`.
Result<std::vector<GeneratorNumber>, std::string> read_generator_numbers(const PartNode& part,
                                                                         std::span<const PropDef> defs);

}  // namespace stage
