/*
 * Answers two commands about videos inside components: one returns the picture at a given time,
 * the other finds the time of the first picture that isn't fully transparent. Requests for
 * pictures share one open decoder, kept in the app's state behind a lock and replaced when another
 * file, or a changed one, is requested. The search opens a decoder of its own, so it neither waits
 * for that lock nor displaces the video in use. Paths are resolved within the caller's projects,
 * and the content is checked before a decoder opens.
 */
#include "html_movies/frames.h"

#include <cmath>
#include <cstring>

#include "base/message.h"
#include "files/asset_probe.h"
#include "files/project_files.h"
#include "html_movies/commands.h"
#include "stage-media/video/entry.h"
#include "system/tools.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

struct HtmlVideoArgs {
    std::string path;
    double seconds = 0;
};
constexpr auto json_record(HtmlVideoArgs*) {
    return json_members("HtmlVideoArgs", json_member<&HtmlVideoArgs::path>("path", Required),
                        json_member<&HtmlVideoArgs::seconds>("seconds", Required));
}

constexpr auto max_search_time = 30s;

// The last video that a page requested, with its open decoder.
struct HtmlVideoCache {
    // Held during the whole reading of a frame, so requests from several threads are decoded one
    // after another.
    std::mutex lock;
    std::optional<MediaEntry> video;
};
std::shared_ptr<HtmlVideoCache> html_video_cache(App& app) {
    app.state.manage(std::make_shared<HtmlVideoCache>());  // does nothing if there is one already
    return app.state.find<HtmlVideoCache>();
}

// The file's content is checked first, so a file that isn't a video fails before FFmpeg is looked
// for.
HtmlResult<MediaEntry> open_html_video_source(const std::filesystem::path& file, size_t cache_bytes) {
    const auto checked = verify_asset_content(file, AssetKind::Video);
    if (!checked) return fail(checked.error().text());
    const auto program = locate_ffmpeg(find_ffmpeg());
    if (!program) return fail(fmt_media_error(program.error()));
    auto video = open_video({*program}, file, cache_bytes);
    if (!video) return fail(fmt_media_error(video.error()));
    return *std::move(video);
}

HtmlResult<std::filesystem::path> video_path(Caller& caller, const std::string& path) {
    const auto file = resolve_project_asset_path(TRY(projects_of(caller)), path, AssetKind::Video);
    if (!file) return fail(file.error().text());
    return *file;
}

// Pixels have four bytes with alpha last, so this looks at bytes 3, 7, 11 and so on. An alpha of 1
// is enough to be visible.
bool is_visible(const DecodedFrame& frame) {
    const Pixels& pixels = *frame.pixels;
    for (size_t i = 3; i < pixels.size(); i += 4) {
        if (pixels[i] != 0) return true;
    }
    return false;
}

// Returns nothing if every frame is transparent or there are none, but an error if time runs out,
// since a later frame could still be visible. The deadline is checked between frames, so one slow
// frame can exceed it.
HtmlResult<std::optional<double>> find_first_visible_frame(MediaEntry& video) {
    const auto deadline = std::chrono::steady_clock::now() + max_search_time;
    for (uint64_t frame = 0; frame < video.probe.frame_count; ++frame) {
        if (std::chrono::steady_clock::now() > deadline) {
            return fail(std::string("첫 화면 검색 시간이 초과되었습니다. 원본 시작을 직접 입력하세요."));
        }
        // The rate is a fraction, which keeps the times exact for rates such as 30000/1001: frame
        // 30 is at 30 × 1001 / 30000 = 1.001 seconds.
        const double time = double(frame) * video.probe.rate_den / video.probe.rate_num;
        const auto picture = start_video_decoder(video, time);
        if (!picture) return fail(fmt_media_error(picture.error()));
        if (is_visible(*picture)) return time;
    }
    return std::nullopt;
}

