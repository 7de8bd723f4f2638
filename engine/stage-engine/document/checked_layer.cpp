/*
 * Derives from a single layer what the engine needs to draw it: its time mapping, parts, channels
 * and whether it needs a surface. Each piece is tried separately, and a failure is noted in the
 * draft beside the pieces that worked. The caller decides which faults refuse the document.
 */
#include "stage-engine/document/checked_layer.h"

#include "base/message.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

Result<std::vector<CharPropChannel>, EngineError> check_char_channels(const DocLayer& layer) {
    std::vector<CharPropChannel> checked;
    checked.reserve(layer.char_channels.size());
    for (const CharChannel& record : layer.char_channels) {
        const PropDef* def = find_prop_def_in_list(char_prop_defs(), record.prop);
        if (!def) return invalid(fill("알 수 없는 글자 속성 {}", record.prop));
        // Keeps a pointer into the layer, which stays valid because CheckedLayer holds the layer
        // as well.
        checked.push_back({&record, TRY(new_checked_channel(record.keys, *def))});
    }
    return checked;
}

Result<void, EngineError> check_channels(CheckedLayer& checked) {
    const DocLayer& layer = *checked.layer;
    // Stops at the first fault, so after an error here the character channels stay empty.
    checked.channels = TRY(check_prop_channels(
        layer.channels,
        [&](std::string_view name) { return find_layer_prop_def(layer_type(layer.kind), name); },
        [](std::string_view name) { return fill("알 수 없는 속성 {}", name); }));
    checked.char_channels = TRY(check_char_channels(layer));
    return {};
}

}  // namespace

bool group_needs_surface(const DocLayer& layer) {
    if (layer_type(layer.kind) != LayerType::Group) return false;
    auto has_enabled = [&](PartList list) {
        auto parts = layer.parts.find(list);
        // Disabled parts don't count: a group whose effects are all switched off needs no surface
        // on their account.
        return parts != layer.parts.end() && std::ranges::any_of(parts->second, &Part::enabled);
    };
    return layer.isolate || layer.blend != BlendMode::Normal || layer.mask || !layer.clips.empty() ||
           layer.transform_3d || has_enabled(PartList::Effects) || has_enabled(PartList::Masks);
}

LayerDraft check_single_layer(const LayerPtr& layer, const PartKindRegistry& registry) {
    const auto made = std::make_shared<CheckedLayer>();
    CheckedLayer& checked = *made;
    // The draft sees this object as const, but shares it with `checked`, so whatever is filled in
    // below shows up in the draft.
    LayerDraft draft = {.checked = made};
    checked.layer = layer;
    checked.needs_surface = group_needs_surface(*layer);
    if (auto time = read_layer_time_props(*layer)) {
        checked.time = std::move(*time);
    } else {
        // Noted instead of returned, so that the parts and channels are still checked.
        draft.time_fault = std::move(time).error();
    }
    if (auto parts = check_layer_part_trees(*layer, registry)) {
        checked.parts = std::move(*parts);
    } else {
        draft.part_fault = std::move(parts).error();
    }
    if (auto channels = check_channels(checked); !channels) {
        draft.channel_fault = std::move(channels).error();
    }
    return draft;
}

}  // namespace stage
