#include "stage-engine/render/kept.h"

#include <functional>

#include "stage-gpu/pool.h"
#include "stage-gpu/test_pictures.h"

namespace stage {
namespace {

class Kept : public GpuTest {
  protected:
    static constexpr uint64_t picture_bytes = 64 * 64 * 8;

    // Returns how many layers are drawn in the last of several passes if there is room for `room` drawings.
    // `changes` tells whether a layer looks different each time.
    static int drawn_in_a_pass(int layers, uint64_t room, const std::function<bool(int)>& changes) {
        gpu->pool->max_kept = room * picture_bytes;
        KeptDrawings drawings;
        std::vector<KeptPtr> slots(layers);
        int drawn = 0;
        for (int pass = 0; pass < 8; ++pass) {
            drawings.begin_pass();
            drawn = 0;
            for (int i = 0; i < layers; ++i) {
                if (!changes(i) && drawings.use(slots[i])) continue;
                slots[i] = nullptr;
                slots[i] = drawings.keep(*gpu, {plain_picture({1, 1, 1, 1}, 64, 64)});
                ++drawn;
                EXPECT_TRUE(drawings.use(slots[i]));
                EXPECT_LE(*gpu->pool->kept, gpu->pool->max_kept);
            }
        }
        return drawn;
    }
};

TEST_F(Kept, DrawingsThatDontFitLeaveTheOthersAlone) {
    const auto never = [](int) { return false; };
    EXPECT_EQ(drawn_in_a_pass(40, 40, never), 0);
    EXPECT_LE(drawn_in_a_pass(41, 40, never), 1 + 40 / 8 + 1);
    EXPECT_LE(drawn_in_a_pass(60, 40, never), 20 + 40 / 8 + 1);
    EXPECT_LE(drawn_in_a_pass(60, 40, [](int i) { return i % 3 == 0; }), 20 + 20 + 40 / 8 + 1);
}

// Drawings that a film no longer shows make room for new ones.
TEST_F(Kept, DrawingsOfBeforeGoFirst) {
    gpu->pool->max_kept = 8 * picture_bytes;
    KeptDrawings drawings;
    std::vector<KeptPtr> before, now;
    const auto draw = [&](std::vector<KeptPtr>& layers, int count) {
        drawings.begin_pass();
        for (int i = 0; i < count; ++i)
            layers.push_back(drawings.keep(*gpu, {plain_picture({1, 1, 1, 1}, 64, 64)}));
    };
    draw(before, 6);
    draw(now, 2);
    drawings.begin_pass();
    for (const KeptPtr& layer : now) EXPECT_TRUE(drawings.use(layer));
    draw(now, 4);
    for (const KeptPtr& layer : now) EXPECT_TRUE(drawings.use(layer));
    EXPECT_FALSE(drawings.use(before[0]));
}

}  // namespace
}  // namespace stage
