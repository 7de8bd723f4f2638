/*
 * Brings the list of values that a module declares into one stored form, accepting many spellings
 * and noting most corrections for the author. `list_entries` finds the entries in a list or an
 * object, and `normalize_param_field` then rebuilds each one: key, label, type, default, bounds
 * and options, in an order in which later steps use the results of earlier ones. What can't be
 * corrected without guessing, such as a missing key or an unknown type, fails the whole schema.
 * The stored form has to pass a second time unchanged and without notes.
 */
#include "composition/params.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "composition/values.h"

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;
using Names = std::span<const std::string_view>;

constexpr std::string_view shape_hint =
    "값 하나의 꼴: { key, label, field_type: string | textarea | number | color | boolean | select | font | "
    "image, "
    "default_value, min?, max?, step?, options? }";

// The names that are accepted for each member. The first one is stored.
constexpr std::string_view key_names[] = {"key", "name", "id", "param"};
// "name" can be a key or a label. As the key is picked first and removed, {"name": "a"} gives the
// key "a" and a label equal to it, while {"key": "a", "name": "B"} gives the label "B".
constexpr std::string_view label_names[] = {"label", "title", "name"};
constexpr std::string_view type_names[] = {"field_type", "fieldType", "type"};
constexpr std::string_view default_names[] = {"default_value", "defaultValue", "default", "value", "initial"};
constexpr std::string_view option_names[] = {"options", "enum", "choices"};
// Used to remove all spellings that are left over after picking. A new list of names belongs here
// too.
constexpr Names all_names[] = {key_names, label_names, type_names, default_names, option_names};

// A type, and the words that are accepted for it.
struct FieldType {
    std::string_view name;
    // Written as `read_type` compares them: lower case, with "_" for spaces and hyphens. Unused
    // places are empty texts, so an empty word must never be looked up.
    std::string_view words[7];
};
constexpr FieldType field_types[] = {
    {"string", {"str", "text", "input", "string", "shorttext", "short_text"}},
    {"textarea", {"textarea", "longtext", "multiline", "long_text", "text_area", "paragraph"}},
    {"number", {"int", "float", "range", "number", "double", "slider", "integer"}},
    {"color", {"hex", "color", "colour"}},
    {"boolean", {"bool", "toggle", "switch", "boolean", "checkbox"}},
    {"select", {"enum", "select", "choice", "option", "options", "dropdown"}},
    {"image", {"img", "image", "photo", "media", "picture"}},
    {"font", {"font", "fontfamily", "font_family"}},
};
// Shown in errors. It has to be kept in step with `field_types` by hand.
constexpr std::string_view shown_types =
    "string · textarea · number · color · boolean · select · image · font";

// An entry while it is being brought into the stored form.
struct Field {
    Object members;
    std::string context = {};  // "2번째 값(speed)"
    // Shared by all entries of the schema, so notes stay in the order in which they arise.
    std::vector<std::string>& notes;

    void note(std::string_view text) { notes.push_back(fill("{}: {}", context, text)); }
};

bool has(const auto& texts, std::string_view text) {
    return std::ranges::find(texts, text) != std::end(texts);
}

// Only texts can be blank. Null, numbers and lists are not.
bool is_blank(const JsonValue& value) {
    const auto* text = value.get<std::string>();
    return text && is_all_white_space(*text);
}

// Removes a member from the entry and returns it. If it has several of the names, the first in the list
// counts.
std::optional<JsonValue> pick(Object& members, Names names, std::vector<std::string>& aliases) {
    for (std::string_view name : names) {
        const auto at = members.find(name);
        if (at == members.end() || at->second.get<std::nullptr_t>()) continue;
        // A blank key, label or type counts as missing, but an empty text is a valid default. The
        // test compares addresses, so it works only if `default_names` itself is passed.
        if (names.data() != default_names && is_blank(at->second)) continue;
        JsonValue found = std::move(at->second);
        members.erase(at);
        // Aliases are collected apart, because the first picks happen before the key is known that
        // notes start with.
        if (name != names.front()) aliases.push_back(fill("{} → {}", name, names.front()));
        return found;
    }
    return {};
}

// Returns nothing for a missing value and for one that isn't text.
std::optional<std::string> trimmed(const std::optional<JsonValue>& value) {
    const auto* text = value ? value->get<std::string>() : nullptr;
    return text ? std::optional<std::string>(trim_white_space(*text)) : std::nullopt;
}

std::vector<std::string> read_options(const std::optional<JsonValue>& options) {
    std::vector<std::string> texts;
    const auto* list = options ? options->get<JsonValue::Array>() : nullptr;
    if (!list) return texts;
    for (const JsonValue& each : *list) {
        // Options may be objects such as {"value": "a", "label": "A"}, of which only the value is
        // kept. Entries that have no form as text are left out.
        auto text = text_of(each.get<Object>() ? json_at(each, {"value"}) : each);
        if (text) texts.push_back(*std::move(text));
    }
    return texts;
}

