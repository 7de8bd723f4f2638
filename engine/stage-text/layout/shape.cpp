/*
 * Finds the glyphs and advances of a text, or takes them from the registry's cache if the same
 * request was shaped before. On a miss, a Shaper picks the fonts of each style run, divides the
 * text into clusters, groups neighbouring clusters into items and hands each item to HarfBuzz. All
 * results gather in one ShapedText, whose parts refer to each other by index. So the clusters must
 * be complete before items are made, and the items before glyphs are added. Lengths are divided by
 * the font's em, which makes them independent of the size.
 */
#include "stage-text/layout/shape.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <atomic>

#include "base/message.h"
#include "base/text/unicode.h"
#include "stage-text/fonts/registry.h"
#include "stage-text/layout/style.h"

namespace stage {
namespace {

constexpr int max_attempts = 8;
constexpr float tab_spaces = 4;

std::atomic<size_t> shaped_texts = 0;

// --- Choosing fonts

constexpr std::string_view text_selector = "\uFE0E", emoji_selector = "\uFE0F";

bool contains_variation_selector(std::string_view cluster, std::string_view selector) {
    return cluster.find(selector) != cluster.npos;
}

// Returns true for emoji that are shown in colour by default, and for characters that ask for it.
bool wants_colors(std::string_view cluster) {
    // Both selectors take three bytes in UTF-8, and so does the lowest character that is an emoji
    // by default. Shorter clusters, such as ASCII letters, can skip the lookup.
    if (cluster.size() < 3 || contains_variation_selector(cluster, text_selector)) return false;
    size_t at = 0;
    return contains_variation_selector(cluster, emoji_selector) ||
           u_hasBinaryProperty(UChar32(next_char(cluster, at)), UCHAR_EMOJI_PRESENTATION);
}

// Characters that are normally invisible, such as joiners and variation selectors, don't count.
// Otherwise a font would be passed over just because it has no glyph for U+FE0F.
bool has_characters(const ShapingFont& font, std::string_view cluster) {
    for (size_t at = 0; at < cluster.size();) {
        const char32_t c = next_char(cluster, at);
        hb_codepoint_t glyph;
        if (!hb_font_get_nominal_glyph(font.font.get(), c, &glyph) &&
            !u_hasBinaryProperty(UChar32(c), UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
            return false;
    }
    return true;
}

// The shaper can combine letters and accents or take them apart, whichever the font supports.
bool has_composed(const ShapingFont& font, std::string_view cluster) {
    hb_unicode_funcs_t* unicode = hb_unicode_funcs_get_default();
    size_t at = 0;
    hb_codepoint_t c = next_char(cluster, at), glyph, first, second;
    // Folds the cluster into one character from left to right: e and U+0301 become é. A pair
    // without a composed form ends the search, because no single glyph could stand for the
    // cluster.
    while (at < cluster.size())
        if (!hb_unicode_compose(unicode, c, next_char(cluster, at), &c)) return false;
    const auto has = [&](hb_codepoint_t one) {
        return hb_font_get_nominal_glyph(font.font.get(), one, &glyph) != 0;
    };
    // Takes the character apart by one step only. A font without é passes if it has both e and
    // U+0301, but ế needs ê itself and the accent.
    return has(c) || (hb_unicode_decompose(unicode, c, &first, &second) && has(first) && has(second));
}

// The fonts that a style run can use.
struct FontChoice {
    // Both hold the same fonts. In colors_first those with colours come before the rest.
    std::vector<SharedFont> fonts, colors_first;

    // The first pass goes through all fonts before composition is tried, so a later font with the
    // exact characters wins over an earlier one that must combine them. If neither pass finds one,
    // the run's first font is used, even for emoji, and there must be one. The reference points
    // into this object.
    const SharedFont& find(std::string_view cluster) const {
        const auto& order = wants_colors(cluster) ? colors_first : fonts;
        for (const SharedFont& font : order)
            if (has_characters(*font, cluster)) return font;
        for (const SharedFont& font : order)
            if (has_composed(*font, cluster)) return font;
        return fonts.front();
    }
};

FontChoice choose_fonts(const FontRegistry& registry, const LayoutStyleRun& run) {
    FontChoice choice;
    choice.fonts = registry.state().fonts.choose(
        registry.faces(), chosen_families(registry.fallback_families(), run.families), run);
    choice.colors_first = choice.fonts;
    // The partition must be stable, so that the order of families still decides among the colour
    // fonts and among the others.
    std::ranges::stable_partition(choice.colors_first,
                                  [](const SharedFont& font) { return font->has_colors; });
    return choice;
}

// --- Checks

std::unexpected<TextError> refuse(TextError::Kind kind, std::string text) {
    return fail(TextError{kind, std::move(text)});
}

// Must run before join_clusters replaces the clusters: style runs are compared with the characters
// found by the analysis, not with the caller's larger units.
Result<void, TextError> check_boundaries(const ShapeRequest& request, const TextAnalysis& analysis) {
    if (analysis.first_rtl && !request.allow_right_to_left) {
        return refuse(TextError::Kind::Unsupported,
                      fill("{}바이트의 글자는 오른쪽에서 왼쪽으로 놓인다", *analysis.first_rtl));
    }
    const auto& clusters = analysis.clusters;
    for (size_t i = 1; i < request.runs.size(); ++i) {
        const size_t start = request.runs[i].start;
        // Finds the first cluster that begins after the boundary, so the one before it is the only
        // one that could contain it. With clusters 0–1 and 1–4, a run that starts at byte 2 lies
        // inside cluster 1 and is refused, while starts at 1 or 4 pass.
        const auto after = std::ranges::upper_bound(clusters, start, {}, &TextCluster::start);
        if (after == clusters.begin() || after[-1].start == start || after[-1].end <= start) continue;
        return refuse(TextError::Kind::Invalid, fill("{}바이트의 구간 경계가 {}번 글자 안에 있다", start,
                                                     after - clusters.begin() - 1));
    }
    return {};
}

// Adapts the analysis to the caller's clusters, which may combine several of its own.
Result<void, TextError> join_clusters(const ShapeRequest& request, TextAnalysis& analysis) {
    const std::vector<TextCluster>& joined = *request.clusters;
    if (joined == analysis.clusters) return {};
    const auto misfit = [] { return refuse(TextError::Kind::Layout, "배치 단위가 글자 경계와 맞지 않는다"); };
    size_t own = 0, end = 0;
    for (size_t i = 0; i < joined.size(); ++i) {
        // Each cluster must begin where the last one ended and can't be empty, so there are no
        // gaps or overlaps. Together with the check of the final end, they cover the whole text.
        if (joined[i].start != end || joined[i].end <= end) return misfit();
        while (own < analysis.clusters.size() && analysis.clusters[own].start < end) ++own;
        if (own == analysis.clusters.size() || analysis.clusters[own].start != end) return misfit();
        // Overwriting in place works because each joined cluster uses up at least one of the
        // analysis, so own is never less than i. If clusters 0 and 1 are joined, entry 1 is taken
        // from entry 2, and the break between the joined two disappears.
        analysis.breaks[i] = analysis.breaks[own];
        if (!analysis.levels.empty()) analysis.levels[i] = analysis.levels[own];
        end = joined[i].end;
    }
    if (end != request.text.size()) return misfit();
    analysis.clusters = joined;
    return {};
}

// --- Splitting text by font

class Shaper {
  public:
    // Adds one choice for each style run, so both have the same index. The request is only
    // referenced and must outlive the shaper.
    Shaper(const FontRegistry& fonts, const ShapeRequest& request) : request_(request) {
        for (const LayoutStyleRun& run : request.runs) choices_.push_back(choose_fonts(fonts, run));
    }

    Result<ShapedText, TextError> shape() {
        TextAnalysis analysis = analyze_text_clusters(request_.text, request_.direction);
        TRY(check_boundaries(request_, analysis));
        if (request_.clusters) TRY(join_clusters(request_, analysis));
        // Only the clusters are moved out. The breaks and levels of the analysis are still read
        // below.
        out_.text_clusters = std::move(analysis.clusters);
        out_.clusters.resize(out_.text_clusters.size());
        out_.right_to_left = analysis.right_to_left;
        for (const FontChoice& choice : choices_) out_.first_fonts.push_back(choice.fonts.front());
        for (uint32_t i = 0; i < out_.clusters.size(); ++i) {
            out_.clusters[i].line_break = analysis.breaks[i];
            out_.clusters[i].white_space = is_all_white_space(cluster_text(i));
            out_.clusters[i].ends_line = is_line_end(cluster_text(i));
        }
        find_items(analysis.levels);
        out_.glyphs.reserve(out_.clusters.size());
        for (uint32_t i = 0; i < out_.items.size(); ++i) TRY(shape_item(i));
        // Moves the result out, so a Shaper can be used only once.
        return std::move(out_);
    }

  private:
    std::string_view cluster_text(uint32_t i) const {
        const TextCluster& cluster = out_.text_clusters[i];
        return request_.text.substr(cluster.start, cluster.end - cluster.start);
    }

    // Goes through the clusters once and starts a new item where the style, level, font or script
    // changes. scripts_ grows together with the items, so both have the same index.
    void find_items(const std::vector<uint8_t>& levels) {
        uint32_t style = 0;
        hb_script_t script = HB_SCRIPT_COMMON;
        for (uint32_t i = 0; i < out_.clusters.size(); ++i) {
            const std::string_view text = cluster_text(i);
            // A cluster belongs to the run that contains its start. Clusters come in ascending
            // order, so the style only moves forward, and it stops at the last run.
            while (style + 1 < request_.runs.size() &&
                   request_.runs[style].end <= out_.text_clusters[i].start)
                ++style;
            const uint8_t level = levels.empty() ? 0 : levels[i];
            const hb_script_t own = script_of(text);
            // Spaces, digits, punctuation and combining marks have no script of their own and so
            // don't split an item.
            const bool neutral = own == HB_SCRIPT_COMMON || own == HB_SCRIPT_INHERITED;
            const bool same = i > 0 && out_.items.back().style == style && out_.items.back().level == level;
            // White space keeps the font of the word before it, which saves the shaper many short pieces. But
            // an emoji font would make it as wide as an emoji.
            const bool stays = same && out_.clusters[i].white_space && !out_.items.back().font->has_colors;
            const SharedFont& font = stays ? out_.items.back().font : choices_[style].find(text);
            // An item that began with neutral characters takes the first real script that follows.
            // In "(a가" with a single font, the bracket opens an item with the common script, the
            // letter makes it Latin, and the syllable opens a second item in Hangul.
            const bool goes_on = same && out_.items.back().font == font &&
                                 (neutral || own == script || script == HB_SCRIPT_COMMON);
            if (!goes_on) {
                out_.items.push_back({font, i, i, style, level});
                // A neutral cluster that opens an item, for example because the style changes,
                // inherits the script before it.
                scripts_.push_back(script = neutral ? script : own);
            } else if (!neutral) {
                scripts_.back() = script = own;
            }
            out_.items.back().end = i + 1;
            out_.clusters[i].item = uint32_t(out_.items.size() - 1);
        }
    }

    static hb_script_t script_of(std::string_view cluster) {
        size_t at = 0;
        return hb_unicode_script(hb_unicode_funcs_get_default(), next_char(cluster, at));
    }

    // Where a style lies on the axes is up to the font, and a broken font may name places that don't exist.
    static Result<void, TextError> check_coords(const ShapingFont& font) {
        constexpr int most = 1 << 14;  // the end of an axis
        if (std::ranges::all_of(font.coords, [](int coord) { return std::abs(coord) <= most; })) return {};
        return refuse(TextError::Kind::Layout,
                      fill("'{}'의 가변 좌표가 축 수나 범위를 벗어났다", font.family));
    }

    // If each character needs its own glyphs, ligatures are cut and their parts shaped separately. The parts
    // still see their neighbours, so joined letters stay joined.
    Result<void, TextError> shape_item(uint32_t index) {
        const ShapedItem& item = out_.items[index];
        TRY(check_coords(*item.font));
        const size_t first_glyph = out_.glyphs.size();
        // The borders of the pieces, in ascending order. At first the whole item is one piece.
        std::vector<uint32_t> cuts = {item.begin, item.end};
        for (int attempt = 0; attempt < max_attempts; ++attempt) {
            // Drops the glyphs of the last attempt. They are at the end, because items are shaped
            // one after another.
            out_.glyphs.resize(first_glyph);
            // Glyphs are added in visual order, from left to right.
            for (size_t i = 1; i < cuts.size(); ++i) {
                // An odd level runs from right to left, so its last piece comes first. With cuts
                // at 0, 2 and 5, clusters 2–5 are added before 0–2.
                const size_t piece = item.level & 1 ? cuts.size() - i : i;
                TRY(shape_piece(index, cuts[piece - 1], cuts[piece]));
            }
            if (!request_.per_character) return {};
            const size_t known = cuts.size();
            // A cluster that continues has no glyph of its own, so the next attempt starts a piece
            // there. If one glyph covers clusters 0 to 2, the cuts 0 and 3 become 0, 1, 2 and 3.
            // The first cluster of a piece never continues, so no cut is added twice.
            for (uint32_t i = item.begin; i < item.end; ++i)
                if (out_.clusters[i].continues) cuts.push_back(i);
            if (cuts.size() == known) return {};
            std::ranges::sort(cuts);
        }
        return refuse(TextError::Kind::Layout,
                      fill("{}번 다시 배치해도 글자가 두 줄로 잘리거나 글리프를 나눠 가진다", max_attempts));
    }

    void fill_buffer(hb_buffer_t* buffer, uint32_t index, uint32_t begin, uint32_t end) {
        const size_t start = out_.text_clusters[begin].start, stop = out_.text_clusters[end - 1].end;
        hb_buffer_clear_contents(buffer);
        // Passes the whole text but shapes only a part of it, which lets HarfBuzz see the
        // characters around the piece. The offsets it gives to characters count from the start of
        // the whole text.
        hb_buffer_add_utf8(buffer, request_.text.data(), int(request_.text.size()), unsigned(start),
                           int(stop - start));
        hb_buffer_set_direction(buffer, out_.items[index].level & 1 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
        hb_buffer_set_script(buffer, scripts_[index]);
        // At this level cluster numbers stay in order, but marks aren't merged with their base
        // beforehand. This shows which clusters really share a glyph.
        hb_buffer_set_cluster_level(buffer, HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
        unsigned count;
        hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
        // Replaces byte offsets by cluster indexes. Before shaping the characters are still in
        // text order, so one forward pass is enough.
        uint32_t cluster = begin;
        for (unsigned i = 0; i < count; ++i) {
            while (infos[i].cluster >= out_.text_clusters[cluster].end) ++cluster;
            infos[i].cluster = cluster;
            if (infos[i].codepoint == '\t') {
                // The font only sees a space. The text itself still has the tab, by which
                // add_glyph recognizes it and widens the advance.
                infos[i].codepoint = ' ';
            } else if (is_control(infos[i].codepoint)) {
                infos[i].codepoint = 0x200B;  // has no width in any font
            }
        }
    }

    // If a feature occurs twice, HarfBuzz follows the later entry, so the order matters: the run's
    // own features can bring back ligatures that letter spacing turned off, but per_character has
    // the last word.
    std::vector<hb_feature_t> features(const LayoutStyleRun& run) const {
        std::vector<hb_feature_t> all;
        const auto add = [&](FontTag tag, uint32_t value) {
            all.push_back({tag, value, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END});
        };
        // Letters with extra spacing don't form ligatures unless the style itself asks for them.
        if (run.letter_spacing != 0)
            for (FontTag tag : {font_tag("liga"), font_tag("clig")}) add(tag, 0);
        for (const FontFeature& feature : run.features) add(feature.tag, feature.value);
        if (request_.per_character)
            for (FontTag tag :
                 {font_tag("liga"), font_tag("clig"), font_tag("dlig"), font_tag("hlig"), font_tag("calt")})
                add(tag, 0);
        return all;
    }

    Result<void, TextError> shape_piece(uint32_t index, uint32_t begin, uint32_t end) {
        // Each thread reuses its own buffer. fill_buffer clears it, so nothing remains from the
        // previous piece.
        thread_local const ShapingPtr<hb_buffer_t> buffer(hb_buffer_create());
        const ShapingFont& font = *out_.items[index].font;
        fill_buffer(buffer.get(), index, begin, end);
        const auto all = features(request_.runs[out_.items[index].style]);
        hb_shape(font.font.get(), buffer.get(), all.data(), unsigned(all.size()));

        // A cluster may still have its count from an earlier attempt, and add_glyph takes a count
        // of zero as the sign to start afresh.
        for (uint32_t i = begin; i < end; ++i) out_.clusters[i].glyph_count = 0;
        unsigned count;
        const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
        const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer.get(), &count);
        for (unsigned i = 0; i < count; ++i) {
            // An id beyond the font's glyphs fails the whole text, so any id in the result is
            // below the font's glyph count.
            if (infos[i].codepoint >= font.glyph_count) {
                return refuse(TextError::Kind::Layout,
                              fill("'{}'의 글리프 수({})를 넘는 글리프 번호 {}가 나왔다", font.family,
                                   font.glyph_count, infos[i].codepoint));
            }
            add_glyph(infos[i], positions[i], font.em);
        }
        for (uint32_t i = begin; i < end; ++i) finish_cluster(i, i > begin);
        return {};
    }

    void add_glyph(const hb_glyph_info_t& info, const hb_glyph_position_t& position, double em) {
        ShapedCluster& cluster = out_.clusters[info.cluster];
        // Line ends get no glyph. They keep a count of zero, from which finish_cluster gives them
        // no width.
        if (cluster.ends_line) return;
        // Glyphs of a cluster come one after another, so the index of the first and the count are
        // enough to find them all.
        if (cluster.glyph_count++ == 0) {
            cluster.glyph = uint32_t(out_.glyphs.size());
            cluster.advance = 0;
            cluster.missing = false;
        }
        const bool tab = cluster_text(info.cluster) == "\t";
        // With an em of 1000, a space of 250 units gives 0.25, and a tab made from it gives 1.
        const float advance = float(position.x_advance / em) * (tab ? tab_spaces : 1);
        cluster.advance += advance;
        // Glyph 0 is what a font shows for characters it lacks. One such glyph marks the whole
        // cluster.
        cluster.missing |= info.codepoint == 0;
        // HarfBuzz measures y upwards, so the sign is turned.
        out_.glyphs.push_back(
            {info.codepoint, advance, float(position.x_offset / em), float(-position.y_offset / em)});
    }

    void finish_cluster(uint32_t i, bool has_previous) {
        ShapedCluster& cluster = out_.clusters[i];
        if (cluster.glyph_count > 0) {
            cluster.continues = false;
            return;
        }
        cluster.advance = 0;
        // Without a glyph, the cluster is part of the one before it in the piece. The first has
        // none before it, and a line end is empty on purpose.
        cluster.continues = has_previous && !cluster.ends_line;
    }

    const ShapeRequest& request_;
    std::vector<FontChoice> choices_;
    std::vector<hb_script_t> scripts_;  // one for each item
    ShapedText out_;
};

// --- Caching

template <class... T>
void add_bytes(std::string& key, const T&... values) {
    (key.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
}

// The counts come first and each name ends with a zero byte, so neighbouring lists can't be
// mistaken for one another.
void add_style(std::string& key, const LayoutStyleRun& run) {
    add_bytes(key, run.families.size(), run.variations.size(), run.features.size(), run.end);
    for (const std::string& family : run.families) key.append(family).push_back('\0');
    for (const auto& [tag, value] : run.variations) add_bytes(key, tag, value);
    for (const FontFeature& feature : run.features) add_bytes(key, feature.tag, feature.value);
    // Shaping only asks whether there is any letter spacing, so texts with a spacing of 1 and 2
    // share an entry.
    add_bytes(key, run.weight, run.italic, run.letter_spacing != 0);
}

// Contains everything that affects the result and nothing else, in particular not the size.
std::string shape_key(const ShapeRequest& request) {
    // Adding one tells an empty list, which gives 1, from no list at all, which gives 0.
    const size_t clusters = request.clusters ? request.clusters->size() + 1 : 0;
    std::string key;
    key.reserve(request.text.size() + request.runs.size() * 96 + clusters * 4 + 32);
    add_bytes(key, request.runs.size(), clusters, request.direction, request.allow_right_to_left,
              request.per_character);
    for (const LayoutStyleRun& run : request.runs) add_style(key, run);
    if (request.clusters)
        for (const TextCluster& cluster : *request.clusters) add_bytes(key, uint32_t(cluster.end));
    return key.append(request.text);
}

}  // namespace

// The key has the names of families but not the fonts behind them, so an entry holds only while
// the registry's fonts stay the same. Failures return before anything is kept, so a faulty request
// is examined anew each time.
Result<std::shared_ptr<const ShapedText>, TextError> shape_text(const FontRegistry& fonts,
                                                                const ShapeRequest& request) {
    ShapeCache& cache = fonts.state().shapes;
    std::string key = shape_key(request);
    if (auto known = cache.find(key)) return known;
    auto shaped = std::make_shared<const ShapedText>(TRY(Shaper(fonts, request).shape()));
    ++shaped_texts;
    cache.keep(std::move(key), shaped);
    return shaped;
}

size_t shaped_text_count() {
    return shaped_texts;
}

}  // namespace stage
