// Makes meshes from the picture itself.
#include <algorithm>

#include "stage-shape/mesh/mesh.h"
#include "stage-shape/ops/slice.h"

namespace stage {

namespace {

constexpr uint64_t max_picture_pixels = 16'777'216;

using Triangles = std::vector<std::array<uint32_t, 3>>;

// Adds both triangles of the cell whose upper left vertex is `corner`.
void add_cell(uint32_t corner, uint32_t row_vertices, Triangles& out) {
    // With four vertices per row and corner 0, the triangles are 0, 1, 5 and 0, 5, 4. They share
    // the diagonal from the upper left to the lower right.
    const uint32_t opposite = corner + row_vertices + 1;
    out.push_back({corner, corner + 1, opposite});
    out.push_back({corner, opposite, opposite - 1});
}

bool is_visible(const ShapePicture& picture, uint64_t x0, uint64_t x1, uint64_t y0, uint64_t y1,
                uint8_t threshold) {
    // The ends x1 and y1 are exclusive, and one pixel above the threshold is enough. With a
    // threshold of 255 no cell is visible.
    for (uint64_t y = y0; y < y1; ++y) {
        const uint8_t* alpha = picture.pixels->data() + y * picture.width * 4 + 3;
        for (uint64_t x = x0; x < x1; ++x)
            if (alpha[x * 4] > threshold) return true;
    }
    return false;
}

}  // namespace

Result<void, ShapeError> check_mesh_picture(const ShapePicture& picture) {
    const uint64_t pixels = uint64_t(picture.width) * picture.height;
    // The order matters: the pointer is tested before it is followed, and the size is known to be
    // right before the colours are looked at.
    if (pixels == 0 || pixels > max_picture_pixels || !picture.pixels ||
        picture.pixels->size() != pixels * 4 || !are_pixels_premultiplied(*picture.pixels))
        return fail("메시 원본의 크기 또는 미리 곱한 알파");
    return {};
}

Result<MeshSpec, ShapeError> make_grid_mesh(const ShapePicture& picture, uint32_t cell, uint8_t threshold) {
    TRY(check_mesh_picture(picture));
    if (cell == 0) return fail("메시 간격");
    const uint64_t width = picture.width, height = picture.height;
    // Rounds up, so a partial cell at the end counts too. A width of 10 and a cell of 4 give 13 /
    // 4 = 3 columns. The 64-bit types keep width + cell from wrapping for huge cells.
    const uint64_t columns = (width + cell - 1) / cell, rows = (height + cell - 1) / cell;
    if ((columns + 1) * (rows + 1) > max_grid_vertices) return fail("메시 정점 수 초과");
    // The last cell ends at the picture's border: 0, 4, 8 and then 10 instead of 12.
    const auto x_at = [&](uint64_t column) { return std::min(width, column * cell); };
    const auto y_at = [&](uint64_t row) { return std::min(height, row * cell); };

    MeshSpec mesh{picture, {}, {}};
    mesh.vertices.reserve((columns + 1) * (rows + 1));
    for (uint64_t row = 0; row <= rows; ++row) {
        for (uint64_t column = 0; column <= columns; ++column) {
            const Point at{double(x_at(column)), double(y_at(row))};
            // Position and source point are the same, so the mesh shows the picture unchanged
            // until its vertices are moved or transformed.
            mesh.vertices.push_back({at, at});
        }
    }
    // Vertices of invisible cells stay in the mesh, so a vertex's number follows directly from its
    // row and column.
    for (uint64_t row = 0; row < rows; ++row)
        for (uint64_t column = 0; column < columns; ++column)
            if (is_visible(picture, x_at(column), x_at(column + 1), y_at(row), y_at(row + 1), threshold))
                add_cell(uint32_t((columns + 1) * row + column), uint32_t(columns + 1), mesh.triangles);
    return mesh;
}

Result<std::vector<GridLine>, ShapeError> make_grid_lines(std::span<const SliceGuide> guides,
                                                          uint32_t extent) {
    if (!are_guides_valid(guides)) return fail("분할 확대 안내선 순서 또는 값");
    for (const SliceGuide& guide : guides)
        if (guide.source < 0 || guide.source > extent) return fail("이미지 밖 안내선");
    std::vector<GridLine> lines{{0, map_through_guides(0, guides)}};
    // A guide on a border is left out, because the border's own line is already there and a second
    // one would make cells without size.
    for (const SliceGuide& guide : guides)
        if (guide.source != 0 && guide.source != extent) lines.push_back({guide.source, guide.target});
    lines.push_back({double(extent), map_through_guides(extent, guides)});
    return lines;
}

Result<MeshSpec, ShapeError> nine_slice_mesh(const ShapePicture& picture, std::span<const GridLine> columns,
                                             std::span<const GridLine> rows) {
    if (columns.size() * rows.size() > max_grid_vertices) return fail("분할 이미지 정점 수");
    MeshSpec mesh{picture, {}, {}};
    mesh.vertices.reserve(columns.size() * rows.size());
    for (const GridLine& y : rows)
        for (const GridLine& x : columns)
            mesh.vertices.push_back({{x.source, y.source}, {x.target, y.target}});
    // Vertices were added row by row, which is the numbering add_cell expects. Writing row + 1 <
    // size instead of subtracting from the unsigned size makes an empty list give no cells.
    const uint32_t width = uint32_t(columns.size());
    for (uint32_t row = 0; row + 1 < rows.size(); ++row)
        for (uint32_t column = 0; column + 1 < width; ++column)
            add_cell(row * width + column, width, mesh.triangles);
    return mesh;
}

}  // namespace stage
