/*
 * Turns a shape's brush into the small record that the loops over pixels read. The brush type
 * selects an overload of Maker, which builds a transform from a simple space, where the offset is
 * easy to compute, to brush space. Its inverse, a colour table and the kind then go into a Paint
 * taken from the drawing's supply, so a paint lasts no longer than that memory. A null result
 * means there is nothing to paint with, while an error stops the drawing.
 */
#include "stage-paint/raster/paint.h"

#include <cmath>
#include <numbers>

#include "base/message.h"
#include "curve/measure.h"

namespace stage::raster {

namespace {

using Made = Result<const Paint*, PaintError>;

constexpr double max_diamond_pixels = 33'554'432;
constexpr int32_t diamond_colors = 2048;

Affine turn_degrees(double degrees) {
    return Affine::rotate(degrees * std::numbers::pi / 180);
}

// Maps the centres of pixels back to the space that `to_pixels` starts from.
std::optional<Affine> from_pixels(const Affine& to_pixels) {
    // A collapsed transform has no inverse, and a nearly collapsed one can overflow, so both give
    // no result.
    if (to_pixels.determinant() == 0) return {};
    const Affine back = inverse(to_pixels) * Affine::translate({0.5, 0.5});
    return is_finite(back) ? std::optional(back) : std::nullopt;
}

// At least one colour per pixel between the offsets 0 and 1, so that hard edges are in the right place.
int32_t color_count(const Affine& to_pixels, double length) {
    // The count doubles from 256 up to 4096. A gradient 600 pixels long goes 256, 512, 1024 and
    // gets 1024 colours.
    const double pixels = largest_scale(to_pixels) * length;
    int32_t count = 256;
    while (count < 4096 && count < pixels) count *= 2;
    return count;
}

// The largest possible difference between the offsets of neighbouring pixels in a row.
double offset_step(PaintKind kind, const Affine& to_brush, double focus) {
    // One pixel to the right moves this far in brush space. For a radial gradient, |(x, y)| then
    // changes by at most hypot(x, y) and focus·x by x·focus, so the sum is a bound.
    const double x = std::abs(to_brush.a), y = std::abs(to_brush.b);
    if (kind == PaintKind::Linear) return x;
    if (kind == PaintKind::Radial) return std::hypot(x, y) + x * focus;
    if (kind == PaintKind::Diamond) return x + y;
    return 1;  // at the centre of a conic gradient
}

// Maps brush space to pixels, and makes the paint that a brush gives there.
struct Maker {
    const ShapeItem& shape;
    const Affine to_pixels, brush_to_pixels;
    const PaintContext& context;

    Made gradient(PaintKind kind, const std::vector<PaintStop>& stops, const Affine& offsets_to_brush,
                  int32_t colors, float focus = 0) const {
        const auto to_brush = from_pixels(brush_to_pixels * offsets_to_brush);
        if (!to_brush) return nullptr;
        Paint* paint = context.supply.make<Paint>();
        // The pointer is moved past the first margin, so indexes from -color_margin to colors +
        // color_margin - 1 stay inside the allocation.
        uint32_t* table = context.supply.make<uint32_t>(size_t(colors + 2 * color_margin)) + color_margin;
        fill_gradient_table(stops, shape.srgb_interpolation, table, colors);
        paint->kind = kind;
        paint->to_brush = *to_brush;
        paint->pixels = table;
        paint->last = colors - 1;
        paint->color_step = float(offset_step(kind, *to_brush, focus) * (colors - 1));
        paint->focus = focus;
        return paint;
    }

    Made operator()(const Rgba&) const { return nullptr; }

    Made operator()(const LinearBrush& brush) const {
        const Point along = brush.end - brush.start;
        // Maps (0, 0) to the start and (1, 0) to the end, so the inverse gives the offset as x.
        // From 20 to 40, the pixel at 30 has its centre at 30.5 and the offset 10.5 / 20 = 0.525.
        // Equal ends leave no inverse, and nothing is drawn.
        const Affine axis{along.x, along.y, -along.y, along.x, brush.start.x, brush.start.y};
        return gradient(PaintKind::Linear, brush.stops, axis, color_count(brush_to_pixels, length(along)));
    }

    // Let q be the point and d the centre, both seen from the focus and divided by the radius. Then the
    // offset t solves |q - t·d| = t. With d on the x axis and x and y stretched as they are here, the
    // solution is |q| - |d|·x.
    Made operator()(const RadialBrush& brush) const {
        const Point aside = (brush.centre - brush.focus) * (1 / brush.radius);
        // With radius 20 and the focus 10 left of the centre, focus is 0.5 and rest 0.75. A point
        // 19.5 right of the focus has q = 0.975 and x = 0.975 / 0.75 = 1.3, which gives the offset
        // 1.3 - 0.5 · 1.3 = 0.65. A focus on the circle makes rest 0, so there is no inverse and
        // no paint.
        const double focus = length(aside), rest = 1 - focus * focus;
        const Affine turn =
            focus > 0 ? Affine{aside.x / focus, aside.y / focus, -aside.y / focus, aside.x / focus, 0, 0}
                      : Affine{};
        const Affine circle = Affine::translate(brush.focus) * Affine::scale(brush.radius, brush.radius) *
                              turn * Affine::scale(rest, std::sqrt(rest));
        return gradient(PaintKind::Radial, brush.stops, circle, color_count(brush_to_pixels, brush.radius),
                        float(focus));
    }

    Made operator()(const ConicBrush& brush) const {
        return gradient(PaintKind::Conic, brush.stops,
                        Affine::translate(brush.centre) * turn_degrees(brush.angle), 2048);
    }

