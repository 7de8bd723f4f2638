/*
 * Finds out how a video must be read: its frames and their times, size, colours, alpha and
 * rotation. The first run of ffmpeg copies the packets without decoding them. Its output fills a
 * PacketList and its messages an InputDescription, and build_probe joins both into a VideoProbe.
 * probe_video then starts further runs only where needed: it decodes the head of transport
 * streams, scans HEVC for an alpha layer, and reads the stream headers if the film may be HDR but
 * doesn't say so.
 */
#include "stage-media/video/probe.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/saturate.h"
#include "stage-media/video/description.h"
#include "stage-media/video/hevc_alpha.h"
#include "stage-media/video/packets.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

// The description of the input and the traced headers are read from the beginning of ffmpeg's
// messages, so this much of it is kept.
constexpr size_t max_description_bytes = 1 << 20;

struct PacketRun {
    PacketList packets;
    InputDescription input;
    bool makes_times = false;
};

// Lists the packets of the first video track without decoding them. Damaged files are listed once more, as
// far as they can be played. In a transport stream, damage would shift all later frames.
MediaResult<PacketRun> run_packet_list(const Ffmpeg& ffmpeg, const std::string& source,
                                       bool makes_times = false, bool damaged = false) {
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    if (damaged) pass_over_damage(command);
    if (makes_times) command.add({"-fflags", "+genpts"});
    // Keeps the times as stored in the file. Otherwise ffmpeg would shift them, and
    // find_start_offset couldn't compare them with the start of the file.
    command.add({"-copyts"});
    add_media_input(command, source);
    // The capital V leaves out cover pictures. framecrc prints one line per packet, which add_line
    // reads.
    command.add({"-map", "0:V:0", "-c", "copy", "-f", "framecrc", "pipe:1"});
    command.error_head = max_description_bytes;
    PacketRun run;
    ChildExit exit =
        TRY(run_child_lines(command, [&](std::string_view line) { run.packets.add_line(line); }));
    // Comes before the exit status, so that a refused format is reported as such and not as
    // damage.
    TRY(check_media_format(exit, source));
    // Not unwrapped yet: if ffmpeg failed, its own last messages explain more than a missing
    // description.
    MediaResult<InputDescription> input = read_input_description(exit.error_head);
    if (!exit.succeeded()) {
        std::string reason = last_error_lines(exit.error_text);
        auto says = [&](std::string_view word) {
            return exit.error_head.find(word) != std::string::npos ||
                   exit.error_text.find(word) != std::string::npos;
        };
        if (input && input->is_transport_stream() && (says("DTS") || says("corrupt"))) {
            return invalid_media(
                fill("TS 패킷 시각이 거꾸로 가거나 패킷이 손상됐다. 이어 붙인 구간을 확인하세요 ({}): {}",
                     source, reason));
        }
        // Each retry, here or for missing times below, sets one more flag and keeps the other, so
        // a file is listed three times at most. Transport streams are never retried.
        if (input && input->has_video && !input->is_transport_stream() && !damaged)
            return run_packet_list(ffmpeg, source, makes_times, true);
        return process_failure(
            fill("영상을 읽을 수 없다 ({}). 영상 트랙이 없거나 파일이 손상됐을 수 있다: {}", source, reason));
    }
    run.input = TRY(std::move(input));
    run.makes_times = makes_times;
    // In a transport stream, packets without times are single fields. In other files they are pictures of an
    // old format, whose times ffmpeg can compute.
    if (run.packets.lacks_times && !makes_times && !run.input.is_transport_stream())
        return run_packet_list(ffmpeg, source, true, damaged);
    return run;
}

