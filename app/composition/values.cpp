/*
 * Turns loosely written JSON values into the type that a module's field declares, or refuses them
 * with a message naming the accepted form. read_field_value is the way in for a whole field:
 * to_field_value picks a reader by "field_type", and an empty optional from it means refusal,
 * which field_form then words. The readers share no state, so they can also be called singly and
 * in any order.
 */
#include "composition/values.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/text.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

std::optional<std::string> text_of(const JsonValue& value) {
    if (const auto* text = value.get<std::string>()) return *text;
    return value.number() ? std::optional(json_text(value)) : std::nullopt;
}

// One element that is neither a text nor a number rejects the whole list, while an empty list
// gives an empty text.
std::optional<std::string> joined_lines(const JsonValue& value) {
    const auto* list = value.get<JsonValue::Array>();
    if (!list) return {};
    std::string lines;
    for (const JsonValue& each : *list) {
        const auto line = text_of(each);
        if (!line) return {};
        // Compares addresses, not contents, so ["a", "a"] still becomes "a\na".
        if (&each != &list->front()) lines += '\n';
        lines += *line;
    }
    return lines;
}

bool is_hex_color(std::string_view text) {
    text = trim_white_space(text);
    if (!text.starts_with('#')) return false;
    text.remove_prefix(1);
    const bool fits = text.size() == 3 || text.size() == 4 || text.size() == 6 || text.size() == 8;
    return fits && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

bool is_color(std::string_view text) {
    const std::string name = ascii_lower(trim_white_space(text));
    // Only the shape counts: "rgb(0 0 0)" has its first non-letter at 3, a bracket, and passes,
    // whereas "12px" has it at 0 and fails.
    const size_t end = name.find_first_not_of("abcdefghijklmnopqrstuvwxyz");
    return is_hex_color(text) || (end > 0 && (end == name.npos || name[end] == '('));
}

std::optional<double> read_param_number(const JsonValue& value) {
    if (const auto number = value.number()) return number;
    const auto* text = value.get<std::string>();
    if (!text) return {};
    std::string_view digits = trim_white_space(*text);
    // Drops a single plus, but leaves "+-5" as it is so that it isn't turned into -5.
    if (digits.starts_with('+') && !digits.starts_with("+-")) digits.remove_prefix(1);
    return parse_number(digits);
}

std::optional<JsonValue> to_number(const JsonValue& value) {
    if (value.number()) return value;
    const auto number = read_param_number(value);
    if (!number) return {};
    // "3.0" becomes the integer 3 and "2.5" stays a double. The bound keeps the cast within
    // int64_t and also stops infinity, which equals its own trunc.
    const bool is_whole = std::trunc(*number) == *number && std::abs(*number) < 1e15;
    return is_whole ? JsonValue(int64_t(*number)) : JsonValue(*number);
}

std::optional<JsonValue> to_boolean(const JsonValue& value) {
    // Tests whether a boolean is present, not whether it is true, so false is returned here too.
    if (value.get<bool>()) return value;
    if (const auto number = value.number()) {
        return *number == 0 || *number == 1 ? std::optional(JsonValue(*number == 1)) : std::nullopt;
    }
    const auto* text = value.get<std::string>();
    const std::string word = text ? ascii_lower(trim_white_space(*text)) : "";
    return word == "true" || word == "false" ? std::optional(JsonValue(word == "true")) : std::nullopt;
}

namespace {

// Modules only show the film's own pictures, by their ids ("m1798977635074_5"), and pictures that come as an
// address. For anything else, such as the name of a file, they would stay empty.
bool is_picture(std::string_view text) {
    const bool is_address =
        text.starts_with("data:image/") || text.starts_with("blob:") || text.starts_with("http://127.0.0.1:");
    // The search starts after the "m": "m12_5" passes, but "my_photo.png" fails at its "y".
    const bool is_id =
        text.starts_with('m') && text.contains('_') && text.find_first_not_of("0123456789_", 1) == text.npos;
    return text.empty() || is_address || is_id;
}

// Describes the values that the field takes.
std::string field_form(const JsonValue& field) {
    const std::string_view type = text_at(field, {"field_type"});
    const auto least = json_at(field, {"min"}).number(), most = json_at(field, {"max"}).number();
    // Names the range only if both limits exist, though to_field_value also enforces a single one.
    if (type == "number")
        return least && most ? fill("단위 없는 숫자 {} ~ {}", *least, *most) : "단위 없는 숫자";
    if (type == "boolean") return "true · false";
    if (type == "color") return "#RRGGBB";
    if (type == "image") return "manage_media 가 알려 준 그림의 id";
    const std::vector<std::string> options = texts_at(field, {"options"});
    return type == "select" && !options.empty() ? join(options, " · ") : "글";
}

std::optional<JsonValue> to_field_value(const JsonValue& field, const JsonValue& value) {
    const std::string_view type = text_at(field, {"field_type"});
    // A field without a type takes its value unchanged.
    if (type.empty()) return value;
    if (type == "boolean") return to_boolean(value);
    if (type == "number") {
        const auto number = to_number(value);
        const auto least = json_at(field, {"min"}).number(), most = json_at(field, {"max"}).number();
        // Both limits are inclusive: with a max of 10, "10" passes and 10.5 doesn't. An unreadable
        // number isn't outside, but is returned as the empty optional it already is.
        const bool is_outside =
            number && ((least && number->number() < *least) || (most && number->number() > *most));
        return is_outside ? std::nullopt : number;
    }
    auto text = text_of(value);
    // Only a textarea accepts a list, so ["a", 2] becomes "a\n2" there and is refused elsewhere.
    if (!text && type == "textarea") text = joined_lines(value);
    if (!text || (type == "color" && !is_color(*text)) || (type == "image" && !is_picture(*text))) return {};
    const std::vector<std::string> options = texts_at(field, {"options"});
    // Options must match exactly, including case and spaces. A number is compared by its JSON
    // text, so 2 matches the option "2".
    if (type == "select" && !options.empty() && std::ranges::find(options, *text) == options.end()) return {};
    return JsonValue(*std::move(text));
}

}  // namespace

SceneAnswer<JsonValue> read_field_value(const JsonValue& field, const JsonValue& value) {
    // Checks that a value was read, so a result of false or 0 still counts as success.
    if (auto read = to_field_value(field, value)) return *std::move(read);
    // The refused value is cut to 60 characters, as it may be a whole picture in a data address.
    return fail(fill("params.{} 은(는) {} 로 적어 주세요 (지금: {})", text_at(field, {"key"}),
                     field_form(field), truncate_chars(json_text(value), 60)));
}

}  // namespace app
