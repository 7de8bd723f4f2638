/*
 * Checks a tool's arguments against its schema and converts them in place to the types it names,
 * or refuses them with a sentence that says what is allowed. `read_members`, `read_list` and
 * `read_value` call one another down through nested objects and lists. A `Place` goes along with
 * its schema and path, so that a refusal can name the exact argument. The first refusal ends the
 * reading, and `TRY` passes it up to the caller.
 */
#include "editor_mcp/arguments.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "composition/values.h"
#include "editor_mcp/catalogue.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

using Done = EditorToolAnswer<void>;

constexpr size_t shown_chars = 60, shown_names = 12;
constexpr double most_whole = 1LL << 53;  // beyond this, some whole numbers share one form

// Refers to the schema without owning it, so the schema must outlive the place.
struct Place {
    const JsonValue& schema;
    std::string name;  // such as "keyframes[0].frame"
};
Done read_value(const Place& place, JsonValue& value);

// ---- Refusals

std::string shown(const JsonValue& value) {
    const std::string text = json_text(value);
    const std::string_view start = truncate_chars(text, shown_chars);
    return start.size() < text.size() ? fill("{}…", start) : text;
}

// Some arguments have a sentence of their own, which comes first.
std::string refusal(const Place& place, const JsonValue& value, std::string_view allowed) {
    // The argument's own sentence gets a text without quotation marks, and other values as JSON.
    const auto* text = value.get<std::string>();
    const std::string told = fill("{} (지금: {})", allowed, shown(value));
    const std::string_view own = text_at(place.schema, {"refusal"});
    return own.empty() ? told : fill("{}\n{}", fill(own, text ? *text : shown(value)), told);
}

// `type` has to be one of the seven in the table, since the entry found is used directly.
std::string form_of(const Place& place, std::string_view type) {
    constexpr std::pair<std::string_view, std::string_view> forms[] = {
        {"array", "배열로 적어 주세요: [ … ]"},      {"object", "객체로 적어 주세요: { … }"},
        {"string", "글로 적어 주세요: \"…\""},       {"color", "색으로 적어 주세요: #RRGGBB"},
        {"boolean", "true 나 false 로 적어 주세요"}, {"integer", "단위 없는 정수로 적어 주세요"},
        {"number", "단위 없는 숫자로 적어 주세요"}};
    const auto* form = std::ranges::find(forms, type, &std::pair<std::string_view, std::string_view>::first);
    // Seconds are easily mistaken for frames, so integers that count frames get an extra hint.
    // Either the name or the schema's `frames` flag can tell.
    const bool counts_frames =
        type == "integer" && (place.name.contains("frame") || flag_at(place.schema, {"frames"}));
    return fill("{} 은(는) {}{}", place.name, form->second,
                counts_frames ? ". 초가 아니라 프레임이에요 (초 × fps)" : "");
}

// How many letters must be added, removed or replaced to turn one name into the other.
size_t difference(std::string_view a, std::string_view b) {
    // `row[j]` is the cost of turning the letters of `a` handled so far into the first `j` letters
    // of `b`. At first nothing is handled, so the costs are 0, 1, 2 and so on, for adding each
    // letter.
    std::vector<size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (size_t i = 0; i < a.size(); ++i) {
        // `before` keeps the value up and to the left in the full table, which the single row
        // would otherwise have overwritten. "fram" and "frame" end with a cost of 1.
        size_t before = std::exchange(row[0], i + 1);
        for (size_t j = 0; j < b.size(); ++j) {
            const size_t replaced = before + (ascii_lower(a[i]) != ascii_lower(b[j]));
            before = std::exchange(row[j + 1], std::min({replaced, row[j] + 1, row[j + 1] + 1}));
        }
    }
    return row.back();
}

// Lists what is allowed, nearest first. Names within other arguments count if they are the same.
std::string nearest_names(const Object& known, std::string_view wrong) {
    std::vector<std::pair<size_t, std::string>> names;
    // Cutting the name bounds the work of comparing it, however long it is.
    const std::string_view start = truncate_chars(wrong, shown_chars);
    for (const auto& [name, schema] : known) {
        // Adding 1 keeps 0 free for an identical name inside another argument, which is listed
        // before even a close misspelling.
        names.emplace_back(difference(start, name) + 1, name);
        const JsonValue& inner =
            json_at(schema, {"type"}) == JsonValue("array") ? json_at(schema, {"items"}) : schema;
        // If the argument is an array, the search looks at its items, and the name is shown like
        // `keyframes[].frame`. Comparing the addresses tells which of the two was searched.
        if (json_at(inner, {"properties", wrong}) != JsonValue())
            names.emplace_back(0, fill("{}{}.{}", name, &inner == &schema ? "" : "[]", wrong));
    }
    // Names at the same distance keep the schema's order.
    std::ranges::stable_sort(names, {}, &std::pair<size_t, std::string>::first);
    std::vector<std::string> listed;
    for (const auto& [_, name] : names) {
        if (listed.size() < shown_names) listed.push_back(name);
    }
    return fill("{}{}", join(listed, " · "), listed.size() < names.size() ? " …" : "");
}

