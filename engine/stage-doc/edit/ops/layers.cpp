// Operations that add, copy, group and remove layers.
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "base/message.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/new_ids.h"
#include "stage-doc/edit/ops/copies.h"
#include "stage-doc/edit/ops/layer_rules.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/ops/split_layer.h"
#include "stage-doc/edit/ops/users.h"
#include "stage-doc/edit/targets.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

// A media layer must name media that exists, and an artboard layer must pass
// check_artboard_layer_target. The remaining kinds refer to neither and pass without a check.
EditResult check_shown(const CommandContext& context, const std::string& layer, size_t artboard,
                       const LayerKind& kind) {
    if (auto* shown = std::get_if<layer_kind::Media>(&kind)) TRY(find_media_index(context, shown->media));
    auto* shown = std::get_if<layer_kind::Artboard>(&kind);
    return shown ? check_artboard_layer_target(context, layer, artboard, shown->artboard) : EditResult();
}

// Builds a new map from what check_value returns, so callers store the checked values and not the
// given ones. The first unknown name or bad value ends the check with an error.
Result<PropMap, EditError> check_layer_values(const std::string& layer, LayerType type,
                                              const PropMap& given) {
    PropMap props;
    for (const auto& [name, value] : given) {
        const PropDef* def = find_layer_prop_def(type, name);
        if (!def) return fail(edit_error::NoSuchProp{layer, std::string(layer_type_name(type)), name});
        props[name] = TRY(check_value(layer, *def, value));
    }
    return props;
}

// The positions of all layers below a layer, in the order of the artboard.
std::vector<size_t> find_descendants(const CommandContext& context, LayerPlace at) {
    const SharedList<LayerPtr>& layers = context.project().artboards[at.artboard].layers;
    const std::string& id = layers[at.layer]->id;
    // The index answers cheaply that nothing refers to this layer, so it has no children either
    // and the map below need not be built. This relies on the index counting a layer's parent as a
    // use.
    if (count_users(context.index(), id) == 0) return {};

    // The keys are views of the layers' own parent strings, so the layers must not change while
    // this map is in use.
    std::unordered_multimap<std::string_view, size_t> children;
    size_t position = 0;
    for (const LayerPtr& layer : layers) {
        if (layer->parent) children.emplace(*layer->parent, position);
        ++position;
    }
    std::vector<size_t> found;
    auto add_children = [&](std::string_view parent) {
        auto [first, last] = children.equal_range(parent);
        for (; first != last; ++first) found.push_back(first->second);
    };
    // Walks the tree breadth first, with found as both result and queue. If a has the child b and
    // b the child c, found is first {b}, and visiting b makes it {b, c}. The loop goes by index
    // because push_back may move the vector's contents. The starting layer itself is not in the
    // result.
    add_children(id);
    for (size_t i = 0; i < found.size(); ++i) add_children(layers[found[i]]->id);
    // The walk goes level by level, which need not be artboard order: a child at 4 that has its
    // own child at 2 is found as {4, 2} and returned as {2, 4}. DuplicateLayer's binary search
    // needs this order.
    std::ranges::sort(found);
    return found;
}

// Refuses to remove layers that remaining ones refer to.
EditResult check_no_masks(const CommandContext& context, size_t artboard, const std::string& target,
                          std::span<const std::string> removed) {
    auto is_used = [&](const std::string& id) { return count_users(context.index(), id) > 0; };
    // Without users there is nothing to look for. A hit is no refusal yet, since the user may be a
    // child or a layer that goes too, so the scan below decides.
    if (std::ranges::none_of(removed, is_used)) return {};

    std::unordered_set<std::string_view> gone(removed.begin(), removed.end());
    std::vector<std::string> users;
    for (const LayerPtr& layer : context.project().artboards[artboard].layers) {
        // Masks and clips count as uses, but parents do not: the caller passes a layer together
        // with its descendants, so no child stays behind.
        bool is_user =
            (layer->mask && gone.contains(layer->mask->layer)) ||
            std::ranges::any_of(layer->clips, [&](const Clip& c) { return gone.contains(c.layer); });
        if (is_user && !gone.contains(layer->id)) users.push_back(layer->id);
    }
    if (users.empty()) return {};
    return fail(edit_error::InUse{target, fill("마스크로 쓰는 레이어 {}", join(users))});
}

}  // namespace

