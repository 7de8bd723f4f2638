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
};

namespace {

struct Failure {
    uint32_t step;
    PaintError error;
};

// About how much work it is to prepare a step: one for each point of a filled path.
struct StepCost {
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
    size_t cost = enough;
    for (uint32_t i = 0; i < steps.size(); ++i) {
        if (cost >= enough || batches.back().count == Batch::most_steps) {
            batches.push_back({.first = i});
            cost = 0;
        }
        ++batches.back().count;
        cost += 10 + std::visit(StepCost{steps[i]}, *steps[i].item);
    }
}

// Bit i of a band's mask: step i of the batch may be seen there.
void mark(const Step& step, const Drawing& drawing, uint64_t bit, std::span<uint64_t> masks) {
    if (step.kind != Step::Kind::Draw) {
        for (uint64_t& mask : masks) mask |= bit;
    } else if (const Box& box = drawing.outline.box; !box.empty()) {
        for (int32_t band = box.top / band_rows; band <= (box.bottom - 1) / band_rows; ++band)
            masks[size_t(band)] |= bit;
    }
}

// Gives the first failure.
std::optional<Failure> prepare_batch(Batch& batch, const Steps& steps, std::vector<Drawing>& drawings,
                                     size_t bands, const DrawContext& context) {
    batch.masks = context.supply.make<uint64_t>(bands);
    const std::span masks(batch.masks, bands);
    std::ranges::fill(masks, 0);
    for (uint32_t i = 0; i < batch.count; ++i) {
        const uint32_t step = batch.first + i;
        auto drawing = prepare_step(steps.all[step], context);
        if (!drawing) return Failure{step, std::move(drawing).error()};
        drawings[step] = *drawing;
        mark(steps.all[step], *drawing, uint64_t(1) << i, masks);
    }
    return {};
}

}  // namespace

VectorRenderer::VectorRenderer() : state_(std::make_unique<State>()) {}
VectorRenderer::~VectorRenderer() = default;

Result<void, PaintError> VectorRenderer::draw(const DrawList& list, const GlyphShaper& shape_glyphs,
                                              PixelTarget target, uint32_t largest_side) {
    State& s = *state_;
    s.memory.reset();
    std::optional<PaintError> bad_run = list_steps(list, shape_glyphs, s.steps);

    // Blurs bring into view what lies beside the target: the region that everything is drawn in is as much
    // larger. Groups of pixels and bands begin where the target does.
    constexpr int32_t step = std::max(group_pixels, band_rows);
    const int32_t margin = (s.steps.reach + step - 1) / step * step;
    const Box box{margin, margin, margin + int32_t(target.width), margin + int32_t(target.height)};
    const int32_t width = box.right + margin, height = box.bottom + margin;
    const size_t bands = size_t((height + band_rows - 1) / band_rows);

    split_into_batches(s.steps.all, s.batches);
    s.drawings.resize(s.steps.all.size());
    std::mutex failure_mutex;
    std::optional<Failure> failure;
    parallel_for(s.batches.size(), [&](size_t i) {
        Supply supply(s.memory);
        const DrawContext context{box, largest_side, s.images, supply};
        auto failed = prepare_batch(s.batches[i], s.steps, s.drawings, bands, context);
        std::lock_guard lock(failure_mutex);
        if (failed && (!failure || failed->step < failure->step)) failure = std::move(failed);
    });
    s.images.drop_unused();
    if (failure) return fail(std::move(failure->error));
    if (bad_run) return fail(*std::move(bad_run));

    if (s.worker_width < width) s.workers.clear();
    s.worker_width = std::max(s.worker_width, width);
    Supply supply(s.memory);
    Plan plan{s.steps, s.drawings.data(), s.batches, s.worker_width, box, s.workers, s.blur, supply};
    measure_groups(plan);
    draw_plan(plan, {reinterpret_cast<uint32_t*>(target.pixels), ptrdiff_t(target.row_bytes / 4), box});
    return {};
}

}  // namespace stage
