/*
 * Puts together argument lists for ffmpeg and starts no process itself. A video export uses
 * encoder_video_args, whose command is fed raw frames through standard input. A GIF takes three
 * commands in order: gif_frames_args stores the frames, gif_palette_args reads them to choose
 * colours, and gif_paletteuse_args needs both files. cover_args remuxes a film that is already
 * encoded. ffmpeg applies options to the next input or output named, so the order in which they
 * are added matters.
 */
#include "editor_render/arguments.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "media/pictures.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

std::string rounded(double value) {
    return std::to_string(std::llround(value));
}

// Returns a text such as "1280:720:flags=…", or an empty one if the size stays the same.
std::string scale_to(const RenderSpec& spec) {
    const auto size = scaled_size(spec);
    if (!size) return {};
    return fill("{}:{}:flags=lanczos+accurate_rnd+full_chroma_int", size->width, size->height);
}

void add_encoder(ChildCommand& command, const RenderSpec& spec) {
    // The clamp keeps the unsigned subtraction below from wrapping and the result within 12 to 34,
    // where lower means better. Quality 80 gives 22 * 80 / 100 = 17 after integer division, so the
    // CRF is 34 - 17 = 17.
    const uint32_t quality = std::clamp(spec.quality, 1U, 100U);
    command.add({"-c:v", encoder_name(spec), "-preset", "fast"});
    command.add({"-crf", std::to_string(34 - 22 * quality / 100)});
    // Some players refuse HEVC in MP4 under ffmpeg's default hev1 tag.
    if (spec.codec == "hevc") command.add({"-tag:v", "hvc1"});
}

}  // namespace

// apad continues the sound with endless silence, so a command that uses this must end the output
// itself, as encoder_video_args does with -shortest. asetpts restarts the time at zero after atrim
// has cut the first 239 samples.
const std::string_view mix_ending =
    ";[mix]alimiter=limit=0.97:level=0,atrim=start_sample=239,asetpts=PTS-STARTPTS,apad[aout]";

ChildCommand quiet_ffmpeg(const fs::path& ffmpeg) {
    ChildCommand command = new_tool_command(ffmpeg.string());
    command.add({"-y", "-nostdin", "-hide_banner", "-loglevel", "error"});
    return command;
}

ChildCommand encoder_base_args(const fs::path& ffmpeg, const RenderSpec& spec) {
    ChildCommand command = new_tool_command(ffmpeg.string());
    command.input = true;
    command.add({"-y", "-hide_banner", "-loglevel", "error", "-f", "rawvideo", "-pix_fmt", "bgra"});
    // Raw video has no header, so the size, pixel format and rate must be given before -i and
    // match the captured frames.
    command.add({"-s", fill("{}x{}", spec.width, spec.height)});
    command.add({"-r", sentence_number(output_rate(spec)), "-i", "-"});
    return command;
}

std::string_view encoder_name(const RenderSpec& spec) {
    return spec.codec == "hevc" ? "libx265" : "libx264";
}

MediaAnswer<ChildCommand> encoder_video_args(const fs::path& ffmpeg, const RenderSpec& spec,
                                             std::span<const ResolvedClip> clips, const fs::path& folder,
                                             const fs::path& output) {
    ChildCommand command = encoder_base_args(ffmpeg, spec);
    if (clips.empty()) {
        command.add({"-an"});
    } else {
        std::ranges::move(clip_input_args(clips), std::back_inserter(command.arguments));
        // The frames are input 0, so the clips' files, added just before, are inputs from 1 on.
        const std::string graph = build_audio_mix_filter(clips, 1, 0) + std::string(mix_ending);
        TRY(add_filter_graph(command, graph, folder / "mix.txt"));
        command.add({"-map", "0:v", "-map", "[aout]", "-c:a", "aac", "-b:a", "256k", "-shortest"});
    }
    const std::string scale = scale_to(spec);
    // yuv420p needs even sides, so an unscaled film is rounded down: 1281x721 becomes 1280x720.
    command.add({"-vf", fill("scale={}:out_color_matrix=bt709:out_range=tv,format=yuv420p{}",
                             scale.empty() ? "trunc(iw/2)*2:trunc(ih/2)*2" : scale, film_colors)});
    command.add({"-color_primaries", "bt709", "-color_trc", "bt709", "-colorspace", "bt709"});
    command.add({"-color_range", "tv"});
    add_encoder(command, spec);
    const double rate = output_rate(spec);
    // At 29.97 frames per second the timescale is 29970, in which a frame lasts a whole 1000
    // units, and a keyframe comes at least every 60 frames, about two seconds.
    command.add({"-video_track_timescale", rounded(rate * 1000), "-g", rounded(rate * 2)});
    command.add({"-movflags", "+faststart", output.native()});
    return command;
}

ChildCommand gif_frames_args(const fs::path& ffmpeg, const RenderSpec& spec, const fs::path& frames) {
    ChildCommand command = encoder_base_args(ffmpeg, spec);
    const std::string scale = scale_to(spec);
    command.add({"-an", "-vf", scale.empty() ? "format=bgr0" : fill("scale={},format=bgr0", scale)});
    command.add({"-c:v", "ffv1", "-level", "3", "-g", "1", frames.native()});
    return command;
}

ChildCommand gif_palette_args(const fs::path& ffmpeg, const fs::path& frames, const fs::path& palette) {
    ChildCommand command = quiet_ffmpeg(ffmpeg);
    command.add({"-i", frames.native(), "-vf", "palettegen=max_colors=256:stats_mode=full"});
    command.add({"-frames:v", "1", "-update", "1", palette.native()});
    return command;
}

ChildCommand gif_paletteuse_args(const fs::path& ffmpeg, const fs::path& frames, const fs::path& palette,
                                 const fs::path& output) {
    ChildCommand command = quiet_ffmpeg(ffmpeg);
    command.add({"-i", frames.native(), "-i", palette.native()});
    command.add({"-lavfi", "[0:v][1:v]paletteuse=dither=sierra2_4a:diff_mode=rectangle"});
    command.add({"-loop", "0", "-f", "gif", output.native()});
    return command;
}

ChildCommand cover_args(const fs::path& ffmpeg, const RenderSpec& spec, const fs::path& film,
                        const fs::path& cover, const fs::path& output) {
    ChildCommand command = quiet_ffmpeg(ffmpeg);
    command.add({"-i", film.native(), "-i", cover.native(), "-map", "0", "-map", "1", "-c", "copy"});
    command.add({"-disposition:v:1", "attached_pic"});
    // v:0 is the film and v:1 the cover, so the tag stays off the picture.
    if (spec.codec == "hevc") command.add({"-tag:v:0", "hvc1"});
    command.add({"-video_track_timescale", rounded(output_rate(spec) * 1000)});
    command.add({"-movflags", "+faststart", "-f", "mp4", output.native()});
    return command;
}

}  // namespace app