// Builds the layer apart from the artboard and inserts it as the last step, so a failed check
// leaves the list of layers as it was.
template <>
EditResult run_command(CommandContext& context, const command::AddLayer& command) {
    size_t artboard = TRY(find_artboard_index(context, command.artboard));
    DocLayer layer;
    layer.id = TRY(resolve_new_id(context, command.id, "layer"));
    layer.meta = command.meta.value_or(LayerMeta());
    TRY(check_layer_meta_in_artboard(context, layer.id, artboard, layer.meta));
    TRY(check_shown(context, layer.id, artboard, command.kind));
    layer.range = TRY(check_time_range(context, "add_layer", command.range));
    if (command.parent) TRY(check_layer_parent(context, layer.id, artboard, *command.parent));

    SharedList<LayerPtr>& layers = context.project().artboards[artboard].layers;
    size_t index = TRY(check_index(layer.id, command.index, layers.size()));
    // The type comes from the command because layer.kind is not set until below.
    layer.props = TRY(check_layer_values(layer.id, layer_type(command.kind), command.props));
    layer.name = command.name;
    layer.kind = command.kind;
    layer.parent = command.parent;
    // Fields that the command leaves out get plain defaults here: normal blending, no clips and
    // flags that are off.
    layer.blend = command.blend.value_or(BlendMode::Normal);
    layer.clips = command.clips.value_or(std::vector<Clip>());
    layer.adjustment = command.adjustment.value_or(false);
    layer.isolate = command.isolate.value_or(false);
    layer.continuous_raster = command.continuous_raster.value_or(false);
    layer.cloud = command.cloud;
    layer.transform_3d = command.transform_3d;
    layers.insert(index, std::make_shared<DocLayer>(std::move(layer)));
    return {};
}

// Copies a layer together with its descendants. If split_at is given, split_layer also works on
// the original and its copy at that time.
template <>
EditResult run_command(CommandContext& context, const command::DuplicateLayer& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    SharedList<LayerPtr>& layers = context.project().artboards[at.artboard].layers;
    std::vector<size_t> positions = find_descendants(context, at);
    // The layer itself goes first, before its sorted descendants, so that copies.front() is its
    // copy.
    positions.insert(positions.begin(), at.layer);
    std::vector<LayerPtr> group;
    for (size_t position : positions) group.push_back(layers[position]);

    std::optional<double> split;
    if (command.split_at) split = TRY(check_time(context, "duplicate_layer", *command.split_at));
    std::vector<LayerCopy> copies = TRY(copy_layers(context, group, command.id, split));
    // This must come before the rotation below, which may move another copy to the front, and
    // before the insertions, which empty the pointers in copies.
    if (split) TRY(split_layer(context, at, *split, *copies.front()));

    // They go directly above the group, in the group's order.
    auto above =
        std::ranges::upper_bound(positions.begin() + 1, positions.end(), at.layer) - positions.begin();
    // Puts the layer's copy back among those of its descendants. For a layer at 4 with descendants
    // at 2, 3 and 6, positions is {4, 2, 3, 6} and above is 3, so the first three copies turn from
    // 4, 2, 3 into 2, 3, 4, and 6 stays last. Without descendants above is 1 and nothing moves.
    std::rotate(copies.begin(), copies.begin() + 1, copies.begin() + above);
    size_t top = std::ranges::max(positions);
    // Counting up before each insertion puts the first copy just above the highest layer of the
    // group. With a top of 6, four copies land at 7 to 10.
    for (LayerCopy& copy : copies) layers.insert(++top, std::move(copy));
    return {};
}

// Removes a layer, and its descendants if with_children is set. The checks come before the first
// erase, so a refusal leaves the layers untouched.
template <>
EditResult run_command(CommandContext& context, const command::RemoveLayer& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    SharedList<LayerPtr>& layers = context.project().artboards[at.artboard].layers;
    std::vector<size_t> positions = find_descendants(context, at);
    std::vector<std::string> ids;
    for (size_t position : positions) ids.push_back(layers[position]->id);
    if (!ids.empty() && !command.with_children) {
        return fail(edit_error::Invalid{
            command.layer,
            fill("자식 레이어가 있다({}). with_children을 참으로 하거나 자식을 먼저 옮긴다", join(ids))});
    }
    // The layer and its ancestors are unlocked, so only a locked descendant can be in the way.
    if (std::ranges::any_of(positions, [&](size_t position) { return layers[position]->locked; })) {
        for (const std::string& id : ids) TRY(check_unlocked(context, id, id));
    }

    // Up to here ids and positions hold just the descendants, as the messages and the lock check
    // need. From here on they cover the layer too.
    ids.push_back(command.layer);
    positions.push_back(at.layer);
    TRY(check_no_masks(context, at.artboard, command.layer, ids));
    // Erases from the highest position down, since an erase shifts what lies above it. Going up
    // through 2 and 3, erasing 2 would move the layer at 3 to 2, and the next erase would hit its
    // neighbor.
    std::ranges::sort(positions, std::greater());
    for (size_t position : positions) layers.erase(position);
    return {};
}

}  // namespace stage
