// Draws every kind of shape part, one PNG per section. Usage: shape_sheet <folder>.
#include <cstdio>

#include "stage-media/still/encode.h"
#include "stage-paint/raster/raster.h"
#include "stage-shape/sheet/cells.h"

using namespace stage;

namespace {

constexpr uint32_t cell_size = 200, columns = 7;
constexpr double scale = 1.9;

// Cells on white, each with a pale frame.
struct Sheet {
    // The row count is rounded up, so 8 cells give (8 + 6) / 7 = 2 rows and a height of 400.
    // `height` must stay declared before `pixels`, whose size is computed from it. The fill of 255
    // also makes the pixels opaque.
    explicit Sheet(size_t cells)
        : height(uint32_t((cells + columns - 1) / columns) * cell_size),
          pixels(size_t(columns) * cell_size * height * 4, 255) {}

    void draw(size_t cell, const DrawList& list) {
        std::vector<uint8_t> picture(cell_size * cell_size * 4);
        const auto drawn = renderer.draw(list, {}, {picture.data(), cell_size, cell_size, cell_size * 4});
        if (!drawn) std::printf("  not drawn\n");
        const size_t left = cell % columns * cell_size, top = cell / columns * cell_size;
        // Stops two pixels short: the last column and row hold the frame, and the ones before them
        // stay white.
        for (size_t y = 0; y < cell_size - 2; ++y) {
            for (size_t x = 0; x < cell_size - 2; ++x) {
                const uint8_t* from = &picture[(y * cell_size + x) * 4];
                uint8_t* to = &pixels[((top + y) * columns * cell_size + left + x) * 4];
                const int paper = (x / 8 + y / 8) % 2 ? 255 : 244;
                // Expects colours already multiplied by alpha: 100 at alpha 128 on paper of 255
                // gives 100 + 127 = 227. Alpha in `pixels` isn't written here and stays 255.
                for (int i = 0; i < 3; ++i) to[i] = uint8_t(from[i] + paper * (255 - from[3]) / 255);
            }
        }
        for (size_t i = 0; i < cell_size; ++i) {
            pixels[((top + i) * columns * cell_size + left + cell_size - 1) * 4] = 180;
            pixels[((top + cell_size - 1) * columns * cell_size + left + i) * 4] = 180;
        }
    }

    uint32_t height;
    std::vector<uint8_t> pixels;
    VectorRenderer renderer;
};

Result<DrawList, ShapeError> draw_list(const PartResources& resources, std::span<const PartNode> parts) {
    for (const PartNode& part : parts) TRY(check_shape_part_tree(part));
    ShapeDrawOutput output;
    // Scales first, then moves the origin to the middle of the cell: x = 10 lands at 19 + 100 =
    // 119.
    const Affine placed = Affine::translate({cell_size / 2, cell_size / 2}) * Affine::scale(scale, scale);
    TRY(build_shape_geometry(output, TRY(read_shape_tree(resources, parts)), placed));
    return std::move(output.items);
}

}  // namespace

int main(int count, char** arguments) {
    const std::string folder = count > 1 ? arguments[1] : ".";
    const PartResources resources = sheet::resources();
    int number = 0;
    for (const sheet::Section& section : sheet::all_sections()) {
        Sheet sheet(section.cells.size());
        std::printf("%d %s\n", ++number, section.name.c_str());
        for (size_t i = 0; i < section.cells.size(); ++i) {
            const auto list = draw_list(resources, section.cells[i].parts);
            // Rows and columns count from 1, so index 9 is printed as 2.3. A cell with an error
            // stays blank but keeps its place.
            std::printf("  %zu.%zu %s%s\n", i / columns + 1, i % columns + 1, section.cells[i].name.c_str(),
                        list ? "" : (": " + fmt_shape_part_error(list.error())).c_str());
            if (list) sheet.draw(i, *list);
        }
        const auto png = encode_png({columns * cell_size, sheet.height}, sheet.pixels);
        const std::string file = folder + "/shapes-" + std::to_string(number) + ".png";
        // A failed encoding leaves `out` null too, so either failure ends the program with 1 and
        // later sections aren't written.
        std::FILE* out = png ? std::fopen(file.c_str(), "wb") : nullptr;
        if (!out) return 1;
        std::fwrite(png->data(), 1, png->size(), out);
        std::fclose(out);
    }
}
