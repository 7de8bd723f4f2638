/*
 * Turns the evaluated properties of a text layer into what the text library lays out: a TextSource
 * for text in a box, a TextLayoutRequest for text without one. For a box, the text is split into
 * clusters, each cluster gets its style range, neighbours with the same range become spans, and
 * each paragraph takes one style; box settings, animators and direction follow. Styled values are
 * read through StyledProps, which asks the range first and then the layer. The first read that
 * fails ends the whole conversion with its error.
 */
#include "stage-engine/scene/drawing/text_source.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/text/clusters.h"
#include "stage-text/fonts/fonts.h"

namespace stage {

namespace {

// A name used in documents, and the value it stands for.
template <class Value>
using Choice = std::pair<std::string_view, Value>;

// In these tables the first entry is also what chosen returns for an unknown name, so their order
// matters.
constexpr Choice<TextAlign> aligns[] = {{"left", TextAlign::Start},
                                        {"center", TextAlign::Center},
                                        {"right", TextAlign::End},
                                        {"justify", TextAlign::Justify}};
constexpr Choice<TextCase> cases[] = {{"as_is", TextCase::AsIs},
                                      {"upper", TextCase::Upper},
                                      {"lower", TextCase::Lower},
                                      {"small_caps", TextCase::SmallCaps}};
constexpr Choice<TextList> lists[] = {
    {"none", TextList::None}, {"ordered", TextList::Ordered}, {"unordered", TextList::Unordered}};
constexpr Choice<TextVerticalAlign> vertical_aligns[] = {{"top", TextVerticalAlign::Top},
                                                         {"middle", TextVerticalAlign::Middle},
                                                         {"bottom", TextVerticalAlign::Bottom}};
constexpr Choice<TextOverflow> overflows[] = {{"visible", TextOverflow::Visible},
                                              {"hidden", TextOverflow::Hidden},
                                              {"clip", TextOverflow::Clip},
                                              {"ellipsis", TextOverflow::Ellipsis}};
constexpr Choice<TextDirection> directions[] = {
    {"auto", TextDirection::Auto}, {"ltr", TextDirection::LeftToRight}, {"rtl", TextDirection::RightToLeft}};

// Returns null if the name isn't listed, so that callers can choose between an error and a
// default. The pointer leads into one of the constant tables and stays valid.
template <class Value>
const Choice<Value>* find_choice(std::span<const Choice<Value>> choices, std::string_view name) {
    const auto found = std::ranges::find(choices, name, &Choice<Value>::first);
    return found == choices.end() ? nullptr : &*found;
}
// Returns the first value if the text isn't listed.
template <class Value, size_t count>
Value chosen(const Choice<Value> (&choices)[count], std::string_view name) {
    // Value has to be given here, because it can't be deduced through the conversion from an array
    // to a span.
    const Choice<Value>* found = find_choice<Value>(choices, name);
    return found ? found->second : choices[0].second;
}

// Texts that follow the figma rules fall back to these fonts if the document has them.
constexpr std::string_view design_fallbacks[] = {"Inter", "Noto Sans KR", "Pretendard", "Pretendard Variable",
                                                 "Noto Color Emoji"};

// The properties of characters in one style: those set by their range, and otherwise the layer's.
struct StyledProps {
    // Only a reference, so this object must not outlive the evaluated properties.
    const EvaluatedLayerProps& props;
    // Null for characters outside all ranges and for settings of the whole layer.
    const TextStyleRange* range = nullptr;

