#include <algorithm>
#include <cmath>
#include <numbers>

#include "stage-fx/effects/effects.h"
#include "stage-fx/effects/taps.h"
#include "stage-fx/shaders/radial_blur.wgsl.h"

namespace stage {
namespace {

constexpr std::string_view too_large = "방사 흐림 사각형이 너무 크다";

struct Box {
    Point min, max;

    void add(Point p) {
        min = {std::min(min.x, p.x), std::min(min.y, p.y)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y)};
    }
    std::array<Point, 4> corners() const { return {min, Point{max.x, min.y}, max, Point{min.x, max.y}}; }
};

Box box_of(const PixelRect& rect) {
    return {{double(rect.x), double(rect.y)}, {double(rect.right()), double(rect.bottom())}};
}

Result<PixelRect, EffectError> rect_of(const Box& box) {
    // One more texel on each side, since reading between texels needs the neighbours.
    const double x = std::floor(box.min.x - 1), y = std::floor(box.min.y - 1);
    constexpr double limit = 2147483648.0;
    if (!(std::abs(x) < limit && std::abs(y) < limit && box.max.x - x < limit && box.max.y - y < limit))
        return fail(EffectError::Invalid{std::string(too_large)});
    return PixelRect{int32_t(x), int32_t(y), uint32_t(std::ceil(box.max.x + 1) - x),
                     uint32_t(std::ceil(box.max.y + 1) - y)};
}

// The area that the box sweeps while it turns from one angle to another.
Box turned(const Box& box, Point center, double from, double to) {
    Box swept = box;
    for (Point corner : box.corners()) {
        const Point d = corner - center;
        const double radius = length(d), start = std::atan2(d.y, d.x);
        const auto add = [&](double angle) {
            swept.add(center + Point{std::cos(angle), std::sin(angle)} * radius);
        };
        add(start + from);
        add(start + to);
        constexpr double quarter = std::numbers::pi / 2;  // where an arc reaches farthest
        for (double q = std::ceil((start + from) / quarter); q * quarter < start + to; ++q) add(q * quarter);
    }
    return swept;
}

// The area that the box sweeps while it grows or shrinks to this scale.
Box scaled(const Box& box, Point center, double to) {
    Box swept = box;
    for (Point corner : box.corners()) swept.add(center + (corner - center) * to);
    return swept;
}

// Averages the picture turned by -amount to amount radians, or scaled by 1 down to amount.
struct Blur {
    bool zoom;
    Point center;
    double amount;

    // How far the picture spreads. Texels move in the opposite direction, since each reads from where the map
    // leads.
    Box spread(const Box& box) const {
        return zoom ? scaled(box, center, 1 / amount) : turned(box, center, -amount, amount);
    }
};

Blur read_blur(const EffectParams& params, const EffectContext& context) {
    const bool zoom = params.text("type") == "zoom";
    const double amount = params.number("amount");
    return {.zoom = zoom,
            .center = Point{params.number("center_x"), params.number("center_y")} * context.scale,
            .amount = zoom ? 1 / (1 + amount / 100) : amount * radians_per_degree / 2};
}

// Enough samples to be about a texel apart where the picture moves most.
TapChain chain_of(const Blur& blur, const Box& input) {
    double furthest = 0;
    for (const Box& box : {input, blur.spread(input)})
        for (Point corner : box.corners()) furthest = std::max(furthest, distance(corner, blur.center));
    return chain_taps(std::ceil((blur.zoom ? 1 - blur.amount : 2 * blur.amount) * furthest) + 1);
}

// The angle or scale of one tap. All passes together give evenly spaced samples.
double tap_value(const Blur& blur, const TapChain& chain, int pass, int tap) {
    const double part = std::pow(chain.taps, pass) * tap / (chain.samples() - 1);
    if (blur.zoom) return std::pow(blur.amount, part);
    return 2 * blur.amount * part - (pass == 0 ? blur.amount : 0);
}

std::vector<float> pass_taps(const Blur& blur, const TapChain& chain, int pass) {
    std::vector<float> weights;
    for (int tap = 0; tap < chain.taps; ++tap) {
        const double value = tap_value(blur, chain, pass, tap);
        const double c = blur.zoom ? value : std::cos(value), s = blur.zoom ? 0 : std::sin(value);
        weights.insert(weights.end(), {float(c), float(-s), float(s), float(c), 1 / float(chain.taps)});
    }
    return weights;
}

// The area that a pass reads to draw the target.
Box pass_reads(const Blur& blur, const TapChain& chain, int pass, const Box& target) {
    const double first = tap_value(blur, chain, pass, 0), last = tap_value(blur, chain, pass, chain.taps - 1);
    return blur.zoom ? scaled(target, blur.center, last) : turned(target, blur.center, first, last);
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    if (!(params.number("amount") > 0)) return EffectPlan{.output = input, .pass_through = true};
    return EffectPlan{.output = TRY(rect_of(read_blur(params, context).spread(box_of(input))))};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const Blur blur = read_blur(params, run.context);
    const TapChain chain = chain_of(blur, box_of(input.rect));
    const PixelRect all = TRY(rect_of(blur.spread(box_of(input.rect))));

    std::vector<PixelRect> rects(chain.passes, plan.output);
    for (int i = chain.passes - 1; i > 0; --i) {
        const PixelRect reads = TRY(rect_of(pass_reads(blur, chain, i, box_of(rects[i]))));
        rects[i - 1] = cut_to_reach(reads, 0, 0, all);
    }
    PassImage image = input;
    const AffineParams block = {{float(blur.center.x), float(blur.center.y)}, uint32_t(chain.taps)};
    for (int i = 0; i < chain.passes; ++i)
        image = TRY(record_effect_pass(run, rects[i],
                                       {.shader = "radial_blur",
                                        .source = shaders::radial_blur,
                                        .entry = "affine",
                                        .inputs = {image},
                                        .params = pack(block),
                                        .weights = pass_taps(blur, chain, i),
                                        .loop = &PassLoops::affine}));
    return image;
}

}  // namespace

const BuiltinEffect radial_blur_effect = {"radial_blur", plan, record};

}  // namespace stage
