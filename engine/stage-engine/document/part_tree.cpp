/*
 * Checks the part trees of a layer once and turns them into nodes for any time. check_part_tree
 * finds the kinds and channels and builds each part's base; evaluate_part_tree samples the
 * channels, evaluates the children, and lets build_node put both together. A list without channels
 * is evaluated during the check, and its nodes are shared from then on. The checked trees point
 * into the layer's parts, which must outlive them.
 */
#include "stage-engine/document/part_tree.h"

#include <cmath>

#include "base/message.h"

namespace stage {
namespace {

// Searches the whole tree, since one animated descendant is enough to make the list depend on
// time.
bool has_keys(const CheckedPartTree& tree) {
    return !tree.channels.empty() || std::ranges::any_of(tree.children, has_keys);
}

Result<PartNodes, EngineError> evaluate_trees(std::span<const CheckedPartTree> trees, double time) {
    auto nodes = std::make_shared<std::vector<PartNode>>();
    nodes->reserve(trees.size());
    for (const CheckedPartTree& tree : trees) nodes->push_back(TRY(evaluate_part_tree(tree, time)));
    return nodes;
}

// Sampled properties of the kind. Samples are always within their range.
using Sampled = std::vector<std::pair<std::string_view, PropValue>>;

Result<PartNode, EngineError> build_node(const CheckedPartTree& tree, Sampled sampled,
                                         std::vector<PartNode> children) {
    PartNode node;
    // The usual case copies the prepared node and replaces only what was sampled, without building
    // the part again.
    if (tree.base) {
        node = *tree.base;
        // Not checked for null: this relies on the base holding a value for each property that has
        // a channel.
        for (auto& [name, value] : sampled) *node.props.get(name) = std::move(value);
        node.children = std::move(children);
        return node;
    }
    // There is no base if the fixed values alone were refused. A sampled value may replace the one
    // at fault, so the part is built anew for each time, and an error is reported only if that
    // fails too.
    PropMap props = tree.part->props;
    for (auto& [name, value] : sampled) props.insert_or_assign(name, std::move(value));
    auto built =
        build_part_node(*tree.kind, tree.part->id, tree.part->enabled, std::move(props), std::move(children));
    if (built) return std::move(*built);
    return invalid(fill("부품 {}. {}", tree.part->id, fmt_part_prop_error(built.error())));
}

}  // namespace

// The names in the result are views of the keys in `channels`, so that map must stay alive and
// unchanged. The first unknown name ends the check.
Result<std::vector<PropChannel>, EngineError> check_prop_channels(
    const ChannelMap& channels, const std::function<const PropDef*(std::string_view)>& find_def,
    const std::function<std::string(std::string_view)>& unknown) {
    std::vector<PropChannel> checked;
    checked.reserve(channels.size());
    for (const auto& [name, channel] : channels) {
        const PropDef* def = find_def(name);
        if (!def) return invalid(unknown(name));
        checked.push_back({name, TRY(new_checked_channel(channel.keys, *def))});
    }
    return checked;
}

Result<CheckedPartTree, EngineError> check_part_tree(const Part& part, const PartKindRegistry& registry,
                                                     uint32_t level) {
    // Parts directly in a list have level 1, so a part at exactly the greatest depth is still
    // accepted. This also limits the recursion here and in the evaluation.
    if (level > max_part_depth) {
        return invalid(fill("부품 {}의 중첩이 {}단계를 넘는다", part.id, max_part_depth));
    }
    CheckedPartTree tree = {.part = &part, .kind = find_part_kind(registry, part.kind)};
    if (!tree.kind) return invalid(fill("부품 {}의 종류 {}가 등록되지 않았다", part.id, part.kind));
    tree.channels = TRY(check_prop_channels(
        part.channels, [&](std::string_view name) { return find_prop_def_in_list(tree.kind->props, name); },
        [&](std::string_view name) { return fill("부품 {}의 속성 {}이 등록되지 않았다", part.id, name); }));
    tree.children.reserve(part.children.size());
    for (const Part& child : part.children) {
        tree.children.push_back(TRY(check_part_tree(child, registry, level + 1)));
    }
    // Built without children, because they are added at each evaluation. A failure isn't an error
    // yet; it only leaves the base empty.
    auto base = build_part_node(*tree.kind, part.id, part.enabled, part.props, {});
    if (base) tree.base = std::move(*base);
    return tree;
}

Result<PartNode, EngineError> evaluate_part_tree(const CheckedPartTree& tree, double time) {
    Sampled sampled;
    for (const PropChannel& channel : tree.channels) {
        Sample sample = TRY(sample_channel_checked(channel.channel, time));
        // An empty sample adds nothing, so the part keeps its fixed value.
        if (sample) sampled.emplace_back(channel.name, std::move(sample).take());
    }
    std::vector<PartNode> children;
    children.reserve(tree.children.size());
    // Children come first because the parent's node takes them over complete. The first error ends
    // the whole evaluation.
    for (const CheckedPartTree& child : tree.children) {
        children.push_back(TRY(evaluate_part_tree(child, time)));
    }
    return build_node(tree, std::move(sampled), std::move(children));
}

Result<CheckedPartLists, EngineError> check_layer_part_trees(const DocLayer& layer,
                                                             const PartKindRegistry& registry) {
    CheckedPartLists lists;
    for (const auto& [list, parts] : layer.parts) {
        CheckedPartList& checked = lists[list];
        checked.trees.reserve(parts.size());
        for (const Part& part : parts) checked.trees.push_back(TRY(check_part_tree(part, registry, 1)));
        // Lists with channels get no fixed nodes and are evaluated for each time.
        if (std::ranges::any_of(checked.trees, has_keys)) continue;
        // Without channels any time gives the same nodes, so 0 will do. An error is dropped here:
        // `fixed` stays null, and evaluate_part_list meets the error again when the list is really
        // needed.
        if (auto nodes = evaluate_trees(checked.trees, 0)) checked.fixed = std::move(*nodes);
    }
    return lists;
}

Result<PartNodes, EngineError> evaluate_part_list(const CheckedPartLists& parts, PartList list, double time) {
    // Shared by all layers that lack the requested list, so nothing is allocated for them.
    static const PartNodes none = std::make_shared<const std::vector<PartNode>>();
    // Comes before the lookup, so a time that isn't finite is refused even for fixed or absent
    // lists.
    if (!std::isfinite(time)) return invalid("부품 계산 시각이 유한하지 않다");
    auto at = parts.find(list);
    if (at == parts.end()) return none;
    if (at->second.fixed) return at->second.fixed;
    return evaluate_trees(at->second.trees, time);
}

}  // namespace stage