// ---- Single values

std::optional<JsonValue> as_type(const JsonValue& value, std::string_view type) {
    if (type == "number") return to_number(value);
    if (type == "boolean") return to_boolean(value);
    const auto* text = value.get<std::string>();
    if (type == "string") return text ? std::optional(value) : std::nullopt;
    if (type == "color") return text && is_color(*text) ? std::optional(value) : std::nullopt;
    // Reached for "integer", the type that isn't handled above, so callers must keep "array" and
    // "object" away.
    const auto number = read_param_number(value);
    // 3.0 is whole and 3.5 isn't. The limit also keeps infinity and huge numbers from the
    // conversion below, which is undefined for values that don't fit.
    const bool is_whole = number && *number == std::trunc(*number) && std::abs(*number) <= most_whole;
    return is_whole ? std::optional(JsonValue(int64_t(*number))) : std::nullopt;
}

// An empty `given` means that nothing was chosen, which gets a different sentence.
std::string wrong_choice(const Place& place, std::string_view given) {
    const std::vector<std::string> choices = texts_at(place.schema, {"enum"});
    const std::string told =
        fill(text_at(place.schema, {"refusal"}, given.empty() ? "골라 주세요" : "쓸 수 없는 값이에요: {}"),
             truncate_chars(given, shown_chars));
    const auto is_told = [&](const std::string& choice) { return told.contains(choice); };
    // If the sentence already contains each choice, listing them again would add nothing.
    if (std::ranges::all_of(choices, is_told)) return told;
    return fill("{}\n{} 에 쓸 수 있는 것: {}", told, place.name, join(choices, " · "));
}
Done read_choice(const Place& place, JsonValue& value) {
    const std::vector<std::string> choices = texts_at(place.schema, {"enum"});
    const std::string& given = *value.get<std::string>();
    // Without an `enum`, any text will do. An exact match is accepted before the looser comparison
    // below.
    if (choices.empty() || std::ranges::count(choices, given)) return {};
    const auto same = std::ranges::find(choices, ascii_lower(trim_white_space(given)),
                                        [](const std::string& choice) { return ascii_lower(choice); });
    // For a choice such as "linear", " Linear " is accepted and replaced with the schema's
    // spelling. An argument with a refusal of its own must match exactly.
    const bool is_exact = place.schema.find("refusal");
    if (is_exact || same == choices.end()) return fail(wrong_choice(place, given));
    value = *same;
    return {};
}

// Both bounds are allowed values, and either may be absent. The value must already be a number.
Done check_range(const Place& place, const JsonValue& value) {
    const auto least = json_at(place.schema, {"minimum"}).number(),
               most = json_at(place.schema, {"maximum"}).number();
    const double number = *value.number();
    if (!(least && number < *least) && !(most && number > *most)) return {};
    // Without `most`, the number can only have failed against `least`, so that one is there.
    const std::string range =
        most ? fill("{} ~ {} 사이로", least.value_or(0), *most) : fill("{} 이상으로", *least);
    return fail(refusal(place, value, fill("{} 은(는) {} 적어 주세요", place.name, range)));
}

// ---- Lists and objects

Done read_list(const Place& place, Array& list) {
    // A schema's `count` is the exact length, not a limit.
    const JsonValue& count = json_at(place.schema, {"count"});
    if (count != JsonValue() && list.size() != count.number())
        return fail(
            fill("{} 은(는) 값 {}개의 배열이에요 (지금: {}개)", place.name, *count.number(), list.size()));
    const JsonValue& items = json_at(place.schema, {"items"});
    for (size_t at = 0; at < list.size(); ++at)
        TRY(read_value({items, fill("{}[{}]", place.name, at)}, list[at]));
    return {};
}

// Some names are refused for a reason of their own.
Done check_refused_names(const Place& place, std::string_view name) {
    const auto* refused = json_at<Object>(place.schema, {"refused_names"});
    for (const auto& [start, reason] : refused ? *refused : Object()) {
        // The names in the schema are beginnings, so one entry can refuse a whole group of names.
        if (name.starts_with(start)) return fail(*reason.get<std::string>());
    }
    return {};
}

// An absent member reads as "", so callers needn't check whether there is an action.
std::string_view text_of(const Object& members, std::string_view name) {
    const JsonValue* member = members.get(name);
    return member ? text_at(*member, {}) : "";
}

