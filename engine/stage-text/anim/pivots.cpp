/*
 * Computes one pivot point for each character of a laid-out text. The anchor group decides which
 * characters are measured together: one alone by its layout box, or a word, a line or the whole
 * text by visible ink. The group's box gives them a common x, while y starts from a baseline and
 * is offset by each character's own size.
 */
#include <algorithm>

#include "base/text/unicode.h"
#include "stage-paint/glyphs.h"
#include "stage-text/anim/animate.h"

namespace stage {
namespace {

// Measures where the glyphs of characters are visible, which can be less or more than the space they take up.
class InkMeasure {
  public:
    explicit InkMeasure(const TextBlockLayout& block) : block_(block), readers_(block.runs.size()) {}

    // Takes a range of characters from left to right.
    Box operator()(uint32_t first, uint32_t end) {
        // Both boxes are collected in one pass, since a group without ink, such as a lone space,
        // still needs a box.
        Box ink, places;
        for (uint32_t i = first; i < end; ++i) {
            const CharPlacement& placement = block_.placements[i];
            const auto& [run, glyph, count] = placement.glyphs;
            places.add(placement.box);
            for (uint32_t g = glyph; g < glyph + count; ++g) add_glyph(run, g, placement.shift, ink);
        }
        return ink.empty() ? places : ink;
    }

  private:
    void add_glyph(uint32_t index, uint32_t at, Point shift, Box& ink) {
        const GlyphRun& run = block_.runs[index].run;
        auto& reader = readers_[index];
        // A run's font is opened when its first glyph is measured and then kept. If opening fails,
        // the glyph adds no ink.
        if (!reader) {
            auto opened = GlyphReader::open(*run.font.bytes, run.font.index);
            if (!opened) return;
            reader = std::make_unique<GlyphReader>(std::move(*opened));
            reader->set_coords(run.coords);
        }
        const DrawGlyph& glyph = run.glyphs[at];
        const auto outline = reader->outline(glyph.id);
        if (!outline || outline->empty()) return;
        const Box box = bounding_box(*outline);
        const Point pen = Point{glyph.x, glyph.y} + shift;
        ink.add(Box{box.min * run.size + pen, box.max * run.size + pen});
    }

    const TextBlockLayout& block_;
    std::vector<std::unique_ptr<GlyphReader>> readers_;  // one for each run
};

}  // namespace

std::vector<Point> find_pivots(const TextSource& source, const TextComposeContext& context,
                               const TextBlockLayout& block) {
    const uint32_t count = uint32_t(block.placements.size());
    std::vector<Point> pivots(count);
    // An anchor x of 0 is the middle of the group and 0.5 its right edge. Characters of different
    // sizes get different y unless the anchor's y is 0.
    const auto set = [&](uint32_t first, uint32_t end, const Box& group, double y) {
        const double x = group.centre().x + source.anchor.x * group.width();
        for (uint32_t i = first; i < end; ++i)
            pivots[i] = {x, y + source.anchor.y * block.placements[i].style.size};
    };
    if (source.anchor_group == TextAnchor::Character) {
        for (uint32_t i = 0; i < count; ++i)
            set(i, i + 1, block.placements[i].box, block.placements[i].baseline);
        return pivots;
    }
    InkMeasure ink(block);
    if (source.anchor_group == TextAnchor::Text) {
        set(0, count, ink(0, count), (block.lines.front().baseline + block.lines.back().baseline) / 2);
        return pivots;
    }
    const auto is_space = [&](uint32_t i) { return is_all_white_space(context.cluster_text(i)); };
    for (const BlockLine& line : block.lines)
        for (uint32_t first = line.first, end; first < line.end; first = end) {
            // Without word grouping the whole line is one group. With it, each space is a group of
            // its own, so "ab c" gives "ab", " " and "c".
            end = line.end;
            if (source.anchor_group == TextAnchor::Word) {
                end = first + 1;
                while (end < line.end && !is_space(end - 1) && !is_space(end)) ++end;
            }
            set(first, end, ink(first, end), line.baseline);
        }
    return pivots;
}

}  // namespace stage
