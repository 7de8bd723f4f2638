// Rows of a canvas, drawn in whole groups of pixels. Included once for each instruction set.
namespace stage::raster::SIMD_SET {

// A row of a canvas. Brushes draw whole groups of pixels:
//   brush.even(pixels, x, count, coverage)   count pixels with the same coverage
//   brush.mixed(pixels, x, coverages)        a vector of pixels, each with its own coverage
// A group that crosses the right border is drawn in a separate place and copied back.
struct Row {
    uint32_t* pixels;  // at x = 0
    int32_t left, right;

    template <class Draw>
    SIMD_INLINE void beside(int32_t x, Draw&& draw) {
        uint32_t rest[group_pixels] = {};
        std::copy(pixels + x, pixels + right, rest);
        draw(rest);
        std::copy_n(rest, right - x, pixels + x);
    }
    template <class Brush>
    SIMD_INLINE void even(int32_t from, int32_t to, uint32_t coverage, Brush& brush) {
        const int32_t whole = right & ~(group_pixels - 1);
        if (coverage == 0) return;
        if (from < std::min(to, whole)) brush.even(pixels + from, from, std::min(to, whole) - from, coverage);
        if (to > whole)
            beside(whole, [&](uint32_t* rest) { brush.even(rest, whole, group_pixels, coverage); });
    }
    // Calls `draw` with the pixels of the group at x, if it is visible.
    template <class Draw>
    SIMD_INLINE void group(int32_t x, Draw&& draw) {
        if (x < left || x >= right) return;
        if (x + group_pixels <= right)
            draw(pixels + x);
        else
            beside(x, draw);
    }
};

inline Row canvas_row(const Canvas& canvas, int32_t y) {
    return {canvas.row(y) - canvas.box.left, canvas.box.left, canvas.box.right};
}

}  // namespace stage::raster::SIMD_SET
