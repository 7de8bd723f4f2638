// Pictures drawn through a net of triangles.
#pragma once

#include "stage-shape/tree.h"

namespace stage {

constexpr size_t max_mesh_vertices = 1'000'000, max_mesh_triangles = 1'000'000;
constexpr size_t max_grid_vertices = 500'000;

// Of a usable size, with as many pixels as that takes, all premultiplied.
Result<void, ShapeError> check_mesh_picture(const ShapePicture& picture);

// A regular grid over the parts of the picture whose alpha is above the threshold.
Result<MeshSpec, ShapeError> check_mesh_source(const ShapePicture& picture, uint32_t cell, uint8_t threshold);

struct GridLine {
    double source, target;  // where it lies in the picture, and where it is drawn
};
// Both borders of the picture and the guides between them. The extent is the picture's along the guides'
// axis.
Result<std::vector<GridLine>, ShapeError> check_nine_slice_guides(std::span<const SliceGuide> guides,
                                                                  uint32_t extent);
Result<MeshSpec, ShapeError> nine_slice_mesh(const ShapePicture& picture, std::span<const GridLine> columns,
                                             std::span<const GridLine> rows);

// What the net shows, in whole output pixels.
struct MeshPicture {
    ShapePicture picture;
    double x = 0, y = 0;  // of its upper left corner
};
// Nothing when no triangle covers anything. `pixel_total` counts the pixels of all meshes of a draw list.
Result<std::optional<MeshPicture>, ShapeError> draw_mesh(const MeshSpec& mesh, const Affine& transform,
                                                         uint64_t& pixel_total);

}  // namespace stage
