// The parts of a layer at one moment: a tree in which every property has a value.
#pragma once

#include <unordered_map>

#include "stage-core/value/key.h"
#include "stage-core/value/prop_def.h"

namespace stage {

// A kind of part. The tables of kinds are in stage-kinds.
struct PartKindDef {
    std::string_view name;
    std::string_view label = {};
    std::vector<PropDef> props = {};            // in the order in which they are shown
    std::vector<std::string_view> lists = {};   // the part lists in which it may stand
    std::vector<std::string_view> layers = {};  // the layer types that may have it; empty: all
    bool children = false;
    bool offered = true;  // false if people can't add it by itself
};

struct PartKindRegistry {
    std::vector<PartKindDef> kinds;
    std::unordered_map<std::string_view, size_t> index;
};
const PartKindDef* find_part_kind(const PartKindRegistry& registry, std::string_view name);

struct PartNode {
    std::string id;
    std::string kind;
    bool enabled = true;
    PropMap props;
    std::vector<PartNode> children;
    bool operator==(const PartNode&) const = default;
};

struct PartPropError {
    struct UnknownKind {
        std::string kind;
    };
    struct NoSuchProp {
        std::string kind, prop;
    };
    struct WrongKind {
        std::string prop;
        ValueKind expected, found;
    };

    std::string part;
    std::variant<UnknownKind, NoSuchProp, WrongKind> what;
};
std::string fmt_part_prop_error(const PartPropError& error);

// Every property of the kind gets the given value, clamped, or else its default.
Result<PartNode, PartPropError> build_part_node(const PartKindDef& kind, std::string id, bool enabled,
                                                PropMap given, std::vector<PartNode> children);

Result<const PropValue*, PartPropError> part_prop_lookup(const PartNode& node, std::string_view name);
Result<double, PartPropError> part_prop_number(const PartNode& node, std::string_view name);
// Rounds the number to an integer in the range of a count.
Result<uint32_t, PartPropError> part_prop_count(const PartNode& node, std::string_view name);
uint32_t rounded_count(double value);
Result<bool, PartPropError> part_prop_bool(const PartNode& node, std::string_view name);
Result<Rgba, PartPropError> part_prop_color(const PartNode& node, std::string_view name);
Result<std::string_view, PartPropError> part_prop_text(const PartNode& node, std::string_view name);
Result<const PathValue*, PartPropError> part_prop_path(const PartNode& node);

}  // namespace stage
