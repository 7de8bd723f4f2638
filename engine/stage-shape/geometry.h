// Shapes as a draw list.
#pragma once

#include "stage-shape/tree.h"

namespace stage {

struct ShapeDrawOutput {
    DrawList items;
    double scale = 1;  // output pixels for each unit of the layer
    // What the limits of a whole list count.
    uint64_t dash_piece_total = 0, path_element_total = 0, mesh_pixel_total = 0;
};

// Appends what a level of the tree draws. After an error the output is half full: drop it.
Result<void, ShapeError> build_shape_geometry(ShapeDrawOutput& output, const ShapeTree& tree,
                                              const Affine& parent = {}, unsigned depth = 0);

// A layer's evaluated parts, from the checks to the list. Disabled ones are skipped.
Result<DrawList, ShapeError> shape_parts_to_draw_list(const PartResources& resources,
                                                      std::span<const PartNode> parts);

// A source's path, in the units of its shape.
Result<Path, ShapeError> build_shape_source_path(const PathSource& source);

}  // namespace stage
