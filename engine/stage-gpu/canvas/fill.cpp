/*
 * Turns a solid, linear or radial fill into one common form, an origin, an axis and a list of
 * stops, and passes it to the compositor's executor. render_fill checks the canvas size first, has
 * read_description build the parameters, then checks the geometry and the stops. The first check
 * that fails decides the error, and the executor isn't called.
 */
#include "stage-gpu/canvas/fill.h"

#include <cmath>

#include "base/match.h"
#include "base/message.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/check.h"

namespace stage {
namespace {

using Invalid = GpuResourceError::Invalid;

struct Gradient {
    FillPlan::Params params;
    std::vector<FillStop> stops;
};

Result<Gradient, GpuResourceError> read_description(const FillDescription& description) {
    return match(
        description,
        [](const SolidFill& f) -> Result<Gradient, GpuResourceError> {
            // Kind 0 has a single stop. The axis is (1, 0) and not zero, so that the length check
            // in render_fill lets it pass.
            return Gradient{{{0, 0}, {1, 0}, 0, 0, 0, 0}, {{f.color, 0}}};
        },
        [](const LinearFill& f) -> Result<Gradient, GpuResourceError> {
            return Gradient{{{f.x0, f.y0}, {f.x1 - f.x0, f.y1 - f.y0}, 1, 0, 0, 0}, f.stops};
        },
        [](const RadialFill& f) -> Result<Gradient, GpuResourceError> {
            // Negated so that NaN fails too. A negative radius has to be caught here, since the
            // later check sees just its square.
            if (!(f.radius > 0 && std::isfinite(f.radius)))
                return fail(
                    Invalid{fill("방사형 그러데이션 반경은 유한한 양수여야 한다. 입력값은 {}", f.radius)});
            return Gradient{{{f.x, f.y}, {f.radius, 0}, 2, 0, 0, 0}, f.stops};
        });
}

Result<void, GpuResourceError> check_stops(const StageGpu& gpu, std::span<const FillStop> stops) {
    // A Stop takes 32 bytes, so a binding of 128 MiB has room for 4194304 of them.
    const uint64_t limit = gpu.limits.maxStorageBufferBindingSize / sizeof(FillPlan::Stop);
    if (stops.empty() || stops.size() > limit)
        return fail(Invalid{fill("색 지점 수는 1~{}개여야 한다. 입력은 {}개다", limit, stops.size())});
    float previous = 0;
    for (const FillStop& stop : stops) {
        // Equal offsets pass and give a hard edge. NaN fails the comparison.
        if (!(stop.offset >= previous && stop.offset <= 1))
            return fail(
                Invalid{fill("색 지점 위치는 {} 이상 1 이하여야 한다. 입력값은 {}", previous, stop.offset)});
        TRY(check_color(stop.color));
        previous = stop.offset;
    }
    return {};
}

}  // namespace

Result<Picture, GpuResourceError> render_fill(const Compositor& compositor, uint32_t width, uint32_t height,
                                              const FillDescription& description, bool light) {
    TRY(check_canvas_size(*compositor.gpu, width, height));
    Gradient gradient = TRY(read_description(description));
    FillPlan::Params& p = gradient.params;
    // This is the squared length. isnormal refuses zero, NaN and overflow: an axis of 1e20 squares
    // to infinity.
    const float length = p.axis[0] * p.axis[0] + p.axis[1] * p.axis[1];
    if (!std::isfinite(p.origin[0]) || !std::isfinite(p.origin[1]) || !std::isnormal(length))
        return fail(Invalid{fill("그러데이션 기준점 {} 또는 방향 벡터 {}로 거리를 계산할 수 없다",
                                 number_list(p.origin), number_list(p.axis))});
    TRY(check_stops(*compositor.gpu, gradient.stops));
    p.light = light;
    p.gamma = compositor.gamma;

    FillPlan plan{width, height, p, {}};
    for (const FillStop& s : gradient.stops)
        plan.stops.push_back({{s.color.r, s.color.g, s.color.b, s.color.a}, s.offset, {}});
    return compositor.executor->fill(compositor, plan);
}

}  // namespace stage
