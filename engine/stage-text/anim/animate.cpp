/*
 * Turns a composed frame into an animated one, with a transform, opacity, blur and paint for each
 * character. Weights are worked out first, then characters are reshaped, and then places on a path
 * and pivots are taken from the changed block. `Animation` gathers the steps of all animators in
 * one `Motion` per character, flattens it and, for text on a path, adds the path's shift and turn
 * last.
 */
#include "stage-text/anim/animate.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace stage {
namespace {

constexpr double degree = std::numbers::pi / 180;

// A transform in space. Each step is applied after the ones before it.
class Motion {
  public:
    // Adding to the last column is enough, because the fourth row of the matrix is always 0 0 0 1
    // and is not stored.
    void move(double x, double y, double z) {
        rows_[0][3] += x;
        rows_[1][3] += y;
        rows_[2][3] += z;
    }
    // Includes the last column, so earlier moves are scaled as well.
    void scale(double x, double y, double z) {
        for (size_t i = 0; i < 4; ++i) {
            rows_[0][i] *= x;
            rows_[1][i] *= y;
            rows_[2][i] *= z;
        }
    }
    // Turns the first axis towards the second; 0 is x, 1 is y, 2 is z.
    void turn(size_t from, size_t to, double angle) {
        const double c = std::cos(angle), s = std::sin(angle);
        for (size_t i = 0; i < 4; ++i) {
            // Both new rows need both old values, so these are read before either is overwritten.
            const double a = rows_[from][i], b = rows_[to][i];
            rows_[from][i] = c * a - s * b;
            rows_[to][i] = s * a + c * b;
        }
    }
    // Turns the axis onto x, shifts x in proportion to y, and turns back. With an axis of 0 and an
    // angle of 45 degrees, (0, -1) goes to (1, -1).
    void skew(double angle, double axis) {
        turn(0, 1, -axis);
        for (size_t i = 0; i < 4; ++i) rows_[0][i] -= std::tan(angle) * rows_[1][i];
        turn(0, 1, axis);
    }
    // Seen from the front.
    Affine flat() const {
        // Leaves out depth without perspective. The values go column by column: where x goes,
        // where y goes, then the shift.
        return {rows_[0][0], rows_[1][0], rows_[0][1], rows_[1][1], rows_[0][3], rows_[1][3]};
    }

  private:
    double rows_[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
};

class Animation {
  public:
    // Keeps references, so the arguments must outlive the object. `path_strengths_` stays empty
    // for text without a path, so reads of it must check `source.path` first.
    Animation(const TextSource& source, const TextComposeContext& context, const std::vector<PathPlace>& path,
              AnimatedText& text)
        : source_(source), context_(context), path_(path), text_(text), motions_(text.states.size()) {
        if (source.path) path_strengths_.assign(motions_.size(), source.path->strength);
    }

    void run(const std::vector<WeightedAnimator>& animators) {
        const std::vector<Point> pivots = find_pivots(source_, context_, text_.frame.block);
        // Puts the pivot at the origin, around which scaling and turning work; the loop at the end
        // moves it back.
        for (size_t i = 0; i < motions_.size(); ++i) motions_[i].move(-pivots[i].x, -pivots[i].y, 0);
        // Steps add up in the order of the animators, so a later one also scales and turns the
        // moves of an earlier one.
        for (const auto& [animator, characters, weights] : animators)
            for (size_t i = 0; i < characters.size(); ++i) apply(*animator, characters[i], weights[i]);
        for (size_t i = 0; i < motions_.size(); ++i) {
            motions_[i].move(pivots[i].x, pivots[i].y, 0);
            text_.states[i].transform = motions_[i].flat();
            if (source_.path) put_on_path(i);
        }
    }

  private:
    void apply(const TextAnimator& animator, uint32_t i, const Weight& w) {
        transform(animator, motions_[i], w);
        CharAnimState& state = text_.states[i];
        if (animator.opacity) {
            const double o = state.opacity, v = *animator.opacity;
            // With o = 1, v = 0.5 and a weight of 0.5, this gives 0.75, Blend gives 0.625 and
            // Multiply gives 0.25. At a weight of 0, this and Blend keep o, but Multiply gives 0.
            double faded = o * ((v - 1) * w[0] + 1);
            if (animator.opacity_mode == OpacityMode::Blend) faded = o + w[0] * (v * w[0] - o);
            if (animator.opacity_mode == OpacityMode::Multiply) faded = o * v * w[0];
            state.opacity = std::clamp(faded, 0.0, 1.0);
        }
        if (animator.fill || animator.stroke || animator.stroke_width) paint(animator, state, w[0]);
        if (animator.blur)
            state.blur =
                state.blur + Point{animator.blur->x * std::abs(w[0]), animator.blur->y * std::abs(w[1])};
        // Comes after `transform`, so an animator's own scale and rotation do not affect its
        // position.
        if (animator.position) {
            const TextVector& by = *animator.position;
            motions_[i].move(by.x * w[0], by.y * w[1], by.z.value_or(0) * w[2]);
        }
        if (animator.path_strength && source_.path)
            path_strengths_[i] += w[0] * (*animator.path_strength - path_strengths_[i]);
    }

