/*
 * Makes film strips, sound outlines and thumbnails, and hands the work to read_or_make, which runs
 * it only if no stored file fits the source. A strip of a short film comes from a single run of
 * ffmpeg. Longer films, and short ones for which that run fails, are read by eight threads that
 * fetch single pictures, which are then joined. Strips and outlines with gaps are returned with
 * `keep` off, so that a later call tries again. All of this work takes places in one shared
 * limiter.
 */
#include "media/derived.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <map>
#include <thread>

#include "base/files.h"
#include "base/message.h"
#include "base/text/number_text.h"
#include "files/tool_error.h"
#include "media/pictures.h"
#include "media/stills.h"
#include "stage-media/resize.h"
#include "stage-media/still/encode.h"
#include "stage-media/still/still.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;
using Made = Result<MadeBytes, std::string>;

// ---- Film strips

namespace {

constexpr int strip_frames = 60;

// Banners get lower pictures, since web views draw nothing that is wider than 32,767 pixels.
uint32_t strip_height(const MediaJob& job) {
    // One picture may be 32767 / 60 - 1 = 545 pixels wide. A banner of 4000 x 200 gets 545 * 200 /
    // 4000 = 27 pixels of height; 1920 x 1080 would get 306 and is limited to 72. A film of
    // unknown width gets the usual height, which also avoids a division by zero.
    constexpr uint32_t usual = 72, widest = 32767 / strip_frames - 1;
    const MediaProbe& probe = job.probe();
    return probe.width ? std::clamp(widest * probe.height / probe.width, 2u, usual) : usual;
}

using Strip = std::map<int, Still>;

// Returns nothing if the film has no picture at that time, or an error if it can't be read.
Result<std::optional<Still>, std::string> extract_strip_frame(const MediaJob& job, int i) {
    // The middle of the i-th of 60 equal parts. In a film of 120 s, the first picture is taken at
    // 1.000 and the second at 3.000.
    const std::string time = fixed_number((i + 0.5) * job.duration / strip_frames, 3);
    ChildCommand command = TRY(picture_command(job, PictureForm::Jpeg, strip_height(job),
                                               {"-v", "error", "-threads", "1", "-ss", time}));
    command.add({"-frames:v", "1", "-q:v", "4", "-"});
    const RunLimiter::Place place = ffmpeg_extract_limiter().take();
    auto run = run_child(std::move(command), 16 << 20);
    if (!run) return fail(io_error_text(run.error()));
    // The text stays empty because build_media_filmstrip only counts these errors and never shows
    // them.
    if (!run->exit.succeeded()) return fail(std::string());
    // A successful run without output isn't counted as a failure, so a strip with such a gap is
    // still stored.
    if (run->output.empty()) return std::nullopt;
    auto still = decode_jpeg(run->output);
    if (!still) return fail(std::string());
    return *std::move(still);
}

// A missing picture is replaced by the one before it.
Made join_strip(const Strip& frames, bool is_whole) {
    // `frames` must not be empty. Its first picture sets the size of all cells.
    const FrameSize first = frames.begin()->second.size;
    const FrameSize size = {first.width * strip_frames, first.height};
    std::vector<uint8_t> pixels(size_t(size.width) * size.height * 4);
    for (int i = 0; i < strip_frames; ++i) {
        // With pictures 0 and 3, cell 2 shows picture 0. Cells before the first picture show that
        // first one.
        auto at = frames.upper_bound(i);
        const Still& still = at == frames.begin() ? at->second : std::prev(at)->second;
        // Pictures can differ in size if the film does. The limits keep the copy inside the row,
        // and rows that a lower picture lacks stay zero.
        const uint32_t left = uint32_t(i) * first.width,
                       width = std::min(still.size.width, size.width - left);
        for (uint32_t y = 0; y < std::min(still.size.height, size.height); ++y) {
            std::memcpy(&pixels[(size_t(y) * size.width + left) * 4],
                        &still.pixels[size_t(y) * still.size.width * 4], size_t(width) * 4);
        }
    }
    std::string jpeg;
    TRY(append_jpeg(jpeg, size, pixels, 80));
    return MadeBytes(std::move(jpeg), is_whole);
}

// Up to this length, reading the whole film is faster than 60 jumps, each of which starts at a key picture
// seconds earlier.
constexpr double max_frames_at_once = 4000;

Made strip_of_short_film(const MediaJob& job) {
    // For 30 s this asks for 60/30 = 2 pictures a second. `tile` needs 60 pictures to fill its
    // row, so `tpad` repeats the last one up to 59 times in case the film yields fewer.
    const std::string pictures =
        fill("fps={}/{},{},setsar=1,tpad=stop={}:stop_mode=clone,tile={}x1,", strip_frames,
             fixed_number(job.duration, 3), scale_filter(strip_height(job)), strip_frames - 1, strip_frames);
    ChildCommand command = TRY(picture_command(job, PictureForm::Jpeg, strip_height(job),
                                               {"-v", "error", "-threads", "4"}, pictures));
    command.add({"-frames:v", "1", "-q:v", "4", "-"});
    command.idle_limit = std::chrono::minutes(5);  // it prints nothing until it has finished
    const RunLimiter::Place place = ffmpeg_extract_limiter().take();
    auto run = run_child(std::move(command), 64 << 20);
    if (!run) return fail(io_error_text(run.error()));
    if (!run->exit.succeeded() || run->output.empty()) return fail(std::string("장면을 읽지 못했어요"));
    return MadeBytes(std::move(run->output), true);
}

Made build_media_filmstrip(const MediaJob& job) {
    static std::mutex one_strip;  // one at a time, so that the first films of a long list get theirs early
    std::lock_guard strip_guard(one_strip);
    if (!find_ffmpeg()) return fail(std::string(no_ffmpeg_text));
    // At 30 pictures a second, a film of 2 minutes has 3600 and is read whole; one of 3 minutes
    // has 5400 and isn't. If the single run fails, the code below may still get some of the
    // pictures.
    if (job.duration >= 1 && job.duration * job.probe().fps <= max_frames_at_once) {
        if (Made strip = strip_of_short_film(job)) return strip;
    }
    Strip frames;
    std::mutex lock;
    std::atomic<int> next = 0, failures = 0;
    const auto work = [&] {
        for (int i; (i = next++) < strip_frames;) {
            auto frame = extract_strip_frame(job, i);
            if (!frame) ++failures;
            // Taken only after ffmpeg has finished, so the threads wait for each other just while
            // they store a picture.
            std::lock_guard guard(lock);
            if (frame && *frame) frames.emplace(i, **std::move(frame));
        }
    };
    {
        std::vector<std::jthread> workers;
        for (int i = 0; i < 8; ++i) workers.emplace_back(work);  // the limiter decides how many of them run
    }
    if (frames.empty()) return fail(std::string("장면을 읽지 못했어요"));
    return join_strip(frames, failures == 0);
}

// ---- Sound

void append_peaks(std::string& peaks, std::string_view samples) {
    constexpr size_t block = 160 * 2;  // 10 ms
    // The last block may be shorter, and a single byte left at the end is ignored.
    for (; samples.size() >= 2; samples.remove_prefix(std::min(block, samples.size()))) {
        int loudest = 0;
        for (size_t i = 0; i + 1 < std::min(block, samples.size()); i += 2) {
            int16_t sample;
            std::memcpy(&sample, samples.data() + i, 2);
            loudest = std::max(loudest, std::abs(int(sample)));
        }
        // Half of full scale, 16384, becomes 127. The most negative sample, -32768, gives exactly
        // 255; its absolute value fits because it is taken as an int.
        peaks += char(uint8_t(std::min(loudest * 255 / 32768, 255)));
    }
}

Made compute_media_peaks(const MediaJob& job) {
    const RunLimiter::Place place = ffmpeg_extract_limiter().take();
    ChildCommand command = TRY(media_command(job.cache.source, {"-v", "error"}));
    command.add({"-map", "0:a:0", "-af", sound_in_time, "-ac", "1", "-ar", "16000", "-f", "s16le", "-"});
    command.output = true;
    auto child = start_child(command);
    if (!child) return fail(io_error_text(child.error()));
    std::string peaks;
    // One second of sound, which is 100 whole blocks. A size that isn't a multiple of 320 would
    // split blocks between pieces and add extra values to the outline.
    std::vector<uint8_t> piece(32000);
    for (;;) {
        const auto size = child->read_full(piece);
        if (!size || *size < 2) break;
        append_peaks(peaks, {reinterpret_cast<const char*>(piece.data()), *size});
    }
    const auto end = child->wait();
    const bool succeeded = end && end->succeeded();
    // If ffmpeg fails midway, the part that was read is still returned, but it isn't stored.
    if (!succeeded && peaks.empty()) return fail(std::string("소리를 읽지 못했어요"));
    return MadeBytes(std::move(peaks), succeeded);
}

}  // namespace

