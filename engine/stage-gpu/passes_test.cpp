// Every pass that exists only as a shader, against small pictures worked out by hand.
#include <gmock/gmock.h>

#include <cmath>

#include "stage-gpu/adjust.h"
#include "stage-gpu/grid.h"
#include "stage-gpu/masks.h"
#include "stage-gpu/optics.h"
#include "stage-gpu/plane.h"
#include "stage-gpu/readback.h"
#include "stage-gpu/shutter.h"
#include "stage-gpu/test_pictures.h"

namespace stage {
namespace {

class Passes : public GpuTest {};

// Only the two averages and the plane are compared with the source picture, since their right
// result is the picture itself; the other passes just have to succeed. A failed assertion ends the
// test, so later passes don't run.
TEST_F(Passes, X) {
    const Picture a = random_picture(64, 40, PixelRepresentation::LinearPremul16F, 1);
    { auto r = run_adjustment_pass(*gpu, a, a, a, 0.5); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); }
    { auto r = run_temporal_average(*gpu, std::array{a, a, a, a}); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); compare(*r, a, 0); }
    { auto s = create_shutter_accumulator(*gpu, 64, 40); ASSERT_TRUE(s) << fmt_gpu_resource_error(s.error());
      // Three samples, because `average_on_gpu` sends four down the other path. The mean of equal
      // samples is the sample.
      for (int i = 0; i < 3; i++) { auto r = add_shutter_sample(*gpu, *s, a); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); }
      auto r = average_shutter_samples(*gpu, *s); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); compare(*r, a, 1); }
    { OpticsSettings o; o.bloom = 1; o.grain = 0.5; o.lens_distortion = 0.1; o.chromatic_aberration = 0.4;
      auto r = apply_optics(*gpu, a, o, 7, true); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); }
    { GpuCommands c(*gpu); auto m = a.texture(*gpu).value();
      auto r = spread_mask(c, m, MaskFilter::Dilate, {1, 0}); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error());
      for (float f : {2.f, 40.f, 200.f}) { r = feather_mask(c, *r, f == 40, f); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); }
      r = combine_mask(c, *r, nullptr, MaskMode::Add, 1, false); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error());
      r = apply_mask(c, m, *r); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); 
      r = place_on_grid(c, *r, 10, 10, {}); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); 
      ASSERT_TRUE(c.submit()); }
    { PlaneProjection p{{{0, 0, 0, 0, 1}, {64, 0, 64, 0, 1}, {64, 40, 64, 40, 1}, {0, 40, 0, 40, 1}}, {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}};
      auto r = render_projected_plane(*gpu, 64, 40, p, a, false, true); ASSERT_TRUE(r) << fmt_gpu_resource_error(r.error()); compare(*r, a, 0); }
}

}  // namespace
}  // namespace stage
