// Draws shapes as a draw list.
#pragma once

#include "stage-shape/tree.h"

namespace stage {

struct ShapeDrawOutput {
    DrawList items;
    double scale = 1;  // output pixels per unit of the layer
    // Totals for the limits that apply to a whole list.
    uint64_t dash_piece_total = 0, path_element_total = 0, mesh_pixel_total = 0;
};

// Appends everything that one level of the tree draws. After an error the output is incomplete and must not
// be used.
Result<void, ShapeError> build_shape_geometry(ShapeDrawOutput& output, const ShapeTree& tree,
                                              const Affine& parent = {}, unsigned depth = 0);

// Turns a layer's evaluated parts into a list, including all checks. Disabled parts are skipped.
Result<DrawList, ShapeError> shape_parts_to_draw_list(const PartResources& resources,
                                                      std::span<const PartNode> parts);

// The path of a source, in the units of its shape.
Result<Path, ShapeError> build_shape_source_path(const PathSource& source);

}  // namespace stage
