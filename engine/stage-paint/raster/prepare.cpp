// Turns steps into outlines and paints.
#include "curve/measure.h"
#include "curve/stroke/dash.h"
#include "curve/stroke/stroker.h"
#include "stage-paint/raster/near.h"
#include "stage-paint/raster/steps.h"

namespace stage::raster {

namespace {

using Prepared = Result<Drawing, PaintError>;

auto bad_input(const char* reason) {
    return fail(PaintError{PaintError::BadInput{reason}});
}

constexpr double large = 65536;  // pixels; most of a stroke this large is out of sight

// Makes the outline and the paint or colour of one step, with one overload for each kind of item.
// It doesn't change after construction; what it allocates comes from the context's supply, which
// belongs to a single thread.
struct Preparer {
    const Step& step;
    const DrawContext& context;
    Affine to_pixels;  // from the step's space
    Box visible;

    Preparer(const Step& s, const DrawContext& c) : step(s), context(c) {
        const Box& target = context.target;
        to_pixels = Affine::translate(context.origin);
        // The step's own space is applied first and the shift to the region's origin last.
        if (step.space) to_pixels = to_pixels * *step.space;
        // An effect can bring pixels from up to `reach` away into the target, so shapes must be
        // complete that far outside it.
        visible = {target.left - step.reach, target.top - step.reach, target.right + step.reach,
                   target.bottom + step.reach};
    }

    Result<Outline, PaintError> filled(const Path& path, const Affine& transform, FillRule rule) const {
        if (const auto outline = outline_path(path, to_pixels * transform, rule, visible, context.supply))
            return *outline;
        return bad_input("유한하지 않은 채우기 경로");
    }

    Outline stroked(const Path& path, const StrokeStyle& style, const Affine& transform) const {
        const Affine all = to_pixels * transform;
        // How far a stroke can extend from its path, in the path's space: to the tip of a miter,
        // or to the corner of a square cap, √2 half widths away. Width 10 gives 20 with a miter
        // limit of 4, but 7.07 with a limit of 1.
        const double reach = style.width / 2 * std::max(style.miter_limit, std::sqrt(2.0));
        const stage::Box box = stroke_box(path, reach, all);
        // Written as a negation so that a box with NaN edges counts as out of sight.
        if (!(box.max.x > visible.left && box.max.y > visible.top && box.min.x < visible.right &&
              box.min.y < visible.bottom))
            return {};
        if (std::max(box.width(), box.height()) < large) return stroke_lines(path, style, all);
        StrokeStyle solid = style;
        // The dashes are cut before far curves become lines, since lines are shorter and would
        // shift the pattern along the visible part. The style used afterwards has no dashes, or
        // they would be cut twice.
        solid.dashes.clear();
        const Path dashed = style.dashes.empty() ? path : dash_path(path, style.dashes, style.dash_offset);
        // `near_part` measures in pixels: a reach of 20 at a scale of 3 becomes 60.
        return stroke_lines(near_part(dashed, all, visible, reach * largest_scale(all)), solid, all);
    }
    Outline stroke_lines(const Path& path, const StrokeStyle& style, const Affine& all) const {
        // Each thread keeps one, so that thousands of strokes allocate nothing.
        static thread_local Polylines lines;
        // Still holds the previous stroke of this thread.
        lines.clear();
        stroke_path(path, style, all, flatten_tolerance, lines);
        return outline_polylines(lines, FillRule::NonZero, visible, context.supply);
    }
    // The box is widened before it is transformed, because the width of a stroke is scaled along
    // with its path. All four corners are needed, as a rotation can make any of them the
    // outermost.
    static stage::Box stroke_box(const Path& path, double reach, const Affine& all) {
        const stage::Box box = control_box(path);
        stage::Box pixels;
        if (box.empty()) return pixels;
        for (const Point corner :
             {box.min + Point{-reach, -reach}, Point{box.max.x + reach, box.min.y - reach},
              Point{box.min.x - reach, box.max.y + reach}, box.max + Point{reach, reach}})
            pixels.add(all * corner);
        return pixels;
    }

    Prepared operator()(const FillItem& item) const {
        if (!stage::is_finite(item.transform) || !is_finite(item.color))
            return bad_input("유한하지 않은 변형 또는 색");
        return Drawing{TRY(filled(item.path, item.transform, item.fill_rule)), premultiply(item.color)};
    }
    Prepared operator()(const StrokeItem& item) const {
        if (!stage::is_finite(item.transform) || !is_finite(item.color))
            return bad_input("유한하지 않은 변형 또는 색");
        return Drawing{stroked(item.path, item.stroke, item.transform), premultiply(item.color)};
    }
    Prepared operator()(const GlyphRun& run) const {
        if (!step.glyph) return Drawing{};  // it is the group of a run that fades
        const Affine transform = run.transform * Affine::translate(step.pen);
        // A step marked as stroked has its glyph filled, even though the run has a stroke.
        if (!run.stroke || step.stroked) {
            const Affine place = transform * *step.glyph_place;
            return Drawing{TRY(filled(*step.glyph, place, FillRule::NonZero)), premultiply(run.color)};
        }
        // A copy, because the step's glyph must stay as it is. Passing glyph_place on as part of
        // the transform would scale the stroke too: at a scale of 0.01, width 2 would shrink to
        // 0.02.
        Path glyph = *step.glyph;  // in the space in which the stroke's width is measured
        glyph.transform(*step.glyph_place);
        return Drawing{stroked(glyph, *run.stroke, transform), premultiply(run.color)};
    }
    Prepared operator()(const std::shared_ptr<const ShapeItem>& item) const {
        const ShapeItem& shape = *item;
        Drawing drawing;
        if (const Rgba* color = std::get_if<Rgba>(&shape.brush)) {
            drawing.color = premultiply(*color);
        } else {
            // Paints get the extended area too, so that an effect finds them complete outside the
            // target.
            const PaintContext paints{visible, context.largest_side, context.images, context.supply};
            drawing.paint = TRY(make_paint(shape, to_pixels * shape.transform, paints));
            // Without a paint there is nothing to fill, so the outline stays empty and its cost is
            // saved.
            if (!drawing.paint) return drawing;
        }
        drawing.outline = shape.stroke ? stroked(shape.path, *shape.stroke, shape.transform)
                                       : TRY(filled(shape.path, shape.transform, shape.fill_rule));
        return drawing;
    }
    Prepared operator()(const PushClip& clip) const {
        if (!clip.inverse) return Drawing{TRY(filled(clip.path, clip.transform, clip.fill_rule))};
        // An inverse clip keeps what is outside its path, so its outline is bounded by the visible
        // area instead of by the path.
        const Affine all = to_pixels * clip.transform;
        if (const auto outline = outline_outside(clip.path, all, clip.fill_rule, visible, context.supply))
            return Drawing{*outline};
        return bad_input("잘못된 클립, 흐림 또는 불투명도");
    }
    // Groups draw nothing themselves, only their members do.
    Prepared operator()(const auto&) const { return Drawing{}; }
};

}  // namespace

Result<Drawing, PaintError> prepare_step(const Step& step, const DrawContext& context) {
    return std::visit(Preparer(step, context), *step.item);
}

}  // namespace stage::raster