// Decodes the start of a file and counts its frames.
MediaResult<uint64_t> count_start_frames(const Ffmpeg& ffmpeg, const std::string& source,
                                         std::initializer_list<std::string_view> extra) {
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    command.add({"-v", "error", "-copyts"});
    add_media_input(command, source);
    command.add({"-map", "0:V:0"}).add(extra);
    // Passes on decoded pictures without encoding them. With "-vsync 0" ffmpeg neither drops nor
    // repeats any, so each line that starts with "0," is one decoded frame.
    command.add(
        {"-vsync", "0", "-c:v", "wrapped_avframe", "-enc_time_base", "-1", "-f", "framecrc", "pipe:1"});
    uint64_t frames = 0;
    ChildExit exit =
        TRY(run_child_lines(command, [&](std::string_view line) { frames += line.starts_with("0,"); }));
    if (exit.succeeded()) return frames;
    return process_failure(
        fill("영상 시작 확인 실패, 파일 손상 가능성 ({}): {}", source, last_error_lines(exit.error_text)));
}

// Transport streams may store each field of a picture in its own packet. Packets then don't correspond to
// frames.
MediaResult<void> check_ts_head(const Ffmpeg& ffmpeg, const VideoProbe& probe) {
    constexpr double checked_seconds = 2;
    // Counts the frames that start within the first two seconds. At 30000/1001 frames per second
    // this is 59.94, rounded up to 60. The small subtraction keeps a rounding error from turning
    // exactly 50 into 51. Shorter films count all their frames.
    uint64_t expected =
        probe.times.empty()
            ? std::min(probe.frame_count,
                       uint64_t(std::ceil(checked_seconds * probe.rate_num / probe.rate_den - 1e-6)))
            : uint64_t(std::ranges::lower_bound(probe.times, checked_seconds) - probe.times.begin());
    std::string trim = fill("trim=duration={}", checked_seconds);
    uint64_t found = TRY(count_start_frames(ffmpeg, probe.source.path, {"-vf", trim}));
    // If each field had its own packet and time, 50 fields per second would give 100 expected
    // packets but only 50 decoded pictures.
    if (found == expected) return {};
    return invalid_media(
        fill("TS 앞부분의 표시 패킷 {}개와 디코딩 프레임 수 {}장이 다르다. 필드별 패킷을 쓰는 비월 주사 또는 "
             "손상된 "
             "TS는 지원하지 않는다",
             expected, found));
}

MediaResult<std::optional<std::string>> probe_transfer_from_headers(const Ffmpeg& ffmpeg,
                                                                    const std::string& source) {
    // Leaves out "-v error", which the other run uses, because it would hide what the trace filter
    // prints.
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    add_media_input(command, source);
    command.add(
        {"-map", "0:V:0", "-frames:v", "1", "-c", "copy", "-bsf:v", "trace_headers", "-f", "null", "-"});
    command.error_head = max_description_bytes;
    ChildExit exit = TRY(TRY(start_child(command)).wait());
    if (!exit.succeeded()) return process_failure(last_error_lines(exit.error_text));
    return transfer_of_trace(exit.error_head);
}

// Returns a pixel's width divided by its height. Small differences are ignored, since many films are one
// pixel wider than their aspect ratio says.
double pixel_shape(const PacketList& packets) {
    const double shape =
        packets.shape_num && packets.shape_den ? double(packets.shape_num) / packets.shape_den : 1;
    // A film of 854x480 with pixels of 1280/1281 stays 854 wide instead of becoming 853. Pixels of
    // 16/15 are kept and widen 720 to 768.
    return std::abs(shape - 1) < 0.01 ? 1 : shape;
}

MediaResult<double> find_start_offset(const InputDescription& input, double first_time) {
    // Transport streams may start at any time, so 0 is no usable substitute here. For other files
    // a missing start counts as 0.
    if (input.is_transport_stream() && !input.start)
        return invalid_media("TS 파일 시작 시각을 확인할 수 없다");
    // If the sound starts at 0 and the first picture at 0.08 s, the offset is 0.08. Differences up
    // to a microsecond are taken as rounding.
    double offset = first_time - input.start.value_or(0);
    return std::abs(offset) <= 1e-6 ? 0 : offset;
}

