/*
 * Checks what only texts have and adds each finding to the caller's list as an error or a warning,
 * without changing the layer. Character ranges, whether they carry keys or styles, are measured
 * against text_char_count_range, because the text itself may be animated and have a different
 * length over time. Both kinds of range go through check_range_length, so they are judged alike.
 * The public checks do not depend on each other's results; their order only decides the order of
 * the messages.
 */
#include "stage-doc/check/text.h"

#include <map>

#include "base/message.h"
#include "base/text/clusters.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

bool is_text_layer(const DocLayer& layer) {
    return layer_type(layer.kind) == LayerType::Text;
}

bool has_font(std::span<const DocFont> fonts, std::string_view family) {
    return std::ranges::find(fonts, family, &DocFont::family) != fonts.end();
}

// Counts clusters, not bytes, so "가나다라마" gives 5 although it takes 15 bytes in UTF-8. A missing
// value or one that is not a string counts as 0.
size_t count_characters(const PropValue* value) {
    auto* text = std::get_if<std::string>(value);
    return text ? split_text_clusters(*text).size() : 0;
}

// `unused` names what goes unused while the text is shorter.
void check_range_length(Issues& issues, const DocLayer& layer, std::string_view prop, std::string_view label,
                        CharCounts counts, uint32_t end, std::string_view unused) {
    // `end` lies one past the last character, so it may equal the count. With texts of 3 to 5
    // characters, end 6 is an error, end 4 a warning, and end 3 gives nothing.
    if (counts.largest < end) {
        push_error(issues, layer.id, prop, fill("{}: 글이 {}글자라 범위를 벗어난다", label, counts.largest));
    } else if (counts.smallest < end) {
        push_warning(issues, layer.id, prop,
                     fill("{}: 가장 짧은 글이 {}글자라 그 글이 보이는 동안 없는 글자의 {} 쓰이지 않는다",
                          label, counts.smallest, unused));
    }
}

void check_char_channel(Issues& issues, const DocLayer& layer, const CharChannel& channel,
                        CharCounts counts) {
    std::string label = fill("글자 {}..{}", channel.start, channel.end);
    // An empty or reversed range gets no length message on top, but its property and keys are
    // still checked below.
    if (channel.start >= channel.end) {
        push_error(issues, layer.id, channel.prop, fill("{}: 범위의 끝이 시작보다 커야 한다", label));
    } else if (is_text_layer(layer)) {
        check_range_length(issues, layer, channel.prop, label, counts, channel.end, "키는");
    }
    if (const PropDef* def = find_prop_def_in_list(char_prop_defs(), channel.prop)) {
        check_channel_keys(issues, layer.id, channel.prop, *def, channel.keys, label);
    } else {
        push_error(issues, layer.id, channel.prop, fill("{}: 글자 범위에 키를 놓을 수 없는 속성이다", label));
    }
}

void check_range_overlaps(Issues& issues, const DocLayer& layer) {
    using Range = std::pair<uint32_t, uint32_t>;
    // The names are views into the layer's channels, which outlive the map. The map sorts by name,
    // so messages come grouped by property in that order, not in the order of the channels.
    std::map<std::string_view, std::vector<Range>> ranges;
    for (const CharChannel& channel : layer.char_channels) {
        ranges[channel.prop].push_back({channel.start, channel.end});
    }
    for (auto& [prop, list] : ranges) {
        // Sorting by start lets neighbors alone reveal an overlap. Sorted ranges 0..5, 1..2 and
        // 3..4 give one message, for 0..5 and 1..2; the pair 0..5 and 3..4 is not compared.
        std::ranges::sort(list);
        for (size_t i = 1; i < list.size(); ++i) {
            auto [previous_start, previous_end] = list[i - 1];
            auto [start, end] = list[i];
            // Ranges that only touch are fine: 0..3 and 3..5 share no character.
            if (start >= previous_end) continue;
            push_error(issues, layer.id, prop,
                       fill("글자 범위 {}..{}와 {}..{}가 겹친다", previous_start, previous_end, start, end));
        }
    }
}

// Compares a style with the one before it in the list, which is expected to be sorted by start.
// After 2..5, a style 1..3 is out of order, 4..6 overlaps and 5..7 is fine. An earlier start gets
// the order message alone, even if the ranges overlap as well.
void check_style_order(Issues& issues, const DocLayer& layer, const TextStyleRange& style,
                       const TextStyleRange& previous, std::string_view label) {
    if (style.start < previous.start) {
        push_error(issues, layer.id, "text_styles",
                   fill("{}: 범위는 시작 순서로 둔다(앞 범위 {}..{})", label, previous.start, previous.end));
    } else if (style.start < previous.end) {
        push_error(issues, layer.id, "text_styles",
                   fill("글자 스타일 {}..{}와 {}..{}가 겹친다", previous.start, previous.end, style.start,
                        style.end));
    }
}

