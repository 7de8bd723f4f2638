// Plans how ffmpeg decodes a video from a given frame on. Nothing here starts a process.
#pragma once

#include <cstdint>

#include "stage-media/video/convert.h"
#include "stage-media/video/entry.h"
#include "stage-media/video/frame_reader.h"

namespace stage {

struct DecoderPlan {
    ChildCommand command;
    RawFormat format = RawFormat::Rgba8;
    size_t frame_bytes = 0;
};
MediaResult<DecoderPlan> plan_decoder(const MediaEntry& entry, uint64_t first_frame);

// Returns the frame that is shown at a time.
uint64_t frame_at(const VideoProbe& probe, double time);

// Returns the last keyframe at or before a frame. Decoding must start there.
uint64_t last_keyframe(const VideoProbe& probe, uint64_t frame);

// Returns ffmpeg's name for the colour matrix to decode with. If the video specifies none, small pictures are
// treated as standard definition.
MediaResult<std::string_view> choose_color_matrix(const VideoProbe& probe);

}  // namespace stage
