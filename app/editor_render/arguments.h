// What ffmpeg is told to make films out of raw frames.
#pragma once

#include "editor_render/spec.h"

namespace app {

// Reads frames as they were captured, from its standard input.
stage::ChildCommand encoder_base_args(const std::filesystem::path& ffmpeg, const RenderSpec& spec);

// The name that the encoder is shown by.
std::string_view encoder_name(const RenderSpec& spec);
// H.264 or HEVC with the mix of all clips. `folder` takes a filter graph that is too long for an argument.
MediaAnswer<stage::ChildCommand> encoder_video_args(const std::filesystem::path& ffmpeg,
                                                    const RenderSpec& spec,
                                                    std::span<const ResolvedClip> clips,
                                                    const std::filesystem::path& folder,
                                                    const std::filesystem::path& output);
// What follows the mix of a film, up to "[aout]".
extern const std::string_view mix_ending;

// GIF wants its colours chosen from the whole film, so that is kept without loss first.
stage::ChildCommand gif_frames_args(const std::filesystem::path& ffmpeg, const RenderSpec& spec,
                                    const std::filesystem::path& frames);
stage::ChildCommand gif_palette_args(const std::filesystem::path& ffmpeg, const std::filesystem::path& frames,
                                     const std::filesystem::path& palette);
stage::ChildCommand gif_paletteuse_args(const std::filesystem::path& ffmpeg,
                                        const std::filesystem::path& frames,
                                        const std::filesystem::path& palette,
                                        const std::filesystem::path& output);

// Puts a picture into a finished film, which players and file managers show for it.
stage::ChildCommand cover_args(const std::filesystem::path& ffmpeg, const RenderSpec& spec,
                               const std::filesystem::path& film, const std::filesystem::path& cover,
                               const std::filesystem::path& output);

// A run of ffmpeg that reads files only.
stage::ChildCommand quiet_ffmpeg(const std::filesystem::path& ffmpeg);

}  // namespace app