// ---- Pictures

std::optional<std::string> make_image_thumbnail_png(const fs::path& file, double largest_side) {
    const auto image = read_still(file);
    if (!image) return std::nullopt;
    // The limit of 1 prevents enlarging. For 480 pixels, a photo of 4000 x 3000 is scaled by 0.12
    // to 480 x 360. One of 20000 x 16 would get a height of 0, so each side has at least one
    // pixel.
    const double scale = std::min(largest_side / std::max(image->width, image->height), 1.0);
    const auto side = [scale](uint32_t length) {
        return uint32_t(std::max(std::round(scale * length), 1.0));
    };
    const FrameSize size = {side(image->width), side(image->height)};
    std::vector<uint8_t> pixels(size_t(size.width) * size.height * 4);
    resize_picture(image->pixels.data(), {image->width, image->height}, pixels.data(), size, true);
    auto png = encode_png(size, pixels);
    return png ? std::optional(*std::move(png)) : std::nullopt;
}

CachedBytes editor_filmstrip_cached(const MediaJob& job, const fs::path& folder) {
    return read_or_make(job.cache, folder, "jpg", [&] { return build_media_filmstrip(job); });
}

CachedBytes media_peaks_cached(const MediaJob& job, const fs::path& folder) {
    return read_or_make(job.cache, folder, "peaks", [&] { return compute_media_peaks(job); });
}

CachedBytes editor_thumbnail_cached(const MediaJob& job, const fs::path& folder) {
    return read_or_make(job.cache, folder, "png", [&]() -> Made {
        const RunLimiter::Place place = ffmpeg_extract_limiter().take();  // large photos need a lot of memory
        if (auto png = make_image_thumbnail_png(job.cache.source, 480)) return MadeBytes(*std::move(png));
        return fail(std::string());
    });
}

}  // namespace app
