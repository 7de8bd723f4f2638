/*
 * Makes raw 48 kHz stereo float files with ffmpeg and derives the keys that tell sounds apart.
 * `decode_media` must have made a sound before `render_warp` can cut and mix clips from it. Both
 * write to a `PartFile` in the cache folder and rename it once it is complete, so a half-written
 * file never has a final name. Long lists of clips are rendered in several passes, which
 * `add_passes` sums into one file.
 */
#include "editor_audio/cache/make_pcm.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cmath>
#include <fstream>

#include "base/message.h"
#include "base/saturate.h"
#include "base/text/unicode.h"
#include "media/probe.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Starts both kinds of key, so a new value makes all sounds be created again. Change it when the
// ffmpeg arguments or the file layout change.
constexpr std::string_view key_version = "mivex-pcm-1";
// Each clip is an input of its own, so 100 clips take three runs with 48, 48 and 4 inputs.
constexpr size_t max_inputs = 48;  // per run of ffmpeg

// A temporary file, deleted unless `finish` gives it its final name.
class PartFile {
  public:
    PartFile(const PcmFiles& files, const std::string& name) {
        // The process id keeps two running programs apart, the count two files of this one, as in
        // "name.4711-1.part".
        static std::atomic<uint64_t> count = 0;
        path_ = files.folder() / fill("{}.{}-{}.part", name, ::getpid(), ++count);
    }
    // Empties the other path, so that its destructor doesn't delete the file when a growing vector
    // moves its passes.
    PartFile(PartFile&& other) noexcept : path_(std::exchange(other.path_, {})) {}
    ~PartFile() {
        std::error_code ignored;
        if (!path_.empty()) fs::remove(path_, ignored);
    }
    const fs::path& path() const { return path_; }
    PcmAnswer<void> finish(const fs::path& name) {
        std::error_code error;
        // Replaces a file that another thread finished first, whose existing mappings stay valid.
        // If it fails, `path_` stays set and the destructor deletes the part.
        fs::rename(path_, name, error);
        if (error) return fail(error.message());
        path_.clear();
        return {};
    }

  private:
    fs::path path_;
};

PcmAnswer<void> run_ffmpeg(ChildCommand command, const CancelPtr& cancel, std::string_view failure) {
    command.cancel = cancel;
    command.idle_limit = std::chrono::minutes(1);  // in case the drive doesn't answer
    const auto run = run_child(std::move(command));
    if (!run) return fail(fill("FFmpeg 을 실행하지 못했어요: {}", run.error().message()));
    if (run->exit.succeeded()) return {};
    return fail(fill("{}\n{}", failure, last_lines(to_utf8(run->exit.error_text), 4)));
}

const std::initializer_list<std::string_view> quiet = {"-y", "-nostdin", "-hide_banner", "-loglevel",
                                                       "error"};

// Clips that are mixed by one run of ffmpeg.
struct Pass {
    std::span<const AudioClip> clips;
    double start = 0;  // seconds
    PartFile file;
};

PcmAnswer<void> render_pass(const fs::path& source, const Pass& pass, const CancelPtr& cancel) {
    const auto ffmpeg = find_ffmpeg();
    if (!ffmpeg) return fail(std::string("내장 FFmpeg 을 찾지 못했어요"));
    ChildCommand command = new_tool_command(*ffmpeg);
    command.add(quiet);
    std::vector<ResolvedClip> resolved;
    for (const AudioClip& clip : pass.clips) {
        // Raw frames have no header, and input options hold for the next `-i` alone, so they are
        // repeated for each clip.
        command.add({"-f", "f32le", "-ar", "48000", "-ac", "2"});
        std::ranges::move(clip_range_args(clip), std::back_inserter(command.arguments));
        command.add({"-i", source.native()});
        resolved.push_back({clip, source, false});
    }
    // Named after the part file, so it is as unique. If a crash leaves it behind,
    // `prune_pcm_cache` deletes it after an hour.
    const fs::path script = pass.file.path().native() + ".graph.part";
    const auto added = add_filter_graph(command, build_audio_mix_filter(resolved, 0, pass.start), script);
    if (!added) return fail(added.error());
    command.add({"-map", "[mix]", "-f", "f32le", pass.file.path().native()});
    const auto done = run_ffmpeg(std::move(command), cancel, "소리의 빠르기를 바꾸지 못했어요");
    std::error_code ignored;
    fs::remove(script, ignored);
    return done;
}

