#include "media/playing.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <vector>

#include "base/message.h"
#include "base/saturate.h"
#include "base/text/number_text.h"
#include "media/pictures.h"
#include "system/tools.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// On Debian the web view decodes these with gstreamer1.0-libav and gstreamer1.0-plugins-good.
constexpr std::string_view played_codecs[] = {"h264",       "hevc",   "vp8",   "vp9",  "mpeg4",
                                              "mpeg2video", "prores", "mjpeg", "qtrle"};
constexpr std::string_view played_formats[] = {"mov,", "matroska,"};

// All current browsers decode these.
constexpr std::string_view web_codecs[] = {"h264", "vp8", "vp9", "av1"};

constexpr const char *stand_in_kind = "play", *web_kind = "web";
constexpr uintmax_t most_bytes = uintmax_t(20) << 30, least_free = uintmax_t(4) << 30;
constexpr auto kept_for = 24h;  // after the film was last opened

// Maximum bytes per second.
constexpr double film_rate = 1.5e6, clear_rate = 10e6;

// Removes films that haven't been used for long until there is room for `bytes` more. Newer ones stay, or two
// large films would keep replacing each other.
bool make_room(const fs::path& folder, uintmax_t bytes) {
    struct File {
        fs::file_time_type used;
        uintmax_t size;
        fs::path path;
    };
    std::vector<File> files;
    uintmax_t taken = bytes;
    std::error_code error;
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
        const fs::path kind = at->path().extension();
        if (kind != fill(".{}", stand_in_kind) && kind != fill(".{}", web_kind)) continue;
        std::error_code gone;
        files.push_back({at->last_write_time(gone), at->file_size(gone), at->path()});
        if (gone)
            files.pop_back();
        else
            taken += files.back().size;
    }
    std::ranges::sort(files, {}, &File::used);
    const auto is_full = [&] {
        const auto space = fs::space(folder, error);
        return taken > most_bytes || (!error && space.available < bytes + least_free);
    };
    const auto long_ago = fs::file_time_type::clock::now() - kept_for;
    for (const File& file : files) {
        if (!is_full() || file.used > long_ago) break;
        if (fs::remove(file.path, error)) taken -= file.size;
    }
    return !is_full();
}

// There is a key picture every half second, and no picture depends on a later one, so that the web view can
// seek quickly.
Result<ChildCommand, std::string> film_command(const MediaJob& job, PictureForm form, uint32_t height) {
    // Time 0 is the first picture, as for single pictures, even if the sound starts earlier.
    std::string timing = "settb=1/90000,setpts='if(N,PTS,0)',";
    // Avoids pictures that last long, because of the fault in Matroska described at `stands_still`.
    if (form == PictureForm::Clear) {
        const double fps = std::max(job.probe().fps, job.probe().finest_fps);
        timing += fill("fps={},settb=1/90000,", sentence_number(std::clamp(fps, 1.0, 60.0)));
    }
    ChildCommand command = TRY(picture_command(job, form, height, {"-v", "error", "-y"}, timing));
    command.add({"-fps_mode", "passthrough", "-enc_time_base", "1:90000"});
    if (form == PictureForm::Film) {
        command.add({"-c:v", "libx264", "-preset", "ultrafast", "-crf", "20", "-g", "15", "-bf", "0"});
        command.add({"-maxrate", "12M", "-bufsize", "12M"});
        command.add({"-color_range", "tv", "-colorspace", "bt709", "-color_primaries", "bt709"});
        command.add({"-color_trc", "bt709", "-video_track_timescale", "90000"});
        command.add({"-movflags", "+faststart", "-f", "mp4"});
    }
    return command;
}

Result<ChildCommand, std::string> stand_in_command(const MediaJob& job) {
    const bool is_clear = job.probe().has_alpha;
    ChildCommand command = TRY(is_clear ? film_command(job, PictureForm::Clear, 720)
                                        : film_command(job, PictureForm::Film, 1080));
    command.add({"-an"});
    if (is_clear) command.add({"-c:v", "ffv1", "-level", "3", "-slices", "16", "-g", "1", "-f", "matroska"});
    return command;
}

