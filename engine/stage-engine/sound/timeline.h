// Everything that a document lets sound, as clips on one timeline.
#pragma once

#include "stage-engine/prepared.h"
#include "stage-media/audio/plan.h"

namespace stage {

// The soundtrack, then the layers of the scenes and of the artboard over them. The document keeps the videos
// that it had to open.
Result<AudioTimeline, EngineError> build_audio_timeline(PreparedDocument& document);
// Each clip on a track of its own, as the mixer takes them.
Result<AudioMixRequest, EngineError> build_audio_clip_list(PreparedDocument& document);

// The sound of one layer, from the layer's start. None when it has none.
Result<std::optional<TimelineClip>, EngineError> build_layer_audio_clips(PreparedDocument& document,
                                                                         std::string_view layer);

}  // namespace stage