    template <class Value>
    Result<Value, EngineError> read(std::string_view name, ValueKind kind) const {
        // A value in the range wins even if it has the wrong type: that gives an error and doesn't
        // fall back to the layer.
        const PropValue* value = range ? range->props.get(name) : nullptr;
        if (!value) value = TRY(lookup_prop_value(props, name));
        // The type must match exactly; nothing is converted, for example from a number to a text.
        if (const auto* typed = std::get_if<Value>(value)) return *typed;
        return fail(wrong_kind_error(name, kind));
    }
    Result<double, EngineError> number(std::string_view name) const {
        return read<double>(name, ValueKind::Number);
    }
    Result<std::string, EngineError> text(std::string_view name) const {
        return read<std::string>(name, ValueKind::Text);
    }
};

// The unit decides which number is read: "auto" reads none, "px" reads the pixel height, and any
// other unit counts as a ratio.
Result<LineHeight, EngineError> read_line_height(const StyledProps& style) {
    const std::string unit = TRY(style.text("text.line_height_unit"));
    if (unit == "auto") return LineHeight();
    if (unit == "px") return LineHeight{LineHeight::Kind::Pixels, TRY(style.number("text.line_height_px"))};
    return LineHeight{LineHeight::Kind::Ratio, TRY(style.number("text.line_height"))};
}

Result<std::vector<std::string>, EngineError> read_families(const DocumentFonts& fonts,
                                                            const StyledProps& style, bool figma_rules) {
    // The chosen family comes first and must be in the document's font list, otherwise the read
    // fails.
    std::vector<std::string> families = {TRY(find_document_font(fonts, TRY(style.text("font.family"))))};
    if (!figma_rules) return families;
    // Adds the fallbacks in the order of their list, leaving out those already present and those
    // the registry doesn't know. If the chosen family is Inter, it isn't added a second time.
    for (std::string_view family : design_fallbacks)
        if (std::ranges::find(families, family) == families.end() &&
            is_font_family_registered(*fonts.registry, family))
            families.emplace_back(family);
    return families;
}

Result<TextSpan, EngineError> read_span(const DocumentFonts& fonts, const StyledProps& style,
                                        std::string_view text, bool figma_rules) {
    TextSpan span;
    span.text = text;
    span.families = TRY(read_families(fonts, style, figma_rules));
    span.line_height = TRY(read_line_height(style));
    // One name sets both flags, so a span is underlined or struck through but never both. Other
    // names set neither.
    const std::string decoration = TRY(style.text("text.decoration"));
    span.underline = decoration == "underline";
    span.strikethrough = decoration == "strikethrough";
    span.size = TRY(style.number("font.size"));
    span.weight = TRY(style.number("font.weight"));
    span.italic = TRY(style.read<bool>("font.italic", ValueKind::Bool));
    span.fills = {TRY(style.read<Rgba>("fill.color", ValueKind::Color))};
    span.letter_spacing = TRY(style.number("text.letter_spacing"));
    span.letter_case = chosen(cases, TRY(style.text("text.case")));
    return span;
}

Result<ParagraphStyle, EngineError> read_paragraph_style(const StyledProps& style) {
    ParagraphStyle paragraph;
    paragraph.align = chosen(aligns, TRY(style.text("text.align")));
    paragraph.first_line_indent = TRY(style.number("paragraph.indent"));
    paragraph.space_after = TRY(style.number("paragraph.space_after"));
    // Clamped before the conversion, because a double outside the range of uint8_t has no defined
    // result. The fraction is dropped: 2.7 gives 2, and 9 gives 5.
    paragraph.level = uint8_t(std::clamp(TRY(style.number("paragraph.level")), 0.0, 5.0));
    paragraph.list = chosen(lists, TRY(style.text("list.type")));
    paragraph.list_spacing = TRY(style.number("list.spacing"));
    return paragraph;
}

// Compares a whole cluster, so "\r\n" counts as one break and not two. U+2028 isn't listed and
// therefore doesn't end a paragraph.
bool is_line_break(std::string_view cluster) {
    return cluster == "\n" || cluster == "\r" || cluster == "\r\n" || cluster == "\u2029";
}

// The style range of each character; if several cover it, the first one.
std::vector<const TextStyleRange*> find_ranges(const DocLayer& layer, size_t characters) {
    // Entries start as null, which means the layer's own style. Ranges that go on past the text
    // are cut: with 5 characters, a range from 3 to 9 covers 3 and 4.
    std::vector<const TextStyleRange*> ranges(characters);
    for (const TextStyleRange& range : layer.text_styles)
        for (size_t i = range.start; i < std::min<size_t>(range.end, characters); ++i)
            if (!ranges[i]) ranges[i] = &range;
    return ranges;
}

// Fills in the settings that belong to the box as a whole, so it reads them from the layer without
// any style range.
Result<void, EngineError> read_box(const EvaluatedLayerProps& props, TextSource& source) {
    const StyledProps layer = {props};
    source.width = TRY(layer.number("text.width"));
    // "none" isn't accepted here, so callers must have checked is_text_boxed first. The height is
    // read only for a fixed box.
    const std::string box = TRY(layer.text("text.box"));
    if (box == "auto")
        source.box = TextBox::Auto;
    else if (box == "auto_height")
        source.box = TextBox::AutoHeight;
    else if (box == "fixed")
        source.box = TextBox::Fixed, source.height = TRY(layer.number("text.height"));
    else
        return invalid(fill("알 수 없는 글 상자 {}", box));
    // The one setting trims both sides: "cap" trims the top to the height of capitals and also the
    // bottom, and any other name trims neither.
    source.trim_bottom = TRY(layer.text("text.trim")) == "cap";
    source.top_trim = source.trim_bottom ? TextTopTrim::CapHeight : TextTopTrim::None;
    source.vertical_align = chosen(vertical_aligns, TRY(layer.text("text.vertical_align")));
    source.overflow = chosen(overflows, TRY(layer.text("text.overflow")));
    const double lines = TRY(layer.number("text.max_lines"));
    // Zero, negative numbers and NaN all give 0. Larger values are limited before the conversion,
    // which would otherwise be undefined, and lose their fraction: 2.9 gives 2, and 0.5 gives 0.
    source.max_lines = lines > 0 ? uint32_t(std::min<double>(lines, UINT32_MAX)) : 0;
    return {};
}

// Keys for a range of characters move only those characters.
Result<TextAnimator, EngineError> char_channel_to_animator(const CharSample& sample) {
    const auto& [channel, value] = sample;
    RangeSelector range;
    // The key's start and end are indexes of characters, hence in_units.
    range.start = channel->start, range.end = channel->end, range.in_units = true;
    TextAnimator animator;
    // Each sample becomes an animator of its own that sets one property, so keys with overlapping
    // ranges stay separate.
    animator.selectors = {range};
    if (channel->prop == "offset.x")
        animator.position = TextVector{value, 0, {}};
    else if (channel->prop == "offset.y")
        animator.position = TextVector{0, value, {}};
    else if (channel->prop == "rotation")
        animator.rotation = value;
    else if (channel->prop == "scale")
        animator.scale = TextVector{value, value, {}};
    else if (channel->prop == "opacity")
        animator.opacity = value, animator.opacity_mode = OpacityMode::Fade;
    else
        return invalid(fill("아직 지원하지 않음. 글자 속성 {}", channel->prop));
    return animator;
}

}  // namespace

// Looks only in the document's own list: a family that is registered but not listed there still
// fails.
Result<std::string, EngineError> find_document_font(const DocumentFonts& fonts, std::string_view family) {
    const auto found = fonts.aliases.find(family);
    if (found == fonts.aliases.end()) return invalid(fill("문서의 글꼴 목록에 '{}'이 없다", family));
    return found->second;
}

Result<bool, EngineError> is_text_boxed(const EvaluatedLayerProps& props) {
    // Any name except "none" counts as a box; an unknown one fails later, in read_box.
    return TRY(read_text_prop(props, "text.box")) != "none";
}

Result<TextSource, EngineError> build_text_source(const DocumentFonts& fonts,
                                                  const EvaluatedLayerProps& props, std::string_view text) {
    TextSource source;
    // Read before the spans, because it decides whether they get the fallback fonts.
    source.figma_rules = TRY(read_text_prop(props, "text.layout_rules")) == "figma";
    // Style ranges count these clusters and not bytes, so everything below uses cluster indexes
    // and goes back to bytes only to cut out text.
    const std::vector<TextCluster> clusters = split_text_clusters(text);
    const auto ranges = find_ranges(*props.layer, clusters.size());
    // The text of the clusters from first up to, but not including, end. It needs first < end,
    // because it reads the cluster before end.
    const auto bytes = [&](size_t first, size_t end) {
        return text.substr(clusters[first].start, clusters[end - 1].end - clusters[first].start);
    };

    for (size_t first = 0, end; first < clusters.size(); first = end) {
        // Extends the span while the range stays the same object. With 5 characters and a range
        // from 1 to 3, the spans are 0 to 1, 1 to 3 and 3 to 5. Two adjacent ranges with equal
        // properties still give two spans, and empty text gives none.
        for (end = first + 1; end < clusters.size() && ranges[end] == ranges[first];) ++end;
        source.spans.push_back(
            TRY(read_span(fonts, {props, ranges[first]}, bytes(first, end), source.figma_rules)));
    }

    // A paragraph takes its style from its first character; an empty last one takes it from the break before
    // it.
    const auto end_paragraph = [&](size_t first) -> Result<void, EngineError> {
        // In "ab\n" the second paragraph starts at 3, past the last cluster, so the index is cut
        // to 2, the break. Empty text has no clusters at all and takes the layer's style.
        const TextStyleRange* range = ranges.empty() ? nullptr : ranges[std::min(first, ranges.size() - 1)];
        source.paragraphs.push_back(TRY(read_paragraph_style({props, range})));
        return {};
    };
    size_t first = 0;
    for (size_t i = 0; i < clusters.size(); ++i) {
        if (!is_line_break(bytes(i, i + 1))) continue;
        // The break belongs to the paragraph it ends; the next one starts right after it.
        TRY(end_paragraph(first));
        first = i + 1;
    }
    // Runs even if nothing follows the last break, so a text with n breaks has n + 1 paragraphs,
    // and empty text has one.
    TRY(end_paragraph(first));

    TRY(read_box(props, source));
    for (const CharSample& sample : props.char_samples)
        source.animators.push_back(TRY(char_channel_to_animator(sample)));
    source.direction = chosen(directions, TRY(read_text_prop(props, "text.direction")));
    return source;
}

Result<TextLayoutRequest, EngineError> read_plain_text(const DocumentFonts& fonts,
                                                       const EvaluatedLayerProps& props) {
    // Without a range, so the layer's style applies to the whole text and style ranges are
    // ignored.
    const StyledProps layer = {props};
    TextLayoutRequest request;
    request.families = {TRY(find_document_font(fonts, TRY(layer.text("font.family"))))};
    request.size = float(TRY(layer.number("font.size")));
    request.weight = float(TRY(layer.number("font.weight")));
    // The unit property isn't read here: text without a box takes its line height as a ratio.
    request.line_height_kind = LayoutStyleRun::LineHeight::Ratio;
    request.line_height = float(TRY(layer.number("text.line_height")));
    request.letter_spacing = float(TRY(layer.number("text.letter_spacing")));
    // A width of zero or less leaves wrap_width unset, and draw_plain_text then aligns by the
    // measured width.
    if (const double width = TRY(layer.number("text.width")); width > 0) request.wrap_width = float(width);
    const std::string align = TRY(layer.text("text.align"));
    // Uses find_choice and not chosen, so an unknown alignment is an error here, while text in a
    // box falls back to the first entry.
    const Choice<TextAlign>* found = find_choice<TextAlign>(aligns, align);
    if (!found) return invalid(fill("아직 지원하지 않음. 글 정렬 {}", align));
    request.align = found->second;
    return request;
}

EngineError text_layer_error(const DocLayer& layer, TextError error) {
    // Only errors about unsupported features get the layer's id added; others pass through with
    // their own words.
    if (error.kind != TextError::Kind::Unsupported) return error;
    return EngineError::Invalid{fill("아직 지원하지 않음. {}의 글. {}", layer.id, error.text)};
}

Result<void, EngineError> check_missing_characters(const EvaluatedLayerProps& props,
                                                   std::string_view missing) {
    // The property is read only if something is missing, so text with all its characters can't
    // fail here.
    if (missing.empty() || TRY(read_text_prop(props, "text.missing")) == "notdef") return {};
    return invalid(fill("{}의 글자 {}를 등록한 글꼴에서 찾지 못했다", props.layer->id, missing));
}

}  // namespace stage
