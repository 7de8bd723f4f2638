/*
 * Draws the steps of a plan into a canvas, split into bands of rows that run in parallel. Blurred
 * groups come first, each into a canvas of its own, because a blur needs rows from other bands.
 * Then each band takes a worker from the pool and walks through the steps that may be visible in
 * it. Groups that need a layer put it on a stack, and their closing step merges it into the canvas
 * below. Bands write to separate rows, so only the pool needs a lock.
 */
#include "stage-paint/raster/bands.h"

#include "base/parallel.h"
#include "stage-paint/raster/blend.h"

namespace stage::raster {

namespace {

// Rounds to the nearest part: 0 gives 0 and 1 gives `opaque`. The opacity must lie between them.
uint16_t to_part(float opacity) {
    return uint16_t(opacity * opaque + 0.5f);
}

// Extends the box to whole groups of pixels, so that nothing has to stop at the right border.
Box whole_groups(Box box) {
    // Rounds left down and right up to a multiple of group_pixels, which must be a power of two.
    // With groups of 8, columns 5 to 13 would become 0 to 16.
    box.left &= ~(group_pixels - 1);
    box.right = (box.right + group_pixels - 1) & ~(group_pixels - 1);
    return box;
}

// The result shares the pixels and the stride of the canvas, so the box must lie within it.
Canvas part_of(const Canvas& canvas, const Box& box) {
    return {canvas.row(box.top) + (box.left - canvas.box.left), canvas.stride, box};
}

// Finds the steps of one band in order.
class StepFinder {
  public:
    StepFinder(std::span<const Batch> batches, int32_t band, uint32_t first)
        : batches_(batches), band_(band) {
        const auto later = [](uint32_t step, const Batch& batch) { return step < batch.first; };
        // The batch before the first one that starts later is the one that holds `first`. Batches
        // must be in order, and the first of them must not start after `first`. Without batches
        // the index wraps around to the largest number, and from() returns `last` at once.
        batch_ = size_t(std::upper_bound(batches.begin(), batches.end(), first, later) - batches.begin()) - 1;
    }
    // Returns the first step from `step` on that may be visible, or `last` if there is none before it.
    uint32_t from(uint32_t step, uint32_t last) {
        // The search only moves forward, so a caller may not go back to an earlier step.
        for (; batch_ < batches_.size() && step < last; ++batch_) {
            const Batch& batch = batches_[batch_];
            if (step >= batch.first + batch.count) continue;
            const uint32_t begin = std::max(step, batch.first) - batch.first;
            // `begin` is below the batch's count and thus below 64, as the shift requires. In a
            // batch that starts at 64, step 70 shifts by 6. If bit 9 is the next one set, 3 zeros
            // remain below it, and the result is 64 + 6 + 3 = 73.
            const uint64_t mask = batch.masks[band_] >> begin;
            if (mask) return std::min(batch.first + begin + uint32_t(std::countr_zero(mask)), last);
        }
        return last;
    }

  private:
    std::span<const Batch> batches_;
    int32_t band_;
    size_t batch_;
};

// Draws steps into one band of a canvas. Each open group has its own canvas.
struct BandDrawer {
    const Plan& plan;
    Worker& worker;
    std::vector<Canvas> open;  // drawing goes to the last one

    void draw(int32_t band, uint32_t first, uint32_t last) {
        StepFinder finder(plan.batches, band, first);
        for (uint32_t i = finder.from(first, last); i < last; i = finder.from(i, last)) i = draw_step(i);
    }

    // Returns the next step to draw.
    uint32_t draw_step(uint32_t i) {
        const Step& step = plan.steps.all[i];
        // Opening may jump past the whole group. If it adds a layer instead, the closing step must
        // be found in this band too, or later steps would still go to that layer.
        if (step.kind == Step::Kind::Open) return open_group(plan.steps.groups[step.group]);
        if (step.kind == Step::Kind::Close)
            close_group(plan.steps.groups[step.group]);
        else
            fill(plan.drawings[i]);
        return i + 1;
    }

