#include "stage-media/source.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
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

std::string read_beginning(int fd, size_t limit) {
    std::string text(limit, '\0');
    size_t size = 0;
    for (ssize_t got; size < limit; size += size_t(got)) {
        got = ::read(fd, text.data() + size, limit - size);
        if (got < 0 && errno == EINTR)
            got = 0;
        else if (got <= 0)
            break;
        // Only text counts, and media files hold a zero soon.
        if (text.find('\0', size) < size + size_t(got)) break;
    }
    text.resize(std::min(text.find('\0'), limit));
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

MediaResult<FileIdentity> check_media_file(const fs::path& path) {
    // Without waiting: opening a pipe that nobody writes to would never return.
    int fd = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    struct stat info;
    bool regular = fd >= 0 && ::fstat(fd, &info) == 0 && S_ISREG(info.st_mode);
    constexpr size_t looked_at_by_ffmpeg = 1 << 20;
    bool list = regular && is_file_list(read_beginning(fd, looked_at_by_ffmpeg));
    int error = errno;
    if (fd >= 0) ::close(fd);
    if (fd < 0 && error != ENOENT && error != ENOTDIR) return io_error(error);
    if (!regular) return invalid_media(fill("파일을 찾을 수 없다: {}", path.native()));
    std::error_code failure;
    fs::path absolute = fs::absolute(path, failure);
    if (failure) return io_error(failure.value());
    if (list || names_sequence(absolute)) {
        return invalid_media(fill("다른 파일을 가리키는 목록은 미디어로 쓸 수 없다: {}", path.native()));
    }
    return FileIdentity{absolute, uint64_t(info.st_size),
                        int64_t(info.st_mtim.tv_sec) * 1'000'000'000 + info.st_mtim.tv_nsec};
}

}  // namespace stage
