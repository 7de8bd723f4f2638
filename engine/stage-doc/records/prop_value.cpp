// Reads and writes property values, whose kind follows from the shape of the JSON.
#include <cmath>

#include "base/match.h"
#include "base/message.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

// ---- Numbers within values: finite, and without a sign on 0

void write_finite(JsonWriter& out, const double& value) {
    // Refusing doesn't stop the writer; the caller learns of it from refusal() at the end.
    if (!std::isfinite(value)) out.refuse(not_finite_message);
    // -0.0 == 0, so it is written as 0.0, and equal values give equal text.
    out.number(value == 0 ? 0.0 : value);
}
constexpr JsonForm<double> finite_form = custom_form<double, read_number, write_finite>;
// Each half goes through finite_form, so points get the same checks as single numbers.
constexpr JsonForm<Point> finite_point_form =
    converted_form<Point, array_of<finite_form, 2>, point_of_pair, pair_of_point>;

constexpr JsonMember path_point_members[] = {
    json_member<&PathPoint::pos>("pos", Required, finite_point_form),
    json_member<&PathPoint::handle_in>("in", Required, finite_point_form),
    json_member<&PathPoint::handle_out>("out", Required, finite_point_form),
};
constexpr JsonRecord path_point_record = {"PathPoint", path_point_members};
constexpr JsonForm<PathPoint> path_point_form = record_or_array_form<PathPoint>(path_point_record);

constexpr JsonMember gradient_stop_members[] = {
    json_member<&GradientStop::offset>("offset", Required, finite_form),
    json_member<&GradientStop::color>("color", Required),
};
constexpr JsonRecord gradient_stop_record = {"GradientStop", gradient_stop_members};
constexpr JsonForm<GradientStop> gradient_stop_form =
    record_or_array_form<GradientStop>(gradient_stop_record);

// ---- The three kinds that are written as objects

struct ValueFields {
    // Collects the members first, because only the full set tells which kind the value has.
    std::string text;
    bool closed = false;
    std::vector<PathPoint> points;
    std::vector<GradientStop> stops;
};
// In the same order as the bits below.
constexpr JsonMember value_members[] = {
    json_member<&ValueFields::text>("text", Sparse),
    json_member<&ValueFields::closed>("closed", Sparse),
    json_member<&ValueFields::points>("points", Sparse, list_of<path_point_form>),
    json_member<&ValueFields::stops>("stops", Sparse, list_of<gradient_stop_form>),
};
enum : unsigned { HasText = 1, HasClosed = 2, HasPoints = 4, HasStops = 8 };

// Notes each key as a bit in `seen`, reads its value into `fields`, and picks the kind from the
// bits at the end. `value` is assigned only on success.
bool read_object_value(JsonReader& in, uint32_t node, PropValue& value) {
    const JsonTree& tree = in.tree;
    ValueFields fields;
    unsigned seen = 0;
    // Keys and values alternate; the value's `next` leads past anything nested in it to the next
    // key.
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        auto* member = std::ranges::find_if(value_members,
                                            [&](const JsonMember& m) { return tree.is_string(at, m.name); });
        if (member == std::end(value_members)) {
            constexpr std::string_view message =
                R"(모르는 칸: {}. 글은 {"text"}, 경로는 {"closed", "points"}, 그러데이션은 {"stops"}만 쓴다)";
            return in.fail(fill(message, tree.string(at)), node, tree[at].end);
        }
        // The position in value_members gives the bit: points is at 2, so 1 << 2 = 4 = HasPoints.
        unsigned bit = 1u << (member - value_members);
        // Checked before reading, so a repeated key can't replace what the first one gave.
        if (seen & bit) return in.fail(fill("값에 {} 칸이 두 번 있다", member->name), node, tree[at].end);
        seen |= bit;
        if (!member->form->read(*member->form, in, at + 1, member->get(&fields))) return false;
    }
    // The bits must match exactly. closed with points gives 2 | 4 = 6, a path; text with stops
    // gives 1 | 8 = 9 and ends in the default.
    switch (seen) {
        // Only an empty object gets here, since unknown keys have already failed.
        case 0:
            return in.fail("글 값에는 text 칸이 있어야 한다", node);
        case HasText:
            value = std::move(fields.text);
            return true;
        case HasClosed | HasPoints:
            value = PathValue{fields.closed, std::move(fields.points)};
            return true;
        case HasStops:
            value = GradientValue{std::move(fields.stops)};
            return true;
        // Half a path gets its own message, which names both members it needs.
        case HasClosed:
        case HasPoints:
            return in.fail("경로 값에는 closed와 points 칸이 함께 있어야 한다", node);
        default:
            return in.fail("글(text), 경로(closed, points), 그러데이션(stops)의 칸을 한 값에 섞어 쓸 수 없다",
                           node);
    }
}

}  // namespace

