/*
 * Keeps key times, numbers, path points and curve control values below fixed magnitudes, and stops
 * at the first one beyond them. check_channel_keys() runs these limits before the checks of the
 * interps. The control values matter because a cubic Bezier stays within the range of its four
 * values, so bounding them bounds each value in between.
 */
#include "stage-anim/sample/limits.h"

#include <cmath>

#include "base/match.h"

namespace stage {
namespace {

using Done = Result<void, AnimError>;

Done within(std::string_view what, double value, double limit) {
    // A NaN fails this comparison and is refused as well.
    if (std::abs(value) <= limit) return {};
    return refuse(AnimError::OutOfLimit{what, value, limit});
}

// The two inner control values of the curve from p to q.
Done check_control_values(const Interp& interp, double p, double q) {
    auto both = [](double first, double second) -> Done {
        TRY(within("곡선 제어점", first, max_magnitude));
        return within("곡선 제어점", second, max_magnitude);
    };
    // Bezier heights are fractions of the way from p to q. With p = 10, q = 20, y1 = 0.5 and y2 =
    // 2 the control values are 15 and 30. A ValueCurve stores distances from its nearer key
    // instead.
    return match(
        interp,  //
        [&](const interp::Bezier& i) { return both(p + (q - p) * i.y1, q + (q - p) * (i.y2 - 1)); },
        [&](const interp::ValueCurve& i) { return both(p + i.dv1, q + i.dv2); },
        [&](const interp::Smooth&) { return both(p, q); },  //
        [](const auto&) { return Done(); });
}

Done check_path(const PathValue& path) {
    for (const PathPoint& point : path.points) {
        for (Point p : {point.pos, point.handle_in, point.handle_out}) {
            TRY(within("숫자 값", p.x, max_magnitude));
            TRY(within("숫자 값", p.y, max_magnitude));
        }
    }
    return {};
}

}  // namespace

Done check_key_value_limits(std::span<const Key> keys) {
    for (size_t i = 0; i < keys.size(); ++i) {
        const Key& key = keys[i];
        // A key that isn't finite is passed over here, without an error about its magnitude.
        if (!std::isfinite(key.time) || !prop_value_is_finite(key.value)) continue;
        TRY(within("키 시각", key.time, max_key_time));
        if (const double* number = std::get_if<double>(&key.value)) {
            TRY(within("숫자 값", *number, max_magnitude));
            // The last key, or one followed by another type, has no number curve to check.
            const double* next = i + 1 < keys.size() ? std::get_if<double>(&keys[i + 1].value) : nullptr;
            if (next) TRY(check_control_values(key.interp, *number, *next));
        } else if (const PathValue* path = std::get_if<PathValue>(&key.value)) {
            TRY(check_path(*path));
        }
    }
    return {};
}

Done check_channel_keys(std::span<const Key> keys, ValueKind kind) {
    TRY(check_key_value_limits(keys));
    TRY(check_key_interps(keys, kind));
    return {};
}

}  // namespace stage