Result<ChildCommand, std::string> web_command(const MediaJob& job) {
    const MediaProbe& probe = job.probe();
    ChildCommand command = TRY(probe.has_alpha ? film_command(job, PictureForm::Clear, 720)
                                               : film_command(job, PictureForm::Film, 1080));
    if (probe.has_audio) command.add({"-map", "0:a:0", "-af", sound_in_time});
    if (probe.has_alpha) {
        command.add({"-c:v", "libvpx", "-pix_fmt", "yuva420p", "-auto-alt-ref", "0", "-deadline", "realtime",
                     "-cpu-used", "8", "-crf", "10", "-b:v", "8M", "-c:a", "libopus", "-f", "webm"});
    }
    return command;
}

std::optional<fs::path> make_film(const MediaJob& job, const char* kind,
                                  Result<ChildCommand, std::string> (*command_for)(const MediaJob&)) {
    const auto folder = editor_cache_dir();
    if (!folder) return std::nullopt;
    const fs::path file = cache_file(job.cache, *folder, kind);
    if (is_there(file)) return file;
    const uintmax_t most =
        saturate<uint64_t>((job.duration + 10) * (job.probe().has_alpha ? clear_rate : film_rate));
    if (!make_room(*folder, most)) return std::nullopt;
    auto made = TemporaryFile::create(*folder, file.stem().native() + ".", ".part");
    auto command = command_for(job);
    if (!made || !command) return std::nullopt;
    command->add({"-fs", std::to_string(most), made->path().native()});
    const auto run = run_child(for_library(*std::move(command)));
    std::error_code error;
    const bool is_whole = run && run->exit.succeeded() && fs::file_size(made->path(), error) < most;
    return is_whole && keep_cache_file(job.cache, *std::move(made), file) ? std::optional(file)
                                                                          : std::nullopt;
}

}  // namespace

bool plays_by_itself(const MediaProbe& probe) {
    const bool looks_opaque = probe.has_alpha && !clear_decoder(probe.codec).empty();
    // Matroska doesn't store how long a picture lasts. Seeking into a long one, as in screen recordings,
    // shows the next one instead.
    const bool stands_still = probe.format.starts_with("matroska") && probe.finest_fps > 4 * probe.fps;
    return std::ranges::find(played_codecs, probe.codec) != std::end(played_codecs) &&
           std::ranges::any_of(played_formats, [&](auto name) { return probe.format.starts_with(name); }) &&
           probe.is_length_exact && std::abs(probe.start) < 0.01 && probe.transfer.empty() &&
           !probe.is_interlaced && !probe.is_in_pieces && !probe.is_mirrored && !looks_opaque &&
           !probe.is_full_range &&  // the web view would stretch their contrast once more
           !stands_still;
}

std::optional<fs::path> find_stand_in(const MediaJob& job) {
    const auto folder = editor_cache_dir();
    if (!folder) return std::nullopt;
    const fs::path file = cache_file(job.cache, *folder, stand_in_kind);
    if (!is_there(file)) return std::nullopt;
    std::error_code ignored;
    fs::last_write_time(file, fs::file_time_type::clock::now(), ignored);
    return file;
}

bool make_stand_in(const MediaJob& job) {
    return make_film(job, stand_in_kind, stand_in_command).has_value();
}

std::optional<fs::path> find_web_film(const MediaJob& job) {
    const MediaProbe& probe = job.probe();
    const bool is_known = std::ranges::find(web_codecs, probe.codec) != std::end(web_codecs);
    const bool is_fine = is_known && probe.is_length_exact && probe.transfer.empty() && !probe.is_interlaced;
    if (is_fine) return job.cache.source;
    static std::mutex one_by_one;  // each takes all processors
    std::lock_guard guard(one_by_one);
    return make_film(job, web_kind, web_command);
}

}  // namespace app