bool read_prop_value(JsonReader& in, uint32_t node, PropValue& value) {
    const JsonTree& tree = in.tree;
    switch (tree[node].kind) {
        case JsonKind::Bool:
            value = tree.is_true(node);
            return true;
        case JsonKind::Integer:
        case JsonKind::Real:
            // Integers become doubles too, so 1 and 1.0 give the same value.
            value = tree.number(node);
            return true;
        case JsonKind::Text: {
            // A bare string can only be a colour; text needs the object form, so the text
            // "#ff0000" isn't mistaken for red.
            Result<Rgba, std::string> color = parse_color_hex(tree.string(node));
            if (!color) {
                constexpr std::string_view message =
                    R"(문자열 값은 색(#rrggbb 또는 #rrggbbaa)만 된다. 글은 {"text": "…"}로 적는다: {})";
                return in.fail(fill(message, quoted(color.error())), node);
            }
            value = *color;
            return true;
        }
        case JsonKind::Null:
            return in.wrong_type(
                node,
                R"(숫자, true/false, "#rrggbbaa" 색, {"text": "글"}, 경로 {"closed", "points"}, 그러데이션 {"stops"} 가운데 하나)");
        case JsonKind::Array:
            return in.fail(
                "배열은 값으로 쓸 수 없다. 두 숫자가 필요한 속성은 position.x, position.y처럼 나눠 적는다",
                node, tree[node].begin + 1);
        case JsonKind::Object:
            return read_object_value(in, node, value);
    }
    // Each case returns, so a new JsonKind needs a case of its own: getting here is undefined
    // behaviour.
    std::unreachable();
}

// Takes the opposite way from read_prop_value: each kind gets the shape by which the reader knows
// it.
void write_prop_value(JsonWriter& out, const PropValue& value) {
    match(
        value, [&](bool truth) { out.boolean(truth); }, [&](double number) { write_finite(out, number); },
        [&](const Rgba& color) { write_color(out, color); },
        [&](const std::string& text) {
            out.begin_object();
            out.key("text");
            out.text(text);
            out.end_object();
        },
        [&](const PathValue& path) {
            out.begin_object();
            out.key("closed");
            // Written even if false, since the reader refuses points without closed.
            out.boolean(path.closed);
            out.key("points");
            write_json(out, path.points, list_of<path_point_form>);
            out.end_object();
        },
        [&](const GradientValue& gradient) {
            out.begin_object();
            // An empty list is still written: {} would have no kind when read again.
            out.key("stops");
            write_json(out, gradient.stops, list_of<gradient_stop_form>);
            out.end_object();
        });
}

bool read_color(JsonReader& in, uint32_t node, Rgba& color) {
    std::string text;
    if (!read_text(in, node, text)) return false;
    Result<Rgba, std::string> parsed = parse_color_hex(text);
    if (!parsed) return in.fail(fill("색은 #rrggbb 또는 #rrggbbaa로 적는다: {}", text), node);
    // Assigned only after parsing, so a failed read leaves `color` alone.
    color = *parsed;
    return true;
}
void write_color(JsonWriter& out, const Rgba& color) {
    out.text(color_hex(color));
}

}  // namespace stage
