/*
 * Draws a list in two stages. First the list becomes steps, which are grouped into batches, and
 * threads turn these into outlines, paints and masks that tell which bands each step touches. Then
 * `draw_plan` fills the pixels from that plan. The plan points into the renderer's State, which
 * the next drawing reuses, so a plan ends with its call and one renderer must not draw twice at
 * the same time.
 */
#include "stage-paint/raster/raster.h"

#include "base/parallel.h"
#include "stage-paint/raster/bands.h"

namespace stage {

using namespace raster;

struct VectorRenderer::State {
    Steps steps;
    std::vector<Batch> batches;
    std::vector<Drawing> drawings;
    ReducedImages images;
    BlurMemory blur;
    Memory memory;
    Pool<Worker> workers;
    int32_t worker_width = 0;

    Result<Plan, PaintError> prepare(const DrawList& list, const GlyphShaper& shape_glyphs,
                                     const PixelRect& wanted, uint32_t largest_side);
};

namespace {

struct Failure {
    uint32_t step;
    PaintError error;
};

// Estimates the work of preparing a step; each point of a filled path counts as one.
struct StepCost {
    // Weights relative to one point of a filled path. A stroked path with 10 points costs 20 · (5
    // + 10) = 300.
    static constexpr size_t stroke = 20, paint = 500;
    const Step& step;

    size_t operator()(const FillItem& item) const { return item.path.points.size(); }
    size_t operator()(const StrokeItem& item) const { return stroke * (5 + item.path.points.size()); }
    size_t operator()(const GlyphRun& run) const {
        return step.glyph ? step.glyph->points.size() * (run.stroke ? stroke : 1) : 0;
    }
    size_t operator()(const std::shared_ptr<const ShapeItem>& item) const {
        return paint + item->path.points.size() * (item->stroke ? stroke : 1);
    }
    size_t operator()(const PushClip& clip) const { return clip.path.points.size(); }
    size_t operator()(const auto&) const { return 0; }
};

void split_into_batches(const std::vector<Step>& steps, std::vector<Batch>& batches) {
    constexpr size_t enough = 2000;
    batches.clear();
    // Starts as if a batch were full, so the first step opens one and `back` is never called on an
    // empty vector.
    size_t cost = enough;
    for (uint32_t i = 0; i < steps.size(); ++i) {
        // The limit on steps keeps each one's bit inside the 64 bits of a mask. The cost is
        // checked before a step is added, so a batch may exceed it: strokes with 5 points cost 210
        // each, and the tenth ends the batch at 2100.
        if (cost >= enough || batches.back().count == Batch::max_steps) {
            batches.push_back({.first = i});
            cost = 0;
        }
        ++batches.back().count;
        cost += 10 + std::visit(StepCost{steps[i]}, *steps[i].item);
    }
}

// Bit i of a band's mask says that step i of the batch may be visible there.
void mark(const Step& step, const Drawing& drawing, uint64_t bit, std::span<uint64_t> masks) {
    // Groups have an empty outline, which would otherwise leave them out of every band.
    if (step.kind != Step::Kind::Draw) {
        for (uint64_t& mask : masks) mask |= bit;
    } else if (const Box& box = drawing.outline.box; !box.empty()) {
        // The bottom row is exclusive: a box that ends at 2 * band_rows reaches band 1, not band
        // 2. Rows must lie inside the region, since they index the masks directly.
        for (int32_t band = box.top / band_rows; band <= (box.bottom - 1) / band_rows; ++band)
            masks[size_t(band)] |= bit;
    }
}

// Returns the first failure.
std::optional<Failure> prepare_batch(Batch& batch, const Steps& steps, std::vector<Drawing>& drawings,
                                     size_t bands, const DrawContext& context) {
    batch.masks = context.supply.make<uint64_t>(bands);
    const std::span masks(batch.masks, bands);
    // `make` leaves integers uninitialised, and the memory may hold masks of an earlier drawing.
    std::ranges::fill(masks, 0);
    for (uint32_t i = 0; i < batch.count; ++i) {
        const uint32_t step = batch.first + i;
        auto drawing = prepare_step(steps.all[step], context);
        if (!drawing) return Failure{step, std::move(drawing).error()};
        // Batches share no steps, so threads write to different elements and need no lock.
        drawings[step] = *drawing;
        mark(steps.all[step], *drawing, uint64_t(1) << i, masks);
    }
    return {};
}

// Places the wanted pixels in a larger region that also holds everything that effects can bring into view.
// Groups of pixels and bands start where the wanted pixels start.
struct Region {
    Box target;
    Point origin;  // where the list has its origin
    int32_t width, height;

