/*
 * Checks property definitions and the values meant for them, and turns refusals into messages. A
 * definition is checked by its name, range and choices first, and then its default goes through
 * the same check as any other value. That check stops at the first broken rule and returns a
 * structured error, which becomes text only in the formatter. Clamping is the lenient counterpart:
 * it pulls numbers and colours into their limits and reports nothing.
 */
#include "stage-core/value/prop_def.h"

#include <algorithm>
#include <cmath>

#include "base/match.h"
#include "base/message.h"

namespace stage {
namespace {

// The first text is recognised by its address, so the loop must go by reference; with copies the
// separator would also come before the first text.
std::string join(std::span<const std::string> texts) {
    std::string out;
    for (const std::string& text : texts) {
        if (&text != texts.data()) out += ", ";
        out += text;
    }
    return out;
}

std::string component_list(Rgba c) {
    return fill("[{}, {}, {}, {}]", debug_number(c.r), debug_number(c.g), debug_number(c.b),
                debug_number(c.a));
}

}  // namespace

std::string fmt_value_error(const ValueError& error) {
    using E = ValueError;
    return match(
        error.what, [&](const E::InvalidValue& e) { return fill("{}: {}", error.prop, e.reason); },
        [&](const E::WrongKind& e) {
            return fill("{}: 값이 {}인데 이 속성은 {}을(를) 받는다", error.prop, value_kind_label(e.found),
                        value_kind_label(e.expected));
        },
        [&](const E::NotFinite&) { return fill("{}: 값이 유한한 수가 아니다", error.prop); },
        [&](const E::OutOfRange& e) {
            return fill("{}: {}은(는) 범위 {}~{}를 벗어난다", error.prop, e.value, e.min, e.max);
        },
        [&](const E::ColorOutOfRange& e) {
            return fill("{}: 색의 각 성분은 0~1이어야 한다: {}", error.prop, component_list(e.components));
        },
        [&](const E::NotAChoice& e) {
            return fill("{}: {}은(는) 고를 수 없다. {} 가운데 하나다", error.prop, quoted(e.value),
                        join(e.choices));
        });
}

namespace {

// The test for an empty name must come first, as front() and back() need a character. Dots may
// only separate non-empty parts: a_b.c_d passes, a..b doesn't.
bool is_prop_name(std::string_view name) {
    if (name.empty() || name.front() == '.' || name.back() == '.') return false;
    if (name.find("..") != std::string_view::npos) return false;
    return std::ranges::all_of(name, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_' || c == '.';
    });
}

Result<void, std::string> check_range(const PropDef& def) {
    if (!def.range) return {};
    if (def.kind != ValueKind::Number)
        return fail(fill("{}: 숫자가 아닌 속성에는 범위를 두지 않는다", def.name));
    auto [min, max] = *def.range;
    // Equal ends are allowed and fix the number to one value. The test min <= max also keeps the
    // precondition of std::clamp for code that later clamps to this range.
    if (std::isfinite(min) && std::isfinite(max) && min <= max) return {};
    return fail(fill("{}: 범위가 틀렸다({}~{})", def.name, min, max));
}

Result<void, std::string> check_choices(const PropDef& def) {
    if (def.choices.empty()) return {};
    if (def.kind != ValueKind::Text) {
        return fail(fill("{}: 글이 아닌 속성에는 고를 수 있는 값을 두지 않는다", def.name));
    }
    for (auto at = def.choices.begin(); at != def.choices.end(); ++at) {
        // Searches only the choices before this one; getting the end of that stretch back means no
        // earlier twin. For {"a", "a"} the second step finds the first entry and fails.
        if (std::find(def.choices.begin(), at, *at) == at) continue;
        return fail(fill("{}: 고를 수 있는 값이 겹친다: {}", def.name, *at));
    }
    return {};
}

}  // namespace

Result<void, std::string> check_prop_def(const PropDef& def) {
    if (!is_prop_name(def.name)) return fail(fill("{}: 이름에 쓸 수 없는 글자가 있다", quoted(def.name)));
    TRY(check_range(def));
    TRY(check_choices(def));
    // Comes last because it relies on the range and choices checked above. A default left unset
    // holds a bool, the first alternative, so for any other kind it is refused here as the wrong
    // kind.
    auto checked = check_prop_value(def, def.default_value);
    if (!checked) return fail(fill("기본값이 틀렸다. {}", fmt_value_error(checked.error())));
    return {};
}