// Options come first, since a default of a select may look like any other type. Among texts, a
// color is recognized before a line break decides between "string" and "textarea".
std::string_view guess_type(const std::optional<JsonValue>& value, bool has_options) {
    if (has_options) return "select";
    if (!value) return "string";
    if (value->get<bool>()) return "boolean";
    if (value->number()) return "number";
    const auto* text = value->get<std::string>();
    if (!text) return "string";
    if (is_hex_color(*text)) return "color";
    return text->find('\n') == text->npos ? "string" : "textarea";
}

SceneAnswer<std::string_view> read_type(Field& field, const JsonValue& type) {
    const auto* given = type.get<std::string>();
    const std::string shown = given ? *given : json_text(type);
    // "Short-Text" becomes "short_text", which is a word for "string". A type that isn't text
    // gives an empty word and fails below.
    std::string word = given ? ascii_lower(trim_white_space(*given)) : "";
    std::ranges::replace_if(
        word, [](char c) { return c == '-' || c == ' '; }, '_');
    const auto* found =
        std::ranges::find_if(field_types, [&](const FieldType& each) { return has(each.words, word); });
    if (word.empty() || found == std::end(field_types)) {
        return fail(fill("{}의 field_type '{}' 은 없는 종류예요. 쓸 수 있는 종류: {}", field.context, shown,
                         shown_types));
    }
    // Compares with the text as it was given, so even "Number" for "number" is noted.
    if (found->name != shown) field.note(fill("field_type '{}' → '{}'", shown, found->name));
    return found->name;
}

// Returns the default in the form that its type needs. For all types but number and boolean that
// is a text, which `read_choice` relies on.
SceneAnswer<JsonValue> read_default(Field& field, std::string_view type, const JsonValue& value) {
    if (type == "number") {
        if (auto number = to_number(value)) return *std::move(number);
        return fail(fill("{}의 default_value {} 는 숫자가 아니에요", field.context, json_text(value)));
    }
    if (type == "boolean") {
        if (auto flag = to_boolean(value)) return *std::move(flag);
        return fail(
            fill("{}의 default_value {} 는 true · false 가 아니에요", field.context, json_text(value)));
    }
    if (auto text = text_of(value)) return JsonValue(*std::move(text));
    // A switch given for a text type is kept as the word "true" or "false".
    if (const bool* flag = value.get<bool>()) return JsonValue(*flag ? "true" : "false");
    if (auto lines = type == "textarea" ? joined_lines(value) : std::nullopt) {
        field.note("default_value 의 배열을 줄마다 하나인 글로 바꿨어요");
        return JsonValue(*std::move(lines));
    }
    return fail(fill("{}의 default_value 는 글이어야 해요 (지금: {})", field.context, json_text(value)));
}

void read_bounds(Field& field, bool is_number) {
    std::optional<JsonValue> bounds[3];
    constexpr std::string_view names[] = {"min", "max", "step"};
    for (size_t at = 0; at < 3; ++at) {
        const JsonValue* given = field.members.get(names[at]);
        // The bound is read before the member is erased, as `given` points into the entry. Bounds
        // that aren't numbers, and all bounds of other types, are dropped without a note.
        if (given && is_number) bounds[at] = to_number(*given);
        field.members.erase(names[at]);
    }
    auto& [least, most, step] = bounds;
    // A minimum of 10 and a maximum of 2 become 2 and 10.
    if (least && most && *least->number() > *most->number()) {
        field.note("min 이 max 보다 커서 서로 바꿨어요");
        std::swap(least, most);
    }
    // Equal bounds would leave a single possible value, so both are dropped and the value has no
    // range.
    if (least && most && *least->number() == *most->number()) least = most = {};
    // Only a positive step is kept.
    if (step && *step->number() <= 0) step = {};
    for (size_t at = 0; at < 3; ++at) {
        if (bounds[at]) field.members[names[at]] = *std::move(bounds[at]);
    }
}

SceneAnswer<void> read_choice(Field& field, std::string_view type, std::vector<std::string> options,
                              std::optional<JsonValue>& value) {
    if (type != "select") {
        if (!options.empty()) field.note("select 가 아니어서 options 를 뺐어요");
        return {};
    }
    if (options.empty()) {
        return fail(fill("{}는 select 인데 options(고를 글의 배열)가 없어요", field.context));
    }
    // The default can be read as text here because `read_default` ran first for the same type. A
    // select without a default stays without one.
    if (value && !has(options, *value->get<std::string>())) {
        field.note("default_value 가 options 에 없어서 첫 번째 것으로 바꿨어요");
        value = JsonValue(options.front());
    }
    JsonValue::Array texts(options.begin(), options.end());
    field.members["options"] = std::move(texts);
    return {};
}