MediaResult<VideoProbe> build_probe(PacketRun run) {
    InputDescription& input = run.input;
    VideoProbe probe;
    probe.transport_stream = input.is_transport_stream();
    probe.makes_times = run.makes_times;
    // Must be checked on its own, since build_frame_index sorts by display time and doesn't look
    // at decode times.
    if (probe.transport_stream && run.packets.backward_decode_time) {
        return invalid_media(
            fill("TS 패킷의 디코딩 시각이 거꾸로 간다 (DTS {})", *run.packets.backward_decode_time));
    }
    // The size is read before the packets are moved away below. `coded` keeps it as stored, while
    // width and height become those of the displayed picture.
    probe.coded = {run.packets.width, run.packets.height};
    probe.width = saturate<uint32_t>(std::round(run.packets.width * pixel_shape(run.packets)));
    probe.height = run.packets.height;
    MediaResult<FrameIndex> index = build_frame_index(std::move(run.packets));
    if (!index && probe.transport_stream) {
        return invalid_media(
            fill("TS 표시 시각을 색인할 수 없다. 분리된 필드 또는 파일 손상을 확인하세요. {}",
                 fmt_media_error(index.error())));
    }
    FrameIndex frames = TRY(std::move(index));
    probe.times = std::move(frames.times);
    probe.tick = frames.tick;
    probe.keyframes = std::move(frames.keyframes);
    // ffmpeg doesn't know the order of such pictures, so frames must be counted from the start.
    if (run.makes_times && input.codec == "h264") probe.keyframes = {0};
    probe.rate_num = frames.rate_num;
    probe.rate_den = frames.rate_den;
    probe.frame_count = frames.frame_count;
    // The inverse of the rate times the number of frames: 3 frames at 30/1 last 0.1 s.
    // build_frame_index has already refused a rate of 0.
    probe.duration = double(frames.frame_count) * frames.rate_den / frames.rate_num;
    probe.start_offset = TRY(find_start_offset(input, frames.first_time));
    probe.codec = std::move(input.codec);
    probe.pixel_format = std::move(input.pixel_format);
    probe.color_range = std::move(input.color_range);
    probe.color_matrix = std::move(input.color_matrix);
    probe.transfer = std::move(input.transfer);
    probe.progressive = input.progressive;
    probe.has_alpha = input.has_alpha;
    probe.has_audio = input.has_sound();
    probe.rotation = input.rotation;
    // After a quarter turn, the displayed width and height change places. `coded` stays as it is.
    if (probe.rotation % 180 == 90) std::swap(probe.width, probe.height);
    return probe;
}

}  // namespace

MediaResult<VideoProbe> probe_video(const Ffmpeg& ffmpeg, const fs::path& path) {
    FileIdentity source = TRY(identify_file(path));
    const std::string& name = source.path.native();
    VideoProbe probe = TRY(build_probe(TRY(run_packet_list(ffmpeg, name))));
    // Must be set before check_ts_head, which takes the path from the probe.
    probe.source = source;
    if (probe.transport_stream) TRY(check_ts_head(ffmpeg, probe));
    if (probe.codec == "hevc") {
        AlphaLayerScan alpha = TRY(probe_hevc_alpha_layer(ffmpeg, source.path));
        // Without an alpha layer, the kind stays Unknown and the layer 0. A layer without a kind,
        // or a kind without a layer, has already been refused as an error.
        probe.alpha_kind = alpha.kind.value_or(AlphaKind::Unknown);
        probe.alpha_layer = alpha.layer.value_or(0);
        // Only adds to what the description says and never takes an alpha away.
        probe.has_alpha |= alpha.kind.has_value();
    }
    // The BT.2020 matrix is used for HDR as well as for ordinary films, so it takes the transfer
    // to tell them apart. If the headers don't name one either, it stays empty.
    bool may_be_hdr = !probe.transfer && probe.color_matrix == "bt2020nc";
    if (may_be_hdr && (probe.codec == "hevc" || probe.codec == "h264")) {
        probe.transfer = TRY(probe_transfer_from_headers(ffmpeg, name));
    }
    return probe;
}

}  // namespace stage
