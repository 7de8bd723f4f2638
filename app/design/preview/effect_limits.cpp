/*
 * Refuses effects and planes whose numbers are out of range, and works out how much of the canvas
 * the others can touch. For an effect, check_effect_scope adds up how far its parts reach; for a
 * plane, project_plane sends the corners of its rectangle through a 3 by 3 matrix and returns the
 * box around them. The tests are written so that NaN fails them, since it compares false with any
 * limit.
 */
#include <algorithm>

#include "design/preview/effects.h"

namespace app::preview {

using namespace stage;

namespace {

bool is_length(double v) {
    return v >= 0 && v <= max_effect_length;
}
bool is_near(double v) {
    return std::abs(v) <= max_effect_length;
}
bool is_place(Point p) {
    return std::abs(p.x) <= max_number && std::abs(p.y) <= max_number;
}

bool is_good(const Ramp& ramp) {
    return is_length(ramp.radius) && is_place(ramp.start) && is_place(ramp.end);
}
bool is_good(const Shadow& shadow) {
    const Rgba& c = shadow.color;
    return std::ranges::all_of(std::array{c.r, c.g, c.b, c.a}, [](float v) { return v >= 0 && v <= 1; }) &&
           is_length(shadow.radius) && is_near(shadow.spread) && is_near(shadow.offset.x) &&
           is_near(shadow.offset.y);
}

template <class Visit>
void each_shadow(const Effect& effect, const Visit& visit) {
    if (effect.shadow) visit(*effect.shadow);
    std::ranges::for_each(effect.additional, visit);
    std::ranges::for_each(effect.inner, visit);
}

}  // namespace

// A drop shadow with a blend mode mixes with what lies below, so it counts like a backdrop. Inner
// shadows aren't looked at, even if they have a mode.
bool reads_backdrop(const Effect& effect) {
    return effect.backdrop || (effect.shadow && effect.shadow->blend) ||
           std::ranges::any_of(effect.additional,
                               [](const Shadow& shadow) { return shadow.blend.has_value(); });
}

Drawn<double> check_effect_scope(const Effect& effect) {
    double margin = effect.blur;
    if (!(effect.opacity >= 0 && effect.opacity <= 1) || !is_length(effect.blur) || effect.id.size() > 256)
        return refuse("효과 범위 오류");
    const double gain = effect.gain.value_or(1);
    // The effect's first shadow isn't part of this count. A missing gain counts as 1, the smallest
    // allowed.
    if (effect.additional.size() + effect.inner.size() > max_shadows || !(gain >= 1 && gain <= 1000))
        return refuse("그림자 한도 초과");
    if (effect.noise.size() > max_shadows || (effect.grid && !is_within(*effect.grid, max_number)))
        return refuse("입자 효과 한도 초과");
    if (effect.texture) {
        if (!is_length(effect.texture->radius)) return refuse("텍스처 반경 오류");
        margin += effect.texture->radius;
    }
    for (const auto& ramp : {effect.ramp, effect.backdrop ? effect.backdrop->ramp : std::nullopt}) {
        if (ramp && !is_good(*ramp)) return refuse("점진 흐림 범위 오류");
        // A ramp replaces the blur's reach if it is larger, instead of adding to it.
        if (ramp) margin = std::max(margin, ramp->radius);
    }
    if (effect.backdrop) {
        const Backdrop& backdrop = *effect.backdrop;
        if (!is_length(backdrop.radius) || !is_place(backdrop.rect.min) || !is_place(backdrop.rect.max))
            return refuse("배경 흐림 범위 오류");
        margin += backdrop.radius;
    }
    // The visitor can't return from this function, so it records a failure here, and the margin is
    // thrown away afterwards.
    bool good = true;
    each_shadow(effect, [&](const Shadow& shadow) {
        good &= is_good(shadow);
        // With blur 5, a ramp radius of 12 and a shadow of radius 14, spread -2 and offset 3, 4,
        // the margin is 12 + 14 + 2 + 5 = 33, and 35 is returned.
        margin += shadow.radius + std::abs(shadow.spread) + length(shadow.offset);
    });
    if (!good) return refuse("그림자 범위 오류");
    return margin + 2;
}

Drawn<Box> project_plane(const Plane& plane) {
    const auto is_number = [](double v) { return std::abs(v) <= max_number; };
    const Box& rect = plane.rect;
    if (plane.id.size() > 256 || !std::ranges::all_of(plane.matrix, is_number) || !is_place(rect.min) ||
        !is_place(rect.max) || !(rect.min.x < rect.max.x && rect.min.y < rect.max.y))
        return refuse("3D 투영 범위 오류");
    const auto& m = plane.matrix;
    Box shown;
    // If m[6] is 0.01 and the rest is the identity, the corner 100, 100 has w = 2 and lands on 50,
    // 50, while 0, 100 stays where it is.
    for (const Point p : {rect.min, Point{rect.max.x, rect.min.y}, Point{rect.min.x, rect.max.y}, rect.max}) {
        const double w = m[6] * p.x + m[7] * p.y + m[8];
        // A corner with w at or below 0 has no place on the screen. As w is linear, four good
        // corners make the whole rectangle good, and the box around them holds all of it.
        if (!(w > 1e-9)) return refuse("3D 카메라 경계 오류");
        const Point at = {(m[0] * p.x + m[1] * p.y + m[2]) / w, (m[3] * p.x + m[4] * p.y + m[5]) / w};
        if (!is_place(at)) return refuse("3D 화면 좌표 한도");
        shown.add(at);
    }
    return shown;
}

}  // namespace app::preview
