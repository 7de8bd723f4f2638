/*
 * Turns scanned JSON text into JsonValue objects and writes such values back as text. Scanning
 * gives a flat tree in which children follow their parent, and json_value and object_value call
 * each other to build a value from a node and all below it. Writing walks the value the same way
 * and leaves separators and layout to JsonWriter.
 */
#include "base/json/value.h"

#include <algorithm>
#include <charconv>

#include "base/json/fault.h"
#include "base/match.h"

namespace stage {
namespace {

JsonValue::Object object_value(const JsonTree& tree, uint32_t node) {
    struct Member {
        std::string name;
        uint32_t value;
    };
    std::vector<Member> members;
    // A member is a name node with its value right after it. The value's `next` leads past
    // everything nested in it, to the following name.
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        members.push_back({tree.string(at), at + 1});
    }
    // The sort must be stable: equal names stay in document order, so the last one overwrites the
    // others below. From b=1, a=2, b=3 the map gets a=2 and b=3. Sorted names also let NameMap
    // append instead of shifting entries.
    std::ranges::stable_sort(members, {}, &Member::name);
    JsonValue::Object object;
    object.reserve(members.size());
    for (const Member& member : members) object.insert_or_assign(member.name, json_value(tree, member.value));
    return object;
}

}  // namespace

JsonValue json_value(const JsonTree& tree, uint32_t node) {
    switch (tree[node].kind) {
        case JsonKind::Null:
            return {};
        case JsonKind::Bool:
            return tree.is_true(node);
        case JsonKind::Integer:
            if (std::optional<JsonInteger> integer = tree.integer(node)) {
                return integer->negative ? JsonValue(int64_t(-integer->size)) : JsonValue(integer->size);
            }
            // An integer for which integer() gives nothing is read as a double instead.
            [[fallthrough]];
        case JsonKind::Real:
            return tree.number(node);
        case JsonKind::Text:
            return tree.string(node);
        case JsonKind::Array: {
            JsonValue::Array array;
            array.reserve(tree.count(node));
            for (uint32_t at = node + 1; at < tree[node].next; at = tree[at].next) {
                array.push_back(json_value(tree, at));
            }
            return array;
        }
        case JsonKind::Object:
            return object_value(tree, node);
    }
    std::unreachable();
}

Result<JsonValue, JsonFault> parse_json(std::string_view text) {
    return json_value(TRY(scan_json(text)));
}

// Whole numbers above 2^53 may be rounded. A bool doesn't count as a number and gives nullopt,
// like null, texts and containers.
std::optional<double> JsonValue::number() const {
    return match(
        data, [](uint64_t value) { return std::optional(double(value)); },
        [](int64_t value) { return std::optional(double(value)); },
        [](double value) { return std::optional(value); },
        [](const auto&) { return std::optional<double>(); });
}

void write_json(JsonWriter& out, const JsonValue& value) {
    match(
        value.data, [&](std::nullptr_t) { out.null(); }, [&](bool truth) { out.boolean(truth); },
        [&](uint64_t number) { out.integer(number); }, [&](int64_t number) { out.integer(number); },
        [&](double number) { out.number(number); }, [&](const std::string& text) { out.text(text); },
        [&](const JsonValue::Array& array) {
            out.begin_array();
            for (const JsonValue& element : array) write_json(out, element);
            out.end_array();
        },
        [&](const JsonValue::Object& object) {
            out.begin_object();
            for (const auto& [name, member] : object) {
                out.key(name);
                write_json(out, member);
            }
            out.end_object();
        });
}

std::string json_text(const JsonValue& value, JsonStyle style) {
    JsonWriter out(style);
    write_json(out, value);
    return out.take();
}

}  // namespace stage
