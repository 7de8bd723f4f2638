// Sources that are shown slower than they move: two of their pictures are mixed.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

struct BlendPoint {
    double time;   // of the source, for the second picture
    float weight;  // of the second picture
};
// For a source time between the beginning of the picture that is shown and that of the next one.
Result<std::optional<BlendPoint>, EngineError> frame_blend_interval(const LayerTimeMapping& mapping,
                                                                    double source_time,
                                                                    const TimeRange& shown);
Result<LayerPicture, EngineError> blend_frame_samples(LayerPicture first, LayerPicture second, float weight,
                                                      FrameSize canvas);

// The content at the layer's moment, mixed where the layer wants it.
Result<std::optional<LayerPicture>, EngineError> build_blended_content(const LayerScope& scope,
                                                                       const CheckedLayer& layer);

}  // namespace stage
