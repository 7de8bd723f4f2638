// Blends two pictures of a source that is shown in slow motion.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

struct BlendPoint {
    double time;   // of the source, for the second picture
    float weight;  // of the second picture
};
// For a source time between the start of the picture shown and the start of the next one.
Result<std::optional<BlendPoint>, EngineError> frame_blend_interval(const LayerTimeMapping& mapping,
                                                                    double source_time,
                                                                    const TimeRange& shown);
Result<LayerPicture, EngineError> blend_frame_samples(LayerPicture first, LayerPicture second, float weight,
                                                      FrameSize canvas);

// The content at the layer's moment, blended if the layer asks for it.
Result<std::optional<LayerPicture>, EngineError> build_blended_content(const LayerScope& scope,
                                                                       const CheckedLayer& layer);

}  // namespace stage
