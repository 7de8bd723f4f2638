// Builds what a layer shows by itself: its picture and position, without masks and effects.
#pragma once

#include <array>

#include "stage-engine/scene/drawing/drawing.h"
#include "stage-engine/scene/layer_props.h"
#include "stage-engine/scene/select.h"

namespace stage {

// The context in which a layer is evaluated.
struct LayerScope {
    PreparedDocument& document;
    Moment& moment;
    uint32_t depth = 0;     // the number of groups, artboards and mattes around it
    bool as_input = false;  // another layer reads only its picture, so it is neither moved nor faded
};

struct LayerPicture {
    LayerTransform placed;
    PlacedContent content;
    Point anchor;                    // in the layer's own space
    std::optional<TimeRange> shown;  // for a video: when this picture is shown, in the video's own time
};

// `source_time` is the moment after applying the layer's time mapping. Returns nothing if the layer is
// completely invisible.
Result<std::optional<LayerPicture>, EngineError> build_layer_content(const LayerScope& scope,
                                                                     const CheckedLayer& layer,
                                                                     std::optional<double> source_time);

// True for parts that change over time even though they have no keys.
bool part_tree_varies(const CheckedPartTree& tree);

// Returns the previous object if the new content shows the same.
ContentPtr keep_content(std::array<ContentPtr, 2>& kept, ContentPtr made);

}  // namespace stage
