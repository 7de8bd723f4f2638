// All sounds in a document, as clips on a single timeline.
#pragma once

#include "stage-engine/prepared.h"
#include "stage-media/audio/plan.h"

namespace stage {

// First the soundtrack, then the layers of the scenes and of the artboard over them. Videos that had to be
// opened stay open in the document.
Result<AudioTimeline, EngineError> build_audio_timeline(PreparedDocument& document);
// Puts each clip on a track of its own, as the mixer needs them.
Result<AudioMixRequest, EngineError> build_audio_clip_list(PreparedDocument& document);

// The sound of a single layer, beginning at the layer's start. Returns nothing if it has none.
Result<std::optional<TimelineClip>, EngineError> build_layer_audio_clips(PreparedDocument& document,
                                                                         std::string_view layer);

}  // namespace stage