    void fill(const Drawing& drawing) {
        if (drawing.paint)
            fill_paint(drawing.outline, worker.cells, open.back(), *drawing.paint, drawing.opacity);
        else
            fill_color(drawing.outline, worker.cells, open.back(), drawing.color);
    }

    uint32_t open_group(const Group& group) {
        // The steps inside are drawn straight into the canvas below, and close_group() skips the
        // group as well.
        if (group.needless) return group.open + 1;
        const Box box = whole_groups(group.box.common(open.back().box));
        if (box.empty()) return group.close + 1;
        if (group.kind == Group::Kind::Blur) {
            // draw_blurs() has already drawn the contents, so the finished canvas replaces all
            // steps of the group.
            draw_canvas(group.blurred, open.back(), opaque);
            return group.close + 1;
        }
        // The first canvas is the band itself, so layer n of the worker belongs to canvas n + 1.
        // Resizing moves the inner vectors but not their pixels, so canvases that are already open
        // stay valid.
        if (worker.layers.size() < open.size()) worker.layers.resize(open.size());
        std::vector<uint32_t>& pixels = worker.layers[open.size() - 1];
        // Keeps the memory of earlier bands if it is large enough, but clears it, since a layer
        // starts out transparent.
        pixels.assign(size_t(box.width()) * size_t(box.height()), 0);
        open.push_back({pixels.data(), box.width(), box});
        return group.open + 1;
    }

