/*
 * Words the errors of JSON readers: what was found, what was expected and where. The place is
 * found in two ways, as line and column counted from a byte offset, or as a path of names and
 * indices down the tree. The functions keep no state and only build texts.
 */
#include "base/json/fault.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/number_text.h"

namespace stage {

JsonPlace json_place(std::string_view text, size_t end) {
    std::string_view read = text.substr(0, end);
    size_t last_break = read.rfind('\n');
    return {size_t(std::ranges::count(read, '\n')) + 1,
            last_break == std::string_view::npos ? read.size() : read.size() - last_break - 1};
}

std::string message_at(std::string_view message, JsonPlace place) {
    return fill("{} at line {} column {}", message, place.line, place.column);
}

std::string json_found(const JsonTree& tree, uint32_t node) {
    std::string_view source = tree.source(node);
    switch (tree[node].kind) {
        case JsonKind::Null:
            return "null";
        case JsonKind::Bool:
            return fill("boolean `{}`", source);
        case JsonKind::Integer:
            // An integer that tree.integer can't return is described as a floating point number
            // instead.
            if (tree.integer(node)) return fill("integer `{}`", source);
            [[fallthrough]];
        case JsonKind::Real:
            return fill("floating point `{}`", fault_number(tree.number(node)));
        case JsonKind::Text:
            return "string " + quoted(tree.string(node));
        case JsonKind::Array:
            return "sequence";
        case JsonKind::Object:
            return "map";
    }
    std::unreachable();
}

std::string json_names(std::span<const std::string_view> names) {
    if (names.size() == 2) return fill("`{}` or `{}`", names[0], names[1]);
    std::string out;
    for (std::string_view name : names) out += fill(out.empty() ? "`{}`" : ", `{}`", name);
    return names.size() > 2 ? "one of " + out : out;
}

std::string missing_field(std::string_view name) {
    return fill("missing field `{}`", name);
}
std::string duplicate_field(std::string_view name) {
    return fill("duplicate field `{}`", name);
}
std::string unknown_field(std::string_view name, std::span<const std::string_view> names) {
    return fill("unknown field `{}`, expected {}", name, json_names(names));
}
std::string unknown_variant(std::string_view name, std::span<const std::string_view> names) {
    return fill("unknown variant `{}`, expected {}", name, json_names(names));
}
std::string invalid_type(std::string_view found, std::string_view expected) {
    return fill("invalid type: {}, expected {}", found, expected);
}
std::string invalid_value(std::string_view found, std::string_view expected) {
    return fill("invalid value: {}, expected {}", found, expected);
}
std::string invalid_length(size_t length, std::string_view expected) {
    return fill("invalid length {}, expected {}", length, expected);
}
std::string element_count(size_t count) {
    return fill(count == 1 ? "{} element" : "{} elements", count);
}

// The node must lie inside `from`, or the walk wouldn't meet it.
std::string json_path(const JsonTree& tree, uint32_t node, uint32_t from) {
    std::string path;
    // Walks down through the nodes that contain it.
    while (from != node) {
        bool object = tree[from].kind == JsonKind::Object;
        // A container's first child comes right after it, and `next` is the index after a node's
        // whole subtree. In an object the child is a name with its value behind it, so adding
        // `object` as 0 or 1 reaches the value. In [1,{"a":2}] the value 2 is node 4: node 1 ends
        // before it and is skipped, giving "[1]", then node 3 adds ".a".
        uint32_t child = from + 1;
        size_t index = 0;
        for (; tree[child + object].next <= node; child = tree[child + object].next) ++index;
        if (object) {
            if (!path.empty()) path += '.';
            path += tree.string(child);
            if (child == node) break;  // a fault in a member's name is reported at the member
            from = child + 1;
        } else {
            path += fill("[{}]", index);
            from = child;
        }
    }
    return path.empty() ? "." : path;
}

}  // namespace stage