    Region(const PixelRect& wanted, int32_t reach) {
        // The larger of the two serves for both, which requires it to be a multiple of the
        // smaller. If it is 16, a reach of 20 gives a margin of 32.
        constexpr int32_t step = std::max(group_pixels, band_rows);
        const int32_t margin = (reach + step - 1) / step * step;
        target = {margin, margin, margin + int32_t(wanted.width), margin + int32_t(wanted.height)};
        // Puts the first wanted pixel at the corner of the target: with x = 100 and a margin of 32
        // the origin is -68, and 100 lands on 32.
        origin = {double(margin) - wanted.x, double(margin) - wanted.y};
        width = target.right + margin;
        height = target.bottom + margin;
    }
};

}  // namespace

// Constructor and destructor are defined here because unique_ptr needs the complete State to
// delete it.
VectorRenderer::VectorRenderer() : state_(std::make_unique<State>()) {}
VectorRenderer::~VectorRenderer() = default;

Result<Plan, PaintError> VectorRenderer::State::prepare(const DrawList& list, const GlyphShaper& shape_glyphs,
                                                        const PixelRect& wanted, uint32_t largest_side) {
    // Takes back the memory of the previous drawing, so nothing may still be using its outlines,
    // masks or paints.
    memory.reset();
    std::optional<PaintError> bad_run = list_steps(list, shape_glyphs, steps);
    const Region region(wanted, steps.reach);
    const size_t bands = size_t((region.height + band_rows - 1) / band_rows);

    split_into_batches(steps.all, batches);
    drawings.resize(steps.all.size());
    std::mutex failure_mutex;
    std::optional<Failure> failure;
    parallel_for(batches.size(), [&](size_t i) {
        // A Supply has no lock of its own, so each batch gets one; only fetching blocks from
        // `memory` is synchronised.
        Supply supply(memory);
        const DrawContext context{region.target, region.origin, largest_side, images, supply};
        auto failed = prepare_batch(batches[i], steps, drawings, bands, context);
        if (!failed) return;
        std::lock_guard lock(failure_mutex);
        // Keeps the failure of the earliest step, so the reported error doesn't depend on which
        // thread finishes first.
        if (!failure || failed->step < failure->step) failure = std::move(failed);
    });
    // Has to wait until all batches have asked for their images, and also runs when the drawing
    // fails.
    images.drop_unused();
    if (failure) return fail(std::move(failure->error));
    if (bad_run) return fail(*std::move(bad_run));

    // Compared before the width is updated. The width only grows: after 800, a region of 1200
    // discards the workers, and a later one of 600 keeps those for 1200.
    if (worker_width < region.width) workers.clear();
    worker_width = std::max(worker_width, region.width);
    Plan plan{steps, drawings.data(), batches, worker_width, region.target, workers, blur, Supply(memory)};
    measure_groups(plan);
    return plan;
}

Result<void, PaintError> VectorRenderer::draw(const DrawList& list, const GlyphShaper& shape_glyphs,
                                              PixelTarget target, uint32_t largest_side) {
    Plan plan = TRY(state_->prepare(list, shape_glyphs, {0, 0, target.width, target.height}, largest_side));
    // A pixel has four bytes, and a Canvas counts its stride in pixels.
    const auto stride = ptrdiff_t(target.row_bytes / 4);
    draw_plan(plan, {reinterpret_cast<uint32_t*>(target.pixels), stride, plan.target});
    return {};
}

Result<void, PaintError> VectorRenderer::draw_part(const DrawList& list, const GlyphShaper& shape_glyphs,
                                                   const PixelRect& wanted, const PixelSource& give_pixels,
                                                   uint32_t largest_side) {
    if (wanted.empty()) return {};
    Plan plan = TRY(state_->prepare(list, shape_glyphs, wanted, largest_side));
    Box box = drawn_box(plan).common(plan.target);
    // If nothing falls into the wanted area, the caller is never asked for pixels.
    if (box.empty()) return {};
    // A canvas must start at a multiple of group_pixels. The mask works because that is a power of
    // two, and it can't pass the target's left edge, which is a multiple itself.
    box.left &= ~(group_pixels - 1);
    // Converts back to the list's coordinates: with wanted.x = 100, a margin of 32 and box.left =
    // 48, the area starts at 116.
    const PixelRect area{wanted.x + box.left - plan.target.left, wanted.y + box.top - plan.target.top,
                         uint32_t(box.width()), uint32_t(box.height())};
    const PixelTarget target = give_pixels(area);
    const auto stride = ptrdiff_t(target.row_bytes / 4);
    plan.clear = true;
    draw_plan(plan, {reinterpret_cast<uint32_t*>(target.pixels), stride, box});
    return {};
}

}  // namespace stage
