// Which layers of an artboard show at a time, and in which group's picture each of them stands.
#pragma once

#include <unordered_map>

#include "stage-core/limits.h"
#include "stage-engine/prepared.h"
#include "stage-engine/scene/layer_props.h"
#include "stage-engine/scene/node.h"

namespace stage {

// A group at a time. Its layers share what it and the groups around it mean to them.
struct GroupMoment {
    const CheckedLayer* group;
    const CheckedLayer* surface;  // the nearest group with a picture of its own, perhaps this one
    GroupMoment* outer =
        nullptr;  // the next one that lies in the same picture. None for groups with a picture
    GroupChainPtr chain = {};
    // Whether the layers exist, and whether they show, as far as it depends on the groups in their picture.
    bool exists = true, shows = true;
    bool exists_at_all = true;  // as far as it depends on any group
    bool moves = false, previewed = false;
    std::optional<LayerTransform> placed = {};  // see place_groups
};

// A layer that shows.
struct LayerEntry {
    const CheckedLayer* layer = nullptr;
    GroupMoment* groups = nullptr;  // those that only place and fade it; none: it stands by itself
};

// An artboard at one time. What one time has in common is found out once.
struct Moment {
    ArtboardContext context;
    bool on_frame = false;  // the time is the beginning of the frame
    double local = 0;       // the artboard's own time
    BuildSettings settings;

    std::unordered_map<const CheckedLayer*, GroupMoment> groups = {};
    // By the group in whose picture they stand (null: the artboard's own), bottom first.
    std::unordered_map<const CheckedLayer*, std::vector<LayerEntry>> shown = {};
    // Layers that others are cut by, and those whose bare pictures effects read; none: they don't show.
    std::unordered_map<const CheckedLayer*, std::optional<SceneLayer>> mattes = {}, inputs = {};
};

Result<Moment, EngineError> collect_layer_entries(PreparedDocument& document, const ArtboardContext& context);

// A layer that another one asks for, whether it is hidden or not. None when it stands in the picture of
// another group than `surface`, or doesn't exist at that time.
Result<std::optional<LayerEntry>, EngineError> find_layer_entry(PreparedDocument& document, Moment& moment,
                                                                std::string_view id,
                                                                const CheckedLayer* surface);

// For an effect that reads the layer's bare picture: the groups around it only say when it exists.
Result<const CheckedLayer*, EngineError> find_input_layer(PreparedDocument& document, Moment& moment,
                                                          std::string_view id);

}  // namespace stage