// `name` is the entry's name if the schema is an object.
SceneAnswer<JsonValue> normalize_param_field(size_t position, const JsonValue& item,
                                             const std::optional<std::string>& name,
                                             std::vector<std::string>& notes) {
    const auto* given = item.get<Object>();
    if (!given) return fail(fill("{}번째 값이 객체가 아니에요. {}", position, shape_hint));
    // Works on a copy, so the given schema isn't changed. Members that no rule here knows are
    // stored as they came.
    Field field = {.members = *given, .notes = notes};
    std::vector<std::string> aliases;

    auto key = trimmed(pick(field.members, key_names, aliases));
    // The name in the surrounding object counts only if the entry has no key of its own.
    if (!key && name && !is_all_white_space(*name)) key = name;
    if (!key) return fail(fill("{}번째 값에 key 가 없어요. {}", position, shape_hint));
    field.context = fill("{}번째 값({})", position, *key);
    const std::string label = trimmed(pick(field.members, label_names, aliases)).value_or(*key);
    const auto given_type = pick(field.members, type_names, aliases);
    const auto given_default = pick(field.members, default_names, aliases);
    std::vector<std::string> options = read_options(pick(field.members, option_names, aliases));
    // An entry may have several spellings of one member, such as "type" beside "field_type". The
    // ones that weren't picked go too, so that only the first names are stored.
    for (Names names : all_names) {
        for (std::string_view each : names) field.members.erase(each);
    }
    for (const std::string& alias : aliases) field.note(alias);

    // The guess needs the options, so they are read before it. A given type replaces it.
    std::string_view type = guess_type(given_default, !options.empty());
    if (given_type) {
        type = TRY(read_type(field, *given_type));
    } else {
        field.note(fill("field_type 이 없어서 '{}' 로 봤어요", type));
    }
    std::optional<JsonValue> value;
    if (given_default) value = TRY(read_default(field, type, *given_default));
    // Runs for every type, since it also removes bounds from entries that aren't numbers.
    read_bounds(field, type == "number");
    // May replace the default, so it has to run before the default is stored.
    TRY(read_choice(field, type, std::move(options), value));

    field.members["key"] = *key;
    field.members["label"] = label;
    field.members["field_type"] = type;
    if (value) field.members["default_value"] = *std::move(value);
    return JsonValue(std::move(field.members));
}

// Points into the schema, which has to outlive the entry. The name is set only if the entries come
// from an object.
struct Entry {
    const JsonValue* value;
    std::optional<std::string> name = {};
};

// Returns the entries of a list, or of an object that has them by name.
SceneAnswer<std::vector<Entry>> list_entries(const JsonValue& schema, std::vector<std::string>& notes) {
    std::vector<Entry> entries;
    // Null is an empty list, not an error.
    if (schema.get<std::nullptr_t>()) return entries;
    if (const auto* list = schema.get<JsonValue::Array>()) {
        for (const JsonValue& each : *list) entries.push_back({&each});
        return entries;
    }
    const auto* map = schema.get<Object>();
    // Takes the entries from "properties" if that is an object, as in JSON Schema, and otherwise
    // from the object itself.
    if (const auto* inner = json_at<Object>(schema, {"properties"})) map = inner;
    const auto is_object = [](const auto& member) { return member.second.template get<Object>() != nullptr; };
    // Each member has to be an object. A single entry without a list around it, such as {"key":
    // "speed"}, is therefore refused instead of being read as a value named "key".
    if (!map || !std::ranges::all_of(*map, is_object)) {
        return fail(fill("params_schema 는 배열이어야 해요. {}", shape_hint));
    }
    notes.push_back("params_schema 가 배열이 아니어서 배열로 바꿨어요");
    for (const auto& [name, value] : *map) entries.push_back({&value, name});
    return entries;
}

}  // namespace

SceneAnswer<ParamsSchema> validate_params_schema(const JsonValue& schema) {
    ParamsSchema checked;
    const std::vector<Entry> entries = TRY(list_entries(schema, checked.notes));
    for (const auto& [value, name] : entries) {
        // Positions in messages start at 1. The number of finished fields gives the position,
        // because the first bad entry ends the loop.
        JsonValue field = TRY(normalize_param_field(checked.fields.size() + 1, *value, name, checked.notes));
        const std::string_view key = text_at(field, {"key"});
        const auto has_key = [&](const JsonValue& other) { return text_at(other, {"key"}) == key; };
        // Compares the final keys, so "speed" and " speed " collide after trimming. `key` is a
        // view into `field` and must not be used after the move below.
        if (std::ranges::any_of(checked.fields, has_key)) {
            return fail(fill("params_schema 에 key '{}' 가 두 번 나와요", key));
        }
        checked.fields.push_back(std::move(field));
    }
    return checked;
}

}  // namespace app
