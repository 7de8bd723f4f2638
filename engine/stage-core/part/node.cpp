/*
 * Builds part nodes with a complete property map and reads typed values back out of them.
 * build_part_node checks the given values against the kind's definitions, clamps them and fills in
 * defaults. The typed readers go through part_prop, which looks up the name and then compares the
 * type held with the type wanted. Failures travel as PartPropError until fmt_part_prop_error turns
 * them into a message.
 */
#include "stage-core/part/node.h"

#include <cmath>

#include "base/match.h"
#include "base/message.h"

namespace stage {

const PartKindDef* find_part_kind(const PartKindRegistry& registry, std::string_view name) {
    auto at = registry.index.find(name);
    // The index holds positions in kinds, so both have to change together. The pointer refers into
    // that vector and is lost if it reallocates.
    return at == registry.index.end() ? nullptr : &registry.kinds[at->second];
}

std::string fmt_part_prop_error(const PartPropError& error) {
    using E = PartPropError;
    return match(
        error.what,
        [&](const E::UnknownKind& e) {
            return fill("{}: 종류 표에 없는 부품 종류다: {}", error.part, e.kind);
        },
        [&](const E::NoSuchProp& e) {
            return fill("{}: {} 부품에는 {} 속성이 없다", error.part, e.kind, e.prop);
        },
        [&](const E::WrongKind& e) {
            return fill("{}.{}: 값이 {}인데 {}을(를) 꺼내려 했다", error.part, e.prop,
                        value_kind_label(e.found), value_kind_label(e.expected));
        });
}

Result<PartNode, PartPropError> build_part_node(const PartKindDef& kind, std::string id, bool enabled,
                                                PropMap given, std::vector<PartNode> children) {
    for (auto& [name, value] : given) {
        const PropDef* def = find_prop_def_in_list(kind.props, name);
        if (!def) {
            return fail(
                PartPropError{std::move(id), PartPropError::NoSuchProp{std::string(kind.name), name}});
        }
        if (value_kind(value) != def->kind) {
            return fail(
                PartPropError{std::move(id), PartPropError::WrongKind{name, def->kind, value_kind(value)}});
        }
        // Comes after the kind check, so the range meets a value of the type it was written for.
        // With a range of 0 to 10, 50 becomes 10.
        value = clamp_prop_value_to_def(std::move(value), def->range);
    }
    given.reserve(kind.props.size());
    for (const PropDef& def : kind.props) {
        // Defaults are stored unclamped, so a definition's default has to lie within its own
        // range.
        if (!given.contains(def.name)) given.insert_or_assign(def.name, def.default_value);
    }
    return PartNode{std::move(id), std::string(kind.name), enabled, std::move(given), std::move(children)};
}

Result<const PropValue*, PartPropError> part_prop_lookup(const PartNode& node, std::string_view name) {
    if (const PropValue* value = node.props.get(name)) return value;
    return fail(PartPropError{node.id, PartPropError::NoSuchProp{node.kind, std::string(name)}});
}

namespace {

template <class T>
Result<const T*, PartPropError> part_prop(const PartNode& node, std::string_view name, ValueKind expected) {
    const PropValue* value = TRY(part_prop_lookup(node, name));
    // The pointer refers to the value inside the node, so the node must outlive it.
    if (const T* held = std::get_if<T>(value)) return held;
    return fail(
        PartPropError{node.id, PartPropError::WrongKind{std::string(name), expected, value_kind(*value)}});
}

}  // namespace

Result<double, PartPropError> part_prop_number(const PartNode& node, std::string_view name) {
    return *TRY(part_prop<double>(node, name, ValueKind::Number));
}

uint32_t rounded_count(double value) {
    const double whole = std::round(value);
    // Written as a negation so that NaN, which fails every comparison, also gives 0.
    if (!(whole > 0)) return 0;
    // Compares before casting, because converting a double too large for uint32_t is undefined.
    // 2.5 gives 3, and 5e9 gives 4294967295.
    return whole < UINT32_MAX ? uint32_t(whole) : UINT32_MAX;
}

Result<uint32_t, PartPropError> part_prop_count(const PartNode& node, std::string_view name) {
    return rounded_count(TRY(part_prop_number(node, name)));
}

Result<bool, PartPropError> part_prop_bool(const PartNode& node, std::string_view name) {
    return *TRY(part_prop<bool>(node, name, ValueKind::Bool));
}

Result<Rgba, PartPropError> part_prop_color(const PartNode& node, std::string_view name) {
    return *TRY(part_prop<Rgba>(node, name, ValueKind::Color));
}

Result<std::string_view, PartPropError> part_prop_text(const PartNode& node, std::string_view name) {
    // The view points into the node's own string, so it ends with the node.
    return *TRY(part_prop<std::string>(node, name, ValueKind::Text));
}

Result<const PathValue*, PartPropError> part_prop_path(const PartNode& node) {
    return part_prop<PathValue>(node, "path", ValueKind::Path);
}

}  // namespace stage
