/*
 * Draws the part of a canvas that lies behind a region of a layer, on the layer's own grid. The
 * request is checked first, then a single pass is recorded and drawn at once. The transform leads
 * from the layer to the canvas, so each texel of the region looks up its place there.
 */
#include "stage-fx/shared/backdrop.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-fx/shared/blur.h"
#include "stage-gpu/check.h"

namespace stage {
namespace {

// The test for finite numbers is needed besides the determinant, because NaN != 0 is true. A
// determinant of 0, as from scale(2, 0), would flatten the layer to a line.
bool is_usable(const PixelRect& region, const Affine& m, uint32_t max_side) {
    return !region.empty() && std::max(region.width, region.height) <= max_side && is_finite(m) &&
           m.determinant() != 0;
}

// A layer that is only moved by whole pixels needs no interpolation.
bool is_whole_step(const Affine& m) {
    return m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1 && m.e == std::round(m.e) && m.f == std::round(m.f);
}

}  // namespace

Result<EffectTexture, EffectError> capture_backdrop(EffectRuntime& runtime, const Picture& canvas,
                                                    const PixelRect& region, const Affine& m) {
    const uint32_t max_side = runtime.gpu->limits.maxTextureDimension2D;
    if (auto size = check_canvas_size(*runtime.gpu, canvas.width(), canvas.height()); !size)
        return fail(EffectError::Invalid{fmt_gpu_resource_error(size.error())});
    if (!is_usable(region, m, max_side))
        return fail(EffectError::Invalid{
            fill("뒤 그림 요청의 좌표 범위나 변환이 잘못됐다. 원점 {}, 크기 {}, 변환 {}",
                 fill("[{}, {}]", region.x, region.y), fill("[{}, {}]", region.width, region.height),
                 number_list({m.a, m.b, m.c, m.d, m.e, m.f}))});

    const EffectTexture given[] = {{canvas, 0, 0}};
    PassContext run{.context = {}, .node = {}, .max_side = max_side};
    OpsParams params{.a = {float(m.a), float(m.b), float(m.c), float(m.d)}, .b = {float(m.e), float(m.f)}};
    // For whole steps the offset moves to the last two numbers: translate(3, 2) gives b = {0, 0,
    // 3, 2}.
    if (is_whole_step(m)) {
        params.flag = 1;
        params.b = {0, 0, float(m.e), float(m.f)};
    }
    // The 0 refers to `given[0]`, the canvas.
    const PassImage seen = TRY(
        record_ops_pass(run, region, "to_layer", {{0, given[0].rect()}}, params, {}, &PassLoops::to_layer));
    return draw_passes(runtime, run, given, seen);
}

}  // namespace stage
