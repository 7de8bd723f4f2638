/*
 * Pipes raw frames into an ffmpeg child that encodes them to a file in a temporary folder, and
 * moves the file to its path at the end. Two sets of functions, one for the codec in the settings
 * and one for plain MP4, check their input in their own way and share start_output, write_frame
 * and finish_output. The order is start, at least one frame, then finish, with everything kept in
 * OutputState. An empty writer marks an output that has failed, and both write and finish refuse
 * it. Sound is added by a second ffmpeg run that copies the finished video.
 */
#include "stage-media/output/writer.h"

#include <optional>
#include <system_error>

#include "base/files.h"
#include "base/message.h"
#include "stage-media/output/gif_check.h"
#include "stage-media/output/raw_frame.h"
#include "stage-media/temp_dir.h"

namespace stage {

namespace fs = std::filesystem;

struct OutputState {
    Ffmpeg ffmpeg;
    OutputSettings settings;
    uint8_t bits = 8;
    std::string extension;
    TempMediaDir work;
    fs::path path;
    // Frames that the writer accepted, repeats included. The sound's length and the GIF check
    // depend on it.
    uint64_t frames = 0;
    RawFrames raw = {};
    std::unique_ptr<FrameWriter> writer = nullptr;  // empty after an error

    // An 8-bit channel takes 1 byte and a 16-bit one 2, so 1920×1080 needs 8,294,400 or 16,588,800
    // bytes.
    size_t frame_bytes() const { return size_t(settings.size.width) * settings.size.height * 4 * (bits / 8); }
    // Whether the frame is complete.
    bool is_whole(const OutputFrame& frame) const {
        // The first frame has nothing to repeat.
        if (frame.again) return frames > 0;
        return frame.rows || frame.pixels.size == frame_bytes();
    }
    std::string video_name() const { return "video." + extension; }
};

// These members are defined here because destroying the unique_ptr needs the complete OutputState,
// which the header only declares.
VideoOutput::VideoOutput(std::unique_ptr<OutputState> state) : state(std::move(state)) {}
VideoOutput::VideoOutput(VideoOutput&&) noexcept = default;
VideoOutput& VideoOutput::operator=(VideoOutput&&) noexcept = default;
VideoOutput::~VideoOutput() = default;

namespace {

ChildCommand raw_video_command(const Ffmpeg& ffmpeg, const OutputSettings& s, uint8_t bits) {
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    // Must match what make_raw_frame sends, since raw video carries no header and a wrong format
    // would be misread.
    const std::string_view format = bits == 16 ? "rgba64le" : takes_yuv(s, bits) ? "yuv420p" : "rgba";
    command.add({"-v", "error", "-abort_on", "empty_output_stream"});
    add_raw_color_args(command, s, bits);
    // Options before -i describe the input and later ones the output, so callers add the encoder's
    // arguments after this.
    command.add({"-f", "rawvideo", "-pix_fmt", format, "-s", fill("{}x{}", s.size.width, s.size.height),
                 "-framerate", fill("{}/{}", s.fps.num(), s.fps.den()), "-i", "pipe:0", "-an"});
    command.input = true;
    return command;
}

MediaResult<void> check_frame_size(FrameSize size) {
    uint64_t pixels = uint64_t(size.width) * size.height;
    // 16-bit RGBA takes 8 bytes per pixel, and 2^61 × 8 = 2^64 is the first size that no longer
    // fits in 64 bits. A width or height of 0 gives 0 pixels and is refused.
    if (pixels >= 1 && pixels < uint64_t(1) << 61) return {};
    return invalid_media(fill("프레임 크기 {}", debug_frame_size(size)));
}

MediaResult<VideoOutput> start_output(ChildCommand command, const fs::path& path,
                                      const OutputSettings& settings, uint8_t bits,
                                      std::string_view extension) {
    std::error_code error;
    // Fixed now, so that a later change of the working directory cannot move the result.
    fs::path absolute = fs::absolute(path, error);
    if (error) return io_error(error.value());
    TempMediaDir work = TRY(make_temp_media_name(absolute));
    auto state = std::make_unique<OutputState>(OutputState{{command.program, command.cancel},
                                                           settings,
                                                           bits,
                                                           std::string(extension),
                                                           std::move(work),
                                                           absolute});
    // Uses the same test as raw_video_command, so that the frames match the announced format.
    state->raw.yuv = takes_yuv(settings, bits);
    command.add({(state->work.path() / state->video_name()).native()});
    ChildProcess encoder = TRY(start_child(command));
    try {
        state->writer = std::make_unique<FrameWriter>(std::move(encoder));
    } catch (const std::system_error& failure) {  // no thread could be started
        return io_error(failure.code().value());
    }
    return VideoOutput(std::move(state));
}

// If the encoder refuses the frame, returns its own error.
MediaResult<void> write_frame(OutputState& state, OutputFrame frame) {
    if (state.writer->write(make_raw_frame(state.raw, std::move(frame)))) {
        ++state.frames;
        return {};
    }
    // The writer must be finished before it is dropped, because finish() reports why the encoder
    // stopped. The empty writer then blocks later calls.
    MediaResult<void> finished = state.writer->finish();
    state.writer.reset();
    return finished;
}

// Copies the video unchanged and adds the encoded sound.
MediaResult<std::string> mux_sound(OutputState& state, AudioMixPlan& sound, bool plain) {
    std::string output = "mux." + state.extension;
    ChildCommand command = make_ffmpeg_command(state.ffmpeg);
    command.folder = state.work.path();
    command.input = true;
    command.add({"-v", "error", "-abort_on", "empty_output_stream"});
    add_media_input(command, state.video_name());
    // The video is input 0 and the sound from the pipe is input 1, so the order of the inputs must
    // match the -map values.
    command.add({"-f", "f32le", "-ar", "48000", "-ac", "2", "-i", "pipe:0", "-map", "0:v:0", "-map", "1:a:0",
                 "-c:v", "copy", "-c:a", state.extension == "webm" ? "libopus" : "aac", "-b:a", "192k"});
    // WebM gets none of these, as they belong to the MP4 and MOV muxer.
    if (plain) {
        command.add({"-movflags", "+faststart"});
    } else if (state.extension != "webm") {
        command.add({"-movflags", "+faststart+write_colr", "-video_track_timescale",
                     std::to_string(state.settings.timescale())});
    }
    command.add({output});
    const FpsParts& fps = state.settings.fps;
    // 300 frames at 30000/1001 fps give 300 × 1001 / 30000 = 10.01 s. The cast comes first to
    // avoid integer division.
    double duration = double(state.frames) * fps.den() / fps.num();
    TRY(stream_mix_to_encoder(sound, TRY(start_child(command)), duration));
    return output;
}

MediaResult<fs::path> publish(OutputState& state, const std::string& name) {
    std::error_code ignored;
    if (!fs::is_regular_file(state.work.path() / name, ignored)) {
        return process_failure("인코더가 성공했다고 했지만 파일을 남기지 않았다");
    }
    Result<void, std::error_code> moved = move_file_no_replace(state.work.path() / name, state.path);
    if (moved) return state.path;
    // The finished video is worth keeping even if its path is taken, so the error carries both
    // places.
    fs::path kept = state.work.keep() / name;
    return fail(MediaError(MediaError::Publish{state.path, kept, system_error(moved.error().value())}));
}

MediaResult<fs::path> finish_output(OutputState& state, AudioMixPlan* sound, bool plain) {
    if (sound && state.settings.codec == VideoCodec::Gif) return fail(make_gif_audio_error());
    // The encoder must be done before the file is read, muxed or moved.
    TRY(state.writer->finish());
    if (state.settings.codec == VideoCodec::Gif) {
        Result<std::string, std::string> file =
            read_file(state.work.path() / state.video_name(), UINT64_MAX - 1);
        if (!file) return io_error(file.error());
        TRY(check_gif(*file, state.frames, state.settings.fps));
    }
    return publish(state, sound ? TRY(mux_sound(state, *sound, plain)) : state.video_name());
}

}  // namespace

MediaResult<VideoOutput> start_video_output(const Ffmpeg& ffmpeg, const fs::path& path,
                                            const OutputSettings& settings, uint8_t bits) {
    TRY(check_frame_size(settings.size));
    ChildCommand command = raw_video_command(ffmpeg, settings, bits);
    // This also checks the settings, before the temporary folder is made and the encoder starts.
    std::string_view extension = TRY(add_video_encoder_args(command, settings, bits));
    return start_output(std::move(command), path, settings, bits, extension);
}

MediaResult<void> write_video_frame(VideoOutput& output, OutputFrame frame) {
    OutputState& state = *output.state;
    const OutputSettings& s = state.settings;
    // An opaque frame may go into an output with alpha, but not the reverse.
    bool fits = frame.width == s.size.width && frame.height == s.size.height && frame.bits == state.bits &&
                (s.alpha || !frame.alpha) && state.is_whole(frame);
    if (!fits) {
        state.writer.reset();
        return output_error("프레임 크기, 비트 수 또는 알파 불일치");
    }
    if (!state.writer) return output_error("중단된 출력");
    return write_frame(state, std::move(frame));
}

// Takes the output by value, so its state is destroyed on return, whatever the result.
MediaResult<fs::path> finish_video_output(VideoOutput output, AudioMixPlan* sound) {
    OutputState& state = *output.state;
    if (!state.writer) return output_error("중단된 출력");
    if (state.frames == 0) return output_error("빈 영상");
    return finish_output(state, sound, false);
}

MediaResult<VideoOutput> start_mp4_output(const Ffmpeg& ffmpeg, const fs::path& path,
                                          const OutputSettings& settings, bool has_sound) {
    FrameSize size = settings.size;
    TRY(check_frame_size(size));
    // This path skips check_settings, so it tests for an even size itself.
    if (size.width % 2 || size.height % 2) {
        return invalid_media(fill("yuv420p에는 짝수 크기와 유효한 프레임률 및 인코더가 필요하다: {}×{}, {}",
                                  size.width, size.height,
                                  fill("Fps { num: {}, den: {} }", settings.fps.num(), settings.fps.den())));
    }
    OutputSettings plain = settings;
    // With these values takes_yuv is true, so frames arrive as yuv420p and the command needs no
    // scale filter.
    plain.codec = VideoCodec::H264, plain.color = ColorMode::SdrLimited, plain.alpha = false;
    ChildCommand command = raw_video_command(ffmpeg, plain, 8);
    command.add({"-color_primaries", "bt709", "-color_trc", "bt709", "-colorspace", "bt709", "-color_range",
                 "tv", "-c:v", "libx264", "-tag:v", "avc1", "-pix_fmt", "+yuv420p"});
    const auto* crf = std::get_if<Crf>(&settings.quality);
    const auto* bitrate = std::get_if<Bitrate>(&settings.quality);
    // Unlike start_video_output, this needs an explicit quality. CRF 51 passes, while 52, a bit
    // rate of 0 or no value at all ends in the error.
    if (bitrate && bitrate->bits_per_second > 0) {
        command.add({"-b:v", std::to_string(bitrate->bits_per_second)});
    } else if (crf && crf->value <= 51) {
        command.add({"-preset", "fast", "-crf", std::to_string(crf->value)});
    } else {
        return invalid_media("libx264의 CRF(0~51) 또는 양의 비트레이트를 지정하세요");
    }
    // With sound, mux_sound writes the file again and adds this option then.
    if (!has_sound) command.add({"-movflags", "+faststart"});
    command.add({"-video_track_timescale", std::to_string(settings.timescale())});
    return start_output(std::move(command), path, plain, 8, "mp4");
}

MediaResult<void> write_mp4_frame(VideoOutput& output, OutputFrame frame) {
    OutputState& state = *output.state;
    FrameSize wanted = state.settings.size, found{frame.width, frame.height};
    if (found != wanted || frame.alpha) {
        state.writer.reset();
        return invalid_media(fill("MP4에는 {} 크기의 Opaque 프레임이 필요하다. 입력 {}, {}",
                                  debug_frame_size(wanted), debug_frame_size(found),
                                  frame.alpha ? "Straight" : "Opaque"));
    }
    const size_t bytes = frame.pixels.size;
    if (!state.is_whole(frame)) {
        state.writer.reset();
        return invalid_media(fill("RGBA 프레임 {}바이트 필요, {}바이트 입력", state.frame_bytes(), bytes));
    }
    // Checked last, so a wrong frame reports its own fault even after the output has ended.
    if (!state.writer) return invalid_media("중단된 MP4 출력");
    return write_frame(state, std::move(frame));
}

MediaResult<fs::path> finish_mp4_output(VideoOutput output, AudioMixPlan* sound) {
    OutputState& state = *output.state;
    if (!state.writer) return invalid_media("중단된 MP4 출력");
    if (state.frames == 0) return invalid_media("프레임이 없는 MP4");
    // The last argument selects the plain options in mux_sound and has no effect without sound.
    return finish_output(state, sound, true);
}

}  // namespace stage
