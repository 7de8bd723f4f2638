/*
 * Shifts finished lines sideways and stretches them to fill their room by adding to character
 * boxes, without laying out again. Stretching walks the characters in visual order, since their
 * index order can differ from it in right-to-left text, and then hands the line to the plain move.
 */
#include "stage-text/frame/justify.h"

#include <algorithm>
#include <numeric>

#include "base/text/unicode.h"

namespace stage {

void move_line(TextBlockLayout& block, BlockLine& line, double x) {
    const double by = x - line.x;
    line.x = x;
    if (by == 0) return;
    for (uint32_t i = line.first; i < line.end; ++i) block.placements[i].move(by, 0);
}

std::vector<uint32_t> characters_from_left(const TextBlockLayout& block, const BlockLine& line) {
    std::vector<uint32_t> order(line.end - line.first);
    std::iota(order.begin(), order.end(), line.first);
    std::ranges::stable_sort(order, {}, [&](uint32_t i) { return block.placements[i].box.min.x; });
    return order;
}

void justify_line(const TextComposeContext& context, TextBlockLayout& block, BlockLine& line) {
    const double free = line.room - line.width;
    const auto is_space = [&](uint32_t i) { return is_all_white_space(context.cluster_text(i)); };
    uint32_t end = line.end;
    while (end > line.first && is_space(end - 1)) --end;
    uint32_t spaces = 0;
    for (uint32_t i = line.first; i < end; ++i) spaces += is_space(i);
    // Without room or inner spaces the line is only aligned, to the right edge if it runs right to
    // left.
    if (!(free > 0) || spaces == 0)
        return move_line(block, line, line.left + (line.right_to_left ? free : 0));

    double shift = 0;
    for (uint32_t i : characters_from_left(block, line)) {
        CharPlacement& placement = block.placements[i];
        placement.move(shift, 0);
        // With 10 free and two spaces, each grows by 5, so what follows the second moves by 10.
        // Trailing spaces move but don't grow.
        if (i >= end || !is_space(i)) continue;
        placement.box.max.x += free / spaces;
        shift += free / spaces;
    }
    line.width += free;
    move_line(block, line, line.left);
}

}  // namespace stage
