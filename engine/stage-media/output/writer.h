// Frames and sound into a video file.
#pragma once

#include <filesystem>
#include <memory>

#include "stage-media/audio/plan.h"
#include "stage-media/output/raw_frame.h"
#include "stage-media/output/settings.h"

namespace stage {

struct OutputState;

// A video file that is being written. Letting go of it before the end leaves nothing on the disk.
struct VideoOutput {
    std::unique_ptr<OutputState> state;

    explicit VideoOutput(std::unique_ptr<OutputState> state);
    VideoOutput(VideoOutput&&) noexcept;
    VideoOutput& operator=(VideoOutput&&) noexcept;
    ~VideoOutput();
};

// Starts the encoder. `bits` is that of the frames to come. Nothing appears at `path` before the end, and a
// file that is there by then isn't replaced.
MediaResult<VideoOutput> start_video_output(const Ffmpeg& ffmpeg, const std::filesystem::path& path,
                                            const OutputSettings& settings, uint8_t bits = 8);
// A refused or failed frame ends the whole output: later ones are refused too.
MediaResult<void> write_video_frame(VideoOutput& output, OutputFrame frame);
// Ends the video, adds the sound when there is any, and moves the file to its path, which is the result.
MediaResult<std::filesystem::path> finish_video_output(VideoOutput output, AudioMixPlan* sound = nullptr);

// The plain export: H.264 of opaque 8-bit frames, with the size, rate and quality of the settings.
MediaResult<VideoOutput> start_mp4_output(const Ffmpeg& ffmpeg, const std::filesystem::path& path,
                                          const OutputSettings& settings, bool has_sound);
MediaResult<void> write_mp4_frame(VideoOutput& output, OutputFrame frame);
MediaResult<std::filesystem::path> finish_mp4_output(VideoOutput output, AudioMixPlan* sound = nullptr);

}  // namespace stage
