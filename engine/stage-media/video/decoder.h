// Which ffmpeg run gives the frames of a video from a certain one on. Pure: nothing is started here.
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

// The frame that is shown at a time.
uint64_t frame_at(const VideoProbe& probe, double time);

// The last keyframe up to a frame: from there it is decoded.
uint64_t last_keyframe(const VideoProbe& probe, uint64_t frame);

// The colour matrix to decode with, as ffmpeg's scaler names it; small pictures without one are taken for
// standard definition.
MediaResult<std::string_view> choose_color_matrix(const VideoProbe& probe);

}  // namespace stage
