/*
 * Checks that two runs give equal bytes and that unknown names are refused.
 */
#include "html_movies/particles.h"

#include <gmock/gmock.h>

namespace app {
namespace {

TEST(Particles, EveryKindHasTheSameTrackEachTime) {
    for (const char* kind : {"sim_stars", "sim_rain", "sim_snow", "sim_bubbles"}) {
        const auto track = particle_samples(kind);
        ASSERT_TRUE(track) << track.error();
        // 121 moments * 64 particles * 16 bytes.
        EXPECT_EQ(track->size(), 123904u);
        EXPECT_TRUE(*track == *particle_samples(kind)) << kind;
    }
    // "stars" is the name of a preset, not of a kind.
    for (const char* kind : {"stars", "click"}) {
        EXPECT_EQ(particle_samples(kind).error(), "지원하지 않는 입자 효과입니다.");
    }
}

}  // namespace
}  // namespace app
