#include "base/json/record.h"

#include <algorithm>
#include <limits>

#include "base/message.h"

namespace stage {
namespace {

constexpr size_t none = size_t(-1);

std::vector<std::string_view> member_names(const JsonRecord& record) {
    std::vector<std::string_view> names;
    for (const JsonMember& member : record.members) names.push_back(member.name);
    return names;
}

// Written files keep their members in order, so each search begins where the last one ended.
size_t find_member(const JsonRecord& record, const JsonTree& tree, uint32_t name, size_t from) {
    size_t count = record.members.size();
    for (size_t i = 0; i < count; ++i) {
        size_t index = from + i < count ? from + i : from + i - count;
        if (tree.is_string(name, record.members[index].name)) return index;
    }
    return none;
}

// Finds the last value given for each member.
std::array<uint32_t, 64> find_last_values(const JsonRecord& record, const JsonTree& tree, uint32_t node) {
    std::array<uint32_t, 64> last = {};
    size_t index = none;
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        index = find_member(record, tree, at, index + 1);
        if (index != none) last[index] = at + 1;
    }
    return last;
}

}  // namespace

bool JsonReader::wrong_type(uint32_t node, std::string_view expected) {
    bool nested = tree[node].kind == JsonKind::Array || tree[node].kind == JsonKind::Object;
    return fail(invalid_type(json_found(tree, node), expected), node,
                nested ? tree[node].begin + 1 : tree[node].end);
}

bool JsonReader::repeated_name(uint32_t node, uint32_t name) {
    return fail(fill("같은 이름이 두 번 있다: {}", tree.string(name)), node, tree[name].end);
}

bool read_record(const JsonRecord& record, JsonReader& in, uint32_t node, void* value, std::string_view tag) {
    const JsonTree& tree = in.tree;
    if (tree[node].kind != JsonKind::Object) return in.wrong_type(node, "JSON 객체");
    std::array<uint32_t, 64> last;
    if (in.dialect == JsonDialect::Page) last = find_last_values(record, tree, node);
    uint64_t seen = 0;
    size_t index = none;
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        if (!tag.empty() && tree.is_string(at, tag)) continue;
        index = find_member(record, tree, at, index + 1);
        if (index == none && record.unknown == JsonRecord::PassOver) continue;
        if (index == none) return in.fail(unknown_field(tree.string(at), member_names(record)), at);
        if (in.dialect == JsonDialect::Page && last[index] != at + 1) continue;
        const JsonMember& member = record.members[index];
        uint64_t bit = uint64_t(1) << index;
        if (seen & bit) return in.fail(duplicate_field(member.name), node, tree[at].end);
        seen |= bit;
        if (!member.form->read(*member.form, in, at + 1, member.get(value))) return false;
    }
    for (const JsonMember& member : record.members) {
        if (member.presence == Required && !(seen & 1)) return in.fail(missing_field(member.name), node);
        seen >>= 1;
    }
    return true;
}

bool read_record_or_array(const JsonRecord& record, JsonReader& in, uint32_t node, void* value) {
    switch (in.tree[node].kind) {
        case JsonKind::Object:
            return read_record(record, in, node, value);
        case JsonKind::Array:
            return read_elements(
                record, in, node, node + 1, value,
                fill("struct {} with {}", record.name, element_count(record.members.size())));
        default:
            return in.wrong_type(node, fill("struct {}", record.name));
    }
}

bool read_elements(const JsonRecord& record, JsonReader& in, uint32_t node, uint32_t first, void* value,
                   std::string_view expected) {
    uint32_t at = first;
    uint32_t end = in.tree[node].next;
    for (size_t i = 0; i < record.members.size(); ++i) {
        const JsonMember& member = record.members[i];
        if (at == end) {
            if (member.presence == Required) return in.fail(invalid_length(i, expected), node);
            continue;
        }
        if (!member.form->read(*member.form, in, at, member.get(value))) return false;
        at = in.tree[at].next;
    }
    return check_surplus(in, node, at, record.members.size());
}

bool check_surplus(JsonReader& in, uint32_t node, uint32_t at, size_t size) {
    if (at == in.tree[node].next) return true;
    if (in.in_file()) return in.fail("trailing characters", node, in.tree[at].begin + 1);
    size_t found = size;
    for (; at < in.tree[node].next; at = in.tree[at].next) ++found;
    return in.fail(invalid_length(found, element_count(size) + " in sequence"), node);
}

void write_record(const JsonRecord& record, JsonWriter& out, const void* value) {
    out.begin_object();
    write_members(record, out, value);
    out.end_object();
}

void write_members(const JsonRecord& record, JsonWriter& out, const void* value) {
    for (const JsonMember& member : record.members) {
        if (member.presence == Sparse && member.is_default(value)) continue;
        out.key(member.name);
        member.form->write(*member.form, out, member.get(const_cast<void*>(value)));
    }
}