    Made operator()(const DiamondBrush& brush) const {
        // A shape that is itself flat draws nothing, which is no error. Only after this can a
        // missing inverse below be blamed on the brush.
        if (to_pixels.determinant() == 0) return nullptr;
        const Affine diamond = Affine::translate(brush.centre) * turn_degrees(brush.angle) *
                               Affine::scale(brush.radius, brush.radius);
        if (!from_pixels(brush_to_pixels * diamond))
            return fail(PaintError{PaintError::BadInput{"마름모 붓의 변형을 되돌릴 수 없다"}});
        const Box area = covered_area();
        if (area.empty()) return nullptr;
        // The sides are 64 bits wide so that their product can't overflow. 8192×4096 is exactly
        // the limit and still passes.
        const int64_t width = area.width(), height = area.height();
        if (std::max(width, height) > context.largest_side || double(width * height) > max_diamond_pixels)
            return fail(PaintError{PaintError::Unsupported{
                fill("마름모 그러데이션 범위 {}×{}가 한도를 넘었다", width, height)}});
        return gradient(PaintKind::Diamond, brush.stops, diamond, diamond_colors);
    }

    Made operator()(const ImageBrush& brush) const {
        const double width = brush.width, height = brush.height;
        Affine image_to_pixels = brush_to_pixels;
        if (brush.mode == ImageMode::Fit) {
            const stage::Box box = bounding_box(shape.path);
            // Written as a negation so that NaN is refused too, before it gets into the scale.
            if (!(box.width() > 0 && box.height() > 0))
                return fail(PaintError{PaintError::BadInput{"무늬를 맞출 면적이 없다"}});
            image_to_pixels = image_to_pixels * Affine::translate(box.min) *
                              Affine::scale(box.width() / width, box.height() / height);
        }
        if (std::max(brush.width, brush.height) > context.largest_side)
            return fail(PaintError{PaintError::Unsupported{"이미지 무늬가 장치 크기 한도를 넘었다"}});
        const auto to_image = from_pixels(image_to_pixels);
        if (!to_image) return nullptr;
        return image(brush, *to_image);
    }

    Made image(const ImageBrush& brush, const Affine& to_image) const {
        Paint* paint = context.supply.make<Paint>();
        paint->kind = PaintKind::Image;
        paint->mode = brush.mode;
        // The step along one axis of the image is the length of (a, c) or (b, d), so a turned
        // image is reduced correctly. An image 400 wide on 40 pixels advances by 10; log2 is 3.3,
        // which rounds to 3 halvings.
        const ReducedImages::Reduced reduced =
            context.images.get(brush, halvings(std::hypot(to_image.a, to_image.c)),
                               halvings(std::hypot(to_image.b, to_image.d)));
        paint->pixels = reduced.pixels;
        paint->width = reduced.width;
        paint->height = reduced.height;
        // The transform must lead to the reduced pixels. With 50 of 400 columns left, a step of 10
        // becomes 1.25.
        paint->to_brush =
            Affine::scale(double(reduced.width) / brush.width, double(reduced.height) / brush.height) *
            to_image;
        // Tested on the final transform, so a reduced image can qualify as well.
        if (is_pixel_for_pixel(paint->to_brush)) paint->kind = PaintKind::Texels;
        return paint;
    }

    // How often to halve an image when each pixel advances by `step` pixels of it.
    static int halvings(double step) { return step > 1 ? int(std::lround(std::log2(step))) : 0; }

    // True if the centre of each pixel falls on the centre of an image pixel, which needs no
    // blending. Since `from_pixels` adds half a pixel, a shift by whole pixels leaves a fraction
    // of 0.5.
    static bool is_pixel_for_pixel(const Affine& m) {
        const auto near = [](double a, double b) { return std::abs(a - b) < 1e-6; };
        const auto centred = [](double a) { return std::abs(a - std::floor(a) - 0.5) < 1 / 512.0; };
        return near(m.a, 1) && near(m.b, 0) && near(m.c, 0) && near(m.d, 1) && centred(m.e) && centred(m.f);
    }

    // The visible part of the path's bounding box, which is extended by a pixel on each side.
    Box covered_area() const {
        const stage::Box path = bounding_box(shape.path);
        stage::Box box;
        for (const Point corner : {path.min, {path.max.x, path.min.y}, path.max, {path.min.x, path.max.y}})
            box.add(to_pixels * corner);
        // Converting a double that doesn't fit into int32_t is undefined, so huge shapes are
        // clamped first.
        const auto pixel = [](double at) { return int32_t(std::clamp(at, -1e9, 1e9)); };
        return Box{pixel(std::floor(box.min.x - 1)), pixel(std::floor(box.min.y - 1)),
                   pixel(std::ceil(box.max.x + 1)), pixel(std::ceil(box.max.y + 1))}
            .common(context.visible);
    }
};

}  // namespace

// Alpha is applied before rounding, and channel(1) is alpha itself, so no colour can exceed it.
// Red 1 with alpha 0.5 gives 32640 for both. Values outside 0 to 1 are clamped.
Color premultiply(Rgba color) {
    const auto part = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    const float alpha = part(color.a) * Color::full;
    const auto channel = [&](float value) { return uint16_t(part(value) * alpha + 0.5f); };
    return {channel(color.r), channel(color.g), channel(color.b), channel(1)};
}

Result<const Paint*, PaintError> make_paint(const ShapeItem& shape, const Affine& to_pixels,
                                            const PaintContext& context) {
    return std::visit(Maker{shape, to_pixels, to_pixels * shape.brush_transform, context}, shape.brush);
}

}  // namespace stage::raster