// Some agents send all arguments, with such values for those that they don't need.
bool asks_nothing(const JsonValue& value) {
    return value == JsonValue(false) || value == JsonValue(0) || value == JsonValue("") ||
           value == JsonValue(Array()) || value == JsonValue(Object());
}

// Some arguments only mean something to some of a tool's actions. The others would ignore them.
Done check_action(const Place& place, const JsonValue& value, std::string_view action) {
    const std::vector<std::string> only = texts_at(place.schema, {"only"});
    if (only.empty() || asks_nothing(value) || std::ranges::count(only, action)) return {};
    return fail(fill("{} 은(는) action={} 에서만 써요 (지금: {})", place.name, join(only, " · "), action));
}

// Works in several passes whose order matters: values are converted first, then absent ones are
// removed, then required ones are looked for. The checks that compare one member with another come
// last, when those are in their final form.
Done read_members(const Place& place, Object& members) {
    const auto* known = json_at<Object>(place.schema, {"properties"});
    if (!known) return {};
    const bool is_open = flag_at(place.schema, {"additionalProperties"});
    const std::string prefix = place.name.empty() ? "" : place.name + ".";
    std::vector<std::string> absent;
    for (auto& [name, value] : members) {
        const JsonValue* schema = known->get(name);
        if (!schema && !is_open) {
            TRY(check_refused_names(place, name));
            return fail(fill("없는 이름이에요: {}{}\n쓸 수 있는 것: {}", prefix,
                             truncate_chars(name, shown_chars), nearest_names(*known, name)));
        }
        // An empty text can't be a choice or a color, so it is treated like null: as if the
        // argument hadn't been sent.
        const bool is_unchosen = schema && value == JsonValue("") &&
                                 (schema->find("enum") || text_at(*schema, {"type"}) == "color");
        if ((value == JsonValue() || is_unchosen) && !is_open) absent.push_back(name);
        if (schema && value != JsonValue() && !is_unchosen) TRY(read_value({*schema, prefix + name}, value));
    }
    // Erasing inside the loop above would disturb its iteration. Doing it before the next loop
    // makes a required argument that was null count as missing.
    for (const std::string& name : absent) members.erase(name);
    for (const std::string& name : texts_at(place.schema, {"required"})) {
        if (members.contains(name)) continue;
        // A required name must also be among the properties, as its schema is used without a
        // check.
        const Place missing = {*known->get(name), prefix + name};
        // Tools refuse most of their own missing arguments, since some have usual values.
        if (json_at(missing.schema, {"enum"}) != JsonValue()) return fail(wrong_choice(missing, ""));
        // At the top level the name is empty, and the tool itself decides about the missing
        // argument. Within nested objects it is refused here.
        if (!place.name.empty()) return fail(fill("{} 이(가) 필요해요", missing.name));
    }
    // Needs a pass of its own, because `action` may come after the arguments that depend on it,
    // and its spelling may have been corrected above.
    for (const auto& [name, value] : members) {
        if (const JsonValue* schema = known->get(name))
            TRY(check_action({*schema, prefix + name}, value, text_of(members, "action")));
    }
    // The range of a key's value depends on the property that it moves.
    const JsonValue& range = json_at(place.schema, {"ranges", text_of(members, "prop")});
    // A schema with `ranges` must therefore require a numeric `value`. A property without a range
    // isn't checked.
    return range == JsonValue() ? Done() : check_range({range, prefix + "value"}, *members.get("value"));
}

// A schema without a type accepts the value as it is. Lists and objects are read in place, and
// other values are replaced with their converted form before the choice or range is checked.
Done read_value(const Place& place, JsonValue& value) {
    const std::string_view type = text_at(place.schema, {"type"});
    if (type.empty()) return {};
    if (type == "array" && value.get<Array>()) return read_list(place, *value.get<Array>());
    if (type == "object" && value.get<Object>()) return read_members(place, *value.get<Object>());
    // A value that should be a list or an object but isn't gets here. It must not reach `as_type`,
    // which would try to read it as an integer.
    const bool is_plain = type != "array" && type != "object";
    auto read = is_plain ? as_type(value, type) : std::nullopt;
    if (!read) return fail(refusal(place, value, form_of(place, type)));
    value = *std::move(read);
    return value.get<std::string>() ? read_choice(place, value)
           : value.number()         ? check_range(place, value)
                                    : Done();
}

}  // namespace

EditorToolAnswer<JsonValue> read_tool_arguments(std::string_view tool, JsonValue args) {
    // Missing arguments are read as an empty object, so the checks for required ones still apply.
    if (args == JsonValue()) args = Object();
    if (!args.get<Object>()) return fail(fill("인자는 객체로 적어 주세요: { … } (지금: {})", shown(args)));
    TRY(read_members({timeline_tool_schema(tool), ""}, *args.get<Object>()));
    return args;
}

}  // namespace app
