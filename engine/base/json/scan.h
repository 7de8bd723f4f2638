// A JSON text as a flat tree that refers to the text. It keeps everything needed to check a document and to
// locate errors: the written order, repeated members, the form of numbers, and the position of everything.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace stage {

// A number is an Integer if it has neither fraction nor exponent, whatever its size.
enum class JsonKind : uint8_t { Null, Bool, Integer, Real, Text, Array, Object };

struct JsonNode {
    uint32_t begin, end;  // where it is in the text, including quotes or brackets
    uint32_t next;        // the node after this one and everything inside it
    JsonKind kind;
    bool escaped;  // whether a text has backslashes
};

struct JsonInteger {
    uint64_t size;  // without the sign
    bool negative;
};

// Nodes are in the order of the text, beginning with the outermost value. The contents of an array or object
// follow it directly. In an object, each value follows its name, which is a node of kind Text.
struct JsonTree {
    std::string_view text;
    std::vector<JsonNode> nodes;

    const JsonNode& operator[](uint32_t node) const { return nodes[node]; }
    // The node as written.
    std::string_view source(uint32_t node) const {
        return text.substr(nodes[node].begin, nodes[node].end - nodes[node].begin);
    }
    bool is_true(uint32_t node) const { return text[nodes[node].begin] == 't'; }
    // The characters that a text stands for.
    std::string string(uint32_t node) const;
    bool is_string(uint32_t node, std::string_view value) const;
    double number(uint32_t node) const;
    // Returns an Integer that fits into 64 bits. Larger ones, and also -0, are treated like fractions.
    std::optional<JsonInteger> integer(uint32_t node) const;
    // The number of elements in an array, or of members in an object.
    size_t count(uint32_t node) const;
};

// Where reading stopped: the last of the `end` bytes read caused the error.
struct JsonFault {
    std::string_view message;
    size_t end = 0;
    bool too_deep = false;  // more than max_json_depth levels
};

// How deeply arrays and objects may nest, so that a scanned tree can safely be walked by recursion.
constexpr int max_json_depth = 127;

// The tree refers to the text, which must outlive it.
Result<JsonTree, JsonFault> scan_json(std::string_view text);

// Checks only the syntax, at any depth.
Result<void, JsonFault> check_json_syntax(std::string_view text);

}  // namespace stage
