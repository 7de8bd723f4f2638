#include "stage-media/source.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <string>
#include <system_error>

#include "base/message.h"
#include "base/unicode.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

// ffmpeg looks for these anywhere in the text at the beginning of a file (`anywhere`), or right at its start.
struct ListMark {
    std::string_view mark;
    bool anywhere;
};
constexpr ListMark list_marks[] = {
    {"ffconcat version", false},    {"#extm3u", false}, {"# vobsub index file", false}, {"<mpd", true},
    {"<compositionplaylist", true}, {"c=in ip", true},  // a session description
};

// The formats that read other files or devices, as `ffmpeg -demuxers` names them.
constexpr std::string_view list_formats[] = {
    "concat",
    "hls",
    "applehttp",
    "dash",
    "webm_dash_manifest",
    "imf",
    "image2",
    "sdp",
    "rtsp",
    "rtp",
    "vobsub",
    "lavfi",
    "alsa",
    "fbdev",
    "iec61883",
    "jack",
    "kmsgrab",
    "libcdio",
    "libdc1394",
    "openal",
    "oss",
    "pulse",
    "sndio",
    "video4linux2,v4l2",
    "x11grab",
    "xcbgrab",
    "avisynth",
    "vapoursynth",
    "tty",
};

// ffmpeg takes a picture's name with "%03d" or "%*" for a whole sequence of files. It does so by the
// extension; with these it never does.
constexpr std::string_view unnumbered_extensions[] = {
    ".mp4",  ".m4v",  ".mov", ".mkv", ".webm", ".avi", ".ts",   ".mts",  ".m2ts", ".mpg",
    ".mpeg", ".wmv",  ".flv", ".3gp", ".ogv",  ".mxf", ".hevc", ".wav",  ".mp3",  ".m4a",
    ".aac",  ".flac", ".ogg", ".oga", ".opus", ".wma", ".aif",  ".aiff", ".caf",
};

bool names_sequence(const fs::path& path) {
    const std::string& text = path.native();
    for (size_t at = text.find('%'); at != text.npos; at = text.find('%', at + 1)) {
        size_t end = text.find_first_not_of("0123456789", at + 1);
        if (end == text.npos || std::string_view("d*?[{%").find(text[end]) == std::string_view::npos)
            continue;
        std::string extension = lower_case(path.extension().native());
        return std::ranges::find(unnumbered_extensions, extension) == std::end(unnumbered_extensions);
    }
    return false;
}

// The text at the beginning, up to the first zero: media files have one soon.
std::string read_text(const fs::path& path) {
    constexpr size_t looked_at_by_ffmpeg = 1 << 20;
    std::ifstream in(path, std::ios::binary);
    std::string text;
    char part[4096];
    while (text.size() < looked_at_by_ffmpeg && (in.read(part, sizeof part), in.gcount() > 0)) {
        std::string_view more(part, size_t(in.gcount()));
        text += more.substr(0, more.find('\0'));
        if (more.find('\0') != more.npos) break;
    }
    return text;
}

}  // namespace

bool is_file_list(std::string_view beginning) {
    std::string text(beginning.substr(0, beginning.find('\0')));
    if (text.starts_with("\xef\xbb\xbf")) text.erase(0, 3);
    for (char& c : text) c = c >= 'A' && c <= 'Z' ? char(c + 32) : c;
    return std::ranges::any_of(list_marks, [&](const ListMark& list) {
        return list.anywhere ? text.find(list.mark) != text.npos : text.starts_with(list.mark);
    });
}

bool is_file_list_format(std::string_view format) {
    return std::ranges::find(list_formats, format) != std::end(list_formats);
}

MediaResult<FileIdentity> identify_file(const fs::path& path) {
    struct stat info;
    if (::stat(path.c_str(), &info) != 0 && errno != ENOENT && errno != ENOTDIR) return io_error(errno);
    std::error_code error;
    // Opening a pipe that nobody writes to would never return.
    if (!fs::is_regular_file(path, error))
        return invalid_media(fill("파일을 찾을 수 없다: {}", path.native()));
    fs::path absolute = fs::absolute(path, error);
    if (error) return io_error(error.value());
    return FileIdentity{absolute, uint64_t(info.st_size),
                        int64_t(info.st_mtim.tv_sec) * 1'000'000'000 + info.st_mtim.tv_nsec};
}

MediaResult<FileIdentity> check_media_file(const fs::path& path) {
    FileIdentity file = TRY(identify_file(path));
    if (!names_sequence(file.path) && !is_file_list(read_text(file.path))) return file;
    return invalid_media(fill("다른 파일을 가리키는 목록은 미디어로 쓸 수 없다: {}", path.native()));
}

}  // namespace stage