// Mixes the passes, each from its start. Works in small pieces, as an hour of sound takes 1.4 GB.
PcmAnswer<void> add_passes(const std::vector<Pass>& passes, const fs::path& to) {
    // In frames of 8 bytes, so a piece is 512 KB or about 1.4 seconds.
    constexpr int64_t piece = 1 << 16;
    struct Part {
        int64_t start;
        PcmBufferPtr pcm;
    };
    std::vector<Part> parts;
    int64_t end = 0;
    for (const Pass& pass : passes) {
        const int64_t start = saturate<int64_t>(std::round(pass.start * mix_rate));
        parts.push_back({start, map_raw_frames(pass.file.path())});
        if (!parts.back().pcm) return fail(std::error_code(errno, std::generic_category()).message());
        end = std::max(end, start + int64_t(parts.back().pcm->frames.size()));
    }
    std::ofstream file(to, std::ios::binary);
    std::vector<PcmFrame> sum;
    for (int64_t from = 0; from < end; from += piece) {
        // Sets all frames to zero, so stretches without a clip stay silent. The last piece may be
        // shorter: 100000 frames make pieces of 65536 and 34464.
        sum.assign(size_t(std::min(piece, end - from)), {});
        for (const auto& [start, pcm] : parts) {
            // Limits the loop to where the piece and the part overlap. For the piece from 65536 to
            // 131072 and a part that starts at 120000, it runs from 120000 and reads the part's
            // frame 0 first. Without an overlap it doesn't run.
            const int64_t last = std::min(from + int64_t(sum.size()), start + int64_t(pcm->frames.size()));
            for (int64_t i = std::max(from, start); i < last; ++i) {
                sum[size_t(i - from)].left += pcm->frames[size_t(i - start)].left;
                sum[size_t(i - from)].right += pcm->frames[size_t(i - start)].right;
            }
        }
        file.write(reinterpret_cast<const char*>(sum.data()), std::streamsize(sum.size() * sizeof sum[0]));
    }
    // Writes what is still buffered, so a full disk shows by the check below. Earlier errors stay
    // set in the stream, even a failed opening.
    file.close();
    if (!file) return fail(std::error_code(errno, std::generic_category()).message());
    return {};
}

}  // namespace

std::optional<std::string> media_pcm_key(const fs::path& media) {
    struct stat info;
    if (::stat(media.c_str(), &info) != 0) return std::nullopt;
    // In milliseconds, so an edit that keeps the size still changes the key. Times before 1970
    // count as 0 below.
    const int64_t changed = int64_t(info.st_mtim.tv_sec) * 1000 + info.st_mtim.tv_nsec / 1'000'000;
    return fill("{}|{}|{}|{}", key_version, media.native(), int64_t(info.st_size),
                std::max<int64_t>(changed, 0));
}

std::string warp_pcm_key(std::string_view source_key, const AudioClips& clips) {
    std::string key = fill("{}|2|{}", key_version, source_key);
    for (const AudioClip& clip : clips) {
        key += '|';
        for (const double value : {clip.at, clip.source_in, clip.source_len, clip.speed}) {
            key += fixed_number(value, 6) + ',';
        }
        key += fill("{},{},{},{}", fixed_number(clip.fade_in, 4), fixed_number(clip.fade_out, 4),
                    clip.reverse ? "true" : "false", clip.seam ? "true" : "false");
        // Added just when it differs from 1. The word keeps it apart from the gain points that
        // follow.
        if (clip.volume != 1) key += ",volume " + fixed_number(clip.volume, 6);
        for (const auto& [time, gain] : clip.gain) {
            key += fill(",{} {}", fixed_number(time, 6), fixed_number(gain, 6));
        }
    }
    return key;
}

PcmAnswer<void> decode_media(PcmFiles& files, const fs::path& media, const std::string& name,
                             const CancelPtr& cancel) {
    // Mapping the file also marks it as used, which keeps it from being pruned soon.
    if (files.map_pcm_file(name)) return {};
    const auto probe = probe_media_file(media);
    // Copies the one channel to both sides at full level. If the probe fails, the sound is treated
    // as not mono.
    const std::string_view both_sides = probe && probe->mono ? ",pan=stereo|c0=c0|c1=c0" : "";
    PartFile file(files, name);
    ChildCommand command = TRY(media_command(media, quiet));
    // Gaps and a late start are filled with silence, so that a frame's position in the file
    // matches its time in the media.
    command.add({"-filter_complex",
                 fill("[0:a]aresample=48000:async=1:first_pts=0{},aformat=sample_fmts=flt:sample_rates=48000"
                      ":channel_layouts=stereo[a]",
                      both_sides),
                 "-map", "[a]", "-f", "f32le", file.path().native()});
    TRY(run_ffmpeg(std::move(command), cancel, "소리를 풀지 못했어요"));
    return file.finish(files.path(name));
}

PcmAnswer<void> render_warp(PcmFiles& files, const std::string& source, const AudioClips& clips,
                            const std::string& name, const CancelPtr& cancel) {
    if (files.map_pcm_file(name)) return {};
    const PcmBufferPtr pcm = files.map_pcm_file(source);  // holding it keeps the file from being deleted
    if (!pcm) return fail(std::string("바탕 소리가 아직 없어요"));
    std::vector<Pass> passes;
    for (size_t at = 0; at < clips.size(); at += max_inputs) {
        const auto some = std::span(clips).subspan(at, std::min(max_inputs, clips.size() - at));
        // A single pass starts at 0, since its file becomes the result. Otherwise a pass starts at
        // its earliest clip, which saves the silence before it: for clips from 1800 s on, about
        // 690 MB. A negative `at` counts as 0.
        const double start =
            clips.size() <= max_inputs ? 0 : std::max(std::ranges::min(some, {}, &AudioClip::at).at, 0.0);
        passes.push_back({some, start, PartFile(files, name)});
        TRY(render_pass(files.path(source), passes.back(), cancel));
    }
    if (passes.size() == 1) return passes.front().file.finish(files.path(name));
    // Without clips there are no passes, and this becomes an empty file, which maps to a buffer
    // without frames.
    PartFile sum(files, name);
    TRY(add_passes(passes, sum.path()));
    return sum.finish(files.path(name));
}

}  // namespace app
