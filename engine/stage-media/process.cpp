#include "stage-media/process.h"

#include "base/message.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

constexpr std::string_view media_formats =
    // films
    "3dostr,asf,avi,dv,flv,gxf,ivf,matroska,mov,mpeg,mpegts,mxf,nsv,nut,ogg,pva,rm,swf,wtv,yuv4mpegpipe,"
    // streams without a container
    "av1,cavsvideo,dirac,dnxhd,h261,h263,h264,hevc,m4v,mjpeg,mpegvideo,obu,vc1,vc1test,"
    // sound
    "aac,ac3,aiff,amr,ape,au,caf,dts,dtshd,eac3,flac,mlp,mp3,mpc,mpc8,oma,tak,truehd,tta,voc,w64,wav,wv,xwma,"
    // single pictures and animations
    "apng,gif,bmp_pipe,dpx_pipe,exr_pipe,j2k_pipe,jpeg_pipe,png_pipe,psd_pipe,tiff_pipe,webp_pipe";

}  // namespace

ChildCommand make_ffmpeg_command(const Ffmpeg& ffmpeg) {
    ChildCommand command{ffmpeg.program};
    command.arguments = {"-hide_banner", "-nostdin", "-nostats", "-xerror"};
    // ffmpeg allocates memory for each frame. By default the system takes such large blocks back at once, and
    // clearing new ones costs a tenth of an export. Large pages save the same again, but only if all threads
    // share them.
    command.environment = {{"MALLOC_MMAP_THRESHOLD_", "1073741824"},
                           {"MALLOC_TRIM_THRESHOLD_", "1073741824"},
                           {"MALLOC_ARENA_MAX", "1"},
                           {"GLIBC_TUNABLES", "glibc.malloc.hugetlb=1"}};
    // Otherwise a file on a broken drive would block it for ever.
    command.idle_limit = std::chrono::minutes(5);
    command.cancel = ffmpeg.cancel;
    return command;
}

void pass_over_damage(ChildCommand& command) {
    command.add({"-noxerror", "-max_error_rate", "1"});
}

void add_media_input(ChildCommand& command, const std::filesystem::path& file) {
    command.add({"-format_whitelist", media_formats, "-i", file.native()});
}

MediaResult<void> check_media_format(const ChildExit& exit, const std::filesystem::path& file) {
    const auto says = [&](std::string_view words) {
        return exit.error_text.find(words) != std::string::npos;
    };
    // ffmpeg 7 and later prints the second message for playlists without the usual file extension.
    const bool is_list = says("Format not on whitelist") || says("Not detecting m3u8/hls");
    if (exit.succeeded() || !is_list) return {};
    return invalid_media(fill("다른 파일을 가리키는 목록은 미디어로 쓸 수 없다: {}", file.native()));
}

MediaResult<void> finish_ffmpeg(ChildProcess process) {
    ChildExit exit = TRY(process.wait());
    if (exit.succeeded()) return {};
    return process_failure(
        fill("{}: {}", exit_status_text(exit.status), trim_white_space(to_utf8(exit.error_text))));
}

}  // namespace stage