void check_style_props(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer,
                       const PropMap& props, std::string_view label) {
    for (const auto& [name, value] : props) {
        const PropDef* def = find_prop_def_in_list(text_style_prop_defs(), name);
        if (!def) {
            push_error(issues, layer.id, name, fill("{}: 글자 범위 스타일에 쓸 수 없는 속성이다", label));
        } else if (auto checked = check_prop_value(*def, value); !checked) {
            push_error(issues, layer.id, name, fill("{}: {}", label, fmt_value_error(checked.error())));
        }
    }
    // Looked up apart from the loop, since this needs the document's font list and not just the
    // property's definition. A family of the wrong type gives nullptr here and is left to the
    // loop's value check.
    auto* family = fixed_value<std::string>(props, "font.family");
    if (family && !family->empty() && !has_font(fonts, *family)) {
        push_error(issues, layer.id, "font.family",
                   fill("{}: 글꼴 목록(fonts)에 없는 글꼴이다: {}", label, *family));
    }
}

}  // namespace

// Keys win over the fixed text: as soon as the channel has one, the fixed value is not counted.
CharCounts text_char_count_range(const DocLayer& layer) {
    const Channel* texts = layer.channels.get("text");
    if (!texts || texts->keys.empty()) {
        size_t count = count_characters(layer.props.get("text"));
        return {count, count};
    }
    // Starts with the extremes swapped so that the first key sets both. Keys with 5 and 3
    // characters give {5, 5}, then {3, 5}.
    CharCounts counts = {SIZE_MAX, 0};
    for (const Key& key : texts->keys) {
        size_t count = count_characters(&key.value);
        counts = {std::min(counts.smallest, count), std::max(counts.largest, count)};
    }
    return counts;
}

void check_char_channels(Issues& issues, const DocLayer& layer) {
    if (layer.char_channels.empty()) return;
    CharCounts counts;
    if (is_text_layer(layer)) {
        counts = text_char_count_range(layer);
    } else {
        // No return here, unlike in check_text_styles: properties, keys and overlaps are still
        // reported, and only the length check falls away.
        push_error(issues, layer.id, "char_channels", "글자 범위 키는 글 레이어에만 쓴다");
    }
    for (const CharChannel& channel : layer.char_channels) check_char_channel(issues, layer, channel, counts);
    check_range_overlaps(issues, layer);
}

void check_text_styles(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer) {
    if (layer.text_styles.empty()) return;
    if (!is_text_layer(layer)) {
        push_error(issues, layer.id, "text_styles", "글자 범위 스타일은 글 레이어에만 쓴다");
        return;
    }
    CharCounts counts = text_char_count_range(layer);
    const TextStyleRange* previous = nullptr;
    for (const TextStyleRange& style : layer.text_styles) {
        std::string label = fill("글자 스타일 {}..{}", style.start, style.end);
        if (style.start >= style.end) {
            push_error(issues, layer.id, "text_styles", fill("{}: 범위의 끝이 시작보다 커야 한다", label));
        }
        if (previous) check_style_order(issues, layer, style, *previous, label);
        if (style.start < style.end) {
            check_range_length(issues, layer, "text_styles", label, counts, style.end, "스타일은");
        }
        check_style_props(issues, fonts, layer, style.props, label);
        previous = &style;
    }
}

void check_text_box(Issues& issues, const DocLayer& layer) {
    // Listed in the order of their messages.
    constexpr std::string_view box_props[] = {
        "text.height",           "text.layout_rules",   "text.vertical_align", "text.overflow",
        "text.max_lines",        "text.trim",           "text.direction",      "font.italic",
        "text.line_height_unit", "text.line_height_px", "text.decoration",     "text.case",
        "paragraph.space_after", "paragraph.indent",    "paragraph.level",     "list.type",
        "list.spacing"};
    constexpr std::string_view needs_box =
        "text.box를 auto, auto_height, fixed 가운데 하나로 둔다(none은 지금 방식이라 이 칸을 쓰지 않는다)";

    // A missing value or one that is not a string is treated as "none".
    auto* given = fixed_value<std::string>(layer.props, "text.box");
    std::string_view mode = given ? std::string_view(*given) : "none";
    if (mode == "fixed" || mode == "auto_height") {
        auto* width = fixed_value<double>(layer.props, "text.width");
        // A channel for the width is enough; the values of its keys are not looked at here.
        if (layer.channels.contains("text.width") || (width && *width > 0)) return;
        push_error(issues, layer.id, "text.width",
                   fill("text.box가 {}이면 text.width(상자 폭)가 0보다 커야 한다", mode));
    } else if (mode == "none") {
        if (!layer.text_styles.empty()) {
            push_error(issues, layer.id, "text_styles", fill("글자 범위 스타일을 쓰려면 {}", needs_box));
        }
        for (std::string_view name : box_props) {
            if (!has_prop(layer, name)) continue;
            push_error(issues, layer.id, name, fill("{}을(를) 쓰려면 {}", name, needs_box));
        }
    }
}

// With no family given, or an empty one, a message comes only if the document has no fonts at all.
// A named family must be in the list.
void check_layer_font(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer) {
    auto* family = fixed_value<std::string>(layer.props, "font.family");
    if (family && !family->empty()) {
        if (has_font(fonts, *family)) return;
        push_error(issues, layer.id, "font.family", fill("글꼴 목록(fonts)에 없는 글꼴이다: {}", *family));
    } else if (fonts.empty()) {
        push_error(issues, layer.id, "font.family",
                   "글꼴 목록(fonts)이 비어 있다. add_font로 글꼴을 먼저 넣는다");
    }
}

}  // namespace stage
