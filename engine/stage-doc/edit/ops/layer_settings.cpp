// Operations on the settings of one layer, and on its place among the others.
#include <algorithm>
#include <cmath>

#include "stage-doc/check/settings.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/ops/layer_rules.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/targets.h"

namespace stage {
namespace {

// Assigns the setting if the command gives a value, and returns whether it did.
template <class T>
bool assign_given(T& setting, const std::optional<T>& given) {
    // Returns true even if the given value equals the old one: what counts is that the command set
    // the field.
    if (given) setting = *given;
    return given.has_value();
}

std::unexpected<edit_error::WrongTarget> refuse_kind(const std::string& layer, std::string_view expected) {
    return fail(edit_error::WrongTarget{layer, std::string(expected)});
}

// When a layer is only moved in time, its markers move along.
void move_markers(Annotations& annotations, const std::string& layer, double distance) {
    for (Marker& marker : annotations.markers) {
        if (marker.owner != layer) continue;
        // Markers are kept inside the document. One at 1 that moves by -3 stops at 0, and one that
        // would run past the last allowed time is shortened to end there.
        marker.time = std::clamp(marker.time + distance, 0.0, max_document_time);
        marker.duration = std::min(marker.duration, max_document_time - marker.time);
    }
}

double length_of(TimeRange range) {
    // A range that ends before it starts counts as empty, not as a negative length.
    return std::max(range.end - range.start, 0.0);
}

}  // namespace

template <>
EditResult run_command(CommandContext& context, const command::SetLayer& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    // The outer optional tells whether the command mentions meta at all, the inner one whether it
    // brings a value. Only an actual value needs the check.
    if (command.meta && *command.meta) {
        TRY(check_layer_meta_in_artboard(context, command.layer, at.artboard, **command.meta));
    }
    bool is_given = false;
    change_layer(context.project(), at, [&](DocLayer& layer) {
        // `|=` evaluates its right side each time. With `||` the first given field would keep all
        // later ones from being assigned.
        is_given |= assign_given(layer.name, command.name);
        is_given |= assign_given(layer.visible, command.visible);
        is_given |= assign_given(layer.blend, command.blend);
        is_given |= assign_given(layer.clips, command.clips);
        is_given |= assign_given(layer.adjustment, command.adjustment);
        is_given |= assign_given(layer.isolate, command.isolate);
        is_given |= assign_given(layer.continuous_raster, command.continuous_raster);
        is_given |= assign_given(layer.motion_links, command.motion_links);
        is_given |= assign_given(layer.cloud, command.cloud);
        is_given |= assign_given(layer.transform_3d, command.transform_3d);
        // Meta that is mentioned but empty resets the layer's meta to its defaults, and still
        // counts as a given field.
        if (command.meta) layer.meta = command.meta->value_or(LayerMeta());
        is_given |= command.meta.has_value();
    });
    // Can be tested after the change, because when nothing was given nothing was assigned either.
    if (!is_given) return fail(edit_error::Invalid{command.layer, "바꿀 칸이 하나도 없다"});
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetLocked& command) {
    // Uses find_layer_target where the other commands here use find_editable_layer, so that a
    // locked layer can be unlocked again.
    LayerPlace at = TRY(find_layer_target(context, command.layer));
    change_layer(context.project(), at, [&](DocLayer& layer) { layer.locked = command.locked; });
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetLayerRange& command) {
    Project& project = context.project();
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    // Copied before the change, since the comparison below needs the old range.
    TimeRange before = layer_at(project, at).range;
    TimeRange after = TRY(check_time_range(context, "set_layer_range", command.range));
    // Equal lengths mean that the layer was moved and not trimmed. From 1-4 to 3-6 its markers
    // move by 2; from 1-4 to 1-6 they stay where they are.
    if (std::abs(length_of(before) - length_of(after)) < 1e-7) {
        move_markers(project.annotations, command.layer, after.start - before.start);
    }
    change_layer(project, at, [&](DocLayer& layer) { layer.range = after; });
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::ReorderLayer& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    SharedList<LayerPtr>& layers = context.project().artboards[at.artboard].layers;
    // The index is the position after the move, so the last one allowed is size - 1. The layer
    // itself is in the list, so the subtraction can't wrap around. Moving a to 2 in a, b, c gives
    // b, c, a.
    size_t index = TRY(check_index(command.layer, command.index, layers.size() - 1));
    // This copy of the pointer keeps the layer alive while it is out of the list.
    LayerPtr layer = layers[at.layer];
    layers.erase(at.layer);
    layers.insert(index, std::move(layer));
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetParent& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    // Without a parent in the command the link is simply cleared, which can't create a cycle and
    // needs no check.
    if (command.parent) TRY(check_layer_parent(context, command.layer, at.artboard, *command.parent));
    change_layer(context.project(), at, [&](DocLayer& layer) { layer.parent = command.parent; });
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetMask& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    // As with parents, only a new mask is checked; leaving it out removes the current one.
    if (command.mask) TRY(check_layer_mask(context, command.layer, at.artboard, command.mask->layer));
    change_layer(context.project(), at, [&](DocLayer& layer) { layer.mask = command.mask; });
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetShape& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    // Replaces the shape of a layer that already is one. A layer of another kind is refused, so
    // this command never converts it.
    if (layer_type(layer_at(context.project(), at).kind) != LayerType::Shape) {
        return refuse_kind(command.layer, "도형 레이어");
    }
    change_layer(context.project(), at,
                 [&](DocLayer& layer) { layer.kind = layer_kind::Shape{command.shape}; });
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetLayerMedia& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    // The media must exist before the layer may point to it, or the layer would be left with a
    // dangling ID.
    TRY(find_media_index(context, command.media));
    if (layer_type(layer_at(context.project(), at).kind) != LayerType::Media) {
        return refuse_kind(command.layer, "미디어 레이어");
    }
    change_layer(context.project(), at,
                 [&](DocLayer& layer) { layer.kind = layer_kind::Media{command.media}; });
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetLayerArtboard& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    if (layer_type(layer_at(context.project(), at).kind) != LayerType::Artboard) {
        return refuse_kind(command.layer, "그림판 레이어");
    }
    // Refuses the layer's own artboard and any artboard that already leads back to it through
    // other layers, since the nesting would never end.
    TRY(check_artboard_layer_target(context, command.layer, at.artboard, command.artboard));
    change_layer(context.project(), at,
                 [&](DocLayer& layer) { layer.kind = layer_kind::Artboard{command.artboard}; });
    return {};
}

}  // namespace stage
