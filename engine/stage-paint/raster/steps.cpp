/*
 * Flattens a draw list by visiting its items in order and appending a step for each fill, stroke,
 * shape and glyph outline. A group becomes an Open and a Close step that share one index into
 * `groups`, and a stack of the open groups tells each Close what to restore. Colour glyphs have
 * draw lists of their own, which pass through the same visitor while `space_` is set. Steps point
 * to the items, to `spaces` and to `runs`, so the list has to outlive them, and both containers
 * are deques because those don't move their elements as they grow.
 */
#include "stage-paint/raster/steps.h"

#include "stage-paint/raster/blur.h"

namespace stage::raster {

namespace {

class Lister {
  public:
    Lister(const DrawList& list, const GlyphShaper& shape_glyphs, Steps& steps)
        : list_(list), shape_glyphs_(shape_glyphs), steps_(steps) {}

    void add_list(const DrawList& items) {
        for (const DrawItem& item : items) {
            item_ = &item;
            std::visit(*this, item);
            // Groups that are open when an error ends the list keep `close` at 0.
            if (error) return;
        }
    }

    void operator()(const FillItem&) { add(Step::Kind::Draw); }
    void operator()(const StrokeItem&) { add(Step::Kind::Draw); }
    void operator()(const std::shared_ptr<const ShapeItem>&) { add(Step::Kind::Draw); }
    void operator()(const PushOpacity& push) { open({.kind = Group::Kind::Opacity, .opacity = push.alpha}); }
    void operator()(const PushBlend& push) { open({.kind = Group::Kind::Blend, .mode = push.mode}); }
    void operator()(const PushClip&) { open({.kind = Group::Kind::Clip}); }
    void operator()(const PushBlur& push) { open({.kind = Group::Kind::Blur, .sigma = push.sigma}); }
    void operator()(const Pop&) { close(); }

    void operator()(const GlyphRun& run) {
        if (!stage::is_finite(run.transform) || !is_finite(run.color)) {
            error = PaintError{PaintError::BadInput{"유한하지 않은 변형 또는 색"}};
            return;
        }
        // Glyphs are requested by their item, and runs within colour glyphs have none.
        if (space_) return;
        // The index counts from the start of the outer list, so it is only meaningful while
        // `item_` points into that list. The return above ensures this.
        auto shapes = shape_glyphs_(run, size_t(item_ - list_.data()));
        if (!shapes) {
            error = std::move(shapes).error();
            return;
        }
        // Stored before any glyph is added, since the steps keep pointers to the outlines and to
        // `place` in here.
        const RunShapes& kept = steps_.runs.emplace_back(*std::move(shapes));
        // One group around the whole run, so that overlapping glyphs fade together instead of
        // showing through each other.
        if (run.opacity < 1) open({.kind = Group::Kind::Opacity, .opacity = run.opacity});
        for (const RunGlyph& glyph : kept.glyphs) add_glyph(run, glyph, kept);
        if (run.opacity < 1) close();
    }

    std::optional<PaintError> error;

  private:
    Step& add(Step::Kind kind) {
        Step& step = steps_.all.emplace_back();
        step.kind = kind;
        step.item = item_;
        step.space = space_;
        step.reach = reach_;
        return step;
    }

    void open(Group group) {
        const uint32_t index = uint32_t(steps_.groups.size());
        group.open = uint32_t(steps_.all.size());
        group.opacity = std::clamp(group.opacity, 0.0f, 1.0f);
        // Added before the variance changes, so the Open step of a blur still has the reach of its
        // surroundings. The same holds for its Close step, where the variance is restored first.
        add(Step::Kind::Open).group = index;
        open_.push_back({index, variance_});
        // Nested blurs act like one blur with the sum of their variances.
        if (group.kind == Group::Kind::Blur) set_variance(variance_ + double(group.sigma) * group.sigma);
        // It is enough to do this here, since closing a group only brings back an earlier reach.
        steps_.reach = std::max(steps_.reach, reach_);
        steps_.groups.push_back(group);
    }
    void set_variance(double variance) {
        variance_ = variance;
        reach_ = variance > 0 ? blur_reach(float(std::sqrt(variance))) : 0;
    }
    void close() {
        // Expects an open group, so each Pop in a list needs a push before it.
        const auto [index, variance] = open_.back();
        open_.pop_back();
        set_variance(variance);
        steps_.groups[index].close = uint32_t(steps_.all.size());
        add(Step::Kind::Close).group = index;
    }

    void add_glyph(const GlyphRun& run, const RunGlyph& glyph, const RunShapes& shapes) {
        if (!glyph.shape->colors.empty()) {
            // The nested list changes `item_`, but the run's remaining glyphs and its Close step
            // need the run itself again. `space_` can simply become null, because runs within
            // colour glyphs are skipped and so never nest.
            const DrawItem* item = item_;
            space_ = &steps_.spaces.emplace_back(run.transform * Affine::translate(glyph.pen) * shapes.place);
            add_list(glyph.shape->colors);
            space_ = nullptr;
            item_ = item;
        } else if (!glyph.shape->outline.empty()) {
            Step& step = add(Step::Kind::Draw);
            step.glyph = &glyph.shape->outline;
            step.glyph_place = &shapes.place;
            step.pen = glyph.pen;
            step.stroked = shapes.stroked;
        }
    }

    const DrawList& list_;
    const GlyphShaper& shape_glyphs_;
    Steps& steps_;
    struct Open {
        uint32_t group;
        double variance;  // of the blurs around it
    };
    std::vector<Open> open_;
    const DrawItem* item_ = nullptr;
    const Affine* space_ = nullptr;
    double variance_ = 0;  // of the open blurs
    int32_t reach_ = 0;
};

}  // namespace

void Steps::clear() {
    all.clear();
    groups.clear();
    spaces.clear();
    runs.clear();
    reach = 0;
}

std::optional<PaintError> list_steps(const DrawList& list, const GlyphShaper& shape_glyphs, Steps& steps) {
    steps.clear();
    Lister lister(list, shape_glyphs, steps);
    lister.add_list(list);
    return std::move(lister.error);
}

}  // namespace stage::raster
