// What a layer shows by itself: its own picture and its place, without anything that is done to it.
#pragma once

#include <array>

#include "stage-engine/scene/drawing/drawing.h"
#include "stage-engine/scene/layer_props.h"
#include "stage-engine/scene/select.h"

namespace stage {

// Where a layer is evaluated.
struct LayerScope {
    PreparedDocument& document;
    Moment& moment;
    uint32_t depth = 0;     // groups, artboards and mattes around it
    bool as_input = false;  // another layer reads the bare picture: it is neither placed nor faded
};

struct LayerPicture {
    LayerTransform placed;
    PlacedContent content;
    Point anchor;                    // in the layer's own space
    std::optional<TimeRange> shown;  // of a video: how long this picture stays, in its time
};

// `source_time`: what the layer's time mapping makes of the moment. None when nothing of the layer can be
// seen.
Result<std::optional<LayerPicture>, EngineError> build_layer_content(const LayerScope& scope,
                                                                     const CheckedLayer& layer,
                                                                     std::optional<double> source_time);

// Parts that show something else at other times though they have no keys.
bool part_tree_varies(const CheckedPartTree& tree);

// The same object as before when the new content shows the same.
ContentPtr keep_content(std::array<ContentPtr, 2>& kept, ContentPtr made);

}  // namespace stage