    // The order is fixed: anchor, scale, skew, then the turns around z, y and x. A turn takes the
    // weight of the axis it goes around, so the flat rotation uses `w[2]`.
    void transform(const TextAnimator& animator, Motion& motion, const Weight& w) const {
        const bool in_space = source_.three_dimensional;
        if (const auto& by = animator.anchor)
            motion.move(-by->x * w[0], -by->y * w[1], -by->z.value_or(0) * w[2]);
        if (const auto& by = animator.scale)
            motion.scale((by->x - 1) * w[0] + 1, (by->y - 1) * w[1] + 1,
                         in_space ? (by->z.value_or(1) - 1) * w[2] + 1 : 1);
        // An axis without a skew changes nothing, as the tangent is 0 and the two turns cancel
        // out.
        if (animator.skew || animator.skew_axis)
            motion.skew(animator.skew.value_or(0) * w[0] * degree,
                        animator.skew_axis.value_or(0) * w[1] * degree);
        if (animator.rotation) motion.turn(0, 1, *animator.rotation * w[2] * degree);
        if (in_space && animator.y_rotation) motion.turn(2, 0, *animator.y_rotation * w[1] * degree);
        if (in_space && animator.x_rotation) motion.turn(1, 2, *animator.x_rotation * w[0] * degree);
    }

    void paint(const TextAnimator& animator, CharAnimState& state, double weight) {
        // An index below the number of spans means that the paint is still shared with the span's
        // other characters. The first change makes a copy, and later animators go on changing that
        // copy.
        if (state.paint < source_.spans.size()) {
            text_.paints.push_back(text_.paints[state.paint]);
            state.paint = uint32_t(text_.paints.size() - 1);
        }
        // Taken after the `push_back`, which may move the paints in memory.
        TextPaint& own = text_.paints[state.paint];
        if (animator.fill)
            for (Rgba& color : own.fills) adjust_colour(color, *animator.fill, weight);
        for (TextStroke& stroke : own.strokes) {
            if (animator.stroke) adjust_colour(stroke.color, *animator.stroke, weight);
            stroke.style.width =
                std::max(stroke.style.width + animator.stroke_width.value_or(0) * weight, 0.0);
        }
    }

    void put_on_path(size_t i) {
        const CharPlacement& placement = text_.frame.block.placements[i];
        const PathPlace& place = path_[i];
        const double strength = path_strengths_[i];
        const Point middle{placement.box.centre().x, placement.baseline};
        // Read from the right: the animated character is turned around the middle of its baseline
        // and then shifted. At a strength of 0 it stays where the animators put it.
        text_.states[i].transform = Affine::translate(middle + place.shift * strength) *
                                    Affine::rotate(place.angle * strength) * Affine::translate(-middle) *
                                    text_.states[i].transform;
    }

    const TextSource& source_;
    const TextComposeContext& context_;
    const std::vector<PathPlace>& path_;  // for each character
    AnimatedText& text_;
    std::vector<Motion> motions_;
    std::vector<double> path_strengths_;
};

}  // namespace

Result<AnimatedText, TextError> apply_text_animators(const FontRegistry& fonts, const TextSource& source,
                                                     const TextComposeContext& context, ComposedFrame frame) {
    AnimatedText text;
    text.frame = std::move(frame);
    text.states.resize(context.clusters.size());
    // A span's index is also the index of its paint, because the next line adds the paints in the
    // order of the spans.
    for (size_t i = 0; i < text.states.size(); ++i) text.states[i].paint = context.cluster_spans[i];
    for (const TextSpan& span : source.spans) text.paints.push_back({span.fills, span.strokes});
    if (source.animators.empty() && !source.path) return text;

    const auto animators = weigh_animators(source, context, text.frame.block);
    // Changes the block in place, so paths and pivots must be worked out after it. An error here
    // ends the call.
    TRY(reshape_characters(fonts, source, context, animators, text.frame.block));
    std::vector<PathPlace> path;
    if (source.path) path = TRY(place_on_path(*source.path, text.frame.block));
    Animation(source, context, path, text).run(animators);
    return text;
}

}  // namespace stage
