/*
 * Tests the grouping of draws on a canvas of 100×100. Small cases fix the exact batches, and a
 * large random one checks the rule that overlapping draws must land in rising batches.
 */
#include "stage-gpu/canvas/batches.h"

#include <gmock/gmock.h>

#include <random>

namespace stage {
namespace {

// Keeps only the draw numbers, so these tests don't see `bounds` or `in_place`.
std::vector<std::vector<size_t>> batched(std::vector<CanvasRect> rects) {
    std::vector<std::vector<size_t>> draws;
    for (const CanvasBatch& batch : batch_draws(rects, 100, 100)) draws.push_back(batch.draws);
    return draws;
}

TEST(CanvasBatches, DrawsThatOverlapFollowEachOther) {
    using testing::ElementsAre;
    const CanvasRect a{0, 0, 10, 10}, over_a{5, 5, 10, 10}, beside{20, 0, 5, 5}, over_all{0, 0, 90, 90};
    EXPECT_THAT(batched({}), ElementsAre());
    EXPECT_THAT(batched({a, beside}), ElementsAre(ElementsAre(0, 1)));
    EXPECT_THAT(batched({a, over_a}), ElementsAre(ElementsAre(0), ElementsAre(1)));
    // The third draw overlaps `a` but not `over_a`, so it joins the second batch.
    EXPECT_THAT(batched({a, over_a, {0, 0, 3, 3}}), ElementsAre(ElementsAre(0), ElementsAre(1, 2)));
    // Here `beside` conflicts with neither and moves back into the first batch, ahead of draw 1.
    EXPECT_THAT(batched({a, over_a, beside}), ElementsAre(ElementsAre(0, 2), ElementsAre(1)));
    EXPECT_THAT(batched({a, over_all, beside}), ElementsAre(ElementsAre(0), ElementsAre(1), ElementsAre(2)));
    EXPECT_THAT(batched({a, {10, 0, 5, 5}}), ElementsAre(ElementsAre(0, 1)));  // touching isn't overlapping
}

TEST(CanvasBatches, KeepTheOrderOfManyDraws) {
    // The fixed seed gives the same rectangles in each run.
    std::mt19937 random(1);
    std::vector<CanvasRect> rects;
    // A thousand draws cross the window of 256 several times, so the order is also checked across
    // its borders.
    for (int i = 0; i < 1000; ++i)
        rects.push_back({uint32_t(random() % 90), uint32_t(random() % 90), uint32_t(random() % 9 + 1),
                         uint32_t(random() % 9 + 1)});
    std::vector<size_t> place(rects.size());
    const auto batches = batch_draws(rects, 100, 100);
    for (size_t b = 0; b < batches.size(); ++b)
        for (size_t draw : batches[b].draws) place[draw] = b;
    for (size_t i = 0; i < rects.size(); ++i)
        for (size_t j = i + 1; j < rects.size(); ++j) {
            // Spelled out as separation instead of calling the tested code's own overlap check.
            const CanvasRect &a = rects[i], &b = rects[j];
            const bool apart = a.x + a.width <= b.x || b.x + b.width <= a.x || a.y + a.height <= b.y ||
                               b.y + b.height <= a.y;
            if (!apart) {
                ASSERT_LT(place[i], place[j]);
            }
        }
    // One batch for each draw would keep the order too, so this makes sure that draws are really
    // grouped.
    EXPECT_LT(batches.size(), 300);
}

}  // namespace
}  // namespace stage
