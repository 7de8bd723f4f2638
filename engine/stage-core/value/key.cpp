/*
 * Converts interpolations between a flat form with optional fields and the Interp variant, checks
 * their parameters, and checks and searches lists of keys. The table interp_types drives both
 * conversions: interp_from_fields finds a row by name, interp_to_fields by variant index.
 * Conversion only checks which fields are present; their ranges are left to check_interp_params,
 * which check_key_interps calls as it walks the keys. The searches at the end need the ascending
 * times that check_key_interps enforces.
 */
#include "stage-core/value/key.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/match.h"
#include "base/message.h"
#include "stage-core/value/prop_def.h"

namespace stage {
namespace {

// The members of InterpFields after the type, in the order in which they are checked.
enum Field {
    // A member's number is its bit in InterpType::required and its index in field_names and in the
    // result of present_fields, so all of them must keep this order.
    X1,
    Y1,
    X2,
    Y2,
    DV1,
    DV2,
    Amplitude,
    Period,
    EaseOf,
    Mass,
    Stiffness,
    Damping,
    Velocity,
    Bounce
};
constexpr std::string_view field_names[] = {"x1",        "y1",        "x2",       "y2",    "dv1",
                                            "dv2",       "amplitude", "period",   "ease",  "mass",
                                            "stiffness", "damping",   "velocity", "bounce"};

using Build = Interp (*)(const InterpFields&);  // called once all required fields are there
struct InterpType {
    std::string_view name;
    unsigned required;  // a bit for each Field; all others are forbidden
    Build build;
    // Taken from Interp and not from the row's position, so the table need not follow the order of
    // the variant.
    size_t place;
};
// For value_curve, X1, DV1, X2 and DV2 are bits 0, 4, 2 and 5, which gives 1 + 16 + 4 + 32 = 53.
constexpr unsigned bits(std::initializer_list<Field> fields) {
    unsigned out = 0;
    for (Field field : fields) out |= 1u << field;
    return out;
}
// T must be the type that build returns; otherwise interp_to_fields would write the wrong name for
// it.
template <class T>
constexpr InterpType type(std::string_view name, std::initializer_list<Field> fields, Build build) {
    return {name, bits(fields), build, place_among<Interp, T>};
}

using F = const InterpFields&;
// A build function may dereference only the fields listed in its own row. Those are known to be
// there; reading any other would be undefined, as it is empty by then.
constexpr InterpType interp_types[] = {
    type<interp::Hold>("hold", {}, [](F) -> Interp { return interp::Hold{}; }),
    type<interp::Linear>("linear", {}, [](F) -> Interp { return interp::Linear{}; }),
    type<interp::Smooth>("smooth", {}, [](F) -> Interp { return interp::Smooth{}; }),
    type<interp::Bezier>("bezier", {X1, Y1, X2, Y2},
                         [](F f) -> Interp {
                             return interp::Bezier{*f.x1, *f.y1, *f.x2, *f.y2};
                         }),
    type<interp::ValueCurve>("value_curve", {X1, DV1, X2, DV2},
                             [](F f) -> Interp {
                                 return interp::ValueCurve{*f.x1, *f.dv1, *f.x2, *f.dv2};
                             }),
    type<interp::Elastic>("elastic", {Amplitude, Period, EaseOf},
                          [](F f) -> Interp {
                              return interp::Elastic{*f.amplitude, *f.period, *f.ease};
                          }),
    type<interp::Spring>("spring", {Mass, Stiffness, Damping, Velocity},
                         [](F f) -> Interp {
                             return interp::Spring{*f.mass, *f.stiffness, *f.damping, *f.velocity};
                         }),
    type<interp::SpringFit>("spring_fit", {Bounce},
                            [](F f) -> Interp { return interp::SpringFit{*f.bounce}; }),
};
// Leads from a variant index back to the row, for the way from Interp to its name.
constexpr auto types_by_place = rows_by_place<Interp>(interp_types);

std::array<bool, std::size(field_names)> present_fields(const InterpFields& f) {
    return {f.x1.has_value(),       f.y1.has_value(),    f.x2.has_value(),        f.y2.has_value(),
            f.dv1.has_value(),      f.dv2.has_value(),   f.amplitude.has_value(), f.period.has_value(),
            f.ease.has_value(),     f.mass.has_value(),  f.stiffness.has_value(), f.damping.has_value(),
            f.velocity.has_value(), f.bounce.has_value()};
}

}  // namespace

Result<Interp, std::string> interp_from_fields(const InterpFields& fields) {
    auto type = std::ranges::find(interp_types, fields.type, &InterpType::name);
    if (type == std::end(interp_types)) {
        // The names are written out in this text, so a new row in interp_types has to be added
        // here too.
        return fail(fill(
            "모르는 방법이다: {}. hold, linear, smooth, bezier, value_curve, elastic, spring, spring_fit "
            "가운데 하나를 쓴다",
            fields.type));
    }
    auto present = present_fields(fields);
    // One pass finds both missing and superfluous fields, and reports the first in the order of
    // Field.
    for (size_t i = 0; i < present.size(); ++i) {
        // The shift binds tighter than the &, so this is bit i. For bezier required is 15: bit 4
        // is 0, so a given dv1 is refused.
        bool required = type->required >> i & 1;
        if (required == present[i]) continue;
        return fail(fill(required ? "{}에는 {} 칸이 있어야 한다" : "{}에는 {} 칸을 쓰지 않는다", type->name,
                         field_names[i]));
    }
    return type->build(fields);
}

InterpFields interp_to_fields(const Interp& interp) {
    InterpFields f;
    f.type = types_by_place[interp.index()]->name;
    // Sets just the fields that the type's row requires, so that interp_from_fields accepts the
    // result.
    match(
        interp, [&](const interp::Bezier& i) { f.x1 = i.x1, f.y1 = i.y1, f.x2 = i.x2, f.y2 = i.y2; },
        [&](const interp::ValueCurve& i) { f.x1 = i.x1, f.dv1 = i.dv1, f.x2 = i.x2, f.dv2 = i.dv2; },
        [&](const interp::Elastic& i) { f.amplitude = i.amplitude, f.period = i.period, f.ease = i.ease; },
        [&](const interp::Spring& i) {
            f.mass = i.mass, f.stiffness = i.stiffness, f.damping = i.damping, f.velocity = i.velocity;
        },
        [&](const interp::SpringFit& i) { f.bounce = i.bounce; }, [](const auto&) {});
    return f;
}

std::string fmt_key_error(const KeyError& error) {
    using E = KeyError;
    return match(
        error.what,
        [&](const E::BadTime&) {
            // The limit is spelled out in the text and has to change together with max_key_time.
            return fill("키 {}: 시각은 절대값 1e7초 이하의 유한한 수여야 한다", error.index);
        },
        [&](const E::NotAscending& e) {
            return fill("키 {}: 앞 키보다 뒤에 있어야 한다(이 키 {}초, 앞 키 {}초)", error.index, e.time,
                        e.previous);
        },
        [&](const E::WrongKind& e) {
            return fill("키 {}: 값이 {}인데 이 속성은 {}을(를) 받는다", error.index,
                        value_kind_label(e.found), value_kind_label(e.expected));
        },
        [&](const E::BadValue&) {
            return fill("키 {}: 값이 한도를 벗어나거나 형식이 잘못되었다", error.index);
        },
        [&](const E::BadInterp& e) { return fill("키 {}: {}", error.index, e.reason); });
}

namespace {

using Checked = Result<void, std::string>;

// These checks are all false for NaN and infinities.
Checked check_unit(std::string_view name, double x) {
    if (x >= 0 && x <= 1) return {};
    return fail(fill("{}은(는) 0~1이어야 한다: {}", name, x));
}

Checked check_finite(std::string_view name, double x) {
    if (std::isfinite(x)) return {};
    return fail(fill("{}이(가) 유한한 수가 아니다", name));
}

Checked check_bounds(std::string_view name, double x, double min, double max) {
    if (x >= min && x <= max) return {};
    return fail(fill("{}은(는) {} 이상 {} 이하의 수여야 한다: {}", name, min, max, x));
}

// Only the x values are bound to 0 to 1. The y values just have to be finite, so 1.7 passes as y1
// but not as x1.
Checked check_params(const interp::Bezier& i) {
    TRY(check_unit("x1", i.x1));
    TRY(check_unit("x2", i.x2));
    TRY(check_finite("y1", i.y1));
    return check_finite("y2", i.y2);
}

Checked check_params(const interp::ValueCurve& i) {
    TRY(check_unit("x1", i.x1));
    TRY(check_unit("x2", i.x2));
    TRY(check_finite("dv1", i.dv1));
    return check_finite("dv2", i.dv2);
}

Checked check_params(const interp::Elastic& i) {
    // The finiteness test is needed because NaN < 1 is false, so NaN would otherwise pass, as
    // would infinity.
    if (!std::isfinite(i.amplitude) || i.amplitude < 1) {
        return fail(fill("amplitude는 1 이상이어야 한다: {}", i.amplitude));
    }
    if (!std::isfinite(i.period) || i.period <= 0)
        return fail(fill("period는 0보다 커야 한다: {}", i.period));
    return {};
}

// mass and stiffness start at 1e-6 and so can't be zero. damping can, which allows the undamped
// spring that spring_fit refuses.
Checked check_params(const interp::Spring& i) {
    TRY(check_bounds("mass", i.mass, 1e-6, 1e6));
    TRY(check_bounds("stiffness", i.stiffness, 1e-6, 1e6));
    TRY(check_bounds("damping", i.damping, 0, 1e6));
    return check_bounds("velocity", i.velocity, -1e6, 1e6);
}

Checked check_params(const interp::SpringFit& i) {
    // The upper end is open: 0.99 passes and 1 does not. NaN fails both comparisons and is refused
    // too.
    if (i.bounce >= 0 && i.bounce < 1) return {};
    return fail(fill("bounce는 0 이상 1 미만이어야 한다: {}. 1(감쇠 없음)은 spring을 쓴다", i.bounce));
}

// Takes the types without an overload above: hold, linear and smooth. A new type with parameters
// would be accepted here unchecked until it gets its own overload.
template <class WithoutParams>
Checked check_params(const WithoutParams&) {
    return {};
}

}  // namespace

Result<void, std::string> check_interp_params(const Interp& interp, ValueKind channel_kind) {
    // There is nothing between two bools or two texts, so their channels can only step from key to
    // key.
    bool steps_only = channel_kind == ValueKind::Bool || channel_kind == ValueKind::Text;
    if (steps_only && !std::holds_alternative<interp::Hold>(interp)) {
        return fail(fill("{} 채널에는 hold만 쓸 수 있다", value_kind_label(channel_kind)));
    }
    if (std::holds_alternative<interp::ValueCurve>(interp) && channel_kind != ValueKind::Number) {
        return fail(std::string("value_curve는 숫자 채널에만 쓸 수 있다"));
    }
    return match(interp, [](const auto& i) { return check_params(i); });
}

namespace {

bool is_valid_value(const PropValue& value) {
    if (!prop_value_is_finite(value) || !prop_value_points_in_range(value)) return false;
    auto* gradient = std::get_if<GradientValue>(&value);
    // Values other than gradients are done after the tests above; only gradients have stops to
    // check.
    return !gradient || check_gradient_stops(gradient->stops);
}

bool paths_blend(const PropValue& a, const PropValue& b) {
    auto *from = std::get_if<PathValue>(&a), *to = std::get_if<PathValue>(&b);
    // Anything that is not a pair of paths counts as blendable. A closed path of 3 points and one
    // of 4 do not blend.
    return !from || !to || (from->closed == to->closed && from->points.size() == to->points.size());
}

}  // namespace

Result<void, KeyError> check_key_interps(std::span<const Key> keys, ValueKind channel_kind) {
    using E = KeyError;
    // Stops at the first error, whose index is that of the key at fault. An empty list passes.
    for (size_t i = 0; i < keys.size(); ++i) {
        const Key& key = keys[i];
        auto refuse = [&](auto what) { return fail(KeyError{i, std::move(what)}); };

        // Negated so that a NaN time is refused, which a plain > would let through.
        if (!(std::abs(key.time) <= max_key_time)) return refuse(E::BadTime{});
        // Neighbours must be more than the tolerance apart; equal times are refused. The previous
        // time was checked in the last round, so it is finite here.
        if (i > 0 && !(keys[i - 1].time + key_time_tolerance < key.time)) {
            return refuse(E::NotAscending{key.time, keys[i - 1].time});
        }
        if (value_kind(key.value) != channel_kind)
            return refuse(E::WrongKind{channel_kind, value_kind(key.value)});
        if (!is_valid_value(key.value)) return refuse(E::BadValue{});
        // The next key's kind is not checked yet. If it is no path, paths_blend returns true and
        // the next round reports WrongKind.
        if (i + 1 < keys.size() && !std::holds_alternative<interp::Hold>(key.interp) &&
            !paths_blend(key.value, keys[i + 1].value)) {
            return refuse(E::BadInterp{"닫힘 또는 정점 수가 다른 경로 사이는 hold만 쓸 수 있다"});
        }
        // Checks the last key as well, though no segment follows it.
        auto checked = check_interp_params(key.interp, channel_kind);
        if (!checked) return refuse(E::BadInterp{std::move(checked).error()});
    }
    return {};
}

std::optional<size_t> key_index_at_or_before(std::span<const Key> keys, double time) {
    // A binary search, so the times must ascend. The tolerance lets a key slightly after time
    // still count as at it. With keys at 0, 1 and 2, time 1.5 and a tolerance below 0.5, after
    // points to the third key and the result is 1.
    auto after = std::ranges::partition_point(
        keys, [limit = time + key_time_tolerance](double t) { return t <= limit; }, &Key::time);
    // Covers an empty list, a time before the first key and NaN. Without it the subtraction below
    // would give -1, which wraps to a huge index.
    if (after == keys.begin()) return {};
    return after - keys.begin() - 1;
}

std::optional<size_t> find_key_at_time(std::span<const Key> keys, double time) {
    std::optional<size_t> index = key_index_at_or_before(keys, time);
    // The search has already ensured that the key is at most the tolerance after time; this tests
    // the other side. If two keys are close enough, the later one is found.
    return index && time <= keys[*index].time + key_time_tolerance ? index : std::nullopt;
}

}  // namespace stage
