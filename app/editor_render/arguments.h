// Builds the ffmpeg commands that make films from raw frames.
#pragma once

#include "editor_render/spec.h"

namespace app {

// The command reads captured frames from its standard input.
stage::ChildCommand encoder_base_args(const std::filesystem::path& ffmpeg, const RenderSpec& spec);

// Returns the encoder's name as people see it.
std::string_view encoder_name(const RenderSpec& spec);
// Encodes H.264 or HEVC with the mix of all clips. A filter graph that is too long for an argument is written
// to a file in `folder`.
MediaAnswer<stage::ChildCommand> encoder_video_args(const std::filesystem::path& ffmpeg,
                                                    const RenderSpec& spec,
                                                    std::span<const ResolvedClip> clips,
                                                    const std::filesystem::path& folder,
                                                    const std::filesystem::path& output);
// Goes after the filters that mix a film's sound, and ends in "[aout]".
extern const std::string_view mix_ending;

// The colours of a GIF are chosen from the whole film, so its frames are first stored without loss.
stage::ChildCommand gif_frames_args(const std::filesystem::path& ffmpeg, const RenderSpec& spec,
                                    const std::filesystem::path& frames);
stage::ChildCommand gif_palette_args(const std::filesystem::path& ffmpeg, const std::filesystem::path& frames,
                                     const std::filesystem::path& palette);
stage::ChildCommand gif_paletteuse_args(const std::filesystem::path& ffmpeg,
                                        const std::filesystem::path& frames,
                                        const std::filesystem::path& palette,
                                        const std::filesystem::path& output);

// Adds a cover picture to a finished film. Players and file managers show it.
stage::ChildCommand cover_args(const std::filesystem::path& ffmpeg, const RenderSpec& spec,
                               const std::filesystem::path& film, const std::filesystem::path& cover,
                               const std::filesystem::path& output);

// Returns a command for ffmpeg that reads only files.
stage::ChildCommand quiet_ffmpeg(const std::filesystem::path& ffmpeg);

}  // namespace app
