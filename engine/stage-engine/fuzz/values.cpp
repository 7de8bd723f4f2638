// Makes random values for properties: defaults, common values and the limits of the range.
#include "stage-engine/fuzz/documents.h"

namespace stage {
namespace {

// The default must hold a double, or std::get throws. One of the 48 ways gives the default itself,
// one gives a limit and one gives a value from the whole range. The other 45 stay near the
// default.
double any_number(Choices& choices, const PropDef& def) {
    const double usual = std::get<double>(def.default_value);
    const PropRange range = def.range.value_or(PropRange{-max_magnitude, max_magnitude});
    const size_t way = choices.below(48);
    if (way == 0) return usual;
    if (way == 1) return choices.below(2) ? range.min : range.max;
    if (way == 2) return range.min + (range.max - range.min) * choices.unit();
    // A value that somebody would set by hand.
    const double reach = usual == 0 ? 100 : 2 * std::abs(usual);
    // A default of 10 has a reach of 20 and so gives about -10 to 30 before clamping; a default of
    // 0 gives about -100 to 100.
    return std::clamp(usual + reach * (2 * choices.unit() - 1), range.min, range.max);
}

Rgba any_color(Choices& choices) {
    const auto part = [&] { return float(choices.below(256)) / 255; };
    // A braced list is evaluated from left to right, so the same choices give the same colour. Two
    // of three outcomes of the last draw are opaque.
    return {part(), part(), part(), choices.below(3) ? 1 : part()};
}

Point any_point(Choices& choices, double reach) {
    return {reach * (2 * choices.unit() - 1), reach * (2 * choices.unit() - 1)};
}

std::string any_text(Choices& choices, const PropDef& def) {
    constexpr std::string_view texts[] = {
        "",           "Stage",           "세상 안녕",       "e\u0301 ﬁ\n두 줄\t끝",
        "עולם hello", "sin(value * 20)", "value * 100 + t", "40*sin(9*u)*v"};
    // A property with a list of choices gets nothing but these, not even the odd texts above.
    if (!def.choices.empty()) return std::string(choices.any(def.choices));
    return choices.below(4) ? std::get<std::string>(def.default_value) : std::string(choices.any(texts));
}

PathValue any_path(Choices& choices) {
    PathValue path = {.closed = choices.below(3) != 0, .points = {}};
    const bool is_curved = choices.below(2);
    // The count is drawn once, in the initialiser, and gives 2 to 7 points.
    for (size_t i = 2 + choices.below(6); i > 0; --i) {
        path.points.push_back({any_point(choices, 160), {}, {}});
        if (is_curved) path.points.back().handle_out = any_point(choices, 60);
    }
    return path;
}

GradientValue any_gradient(Choices& choices) {
    GradientValue gradient;
    const size_t stops = 2 + choices.below(4);
    // Each stop picks its divisor anew, yet offsets still ascend: with four stops, the second is
    // at 1/4 or 1/3 and the third at 2/4 or 2/3. There are at least two stops, so the divisor is
    // never 0.
    for (size_t i = 0; i < stops; ++i)
        gradient.stops.push_back({double(i) / double(stops - choices.below(2)), any_color(choices)});
    return gradient;
}

Interp any_interp(Choices& choices, ValueKind kind) {
    // Flags and texts have nothing in between, so their keys can only hold.
    if (kind == ValueKind::Bool || kind == ValueKind::Text) return interp::Hold{};
    const Interp ways[] = {interp::Linear{},
                           interp::Smooth{},
                           interp::Hold{},
                           interp::Bezier{0.9, -0.4, 0.1, 1.6},
                           interp::Elastic{1.2, 0.3, Ease::Out},
                           interp::Spring{1, 120, 8, 2},
                           interp::SpringFit{0.4}};
    return choices.any(ways);
}

}  // namespace

PropValue any_value(Choices& choices, const PropDef& def) {
    switch (def.kind) {
        case ValueKind::Bool:
            return choices.below(2) == 1;
        case ValueKind::Number:
            return any_number(choices, def);
        case ValueKind::Color:
            return any_color(choices);
        case ValueKind::Text:
            return any_text(choices, def);
        case ValueKind::Path:
            return any_path(choices);
        case ValueKind::Gradient:
            return any_gradient(choices);
    }
    // Each case above returns. A new kind needs its own case, as getting here is undefined
    // behaviour.
    std::unreachable();
}

std::vector<Key> any_keys(Choices& choices, const PropDef& def) {
    std::vector<Key> keys;
    // Gives two or three keys in ascending order, at 0, 0.7 and perhaps 1.4.
    for (size_t i = 0; i < 2 + choices.below(2); ++i)
        keys.push_back({double(i) * 0.7, any_value(choices, def), any_interp(choices, def.kind)});
    return keys;
}

}  // namespace stage
