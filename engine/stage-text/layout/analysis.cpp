/*
 * Splits a text into clusters and finds the direction of each and the kind of line break before
 * it, using ICU. Directions are worked out only if the paragraph is set right to left or contains
 * a character that can turn the text; otherwise the levels stay empty. Breaks are then matched to
 * the clusters, so these must be split first. Ordering pieces visually is a separate step that
 * works on levels alone.
 */
#include "stage-text/layout/analysis.h"

#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <memory>
#include <numeric>

#include "base/text/unicode.h"

namespace stage {
namespace {

// --- Direction

bool may_turn(char32_t c) {
    // Rules out most text without a lookup. The gap from U+2000 to U+206F is left for the
    // invisible direction controls.
    if (c < 0x590 || (c >= 0x900 && c < 0x2000) || (c >= 0x2070 && c < 0xFB00)) return false;
    switch (u_charDirection(UChar32(c))) {
        case U_RIGHT_TO_LEFT:
        case U_RIGHT_TO_LEFT_ARABIC:
        case U_ARABIC_NUMBER:
        case U_RIGHT_TO_LEFT_EMBEDDING:
        case U_RIGHT_TO_LEFT_OVERRIDE:
        case U_RIGHT_TO_LEFT_ISOLATE:
            return true;
        default:
            return false;
    }
}

bool has_turning_text(std::string_view text) {
    // ASCII bytes are skipped without decoding, as none of them can turn the text.
    for (size_t at = 0; at < text.size();)
        if (!(text[at] & 0x80)) {
            ++at;
        } else if (may_turn(next_char(text, at))) {
            return true;
        }
    return false;
}

struct CloseBidi {
    void operator()(UBiDi* bidi) const { ubidi_close(bidi); }
};

UBiDiLevel start_level(TextDirection direction) {
    switch (direction) {
        case TextDirection::LeftToRight:
            return 0;
        case TextDirection::RightToLeft:
            return 1;
        case TextDirection::Auto:
            break;
    }
    return UBIDI_DEFAULT_LTR;
}

// ICU gives a level for each UTF-16 unit, so the text is converted and the unit where each cluster
// starts is remembered; the level there counts for the whole cluster.
void find_levels(std::string_view text, TextDirection direction, TextAnalysis& out) {
    std::u16string units;
    std::vector<uint32_t> starts;  // where each cluster starts, in units
    for (const TextCluster& cluster : out.clusters) {
        starts.push_back(uint32_t(units.size()));
        for (size_t at = cluster.start; at < cluster.end;) {
            const char32_t c = next_char(text, at);
            // Characters beyond U+FFFF take two units: U+1F600 becomes D83D DE00.
            if (c >= 0x10000) units += char16_t(0xD7C0 + (c >> 10));
            units += c < 0x10000 ? char16_t(c) : char16_t(0xDC00 + (c & 0x3FF));
        }
    }
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<UBiDi, CloseBidi> bidi(ubidi_open());
    ubidi_setPara(bidi.get(), units.data(), int32_t(units.size()), start_level(direction), nullptr, &error);
    const UBiDiLevel* levels = ubidi_getLevels(bidi.get(), &error);
    // On failure the levels stay empty, which means left to right for all clusters.
    if (U_FAILURE(error) || !levels) return;
    out.right_to_left = ubidi_getParaLevel(bidi.get()) & 1;
    for (size_t i = 0; i < starts.size(); ++i) {
        out.levels.push_back(levels[starts[i]]);
        if (out.levels.back() & 1 && !out.first_rtl) out.first_rtl = out.clusters[i].start;
    }
}

// --- Line breaks

struct CloseIterator {
    void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
};

UBreakIterator* thread_iterator() {
    // Each thread opens one iterator and reuses it, as it holds the state of the current text and
    // can't be shared.
    thread_local const std::unique_ptr<UBreakIterator, CloseIterator> iterator = [] {
        UErrorCode error = U_ZERO_ERROR;
        return std::unique_ptr<UBreakIterator, CloseIterator>(ubrk_open(UBRK_LINE, "", nullptr, 0, &error));
    }();
    return iterator.get();
}

// Thai and similar scripts are split into words with a dictionary; these breaks are always allowed.
bool is_letter(char32_t c) {
    switch (u_getIntPropertyValue(UChar32(c), UCHAR_LINE_BREAK)) {
        case U_LB_ALPHABETIC:
        case U_LB_AMBIGUOUS:
        case U_LB_NUMERIC:
        case U_LB_IDEOGRAPHIC:
        case U_LB_CONDITIONAL_JAPANESE_STARTER:
        case U_LB_HEBREW_LETTER:
        case U_LB_H2:
        case U_LB_H3:
        case U_LB_JL:
        case U_LB_JV:
        case U_LB_JT:
            return true;
        default:
            return false;
    }
}

// Steps back over UTF-8 continuation bytes to the start of the character that ends at `end`, which
// must be greater than 0.
char32_t char_before(std::string_view text, size_t end) {
    size_t at = end - 1;
    while (at > 0 && (text[at] & 0xC0) == 0x80) --at;
    return next_char(text, at);
}

// The status is ICU's for the break just found, so it must be read before the iterator moves on.
LineBreak kind_of_break(std::string_view text, size_t at, int32_t status) {
    if (status >= UBRK_LINE_HARD && status < UBRK_LINE_HARD_LIMIT) return LineBreak::Forced;
    size_t next = at;
    return is_letter(char_before(text, at)) && is_letter(next_char(text, next)) ? LineBreak::Letters
                                                                                : LineBreak::Allowed;
}

void find_breaks(std::string_view text, TextAnalysis& out) {
    out.breaks.resize(out.clusters.size());
    UErrorCode error = U_ZERO_ERROR;
    UText source = UTEXT_INITIALIZER;
    utext_openUTF8(&source, text.data(), int64_t(text.size()), &error);
    UBreakIterator* iterator = thread_iterator();
    ubrk_setUText(iterator, &source, &error);
    size_t cluster = 0;
    // The end of the text is left out because no cluster follows it. For "a b" the breaks are at 2
    // and 3, and only the one before "b" is recorded.
    for (int32_t at; (at = ubrk_next(iterator)) != UBRK_DONE && size_t(at) < text.size();) {
        while (cluster < out.clusters.size() && out.clusters[cluster].start < size_t(at)) ++cluster;
        // A break inside a cluster is ignored, so clusters stay whole.
        if (cluster < out.clusters.size() && out.clusters[cluster].start == size_t(at))
            out.breaks[cluster] = kind_of_break(text, size_t(at), ubrk_getRuleStatus(iterator));
    }
    utext_close(&source);
}

}  // namespace

TextAnalysis analyze_text_clusters(std::string_view text, TextDirection direction) {
    TextAnalysis analysis;
    analysis.clusters = split_text_clusters(text);
    analysis.right_to_left = direction == TextDirection::RightToLeft;
    // A direction of Auto or LeftToRight needs levels only when something in the text can turn.
    if (analysis.right_to_left || has_turning_text(text)) find_levels(text, direction, analysis);
    find_breaks(text, analysis);
    return analysis;
}

std::vector<uint32_t> visual_order(const std::vector<uint8_t>& levels) {
    std::vector<uint32_t> order(levels.size());
    std::iota(order.begin(), order.end(), 0);
    if (std::ranges::all_of(levels, [](uint8_t level) { return level == 0; })) return order;
    std::vector<int32_t> places(levels.size());
    // Fills each place from the left with the index of the piece that goes there: levels 0, 1, 1,
    // 0 give 0, 2, 1, 3.
    ubidi_reorderVisual(levels.data(), int32_t(levels.size()), places.data());
    std::ranges::copy(places, order.begin());
    return order;
}

bool is_line_end(std::string_view cluster) {
    return cluster == "\n" || cluster == "\r" || cluster == "\r\n" || cluster == "\v" || cluster == "\f" ||
           cluster == "\u0085" || cluster == "\u2028" || cluster == "\u2029";
}

}  // namespace stage
