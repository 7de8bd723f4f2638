/*
 * Turns output settings into ffmpeg arguments and refuses combinations that do not fit together.
 * Two tables drive it, with one row per codec and one per colour mode, picked by the enum's value.
 * add_video_encoder_args checks the settings first, and the later steps rely on that check.
 * takes_yuv decides whether frames arrive as YUV or RGBA, and the input arguments, the filter and
 * the code that makes the frames must all follow the same answer.
 */
#include "stage-media/output/settings.h"

#include <optional>

#include "base/message.h"

namespace stage {
namespace {

struct CodecRow {
    std::string_view encoder, pixel_format, container;
    bool alpha, even_size;
    bool takes_quality;    // and whether it supports the full range of values
    uint32_t largest_crf;  // on the encoder's own scale
};
// Indexed by the value of VideoCodec, so the rows must keep the order of the enum. Gif has no
// encoder or pixel format here because add_video_encoder_args returns before it needs them.
constexpr CodecRow codecs[] = {
    {"libx264", "yuv420p", "mp4", false, true, true, 51},
    {"libx265", "yuv420p", "mp4", false, true, true, 51},
    {"prores_ks", "yuv422p10le", "mov", false, true, false, 0},
    {"png", "rgba", "mov", true, false, false, 0},
    {"prores_ks", "yuva444p10le", "mov", true, false, false, 0},
    {"libvpx-vp9", "yuv420p", "webm", true, true, true, 63},
    {"", "yuv420p", "webm", false, true, true, 63},  // AV1: the encoder is chosen later
    {"", "", "gif", true, false, false, 0},
};

struct ColorRow {
    std::string_view range, primaries, transfer, matrix, space, x265_range;
};
// Indexed by ColorMode. `matrix` is the name for the scale filter and `space` the one for stream
// tags; they differ for BT.2020.
constexpr ColorRow colors[] = {
    {"tv", "bt709", "bt709", "bt709", "bt709", "limited"},
    {"pc", "bt709", "bt709", "bt709", "bt709", "full"},
    {"tv", "bt709", "bt709", "bt709", "bt709", "limited"},
    {"tv", "bt2020", "smpte2084", "bt2020", "bt2020nc", "limited"},
    {"tv", "bt2020", "arib-std-b67", "bt2020", "bt2020nc", "limited"},
};

MediaResult<void> check_settings(const OutputSettings& s, const CodecRow& codec) {
    if (s.alpha && !codec.alpha) {
        return output_error("이 코덱은 알파를 담지 못한다. ProRes 4444, VP9, PNG MOV 또는 GIF가 필요하다");
    }
    // This relies on the enum's order: Sdr10 and everything after it count as deep.
    bool deep = s.color >= ColorMode::Sdr10, full = s.color == ColorMode::SdrFull;
    bool has_quality = !std::holds_alternative<std::monostate>(s.quality);
    // HEVC alone takes the deep modes, so every other codec that passes has BT.709 colours. ProRes
    // with SdrFull or a CRF fails on the second half.
    if ((deep && s.codec != VideoCodec::Hevc) || ((full || has_quality) && !codec.takes_quality)) {
        return output_error("코덱과 비트 수, 색 범위 또는 품질 설정이 맞지 않는다");
    }
    if (codec.even_size && (s.size.width % 2 || s.size.height % 2)) {
        return output_error("이 픽셀 형식에는 짝수 크기가 필요하다");
    }
    return {};
}

// Returns the AV1 encoder that this ffmpeg contains, and adds its arguments.
MediaResult<std::string_view> choose_av1_encoder(ChildCommand& command) {
    ChildCommand list = make_ffmpeg_command({command.program, command.cancel});
    list.add({"-encoders"});
    std::string encoders = TRY(run_child(list)).output;
    // libaom wins if both are present. Each branch adds only the options of its own encoder.
    if (encoders.find("libaom-av1") != encoders.npos) {
        command.add({"-cpu-used", "8", "-row-mt", "1"});
        return "libaom-av1";
    }
    if (encoders.find("libsvtav1") != encoders.npos) {
        command.add({"-preset", "11", "-svtav1-params", "lp=4"});
        return "libsvtav1";
    }
    return output_error("FFmpeg에 libaom-av1 또는 libsvtav1이 필요하다");
}

MediaResult<void> add_gif_args(ChildCommand& command, FpsParts fps) {
    // GIF stores a frame's delay as 16 bits in hundredths of a second, so the limit is 65535 /
    // 100. At 120 fps the interval is 0.0083 s and is refused.
    double interval = fps.den() / double(fps.num());
    // Written as a negation so that NaN is refused too.
    if (!(interval >= 0.01 && interval <= 655.35)) return output_error("GIF 한 장의 간격은 0.01~655.35초");
    command.add(
        {"-filter_complex",
         "[0:v]split[a][b];[a]palettegen=stats_mode=single:reserve_transparent=1[p];[b][p]paletteuse=new=1:"
         "dither=sierra2_4a:alpha_threshold=128",
         "-loop", "0", "-vsync", "0"});
    return {};
}

// Returns the encoder's name.
MediaResult<std::string_view> add_codec_args(ChildCommand& command, const OutputSettings& s,
                                             const ColorRow& color) {
    switch (s.codec) {
        case VideoCodec::H264:
            command.add({"-preset", "fast", "-profile:v", "high", "-tag:v", "avc1"});
            break;
        case VideoCodec::Hevc:
            command.add({"-preset", "fast", "-profile:v", s.color >= ColorMode::Sdr10 ? "main10" : "main",
                         "-tag:v", "hvc1", "-x265-params",
                         fill("pools=4:log-level=error:colorprim={}:transfer={}:colormatrix={}:range={}",
                              color.primaries, color.transfer, color.space, color.x265_range)});
            break;
        case VideoCodec::ProRes422:
        case VideoCodec::ProRes4444:
            // The fixed bt709 is right because check_settings lets no BT.2020 mode through for
            // ProRes.
            command.add({"-profile:v", s.codec == VideoCodec::ProRes422 ? "3" : "4", "-bsf:v",
                         "prores_metadata=color_primaries=bt709:color_trc=bt709:colorspace=bt709"});
            break;
        case VideoCodec::Vp9:
            // libvpx cannot encode alpha with alternate reference frames, so they are off.
            command.add({"-row-mt", "1", "-cpu-used", "4", "-auto-alt-ref", "0"});
            break;
        case VideoCodec::Av1:
            return choose_av1_encoder(command);
        default:
            break;
    }
    return codecs[size_t(s.codec)].encoder;
}

MediaResult<void> add_quality_args(ChildCommand& command, const Quality& quality, uint32_t largest_crf) {
    const auto* crf = std::get_if<Crf>(&quality);
    const auto* bitrate = std::get_if<Bitrate>(&quality);
    // Both ends of the CRF scale are allowed: 51 passes for H264, 52 does not. With no quality
    // set, nothing is added and the encoder's default applies.
    if ((crf && crf->value > largest_crf) || (bitrate && bitrate->bits_per_second == 0)) {
        return output_error("잘못된 CRF 또는 비트레이트");
    }
    if (crf) command.add({"-crf", std::to_string(crf->value)});
    if (bitrate) command.add({"-b:v", std::to_string(bitrate->bits_per_second)});
    return {};
}

}  // namespace

bool codec_takes_quality(VideoCodec codec) {
    return codecs[size_t(codec)].takes_quality;
}

std::unexpected<MediaError> output_error(std::string_view reason) {
    return invalid_media(fill("영상 출력: {}", reason));
}

MediaError make_gif_audio_error() {
    return output_error("GIF에 소리를 넣을 수 없다").error();
}

bool takes_yuv(const OutputSettings& s, uint8_t bits) {
    return bits == 8 && !s.alpha && s.color == ColorMode::SdrLimited &&
           codecs[size_t(s.codec)].pixel_format == "yuv420p";
}

void add_raw_color_args(ChildCommand& command, const OutputSettings& s, uint8_t bits) {
    const ColorRow& color = colors[size_t(s.color)];
    command.add({"-color_primaries", color.primaries, "-color_trc", color.transfer});
    // RGBA is still full range and has no YUV matrix, so these two are true only for frames that
    // are converted already.
    if (takes_yuv(s, bits)) command.add({"-color_range", color.range, "-colorspace", color.space});
}

MediaResult<std::string_view> add_video_encoder_args(ChildCommand& command, const OutputSettings& s,
                                                     uint8_t bits) {
    const CodecRow& codec = codecs[size_t(s.codec)];
    const ColorRow& color = colors[size_t(s.color)];
    TRY(check_settings(s, codec));
    if (s.codec == VideoCodec::Gif) {
        TRY(add_gif_args(command, s.fps));
        return codec.container;
    }
    std::string_view encoder = TRY(add_codec_args(command, s, color));
    TRY(add_quality_args(command, s.quality, codec.largest_crf));

    std::string_view pixel_format = codec.pixel_format;
    // These two lines never both apply, as VP9 cannot pass the check with a 10-bit mode.
    if (s.codec == VideoCodec::Vp9 && s.alpha) pixel_format = "yuva420p";
    if (s.color >= ColorMode::Sdr10) pixel_format = "yuv420p10le";
    // RGBA input is full range, hence in_range=pc. YUV input was converted before the pipe and
    // must not be scaled again.
    if (!takes_yuv(s, bits))
        command.add({"-vf", fill("scale=in_range=pc:out_range={}:out_color_matrix={},format={}", color.range,
                                 color.matrix, pixel_format)});
    command.add({"-color_range", color.range, "-color_primaries", color.primaries, "-color_trc",
                 color.transfer, "-colorspace", color.space, "-vsync", "0", "-c:v", encoder, "-threads:v",
                 "4"});
    // The plus stops ffmpeg from choosing another format.
    command.add({"-pix_fmt", fill("+{}", pixel_format)});
    // These are options of the MP4 and MOV muxer. At 30000/1001 fps the timescale is 30000 and a
    // frame lasts 1001 ticks.
    if (codec.container != "webm") {
        command.add(
            {"-video_track_timescale", std::to_string(s.timescale()), "-movflags", "+faststart+write_colr"});
    }
    return codec.container;
}

}  // namespace stage
