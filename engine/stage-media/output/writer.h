// Writes frames and sound to a video file.
#pragma once

#include <filesystem>
#include <memory>

#include "stage-media/audio/plan.h"
#include "stage-media/output/raw_frame.h"
#include "stage-media/output/settings.h"

namespace stage {

struct OutputState;

// A video file that is being written. If it is destroyed before the end, nothing remains on the disk.
struct VideoOutput {
    std::unique_ptr<OutputState> state;

    explicit VideoOutput(std::unique_ptr<OutputState> state);
    VideoOutput(VideoOutput&&) noexcept;
    VideoOutput& operator=(VideoOutput&&) noexcept;
    ~VideoOutput();
};

// Starts the encoder for frames with this many bits per channel. The file appears at `path` only when it is
// finished, and never replaces an existing one.
MediaResult<VideoOutput> start_video_output(const Ffmpeg& ffmpeg, const std::filesystem::path& path,
                                            const OutputSettings& settings, uint8_t bits = 8);
// If a frame is refused or fails, the output ends and refuses all later frames.
MediaResult<void> write_video_frame(VideoOutput& output, OutputFrame frame);
// Ends the video, adds the sound if there is any, moves the file to its path and returns that.
MediaResult<std::filesystem::path> finish_video_output(VideoOutput output, AudioMixPlan* sound = nullptr);

// Writes a plain H.264 file from opaque 8-bit frames, using the size, rate and quality of the settings.
MediaResult<VideoOutput> start_mp4_output(const Ffmpeg& ffmpeg, const std::filesystem::path& path,
                                          const OutputSettings& settings, bool has_sound);
MediaResult<void> write_mp4_frame(VideoOutput& output, OutputFrame frame);
MediaResult<std::filesystem::path> finish_mp4_output(VideoOutput output, AudioMixPlan* sound = nullptr);

}  // namespace stage
