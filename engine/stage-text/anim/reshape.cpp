/*
 * Applies the animator properties that change a character's glyphs or the spacing around it. Text
 * and axis changes from all animators are first collected per character, so that later animators
 * build on earlier ones and each changed character is shaped once. The new glyphs then replace the
 * old ones, and any growth in width is passed on together with the letter spacing to spread the
 * lines. Line spacing is applied last, as a plain move of the placements. A missing axis or a
 * failed layout ends the work with an error.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "base/message.h"
#include "base/text/unicode.h"
#include "stage-text/anim/animate.h"
#include "stage-text/check/ranges.h"
#include "stage-text/frame/justify.h"
#include "stage-text/layout/style.h"

namespace stage {
namespace {

bool is_scalar(double c) {
    return c >= 0 && c < 0x110000 && !(c >= 0xD800 && c < 0xE000);
}

// What a character should turn into.
struct Change {
    std::string text;  // empty: the character stays the same
    std::vector<std::pair<FontTag, float>> axes;
    ReplacedAlign align = ReplacedAlign::Left;
    bool needed() const { return !text.empty() || !axes.empty(); }
};

// Without `all`, letters and digits wrap within their own group: 'y' moved by 3 is 24 + 3 = 27,
// which wraps to 1 and gives 'b'. The remainder keeps its sign, so 'a' moved by -1 needs 26 added
// to become 'z'. With `all`, a result that isn't a valid code point leaves the character as it
// was.
char32_t shift_character(char32_t c, double by, bool all) {
    if (all) return is_scalar(double(c) + by) ? char32_t(double(c) + by) : c;
    for (const auto& [first, count] : {std::pair{U'a', 26}, {U'A', 26}, {U'0', 10}}) {
        if (c < first || c >= first + uint32_t(count)) continue;
        const double turned = std::fmod(double(c - first) + by, count);
        return first + char32_t(turned < 0 ? turned + count : turned);
    }
    return c;
}

class Reshaper {
  public:
    Reshaper(const FontRegistry& fonts, const TextSource& source, const TextComposeContext& context,
             TextBlockLayout& block)
        : fonts_(fonts), source_(source), context_(context), block_(block) {}

    // Starts from the text that an earlier animator left, if there is one. A fixed character can't
    // be applied in part, so it takes over once the weight reaches a half in either direction. It
    // comes before the offset, which therefore shifts the replacement. The last animator to get
    // here decides the alignment, even if it leaves the text alone.
    void change_text(const TextAnimator& animator, uint32_t i, double weight) {
        Change& change = changes_[i];
        const std::string before = change.text.empty() ? std::string(context_.cluster_text(i)) : change.text;
        std::string after = before;
        if (animator.char_value && std::abs(weight) >= 0.5) {
            after.clear();
            append_char(after, *animator.char_value);
        }
        size_t at = 0;
        const char32_t c = next_char(after, at);
        // Clusters of several code points, such as a letter with a combining mark, aren't shifted.
        // The offset is scaled before rounding, so 5 at a weight of 0.5 moves by 3.
        if (animator.char_offset && at == after.size()) {
            after.clear();
            append_char(after, shift_character(c, std::round(*animator.char_offset * weight),
                                               animator.offset_all_chars));
        }
        if (after != before) change.text = after;
        change.align = animator.replaced_align;
    }

    Checked change_axes(const TextAnimator& animator, uint32_t i, double weight) {
        Change& change = changes_[i];
        for (const AxisValue& axis : animator.axes) {
            const auto known = std::ranges::find(change.axes, axis.tag, &std::pair<FontTag, float>::first);
            std::optional<double> now;
            if (known != change.axes.end()) {
                now = known->second;
            } else {
                now = axis_value_for_span(fonts_, source_.spans[context_.cluster_spans[i]], axis.tag);
            }
            if (!now) {
                return invalid_text(
                    fill("{}번 글자의 글꼴에 가변 축 '{}'가 없다", i, font_tag_text(axis.tag)));
            }
            // Moves from the current value towards the target: 400 to 700 at a weight of 0.5 gives
            // 550, and a second such animator gives 625. A negative weight moves away from the
            // target.
            const float value = float(*now + weight * (axis.value - *now));
            if (known != change.axes.end()) {
                known->second = value;
            } else {
                change.axes.emplace_back(axis.tag, value);
            }
        }
        return {};
    }

    // Returns how much wider each character became, for those that push the others aside.
    Result<std::vector<double>, TextError> apply() {
        // Characters that aren't replaced keep a 0 here, so the list can be indexed by character.
        std::vector<double> pushed(block_.placements.size());
        for (const auto& [i, change] : changes_)
            if (change.needed() && block_.placements[i].glyphs.count > 0) pushed[i] = TRY(replace(i, change));
        return pushed;
    }

  private:
    // Shapes the character by itself in the style of its span, at the size it has in the block,
    // and points its placement at the result.
    Result<double, TextError> replace(uint32_t i, const Change& change) {
        const uint32_t span = context_.cluster_spans[i];
        const TextSpan& style = source_.spans[span];
        const bool small_caps = context_.span_small_caps[span];
        CharPlacement& placement = block_.placements[i];
        const CaseResult text = apply_text_case(change.text.empty() ? context_.cluster_text(i) : change.text,
                                                style.letter_case, small_caps);
        LayoutStyleRun run = build_layout_style_run(style, *context_.span_faces[span], small_caps,
                                                    text.small_capitals, placement.style.size / style.size)
                                 .run;
        run.variations.insert(run.variations.end(), change.axes.begin(), change.axes.end());
        // The run must cover the text after the case change, which may have a different length.
        run.end = text.text.size();
        TextLayout layout = TRY(layout_text(fonts_, text.text, {&run, 1}, {}, nullptr, false));

        // Cleared before shaping is known to give a run, so that a replacement without one shows
        // nothing and keeps the old box.
        placement.glyphs = {};
        double width = 0;
        for (const LayoutCluster& cluster : layout.clusters) width = std::max(width, cluster.box.max.x);
        // Free space is negative if the replacement is wider: 14 in a box of 10, centred, shifts
        // by -2 and sticks out equally on both sides.
        const double old = placement.box.width(), free = old - width;
        const double share = change.align == ReplacedAlign::Center  ? 0.5
                             : change.align == ReplacedAlign::Right ? 1
                                                                    : 0;
        if (layout.runs.empty()) return 0;
        // The new run goes at the end of the block's list, so the run indices of other characters
        // stay valid. Its glyphs must be counted before the run is moved away.
        placement.glyphs = {uint32_t(block_.runs.size()), 0, uint32_t(layout.runs[0].run.glyphs.size())};
        placement.shift = {placement.box.min.x + share * free,
                           placement.baseline - placement.style.shift - layout.lines[0].baseline};
        block_.runs.push_back(std::move(layout.runs[0]));
        if (change.align != ReplacedAlign::Push) return 0;
        // Only pushing changes the box. The difference is negative for a narrower replacement,
        // which pulls the following characters closer.
        placement.box.max.x = placement.box.min.x + width;
        return width - old;
    }

    const FontRegistry& fonts_;
    const TextSource& source_;
    const TextComposeContext& context_;
    TextBlockLayout& block_;
    std::map<uint32_t, Change> changes_;
};

// `extra` is the space after each character, which is to its left if it is read from right to left.
void spread_line(TextBlockLayout& block, BlockLine& line, const std::vector<double>& extra,
                 const std::vector<double>& pushed) {
    const std::vector<uint32_t> order = characters_from_left(block, line);
    double shift = 0;
    for (uint32_t i : order) {
        CharPlacement& placement = block.placements[i];
        // The last character in reading order gets no space after it, and that is the leftmost one
        // if it is read from right to left. Three characters read from left to right with 2 extra
        // each move by 0, 2 and 4, and the line grows by 4.
        const bool last = i == (placement.right_to_left ? order.front() : order.back());
        const double own = last ? 0 : extra[i];
        if (placement.right_to_left) shift += own;
        placement.move(shift, 0);
        shift += pushed[i] + (placement.right_to_left ? 0 : own);
    }
    // The line moves back by its alignment's share of the growth, so 0 keeps the left edge in
    // place and 1 the right edge.
    line.width += shift;
    move_line(block, line, line.x - shift * line.align);
}

}  // namespace

Result<void, TextError> reshape_characters(const FontRegistry& fonts, const TextSource& source,
                                           const TextComposeContext& context,
                                           const std::vector<WeightedAnimator>& animators,
                                           TextBlockLayout& block) {
    Reshaper reshaper(fonts, source, context, block);
    std::vector<double> extra(block.placements.size());
    bool spreads = false;
    for (const auto& [animator, characters, weights] : animators)
        for (size_t i = 0; i < characters.size(); ++i) {
            if (animator->char_value || animator->char_offset)
                reshaper.change_text(*animator, characters[i], weights[i][0]);
            if (!animator->axes.empty()) TRY(reshaper.change_axes(*animator, characters[i], weights[i][0]));
            if (!animator->letter_spacing) continue;
            extra[characters[i]] += *animator->letter_spacing * weights[i][0];
            spreads = true;
        }
    const std::vector<double> pushed = TRY(reshaper.apply());
    if (spreads || std::ranges::any_of(pushed, [](double by) { return by != 0; }))
        for (BlockLine& line : block.lines) spread_line(block, line, extra, pushed);

    // The distance is multiplied by the line index, so the first line stays and the third moves
    // twice as far as the second.
    for (const auto& [animator, characters, weights] : animators) {
        if (!animator->line_spacing) continue;
        for (size_t i = 0; i < characters.size(); ++i) {
            CharPlacement& placement = block.placements[characters[i]];
            placement.move(animator->line_spacing->x * weights[i][0] * placement.line,
                           animator->line_spacing->y * weights[i][1] * placement.line);
        }
    }
    return {};
}

}  // namespace stage