// Returns the component's identifier, which is part of its film's name.
HtmlResult<std::string> component_of_film(std::string_view path) {
    // Both "assets/html-X.mov" and "assets/html-draft-X.mov" give X. Whether X is a valid
    // identifier is left to load_html_component.
    constexpr std::string_view begin = "assets/html-", draft = "draft-", end = ".mov";
    if (!path.starts_with(begin) || !path.ends_with(end) || path.size() < begin.size() + end.size()) {
        return fail(std::string("HTML 영상 경로를 확인하세요."));
    }
    path = path.substr(begin.size(), path.size() - begin.size() - end.size());
    return std::string(path.starts_with(draft) ? path.substr(draft.size()) : path);
}

HtmlResult<std::optional<double>> first_visible(Caller& caller, const std::string& path) {
    const std::string id = TRY(component_of_film(path));
    // The component isn't used. Loading it makes the command fail unless the film has a valid
    // record.
    TRY(load_html_component(TRY(projects_of(caller)), id));
    // The frames are read once in order, so no memory is set aside for keeping them.
    MediaEntry video = TRY(open_html_video_source(TRY(video_path(caller, path)), 0));
    return find_first_visible_frame(video);
}

Answer<std::optional<double>> stage_html_first_visible(Caller& caller, const std::string& path) {
    return TRY(first_visible(caller, path));
}

HtmlResult<DecodedFrame> read_html_video(Caller& caller, const HtmlVideoArgs& args) {
    const auto path = TRY(video_path(caller, args.path));
    // Compared with the identity of the open video, so a file that was replaced under the same
    // path is opened again.
    const auto identity = identify_file(path);
    if (!identity) return fail(fmt_media_error(identity.error()));
    const auto cache = html_video_cache(caller.app);
    std::lock_guard guard(cache->lock);
    if (!cache->video || cache->video->probe.source != *identity) {
        // If opening fails, the function returns before the assignment and the previous video
        // stays open.
        cache->video = TRY(open_html_video_source(path, default_cache_bytes));
    }
    const double duration = cache->video->probe.duration;  // if the component is longer, the video repeats
    // In a video of 4 seconds, 9.5 seconds leads to the picture at 1.5. A duration of 0 can't be
    // looped, so the first picture is used.
    const auto frame =
        start_video_decoder(*cache->video, duration > 0 ? wrap_into_loop(0, duration, args.seconds) : 0);
    if (!frame) return fail(fmt_media_error(frame.error()));
    return *frame;
}

// Returns the width and height, followed by the pixels.
Answer<PageBytes> stage_html_video(Caller& caller, const HtmlVideoArgs& args) {
    // Refuses NaN as well, before any file is touched.
    if (!std::isfinite(args.seconds) || args.seconds < 0) return fail(Refusal("영상 시각 오류"));
    const DecodedFrame frame = TRY(read_html_video(caller, args));
    // The pixels aren't copied: the answer shares ownership of the frame's buffer, which therefore
    // outlives the local frame.
    PageBytes bytes = {.head = std::string(8, '\0'),
                       .pixels = {frame.pixels, frame.pixels->data()},
                       .width = frame.width,
                       .height = frame.height};
    // Both numbers are in the machine's byte order. With little-endian, 640 × 360 becomes 80 02 00
    // 00 68 01 00 00, and the page has to read it the same way.
    std::memcpy(bytes.head.data(), &frame.width, 4);
    std::memcpy(bytes.head.data() + 4, &frame.height, 4);
    return bytes;
}

constexpr CommandRow rows[] = {
    row<stage_html_video>("stage_html_video", Thread::Worker, pages | render_window),
    row<stage_html_first_visible, "path">("stage_html_first_visible"),
};

}  // namespace

// Waits for a frame that is being read. The next request then opens its file again, even if its
// identity is unchanged.
void forget_html_video(App& app) {
    const auto cache = html_video_cache(app);
    std::lock_guard guard(cache->lock);
    cache->video.reset();
}

const std::span<const CommandRow> html_frame_commands = rows;

}  // namespace app