    void close_group(const Group& group) {
        if (group.needless) return;
        // A copy, because pop_back() destroys the entry.
        const Canvas layer = open.back();
        open.pop_back();
        // The layer was widened to whole groups and may stick out of the canvas below, so it is
        // cut again.
        const Canvas below = part_of(open.back(), layer.box.common(open.back().box));
        if (group.kind == Group::Kind::Opacity) draw_canvas(layer, below, to_part(group.opacity));
        if (group.kind == Group::Kind::Blend) blend_canvas(layer, below, group.mode);
        if (group.kind == Group::Kind::Clip) {
            // The layer serves as the paint for the shape of the clip, which is the outline of the
            // opening step. The edge is thus applied once to the finished contents and not to each
            // drawing.
            Paint paint;
            paint.canvas = layer;
            fill_paint(plan.drawings[group.open].outline, worker.cells, below, paint, opaque);
        }
    }
};

// If many things are drawn, each would have to wait for its pixels from memory. Reading all pixels in order
// first is faster.
void fetch_pixels(const Plan& plan, int32_t band, const Canvas& canvas) {
    // One read for every 16 pixels, which are 64 bytes, the usual length of a cache line.
    constexpr int many = 24, line = 64 / sizeof(uint32_t);
    int drawings = 0;
    for (const Batch& batch : plan.batches) drawings += std::popcount(batch.masks[band]);
    if (drawings < many) return;
    for (int32_t y = canvas.box.top; y < canvas.box.bottom; ++y)
        for (int32_t x = 0; x < canvas.box.width(); x += line) {
            const uint32_t pixel = canvas.row(y)[x];
            // The compiler could drop the load if nothing took the value.
            asm volatile("" : : "r"(pixel));  // reads it without using it
        }
}

// Needed early because blurs within blurs make these functions call each other.
void draw_blurs(Plan& plan, uint32_t first, uint32_t last);
void draw_bands(Plan& plan, uint32_t first, uint32_t last, const Canvas& canvas, bool clear);

Canvas make_canvas(const Box& box, Supply& supply) {
    const Box whole = whole_groups(box);
    return {supply.make<uint32_t>(size_t(whole.width()) * size_t(whole.height())), whole.width(), whole};
}

// Blurs can nest as deeply as groups, so memory is freed as soon as possible.
void draw_blur(Plan& plan, Group& group) {
    // Blurs inside must be finished first, since draw_bands() only copies their canvases.
    draw_blurs(plan, group.open + 1, group.close);
    const Canvas content = make_canvas(group.content, plan.supply);
    draw_bands(plan, group.open + 1, group.close, content, true);
    // The contents are drawn, so the canvases of the blurs inside can go. Groups are in the order
    // in which they open, so those inside follow directly. The pointer is cleared because an outer
    // blur visits the same groups again and would otherwise give the memory back twice.
    for (Group* inner = &group + 1; inner < plan.steps.groups.data() + plan.steps.groups.size(); ++inner) {
        if (inner->open > group.close) break;
        if (inner->blurred.pixels) plan.supply.give_large(std::exchange(inner->blurred.pixels, nullptr));
    }
    group.blurred = make_canvas(group.box, plan.supply);
    blur_canvas(content, group.blurred, group.sigma, plan.blur);
    plan.supply.give_large(content.pixels);
}

// Blurs reach across bands, so they are drawn before everything else.
void draw_blurs(Plan& plan, uint32_t first, uint32_t last) {
    std::vector<Group>& groups = plan.steps.groups;
    // Finds the first group that opens in the range, which relies on the groups being sorted by
    // their opening step.
    const auto begin = std::ranges::lower_bound(groups, first, {}, &Group::open);
    for (size_t i = size_t(begin - groups.begin()); i < groups.size() && groups[i].open < last;) {
        Group& group = groups[i++];
        if (group.kind == Group::Kind::Blur && !group.box.empty()) draw_blur(plan, group);
        // Groups inside a blur were handled by draw_blur(), and nothing in an empty group is
        // visible, so both are passed over. For other groups the search goes on inside.
        const bool done = group.kind == Group::Kind::Blur || group.box.empty();
        while (done && i < groups.size() && groups[i].open < group.close) ++i;
    }
}

void clear_canvas(const Canvas& canvas) {
    for (int32_t y = canvas.box.top; y < canvas.box.bottom; ++y)
        std::fill_n(canvas.row(y), canvas.box.width(), 0);
}

void draw_bands(Plan& plan, uint32_t first, uint32_t last, const Canvas& canvas, bool clear) {
    // Bands lie on a fixed grid that starts at row 0 of the region, so that their numbers fit the
    // masks. With bands of 16 rows, a canvas from row 20 to 50 would have bands 1 to 3, with the
    // first and last cut to its rows. The top may not be negative, since the division rounds
    // towards zero.
    const int32_t first_band = canvas.box.top / band_rows,
                  end_band = (canvas.box.bottom + band_rows - 1) / band_rows;
    parallel_for(size_t(end_band - first_band), [&](size_t i) {
        const int32_t band = first_band + int32_t(i), top = band * band_rows;
        std::unique_ptr<Worker> worker = plan.workers.take();
        // A worker from the pool is used as it is, so its cells must fit the width of this plan.
        if (!worker) worker = std::make_unique<Worker>(plan.width);
        Box rows = canvas.box;
        rows.top = std::max(rows.top, top);
        rows.bottom = std::min(rows.bottom, top + band_rows);
        const Canvas part = part_of(canvas, rows);
        // Clearing touches all the pixels anyway, so they are only fetched if they are kept.
        if (clear)
            clear_canvas(part);
        else
            fetch_pixels(plan, band, part);
        BandDrawer{plan, *worker, {part}}.draw(band, first, last);
        plan.workers.give(std::move(worker));
    });
}

}  // namespace

// The groups must be measured by now, because their boxes decide the sizes of layers and blurs.
// `plan.clear` applies to the target alone, while the canvases for blurred contents are cleared in
// any case.
void draw_plan(Plan& plan, const Canvas& target) {
    const uint32_t last = uint32_t(plan.steps.all.size());
    draw_blurs(plan, 0, last);
    draw_bands(plan, 0, last, target, plan.clear);
}

}  // namespace stage::raster
