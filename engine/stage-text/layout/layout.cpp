/*
 * Checks a layout request, has the text shaped and broken into lines, and refuses a result that
 * isn't finite. The single-style functions pack their request into one style run over the whole
 * text and go through layout_text too, so the same checks hold for them. Only the ranged variant
 * asks for glyphs per character, and then cuts the result into one run for each. The first check
 * that fails ends the call with its error.
 */
#include "stage-text/layout/layout.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-text/layout/glyph_runs.h"
#include "stage-text/layout/lines.h"
#include "stage-text/layout/style.h"

namespace stage {
namespace {

constexpr float max_wrap_width = 1000000;

// No width means no wrapping and passes. NaN fails both comparisons, so it is refused just like 0.
Result<void, TextError> check_wrap_width(std::optional<float> width) {
    if (!width || (*width > 0 && *width <= max_wrap_width)) return {};
    return fail(
        TextError{TextError::Kind::Invalid, fill("줄바꿈 폭은 0보다 크고 {} 이하여야 한다", max_wrap_width)});
}

// Each run must start where the one before it ended, so gaps, overlaps and a wrong order all fail.
// Empty runs are allowed, and empty text needs one: {0, 0} passes, but no runs at all don't.
bool covers(std::span<const LayoutStyleRun> runs, std::string_view text) {
    size_t end = 0;
    for (const LayoutStyleRun& run : runs) {
        // UTF-8 continuation bytes look like 10xxxxxx. An empty run at the end of the text has no
        // byte to look at, hence the size check first.
        const bool inside_character = run.start < text.size() && (text[run.start] & 0xC0) == 0x80;
        if (run.start != end || run.end < run.start || inside_character) return false;
        end = run.end;
    }
    return !runs.empty() && end == text.size();
}

bool is_finite(const TextLayout& layout) {
    return std::isfinite(layout.width) && std::isfinite(layout.height) &&
           std::ranges::all_of(layout.lines, [](const TextLine& line) {
               return std::isfinite(line.x) && std::isfinite(line.x + line.advance);
           });
}

// Gives each character its own glyph run.
void split_runs_per_cluster(TextLayout& layout) {
    // The old runs must stay whole until the loop is done, because several clusters can take their
    // glyphs from the same one.
    std::vector<TextGlyphRun> runs;
    runs.reserve(layout.clusters.size());
    for (LayoutCluster& cluster : layout.clusters) {
        auto& [run, first, count] = cluster.glyphs;
        // A cluster without glyphs gets no run and keeps its old index, so check the count before
        // using the index.
        if (count == 0) continue;
        const TextGlyphRun& from = layout.runs[run];
        runs.push_back({slice_glyph_run(from.run, first, count, {}), from.has_colors});
        run = uint32_t(runs.size() - 1);
        first = 0;
    }
    layout.runs = std::move(runs);
}

Result<TextLayout, TextError> layout_request(const FontRegistry& fonts, std::string_view text,
                                             const TextLayoutRequest& request, bool per_character) {
    const LayoutStyleRun run{.families = request.families,
                             .variations = request.variations,
                             .features = request.features,
                             .line_height_kind = request.line_height_kind,
                             .line_height = request.line_height,
                             .size = request.size,
                             .weight = request.weight,
                             .letter_spacing = request.letter_spacing,
                             .italic = request.italic,
                             .end = text.size()};
    const LayoutOptions options{.wrap_width = request.wrap_width,
                                .slant = {},
                                .allow_right_to_left = request.allow_right_to_left,
                                .direction = request.direction,
                                .align = request.align};
    return layout_text(fonts, text, {&run, 1}, options, nullptr, per_character);
}

}  // namespace

Result<TextLayout, TextError> layout_text(const FontRegistry& fonts, std::string_view text,
                                          std::span<const LayoutStyleRun> runs, const LayoutOptions& options,
                                          const std::vector<TextCluster>* clusters, bool per_character) {
    TRY(check_wrap_width(options.wrap_width));
    if (!covers(runs, text))
        return fail(TextError{TextError::Kind::Layout, "글자 모양 구간이 글을 빈틈없이 덮지 않는다"});
    // Goes run by run: a bad size in the first run is reported before an unknown family in the
    // second.
    for (const LayoutStyleRun& run : runs) {
        TRY(check_layout_style(run));
        TRY(run_font_checks(fonts, run));
    }
    const auto shaped = TRY(shape_text(
        fonts, {text, runs, clusters, options.direction, options.allow_right_to_left, per_character}));
    TextLayout layout = build_lines(*shaped, runs, options);
    // Catches what only shows in the result, such as an infinite indent or a sum that overflows.
    if (!is_finite(layout)) {
        return fail(TextError{TextError::Kind::Invalid,
                              "배치 결과의 좌표가 유한하지 않다(크기, 줄 높이, 자간이 너무 크다)"});
    }
    return layout;
}

Result<TextLayout, TextError> layout_text_ranged(const FontRegistry& fonts, std::string_view text,
                                                 const TextLayoutRequest& request) {
    // Shaping per character has to come first: splitting can't give glyphs to a character that
    // shares those of a ligature.
    TextLayout layout = TRY(layout_request(fonts, text, request, true));
    split_runs_per_cluster(layout);
    return layout;
}

Result<TextLayout, TextError> layout_text_uniform(const FontRegistry& fonts, std::string_view text,
                                                  const TextLayoutRequest& request) {
    return layout_request(fonts, text, request, false);
}

std::string missing_characters(std::string_view text, const TextLayout& layout) {
    std::string missing;
    for (uint32_t i : layout.missing) {
        // The offsets are bytes of the text that was laid out, so `text` must be that same text.
        // Repeated characters are listed repeatedly.
        const LayoutCluster& cluster = layout.clusters[i];
        missing += text.substr(cluster.start, cluster.end - cluster.start);
    }
    return missing;
}

}  // namespace stage
