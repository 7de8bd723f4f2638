// Draws pictures through a mesh of triangles.
#pragma once

#include "stage-shape/tree.h"

namespace stage {

constexpr size_t max_mesh_vertices = 1'000'000, max_mesh_triangles = 1'000'000;
constexpr size_t max_grid_vertices = 500'000;

// The picture must have a valid size, the right number of pixels, and premultiplied colours.
Result<void, ShapeError> check_mesh_picture(const ShapePicture& picture);

// Makes a regular grid over the parts of the picture whose alpha exceeds the threshold.
Result<MeshSpec, ShapeError> make_grid_mesh(const ShapePicture& picture, uint32_t cell, uint8_t threshold);

struct GridLine {
    double source, target;  // where it is in the picture, and where it is drawn
};
// Both borders of the picture and the guides between them. `extent` is the picture's size along the axis of
// the guides.
Result<std::vector<GridLine>, ShapeError> make_grid_lines(std::span<const SliceGuide> guides,
                                                          uint32_t extent);
Result<MeshSpec, ShapeError> nine_slice_mesh(const ShapePicture& picture, std::span<const GridLine> columns,
                                             std::span<const GridLine> rows);

// What the mesh shows, in whole output pixels.
struct MeshPicture {
    ShapePicture picture;
    double x = 0, y = 0;  // of its upper left corner
};
// Returns nothing if the triangles don't cover anything. `pixel_total` counts the pixels of all meshes in a
// draw list.
Result<std::optional<MeshPicture>, ShapeError> draw_mesh(const MeshSpec& mesh, const Affine& transform,
                                                         uint64_t& pixel_total);

}  // namespace stage
