/*
 * Streams the HEVC track of a file out of ffmpeg and works on its units without decoding a
 * picture. Probing and extraction start the same kind of child process and hand its output to
 * read_units, which cuts it up and calls back once per unit. The probe lets an AlphaLayerScan
 * collect what the first frame says, and extraction writes to a file whatever rewrite_alpha_unit
 * keeps. The layer number that the scan finds is the one that extraction takes as its argument.
 */
#include "stage-media/video/hevc_alpha.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <memory>

namespace stage {
namespace {

std::unexpected<MediaError> unsupported_layer() {
    return invalid_media("지원하지 않는 HEVC 보조 레이어 또는 잘린 NAL");
}

MediaResult<ChildProcess> spawn_hevc_annexb_reader(const Ffmpeg& ffmpeg, const std::filesystem::path& source,
                                                   bool first_frame_only) {
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    command.add({"-v", "error"});
    add_media_input(command, source);
    // MP4 puts a length before each unit. The filter writes start codes instead, which NalSplitter
    // needs to find the borders.
    command.add({"-map", "0:V:0", "-c", "copy", "-bsf:v", "hevc_mp4toannexb"});
    if (first_frame_only) command.add({"-frames:v", "1"});
    command.add({"-f", "hevc", "pipe:1"});
    command.output = true;
    return start_child(command);
}

MediaResult<void> read_units(ChildProcess process, const NalSplitter::OnUnit& on_unit) {
    NalSplitter splitter;
    std::vector<uint8_t> bytes(65536);
    for (;;) {
        size_t got = TRY(process.read(bytes));
        if (got == 0) break;
        if (!splitter.feed({bytes.data(), got}, on_unit)) return unsupported_layer();
    }
    // No start code follows the last unit, so it only comes out here, after the pipe is empty.
    if (!splitter.finish(on_unit)) return unsupported_layer();
    return finish_ffmpeg(std::move(process));
}

}  // namespace

MediaResult<AlphaLayerScan> probe_hevc_alpha_layer(const Ffmpeg& ffmpeg,
                                                   const std::filesystem::path& source) {
    AlphaLayerScan scan;
    ChildProcess process = TRY(spawn_hevc_annexb_reader(ffmpeg, source, true));
    TRY(read_units(std::move(process), [&](NalUnit unit) { return scan.add(unit); }));
    if (!scan.consistent()) return unsupported_layer();
    return scan;
}

std::vector<uint8_t> rewrite_alpha_unit(NalUnit unit, uint8_t alpha_layer) {
    constexpr int video_parameters = 32;
    // The alpha layer may refer to the video parameters of layer 0, so these are kept too.
    bool needed = unit.layer() == alpha_layer || (unit.layer() == 0 && unit.type() == video_parameters);
    if (!needed) return {};
    // Clears the six bits of the layer and keeps the type and the three lowest bits: the header 42
    // 09 of layer 1 becomes 42 01.
    std::vector<uint8_t> bytes = {0, 0, 0, 1, uint8_t(unit.bytes[0] & 0xfe), uint8_t(unit.bytes[1] & 0x07)};
    bytes.insert(bytes.end(), unit.bytes.begin() + 2, unit.bytes.end());
    return bytes;
}

MediaResult<TempMediaDir> extract_hevc_alpha_layer(const Ffmpeg& ffmpeg, const std::filesystem::path& source,
                                                   uint8_t alpha_layer) {
    TempMediaDir folder = TRY(make_system_temp_dir("alpha"));
    int fd = ::open((folder.path() / "alpha.hevc").c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (fd < 0) return io_error(errno);
    std::unique_ptr<FILE, int (*)(FILE*)> file(::fdopen(fd, "wb"), &std::fclose);
    int write_error = 0;
    ChildProcess process = TRY(spawn_hevc_annexb_reader(ffmpeg, source, false));
    MediaResult<void> done = read_units(std::move(process), [&](NalUnit unit) {
        std::vector<uint8_t> bytes = rewrite_alpha_unit(unit, alpha_layer);
        if (bytes.empty()) return true;
        if (std::fwrite(bytes.data(), 1, bytes.size(), file.get()) != bytes.size()) write_error = errno;
        // Returning false makes read_units report an unsupported layer, so write_error is checked
        // before that result.
        return write_error == 0;
    });
    // Closing writes out what is still buffered and may fail although each fwrite succeeded.
    // Releasing the pointer first prevents a second close.
    if (write_error == 0 && std::fclose(file.release()) != 0) write_error = errno;
    if (write_error) return io_error(write_error);
    TRY(std::move(done));
    return folder;
}

}  // namespace stage