namespace {

// False for NaN, since both comparisons fail; the stop check relies on this to refuse a NaN
// offset.
bool is_unit(double x) {
    return x >= 0 && x <= 1;
}
bool is_unit(Rgba c) {
    return is_unit(c.r) && is_unit(c.g) && is_unit(c.b) && is_unit(c.a);
}

}  // namespace

Result<void, ValueError> check_prop_value(const PropDef& def, const PropValue& value) {
    using E = ValueError;
    // Copies the name into the error, which therefore doesn't depend on the definition's text
    // staying alive.
    auto refuse = [&](auto what) { return fail(ValueError{std::string(def.name), std::move(what)}); };

    if (value_kind(value) != def.kind) return refuse(E::WrongKind{def.kind, value_kind(value)});
    // Precedes the size check so that NaN gets its own message; that check would refuse NaN too,
    // but as too large.
    if (!prop_value_is_finite(value)) return refuse(E::NotFinite{});
    if (!prop_value_points_in_range(value)) {
        return refuse(E::InvalidValue{fill("숫자의 절대값은 {} 이하여야 한다", max_magnitude)});
    }
    if (auto* number = std::get_if<double>(&value); number && def.range) {
        auto [min, max] = *def.range;
        if (*number < min || *number > max) return refuse(E::OutOfRange{*number, min, max});
    }
    if (auto* color = std::get_if<Rgba>(&value); color && !is_unit(*color)) {
        return refuse(E::ColorOutOfRange{*color});
    }
    if (auto* text = std::get_if<std::string>(&value); text && !def.choices.empty()) {
        if (std::ranges::find(def.choices, *text) == def.choices.end()) {
            // The choices are views, so they are copied into strings that the error owns.
            return refuse(E::NotAChoice{*text, {def.choices.begin(), def.choices.end()}});
        }
    }
    if (auto* gradient = std::get_if<GradientValue>(&value)) {
        auto checked = check_gradient_stops(gradient->stops);
        if (!checked) return refuse(E::InvalidValue{std::move(checked).error()});
    }
    return {};
}

Result<void, std::string> check_gradient_stops(std::span<const GradientStop> stops) {
    if (stops.empty()) return fail(std::string("그러데이션에는 멈춤이 하나 이상 있어야 한다"));
    // Starting at 0 never refuses the first stop, whose offset has already passed the unit test.
    // Equal neighbours are allowed: 0.5, 0.5, 1 passes, while 0.5, 0.25 fails at stop 1.
    double previous = 0;
    for (size_t i = 0; i < stops.size(); ++i) {
        double offset = stops[i].offset;
        if (!is_unit(offset)) return fail(fill("멈춤 {}의 offset {}이(가) 0~1을 벗어난다", i, offset));
        if (offset < previous) {
            return fail(fill("멈춤 {}의 offset {}이(가) 앞 멈춤 {}보다 작다. 오름차순으로 적는다", i, offset,
                             previous));
        }
        if (!is_unit(stops[i].color)) return fail(fill("멈춤 {}의 색 성분은 0~1이어야 한다", i));
        previous = offset;
    }
    return {};
}

// The range matters only to numbers: 5 becomes 1 in 0~1 and stays 5 without a range. Colours are
// clamped to 0~1 either way, and other kinds come back unchanged.
PropValue clamp_prop_value_to_def(PropValue value, const std::optional<PropRange>& range) {
    if (auto* number = std::get_if<double>(&value); number && range) {
        *number = std::clamp(*number, range->min, range->max);
    } else if (auto* color = std::get_if<Rgba>(&value)) {
        *color = clamp_color_unit(*color);
    }
    return value;
}

// The result points into the caller's list and is valid only as long as that list. With repeated
// names the first wins; an unknown name gives null.
const PropDef* find_prop_def_in_list(std::span<const PropDef> defs, std::string_view name) {
    auto at = std::ranges::find(defs, name, &PropDef::name);
    return at == defs.end() ? nullptr : &*at;
}

}  // namespace stage
