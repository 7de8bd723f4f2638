/*
 * Expands the style ranges into one pointer per character, edits that list the way the text was
 * edited, and folds it back into ranges. The edit counts as one replaced stretch, found by
 * comparing both texts from the front and then from the back. Characters are text clusters, not
 * bytes. The pointers refer to the layer's old ranges, which must stay in place until the new ones
 * are built.
 */
#include "stage-doc/edit/ops/text_styles.h"

#include <algorithm>

#include "base/text/clusters.h"

namespace stage {
namespace {

// One style per character; nullptr for characters without one.
using Styles = std::vector<const TextStyleRange*>;

std::vector<std::string_view> characters_of(std::string_view text) {
    std::vector<std::string_view> characters;
    for (auto [start, end] : split_text_clusters(text)) characters.push_back(text.substr(start, end - start));
    return characters;
}

Styles styles_of(std::span<const TextStyleRange> ranges, size_t count) {
    Styles styles(count);
    for (const TextStyleRange& range : ranges) {
        // A range that reaches past the text is cut at `count`. Where ranges overlap, the later
        // one wins.
        for (size_t i = range.start; i < std::min<size_t>(range.end, count); ++i) styles[i] = &range;
    }
    return styles;
}

std::vector<TextStyleRange> ranges_of(const Styles& styles) {
    std::vector<TextStyleRange> ranges;
    for (size_t start = 0, end; start < styles.size(); start = end) {
        end = start + 1;
        while (end < styles.size() && styles[end] == styles[start]) ++end;
        if (styles[start]) ranges.push_back({uint32_t(start), uint32_t(end), styles[start]->props});
    }
    return ranges;
}

}  // namespace

void remap_text_styles(DocLayer& layer, std::string_view old_text, std::string_view new_text) {
    const Channel* keyed = layer.channels.get("text");
    bool is_shown = layer_type(layer.kind) == LayerType::Text && !(keyed && !keyed->keys.empty());
    if (!is_shown || layer.text_styles.empty() || old_text == new_text) return;

    // Whatever lies between the common beginning and the common end of both texts was edited.
    std::vector<std::string_view> olds = characters_of(old_text), news = characters_of(new_text);
    size_t same_start = size_t(std::ranges::mismatch(olds, news).in1 - olds.begin()), same_end = 0;
    // Keeps the common end from overlapping the common beginning: from "aa" to "aaa" the beginning
    // takes 2 characters, which leaves 0 for the end.
    size_t rest = std::min(olds.size(), news.size()) - same_start;
    while (same_end < rest && olds[olds.size() - 1 - same_end] == news[news.size() - 1 - same_end])
        ++same_end;

    Styles old_styles = styles_of(layer.text_styles, olds.size());
    bool replaces = same_start < olds.size() - same_end;
    const TextStyleRange* filling = nullptr;
    // From "abcd" to "abXd", the replaced character 2 gives its style. A pure insertion takes the
    // style before it, or that of character 0 at the very start.
    if (!olds.empty()) filling = old_styles[replaces || same_start == 0 ? same_start : same_start - 1];

    Styles new_styles(old_styles.begin(), old_styles.begin() + ptrdiff_t(same_start));
    new_styles.resize(news.size() - same_end, filling);
    new_styles.insert(new_styles.end(), old_styles.end() - ptrdiff_t(same_end), old_styles.end());
    layer.text_styles = ranges_of(new_styles);
}

}  // namespace stage
