// JSON text as a flat tree over the text itself. It keeps what readers of documents need to judge a text and
// to point at its faults: written order, repeated members, the form of numbers, and the place of everything.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace stage {

// A number is an Integer when it has neither fraction nor exponent, whatever its size.
enum class JsonKind : uint8_t { Null, Bool, Integer, Real, Text, Array, Object };

struct JsonNode {
    uint32_t begin, end;  // its bytes in the text, with quotes or brackets
    uint32_t next;        // the node behind it and everything inside it
    JsonKind kind;
    bool escaped;  // a text with backslashes
};

struct JsonInteger {
    uint64_t size;  // without its sign
    bool negative;
};

// Nodes stand in the order of the text, the top-level value first. The content of an array or object follows
// it at once; in an object each value stands behind its name, which is a node of kind Text.
struct JsonTree {
    std::string_view text;
    std::vector<JsonNode> nodes;

    const JsonNode& operator[](uint32_t node) const { return nodes[node]; }
    // As it is written.
    std::string_view source(uint32_t node) const {
        return text.substr(nodes[node].begin, nodes[node].end - nodes[node].begin);
    }
    bool is_true(uint32_t node) const { return text[nodes[node].begin] == 't'; }
    // The characters that a text stands for.
    std::string string(uint32_t node) const;
    bool is_string(uint32_t node, std::string_view value) const;
    double number(uint32_t node) const;
    // An Integer that fits in 64 bits. To readers larger ones are fractions, and so is -0.
    std::optional<JsonInteger> integer(uint32_t node) const;
    // Elements of an array, members of an object.
    size_t count(uint32_t node) const;
};

// Where reading stopped: the last of the `end` bytes read is the one at fault.
struct JsonFault {
    std::string_view message;
    size_t end = 0;
    bool too_deep = false;  // more than max_json_depth levels
};

// Arrays and objects inside each other. Whoever walks a scanned tree may recurse.
constexpr int max_json_depth = 127;

// The tree points into the text, which must outlive it.
Result<JsonTree, JsonFault> scan_json(std::string_view text);

// The syntax alone, at any depth.
Result<void, JsonFault> check_json_syntax(std::string_view text);

}  // namespace stage
