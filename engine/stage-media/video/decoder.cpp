#include "stage-media/video/decoder.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/text/number_text.h"

namespace stage {
namespace {

// Plain video is read as separate planes, which are small and fast to convert. ffmpeg's own scaler would take
// ten times as long as its decoder.
RawFormat choose_format(const MediaEntry& entry) {
    const VideoProbe& probe = entry.probe;
    if (probe.transfer) return RawFormat::Rgba16;
    bool planar = probe.pixel_format == "yuv420p" || probe.pixel_format == "yuvj420p";
    bool even = probe.width % 2 == 0 && probe.height % 2 == 0;  // if odd, the scaler stretches colour planes
    bool plain = planar && even && probe.progressive && probe.has_square_pixels() && !probe.has_alpha;
    if (entry.field_mode != FieldMode::Progressive) plain = false;
    if (!plain) return RawFormat::Rgba8;
    bool full = probe.color_range == "pc" || probe.pixel_format == "yuvj420p";
    return full ? RawFormat::Yuv420Full : RawFormat::Yuv420;
}

// Whether to join interlaced fields: two halves of a picture that were recorded one after the other.
bool joins_fields(const MediaEntry& entry) {
    return !entry.probe.progressive && entry.field_mode == FieldMode::Progressive;
}

constexpr std::string_view raw_pixel_formats[] = {"rgba", "rgba64le", "yuv420p", "yuvj420p"};

std::string filter_chain(const MediaEntry& entry, RawFormat format, uint64_t skipped,
                         std::string_view matrix) {
    constexpr std::string_view field_prefixes[] = {"", "field=top,", "field=bottom,"};
    if (format == RawFormat::Yuv420 || format == RawFormat::Yuv420Full) {
        return fill("trim=start_frame={},format={}", skipped, entry.probe.pixel_format);
    }
    bool alpha_in_stream = entry.probe.has_alpha && !entry.alpha_dir;
    std::string_view output = format == RawFormat::Rgba16 ? "format=rgba64le"
                              : alpha_in_stream           ? "format=rgba"
                                                          : "format=rgb24,format=rgba";
    return fill(
        "{}trim=start_frame={},{}scale=w={}:h={}:in_color_matrix={}:out_range=pc:"
        "flags=bicubic+accurate_rnd+full_chroma_int,{}",
        joins_fields(entry) ? "bwdif=send_frame:deint=interlaced," : "", skipped,
        field_prefixes[size_t(entry.field_mode)], entry.probe.width, entry.probe.height, matrix, output);
}

// ffmpeg rotates the main stream itself, but not the separate stream with the alpha.
std::string alpha_filters(const VideoProbe& probe) {
    const std::string_view turned = probe.rotation == 90    ? "transpose=clock,"
                                    : probe.rotation == 180 ? "hflip,vflip,"
                                    : probe.rotation == 270 ? "transpose=cclock,"
                                                            : "";
    return probe.has_square_pixels() ? std::string(turned)
                                     : fill("{}scale={}:{},", turned, probe.width, probe.height);
}

}  // namespace

uint64_t frame_at(const VideoProbe& probe, double time) {
    time = std::max(time, 0.);
    if (!probe.times.empty()) {
        // Many files store times in whole milliseconds: at 30 frames per second, the third frame then starts
        // at 0.067 s. No film rounds to more than hundredths, so longer ticks mean whole frames.
        constexpr double longest_rounding = 0.005;
        const double rounded = time + std::min(probe.tick / 2, longest_rounding) + 1e-9;
        return uint64_t(
            std::max<ptrdiff_t>(std::ranges::upper_bound(probe.times, rounded) - probe.times.begin(), 1) - 1);
    }
    return std::min(uint64_t(std::floor(time * probe.rate_num / probe.rate_den + 1e-6)),
                    probe.frame_count - 1);
}

uint64_t last_keyframe(const VideoProbe& probe, uint64_t frame) {
    auto after = std::ranges::upper_bound(probe.keyframes, frame);
    return after == probe.keyframes.begin() ? 0 : after[-1];
}

MediaResult<std::string_view> choose_color_matrix(const VideoProbe& probe) {
    std::string_view name = probe.color_matrix ? *probe.color_matrix : std::string_view();
    if (name == "ycgco" || name == "bt2020c") return invalid_media(fill("색 행렬 {}", name));
    if (name == "bt709" || name == "smpte240m") return name == "bt709" ? "bt709" : "smpte240m";
    if (name == "bt2020nc") return "bt2020";
    if (name == "smpte170m" || name == "bt470bg" || name == "fcc") return "bt601";
    return probe.coded.width >= 1280 || probe.coded.height >= 577 ? "bt709" : "bt601";
}

MediaResult<DecoderPlan> plan_decoder(const MediaEntry& entry, uint64_t first_frame) {
    const VideoProbe& probe = entry.probe;
    DecoderPlan plan;
    plan.format = choose_format(entry);
    FrameSize size{probe.width, probe.height};
    uint64_t pixels = uint64_t(size.width) * size.height;
    if (pixels == 0 || pixels > SIZE_MAX / 8)
        return invalid_media(fill("프레임 크기 {}", debug_frame_size(size)));
    plan.frame_bytes = plan.format == RawFormat::Rgba8    ? pixels * 4
                       : plan.format == RawFormat::Rgba16 ? pixels * 8
                                                          : yuv420_bytes(size);

    plan.command = make_ffmpeg_command(entry.ffmpeg);
    ChildCommand& command = plan.command;
    pass_over_damage(command);
    command.add({"-v", "error"});
    if (probe.makes_times) command.add({"-fflags", "+genpts"});
    // Joining fields needs the frame before.
    const uint64_t first_needed = joins_fields(entry) && first_frame > 0 ? first_frame - 1 : first_frame;
    uint64_t keyframe = last_keyframe(probe, first_needed);
    if (keyframe >= 1) {
        // Seeks to a quarter of a frame earlier, so that the keyframe is the first frame returned.
        double time = probe.time_of(keyframe), before = probe.time_of(keyframe - 1);
        command.add({"-ss", fixed_number(time + probe.start_offset - 0.25 * (time - before), 6)});
    }
    // ffmpeg's own decoders for these two formats drop the alpha.
    if (probe.has_alpha && probe.codec == "vp8") command.add({"-c:v", "libvpx"});
    if (probe.has_alpha && probe.codec == "vp9") command.add({"-c:v", "libvpx-vp9"});
    command.add({"-threads:v", std::to_string(entry.threads)});
    add_media_input(command, probe.source.path);

    std::string_view matrix = TRY(choose_color_matrix(probe));
    std::string filters = filter_chain(entry, plan.format, first_frame - keyframe, matrix);
    if (!entry.alpha_dir) {
        command.add({"-map", "0:V:0", "-vf", filters});
    } else {
        std::string graph = fill(
            "[0:V:0]{},settb=1/1000,setpts=N[c];[1:v:0]trim=start_frame={},extractplanes=y,{}settb=1/1000,"
            "setpts=N[a];[c][a]alphamerge=shortest=1,format=rgba[out]",
            filters, first_frame, alpha_filters(probe));
        add_media_input(command, entry.alpha_dir->path() / "alpha.hevc");
        command.add({"-filter_complex", graph, "-map", "[out]"});
    }
    command.add({"-vsync", "0", "-threads:v", "1", "-pix_fmt", raw_pixel_formats[size_t(plan.format)], "-f",
                 "rawvideo", "pipe:1"});
    command.output = true;
    return plan;
}

}  // namespace stage
