/*
 * Sorts draws into batches in one pass over their scissors. Each draw goes into the earliest batch
 * that comes after the last one it conflicts with, which keeps the order of overlapping draws.
 * Once all are placed, batches with a single large draw are marked for drawing in place.
 */
#include "stage-gpu/canvas/batches.h"

#include <algorithm>

namespace stage {
namespace {

// Comparing each draw with all batches would take quadratic time.
constexpr size_t window_draws = 256;

bool overlap(const CanvasRect& a, const CanvasRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

CanvasRect around(const CanvasRect& a, const CanvasRect& b) {
    uint32_t x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.height, b.y + b.height) - y};
}

}  // namespace

std::vector<CanvasBatch> batch_draws(std::span<const CanvasRect> scissors, uint32_t width, uint32_t height) {
    std::vector<CanvasBatch> batches;
    size_t window = 0;
    for (size_t i = 0; i < scissors.size(); ++i) {
        const CanvasRect& rect = scissors[i];
        // Every 256 draws the earlier batches are closed, so a draw is compared with those of its
        // own window only.
        if (i % window_draws == 0) window = batches.size();
        size_t place = batches.size();
        auto conflicts = [&](const CanvasBatch& batch) {
            // The bounds can include gaps between draws, so they only rule batches out quickly.
            return overlap(batch.bounds, rect) && std::ranges::any_of(batch.draws, [&](size_t draw) {
                       return overlap(scissors[draw], rect);
                   });
        };
        while (place > window && !conflicts(batches[place - 1])) --place;
        if (place == batches.size())
            batches.push_back({rect, {}});
        else
            batches[place].bounds = around(batches[place].bounds, rect);
        batches[place].draws.push_back(i);
    }
    for (CanvasBatch& batch : batches) {
        const CanvasRect& bounds = batch.bounds;
        // On a canvas of 100×100, a single draw of 80×70 qualifies with 5600 of 10000 pixels, but
        // one of 100×50 doesn't.
        batch.in_place =
            batch.draws.size() == 1 && uint64_t(bounds.width) * bounds.height > uint64_t(width) * height / 2;
    }
    return batches;
}

}  // namespace stage
