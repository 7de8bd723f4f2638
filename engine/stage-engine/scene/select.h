// Finds out which layers of an artboard show at a given time, and which group's picture each of them belongs
// to.
#pragma once

#include <unordered_map>

#include "stage-core/limits.h"
#include "stage-engine/prepared.h"
#include "stage-engine/scene/layer_props.h"
#include "stage-engine/scene/node.h"

namespace stage {

// A group at one moment, with everything that it and the groups around it mean for its layers.
struct GroupMoment {
    const CheckedLayer* group;
    const CheckedLayer* surface;  // the nearest group with its own picture, which may be this one
    GroupMoment* outer =
        nullptr;  // the next group within the same picture; null for groups with their own picture
    GroupChainPtr chain = {};
    // Whether its layers exist and show, judging only by the groups within the same picture.
    bool exists = true, shows = true;
    bool exists_at_all = true;  // judging by all groups around them
    bool moves = false, previewed = false;
    std::optional<LayerTransform> placed = {};  // see place_groups
};

// A layer that shows.
struct LayerEntry {
    const CheckedLayer* layer = nullptr;
    GroupMoment* groups = nullptr;  // groups that only move and fade it; null if there are none
};

// An artboard at one moment. Everything that its layers have in common is computed once.
struct Moment {
    ArtboardContext context;
    bool on_frame = false;  // the time is the beginning of the frame
    double local = 0;       // the artboard's own time
    BuildSettings settings;

    std::unordered_map<const CheckedLayer*, GroupMoment> groups = {};
    // The layers of each group that is drawn as a picture, from bottom to top. Null is the artboard itself.
    std::unordered_map<const CheckedLayer*, std::vector<LayerEntry>> shown = {};
    // Layers that cut others, and layers whose pictures are read by effects. Nothing if they don't show.
    std::unordered_map<const CheckedLayer*, std::optional<SceneLayer>> mattes = {}, inputs = {};
};

Result<Moment, EngineError> collect_layer_entries(PreparedDocument& document, const ArtboardContext& context);

// Finds a layer that another one refers to, whether or not it is hidden. Returns nothing if it belongs to the
// picture of a group other than `surface`, or doesn't exist at that time.
Result<std::optional<LayerEntry>, EngineError> find_layer_entry(PreparedDocument& document, Moment& moment,
                                                                std::string_view id,
                                                                const CheckedLayer* surface);

// For an effect that only reads the layer's picture. The groups around the layer only affect whether it
// exists.
Result<const CheckedLayer*, EngineError> find_input_layer(PreparedDocument& document, Moment& moment,
                                                          std::string_view id);

}  // namespace stage