namespace {

// In files, a value that can't name a choice is reported as an error of its own.
bool refuse_choice(JsonReader& in, uint32_t node, std::string_view expected) {
    if (!in.in_file()) return in.wrong_type(node, "string or map");
    if (!expected.empty()) return in.wrong_type(node, expected);
    return in.fail("expected value", node, in.tree[node].begin + 1);
}

}  // namespace

bool read_choice(JsonReader& in, uint32_t node, std::span<const std::string_view> names,
                 std::string_view expected, uint8_t& index) {
    const JsonTree& tree = in.tree;
    uint32_t name = node;
    if (tree[node].kind == JsonKind::Object) {
        name = node + 1;
        if (tree.count(node) != 1) {
            if (in.in_file()) return refuse_choice(in, node, expected);
            return in.fail(invalid_value("map", "map with a single key"), node);
        }
    } else if (tree[node].kind != JsonKind::Text) {
        return refuse_choice(in, node, expected);
    }
    auto found = std::ranges::find_if(names, [&](std::string_view n) { return tree.is_string(name, n); });
    if (found == names.end()) {
        return in.fail(unknown_variant(tree.string(name), names), node, tree[name].end);
    }
    if (name != node) {
        uint32_t data = name + 1;
        bool nothing = tree[data].kind == JsonKind::Null ||
                       (!in.in_file() && tree[data].kind == JsonKind::Object && tree.count(data) == 0);
        if (!nothing) return in.wrong_type(data, "unit");
    }
    index = uint8_t(found - names.begin());
    return true;
}

bool read_bool(JsonReader& in, uint32_t node, bool& value) {
    if (in.tree[node].kind != JsonKind::Bool) return in.wrong_type(node, "a boolean");
    value = in.tree.is_true(node);
    return true;
}

bool read_number(JsonReader& in, uint32_t node, double& value) {
    JsonKind kind = in.tree[node].kind;
    if (kind != JsonKind::Integer && kind != JsonKind::Real) return in.wrong_type(node, "f64");
    value = in.tree.number(node);
    return true;
}

bool read_single(JsonReader& in, uint32_t node, float& value) {
    JsonKind kind = in.tree[node].kind;
    if (kind != JsonKind::Integer && kind != JsonKind::Real) return in.wrong_type(node, "f32");
    double number = in.tree.number(node);
    // Converting a number out of range would be undefined.
    constexpr float most = std::numeric_limits<float>::max();
    constexpr float infinity = std::numeric_limits<float>::infinity();
    value = number > most ? infinity : number < -most ? -infinity : float(number);
    return true;
}

bool read_text(JsonReader& in, uint32_t node, std::string& value) {
    if (in.tree[node].kind != JsonKind::Text) return in.wrong_type(node, "a string");
    value = in.tree.string(node);
    return true;
}

bool read_unsigned(JsonReader& in, uint32_t node, uint64_t max, std::string_view expected, uint64_t& value) {
    std::optional<JsonInteger> integer;
    if (in.tree[node].kind == JsonKind::Integer) integer = in.tree.integer(node);
    if (!integer) return in.wrong_type(node, expected);
    if (integer->negative || integer->size > max) {
        return in.fail(invalid_value(json_found(in.tree, node), expected), node);
    }
    value = integer->size;
    return true;
}

bool read_signed(JsonReader& in, uint32_t node, int64_t max, std::string_view expected, int64_t& value) {
    std::optional<JsonInteger> integer;
    if (in.tree[node].kind == JsonKind::Integer) integer = in.tree.integer(node);
    if (!integer) return in.wrong_type(node, expected);
    if (integer->size > uint64_t(max) + integer->negative) {
        return in.fail(invalid_value(json_found(in.tree, node), expected), node);
    }
    value = int64_t(integer->negative ? 0 - integer->size : integer->size);
    return true;
}

std::string array_of_length(size_t size) {
    return fill("an array of length {}", size);
}

std::optional<JsonEntries> sort_entries(const JsonTree& tree, uint32_t node, std::string_view tag) {
    auto is_entry = [&](uint32_t at) { return tag.empty() || !tree.is_string(at, tag); };
    std::string_view last;
    bool in_order = true;
    for (uint32_t at = node + 1; at < tree[node].next && in_order; at = tree[at + 1].next) {
        if (!is_entry(at)) continue;
        std::string_view name = tree.source(at).substr(1, tree[at].end - tree[at].begin - 2);
        in_order = !tree[at].escaped && (last.data() == nullptr || last < name);
        last = name;
    }
    if (in_order) return {};

    JsonEntries entries;
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        if (is_entry(at)) {
            entries.by_name.push_back({tree.string(at), at, uint32_t(entries.by_name.size())});
        }
    }
    std::ranges::stable_sort(entries.by_name, {}, &JsonEntries::Entry::name);
    for (size_t i = 1; i < entries.by_name.size(); ++i) {
        const JsonEntries::Entry& entry = entries.by_name[i];
        if (entry.name != entries.by_name[i - 1].name) continue;
        if (entries.repeated == 0 || entry.node < entries.repeated) entries.repeated = entry.node;
    }
    return entries;
}

}  // namespace stage
